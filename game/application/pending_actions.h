#pragma once

#include "core/nod.h"

class CGameCtnApp;

// A replay is watched, a map played: once the menus have time for it.
void OpenFile(CGameCtnApp& app, CSystemFid& file);
