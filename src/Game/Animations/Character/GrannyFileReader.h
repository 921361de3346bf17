#pragma once

struct GrannyFileReader;

// Lets the animation runtime read from the data directories and packs. Returns null when there is no such file. May be
// called from any thread.
GrannyFileReader* OpenGrannyFileReader(const char* path);
