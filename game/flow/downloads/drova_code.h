#pragma once

#include "game/session/downloads/downloads.h"
#include "game/session/web/drova_code.h"

// Runs the actions that a document from the web asks for, one after the other. If one has failed, the player may stop
// the others. Actions that install files need `mayInstall` and the permission of the master server.
CMwRoutine ProcessDrovaCodeActionsList(CMwNodRef<CGameDownloads> downloads, SDrovaCode code, bool mayInstall);

// Makes the session run the actions of documents that the player opens.
void InstallDrovaCodeHandler(const CGameCtnApp& app);
