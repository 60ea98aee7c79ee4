#pragma once

#include "game/drovalink/elements/control.h"
#include "game/drovalink/player_cell.h"

// Shows players in columns of cells: the players of the game, or those that the page names. Each cell is a copy of the
// cell that the page's script handler provides, or of a card of the page's style sheet.
class CGameDrovalinkPlayerList : public CGameDrovalinkControl {
    MW_CLASS(CGameDrovalinkPlayerList, CGameDrovalinkControl)

    CGameDrovalinkPlayerList(CGameDrovalinkPage& page, const TiXmlElement& node, CGameDrovalinkFrame* parent);
    void Update(); // to be called in each frame

private:
    void ReadPlayersAndFilter(const TiXmlElement& node);
    void MakeCells(const TiXmlElement& node, const SDrovalinkPlayerLayout& layout, SPageAlignment alignment);
    std::vector<CPlayerCell::SRow> CollectRows() const;
    void BindButton(const CPlayerCell& cell, CGamePlayerInfo* player);

    std::vector<CPlayerCell> m_Cells;              // column by column
    std::vector<CPlayerCell::SRow> m_NamedPlayers; // the players that the page itself names
    bool m_ShowsOnlyNamedPlayers = false;
    SDrovalinkPlayerFilter m_Filter;
};
