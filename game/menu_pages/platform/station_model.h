#pragma once

#include "game/titles/station.h"

// What stands for a station in the scene of the start page: as large as its place, dressed as the title asks, and with
// a hint on it. Null without its file.
CMwNodRef<CPlugSolid> BuildStationModel(const CGameStation& station, const CGameDrovaTitle* title,
                                        const CFastStringInt& hint);
