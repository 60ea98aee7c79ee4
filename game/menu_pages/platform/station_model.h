#pragma once

#include "game/titles/station.h"

// Returns the model of a station for the scene of the start page: as large as the station's place, with the look of
// `title`, and with `hint` as a text on it. Returns null if the model cannot be loaded.
CMwNodRef<CPlugSolid> BuildStationModel(const CGameStation& station, const CGameDrovaTitle* title,
                                        const CFastStringInt& hint);
