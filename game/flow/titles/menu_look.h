#pragma once

#include "game/application/drova_sphere.h"

class CPlugMusic;

// The menus look and sound like the title; null: like the platform.
void ApplyTitleMenuSkin(CGameDrovaSphere& app, CGameDrovaTitle* title);

CMwNodRef<CPlugMusic> NewMusic(CGameDrovaTitle::FileRef& file); // null when it is no sound
