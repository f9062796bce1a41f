#pragma once

// Ends this process when the application ends, however that happens.
void endWithApplication();

// A file can ask for any amount of memory.
void limitMemory(unsigned gigabytes);

// Fetches memory for many pictures at once, in large pages. Piece by piece, it costs a fifth of what testing
// a short clip does.
void expectPictures();
