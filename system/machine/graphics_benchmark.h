#pragma once

// The speeds of graphics adapters, as a table in "GfxDevicePerfs.txt". The user's file counts, unless that of the
// program is newer.

// Copies the speeds of this machine's adapter from the table to GraphicsAdapter. Returns false if the table does not
// have them.
bool LoadGfxDevicePerfs();
// Writes the measured speeds of this machine's adapter into the user's table.
bool WriteGfxDevicePerfsFile();
