#pragma once

// The speeds of graphics adapters, as a table in "GfxDevicePerfs.txt". The user's file counts, unless that of the
// program is newer.

// Looks up the speeds of this machine's adapter, and puts them into GraphicsAdapter. Returns false if they are unknown.
bool LoadGfxDevicePerfs();
// Writes the measured speeds of this machine's adapter into the user's table.
bool WriteGfxDevicePerfsFile();
