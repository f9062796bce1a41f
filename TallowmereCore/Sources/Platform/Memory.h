#pragma once

// The program copies cards for weeks, and each with thousands of files leaves a lot of freed memory behind.
namespace Memory {

// Gives the system back what any thread has freed. Takes some milliseconds: for background threads.
void giveBack();

}  // namespace Memory
