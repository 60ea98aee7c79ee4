#pragma once

#include "control/lists/grid.h"
#include "game/drovalink/elements/control.h"

// The table of a page of version 0: lines of cells, shown as a grid of grids. Scripts do not find the elements in the
// table.
class CGameDrovalinkOldTable : public CGameDrovalinkControl {
    MW_CLASS(CGameDrovalinkOldTable, CGameDrovalinkControl)

    // If `body` has neither lines nor a background, the table has no control, and shows nothing.
    CGameDrovalinkOldTable(CGameDrovalinkPage& page, const TiXmlElement& body);
    ~CGameDrovalinkOldTable() override;
    void DetachFromPage() override;

private:
    struct SCell {
        SDrovalinkFormat Format;
        GmVec2 Size; // below 0: as large as the content needs
    };
    CControlGrid& EnsureTable();
    void AddLine(const TiXmlElement& node);
    CMwNodRef<CControlGrid> MakeCell(const TiXmlElement& node, float height);
    CMwNodRef<CControlBase> MakeItem(const TiXmlElement& node, const SCell& cell);
    CControlBase& KeepPart(CMwNodRef<CGameDrovalinkControl> part);
    void LayOut(CControlBase& control, const TiXmlElement& node, GmVec2 size);

    SDrovalinkFormat m_Format; // changed by all "format" elements of the table, wherever they stand
    u32 m_LineCount = 0;
    std::vector<CMwNodRef<CGameDrovalinkControl>> m_Parts;
};
