#pragma once

#include "game/menus/drovalink3d_style.h"
#include "hms/view/camera.h"

// Describes pages in the 3D scene of the platform's menus: from where the camera sees each page, and which of its
// controls have a 3D board as their background.
class CGameDudavuvud3uVozuv : public CGameXmlNod {
    MW_CLASS(CGameDudavuvud3uVozuv, CGameXmlNod)

    struct SFrame {
        CMwId Name, Style, ControlName;
        // Two opposite corners of the board. The scene only needs them to compute the middle of the board.
        GmVec2 Min = { -0.2f, -0.2f }, Max = { 0.2f, 0.2f };
        GmVec2 Anchor;
    };
    struct SPage {
        CMwId Name;
        GmIso4 Location;
        SHmsCameraDesc Camera = { .Location = { {}, { 0, 0, -5 } } }; // the camera that looks at the page
        std::vector<SFrame> Frames;
    };

    void ReadXml(const TiXmlElement& element) override;
    void WriteXml(TiXmlElement& element) const override;

    std::vector<SPage> Pages;
    CMwNodRef<CGameDrovalink3dStyle> Style;

private:
    const char* GetRootName() const override { return "World"; }
};
