#pragma once

struct GrannyFileReader;

// Lets the animation runtime read through the data directories and packs. Null when there is no such file. Any thread.
GrannyFileReader* OpenGrannyFileReader(const char* path);
