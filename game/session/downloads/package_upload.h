#pragma once

#include "game/session/downloads/downloads.h"

// Sends a title's package to the master server, so that the player has it on other computers, too. Returns true if the
// master server has the whole package.
CMwRoutineOf<bool> UploadTitlePackage(CMwNodRef<CGameDownloads> downloads, CMwNodRef<CSystemFid> package,
                                      SSha256 titleChecksum);
