#pragma once

// The program copies cards for weeks, and each with thousands of files leaves a lot of freed memory behind.
namespace Memory {

// Lets no thread keep more than a little of what it has freed. Once, at the start of the program.
void keepLittle();

// Gives the system back what any thread has freed. Takes some milliseconds: for background threads.
void giveBack();

}  // namespace Memory
