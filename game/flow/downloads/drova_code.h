#pragma once

#include "game/session/downloads/downloads.h"
#include "game/session/web/drova_code.h"

// Does what a document from the web asks for, one after the other. The player may stop it when something has failed.
// What installs files needs the permission of who calls and of the master server.
CMwRoutine ProcessDrovaCodeActionsList(CMwNodRef<CGameDownloads> downloads, SDrovaCode code, bool mayInstall);

void ServeDrovaCodes(const CGameCtnApp& app); // that the player opens, as long as the session lives
