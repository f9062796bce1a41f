#pragma once

// Ends this process when the application ends, however that happens.
void endWithApplication();

// A file can ask for any amount of memory.
void limitMemory(unsigned gigabytes);
