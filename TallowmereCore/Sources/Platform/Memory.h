#pragma once

namespace Memory {

// Gives the system back what the process has freed. It keeps that for itself otherwise, and after cards with
// thousands of files it is a lot. May take some milliseconds: for background threads.
void giveBack();

}  // namespace Memory
