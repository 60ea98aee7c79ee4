#pragma once

#include "control/container.h"

// Lays its controls out in columns and rows, as wide and high as these need. It may show its rows by pages.
class CControlGrid : public CControlContainer {
    MW_CLASS(CControlGrid, CControlContainer)

    void OnCreate() override;
    void OnArchiveRead() override;

    // The place is a square: column, row and depth.
    u32 AddControl(CControlBase& control, const GmVec3& square = {}) override;
    u32 RemoveControl(CControlBase& control, bool keepInScene = false) override;
    void MoveControl(u32 from, u32 to) override;
    void SetChildSquare(u32 index, u32 column, u32 row);
    u32 FindChildAt(u32 column, u32 row) const; // kNoPlace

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
    CMwNodRef<CControlLayout> MainLayout; // of the controls that have none
    bool PackEmptyRows = true;            // also where all rows have one height
    bool ResizeTextWidth = false;         // changes nothing
    bool ResizeTextHeight = false;        // of texts that are higher than they need to be
    float ForceColumnsUniformWidth = kAutomatic, ForceRowsUniformHeight = kAutomatic;
    float HorizontalSkewOffset = 0, VerticalSkewOffset = 0; // by which each cell stands further than the one before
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
        GmIso4 Location = {}; // as it was last laid out
    };
    SCell GetCell(u32 index) const;
    SCell GetGridSize() const;
    void InsertSquare(u32 index, const GmVec3& square);
    void MakeRoomFor(u32 column);
    void DropEmptyColumns(u32 column);
    void SetSquares();
    CFastString GetSquareText(u32 index) const;
    void OnSquaresWritten(const CFastArray<GmVec2>&) { SetSquares(); }
    void OnSquareTextsWritten(const CFastArray<CFastString>& texts);
    void SetPageByHand(u32 page) { SetCurrentPage(page); }

    void FitTexts();
    CControlLayout& GetChildLayout(u32 index);
    SBorders FindBorders();
    void LayOut(CSceneSector& sector);

    CFastArray<GmVec2> ChildsSquares; // one for each child, as are the two below
    CFastArray<CFastString> ChildsSquaresParam;
    std::vector<SPlace> m_Places;
    u32 CurrentPage = 0;
    u32 PageCount = 0; // the number of the last page

    GmBoxAligned m_GivenBox, m_OwnBox; // within which others want the grid, and the one that it gave itself
    struct SFittedText {
        CMwNodLink<CControlBase> Control;
        GmBoxAligned Given, Fitted;
    };
    std::vector<SFittedText> m_FittedTexts;
};
