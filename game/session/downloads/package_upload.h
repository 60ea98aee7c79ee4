#pragma once

#include "game/session/downloads/downloads.h"

// Sends a title's package to the master server, so that the player has it on other computers, too. Returns true if all
// of it is there.
CMwRoutineOf<bool> UploadTitlePackage(CMwNodRef<CGameDownloads> downloads, CMwNodRef<CSystemFid> package,
                                      SSha256 titleChecksum);
