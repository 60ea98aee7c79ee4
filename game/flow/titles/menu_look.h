#pragma once

#include "game/application/drova_sphere.h"

class CPlugMusic;

// Makes the menus look and sound like the title, or like the platform if `title` is null.
void ApplyTitleMenuSkin(CGameDrovaSphere& app, CGameDrovaTitle* title);

CMwNodRef<CPlugMusic> NewMusic(CGameDrovaTitle::FileRef& file); // null if the file is no sound
