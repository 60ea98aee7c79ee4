#pragma once

// How fast graphics adapters are, as a table in "GfxDevicePerfs.txt": the user's, or a newer one of the program.

// Looks up the adapter of this machine. False when it is not listed.
bool LoadGfxDevicePerfs();
// Enters its measured figures into the user's table.
bool WriteGfxDevicePerfsFile();
