/*
 * Declares the page element for sounds and films, which is set up entirely in its constructor and
 * offers no functions of its own.
 */
#pragma once

#include "game/drovalink/elements/control.h"

// A sound or a film.
class CGameDrovalinkMediaPlayer : public CGameDrovalinkControl {
    MW_CLASS(CGameDrovalinkMediaPlayer, CGameDrovalinkControl)

    CGameDrovalinkMediaPlayer(CGameDrovalinkPage& page, const TiXmlElement& node, const SDrovalinkFormat& format,
                              CGameDrovalinkFrame* parent, bool isOldTable = false);
};
