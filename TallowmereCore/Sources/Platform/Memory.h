#pragma once

// The program copies cards for weeks, and each with thousands of files leaves a lot of freed memory behind.
namespace Memory {

// Lets all threads use again what any of them has freed. Otherwise nearly each keeps that for itself. Before
// other threads run.
void shareAmongThreads();

// Gives the system back what was freed. Takes some milliseconds: for background threads.
void giveBack();

}  // namespace Memory
