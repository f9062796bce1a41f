#pragma once

namespace Memory {

// Lets all threads use again what any of them has freed. Otherwise nearly each keeps that for itself, and a
// program that copies cards for weeks takes hundreds of megabytes more than it needs. Before other threads
// run.
void shareAmongThreads();

}  // namespace Memory
