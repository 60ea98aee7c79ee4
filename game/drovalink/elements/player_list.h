#pragma once

#include "control/label.h"
#include "control/quad.h"
#include "control/values/ui_range.h"
#include "game/drovalink/elements/control.h"
#include "game/drovalink/players.h"
#include "game/players/player_tag_icons.h"

// The players of the game in columns of cells, which the page's script handler provides.
class CGameDrovalinkPlayerList : public CGameDrovalinkControl {
    MW_CLASS(CGameDrovalinkPlayerList, CGameDrovalinkControl)

    CGameDrovalinkPlayerList(CGameDrovalinkPage& page, const TiXmlElement& node, CGameDrovalinkFrame* parent);
    void Update(); // each frame

private:
    struct SRow {
        SDrovalinkPlayerStatus Status;
        CFastStringInt Name;
        CFastString Login;
        CMwNodRef<CPlugBitmap> Avatar = {}, Zone = {};
        std::array<CMwNodRef<CPlugBitmap>, 3> Tags = {}; // as far as they have arrived
        CFastStringInt CountryName = {};
        CMwNodRef<CGamePlayerInfo> Player = {};
        GmColor Color{ 1, 1, 1 };

        bool operator==(const SRow&) const = default;
    };
    struct SCell {
        CMwNodRef<CControlContainer> Frame;
        CMwNodLink<CControlQuad> Background;
        CMwNodLink<CControlBase> Button;
        CMwNodLink<CControlLabel> Avatar, Name, Zone, Country, Gun, StaminaAction;
        CMwNodLink<CControlUiRange> Health, Energy, Stamina;
        SPlayerTagIcons Tags;
        bool HasTags;
        std::optional<SRow> Shown = {};
    };

    void ReadPlayers(const TiXmlElement& node);
    void MakeCells(const TiXmlElement& node, const SDrovalinkPlayerLayout& layout, SPageAlignment alignment);
    SCell MakeCell(CControlContainer& frame);
    static SRow MakeRow(const SDrovalinkPlayer& player);
    std::vector<SRow> CollectRows() const;
    void Show(SCell& cell, const SRow& row);
    void ShowButton(SCell& cell, CGamePlayerInfo* player);

    std::vector<SCell> m_Cells; // column by column
    std::vector<SRow> m_Listed; // by the page itself
    bool m_IsStatic = false;
    SDrovalinkPlayerFilter m_Filter;
};
