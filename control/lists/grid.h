#pragma once

#include "control/container.h"

// Lays out its controls in columns and rows, and can show the rows by pages.
class CControlGrid : public CControlContainer {
    MW_CLASS(CControlGrid, CControlContainer)

    void OnCreate() override;
    void OnArchiveRead() override;

    // `square` holds the column as x, the row as y, and the depth at which the control is placed as z.
    u32 AddControl(CControlBase& control, const GmVec3& square = {}) override;
    u32 RemoveControl(CControlBase& control, bool keepInScene = false) override;
    void MoveControl(u32 from, u32 to) override;
    void SetChildSquare(u32 index, u32 column, u32 row);
    u32 FindChildAt(u32 column, u32 row) const; // kNoPlace if there is none

    GmIso4 ComputeChildRelativeLocation(u32 index, const GmBoxAligned* box = nullptr) override;
    GmBoxAligned ComputeBox(bool excludeBackground = false) override;
    void UpdateChildren() override;
    void Draw() override;

    void SetCurrentPage(s64 page, bool force = false);
    u32 GetCurrentPage() const { return CurrentPage; }
    void OnNextPage() { SetCurrentPage(s64(CurrentPage) + 1); }
    void OnPrevPage() { SetCurrentPage(s64(CurrentPage) - 1); }
    void OnFastNextPage() { SetCurrentPage(s64(CurrentPage) + PagedGrid_FastPageStep); }
    void OnFastPrevPage() { SetCurrentPage(s64(CurrentPage) - PagedGrid_FastPageStep); }
    void OnFirstPage() { SetCurrentPage(0); }
    void OnLastPage() { SetCurrentPage(PageCount); }

    static constexpr float kAutomatic = -1;
    CMwNodRef<CControlLayout> MainLayout; // places the controls that have no layout of their own
    bool PackEmptyRows = true;            // empty rows take no room, even if ForceRowsUniformHeight is set
    bool ResizeTextWidth = false;         // has no effect
    bool ResizeTextHeight = false; // without UseTableLayout: shrinks labels and entries to the height of their texts
    float ForceColumnsUniformWidth = kAutomatic, ForceRowsUniformHeight = kAutomatic;
    float HorizontalSkewOffset = 0, VerticalSkewOffset = 0; // without UseTableLayout: shift from each cell to the next
    CFastBuffer<float> ForceColumnsWidths{ kAutomatic };    // one for each column
    bool PagedGrid_Enable = false;
    u32 PagedGrid_NbLinesPerPage = 10, PagedGrid_FastPageStep = 10;

protected:
    void ArchiveChild(CClassicArchive& archive, u32 index, CMwNodRef<CControlBase>* child) override;

private:
    struct SCell {
        u32 Column, Row;
    };
    struct SBorders;
    struct SPlace {
        float Depth = 0;
        GmIso4 Location = {}; // the location from the last layout
    };
    SCell GetCell(u32 index) const;
    SCell GetGridSize() const;
    void InsertChildSquare(u32 index, const GmVec3& square);
    void EnsureColumnHasWidth(u32 column);
    void DropUnusedColumnWidths(u32 formerColumn);
    void UpdateFromSquares();
    CFastString GetSquareText(u32 index) const;
    void OnSquaresWritten(const CFastArray<GmVec2>&) { UpdateFromSquares(); }
    void OnSquareTextsWritten(const CFastArray<CFastString>& texts);
    void SetPageMember(u32 page) { SetCurrentPage(page); }

    void ShrinkHeightsToTexts();
    CControlLayout& GetChildLayout(u32 index);
    SBorders FindBorders();
    void LayOut(CSceneSector& sector);

    // `ChildsSquares`, `ChildsSquaresParam` and `m_Places` have one element for each child.
    CFastArray<GmVec2> ChildsSquares;
    CFastArray<CFastString> ChildsSquaresParam;
    std::vector<SPlace> m_Places;
    u32 CurrentPage = 0;
    u32 PageCount = 0; // the index of the last page, so one less than the number of pages

    // `m_GivenBox` is the box that others set for the grid, `m_OwnBox` the one around its cells in the last layout.
    GmBoxAligned m_GivenBox, m_OwnBox;
    struct SShrunkControl {
        CMwNodLink<CControlBase> Control;
        GmBoxAligned FormerBox, ShrunkBox;
    };
    std::vector<SShrunkControl> m_ShrunkControls;
};
