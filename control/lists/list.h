#pragma once

#include "control/frame.h"

#include <functional>
#include <unordered_map>

// Shows the nodes of a bound list as a table, by pages. Column 0 mostly is a button for the whole line; each other
// column shows a member of the line's node.
class CControlList : public CControlFrame {
    MW_CLASS(CControlList, CControlFrame)

    CControlList();
    void OnCreate() override;
    void OnArchiveRead() override;
    void OnAddedToScene() override;
    void Draw() override; // shows the rows; to be called after they have changed
    void Clean() override;
    void ReleaseStyle() override;
    bool AcceptsMemberBinding() const override;
    void UpdateFromBoundValue() override;
    void UpdateHover() override;
    bool OnInputEvent(const SInputValue& event) override;
    GmBoxAligned ComputeBox(bool excludeBackground = false) override;
    // does nothing for the cells of the list, and for the buttons and the label of its pages
    u32 RemoveControl(CControlBase& control, bool keepInScene = false) override;
    void ClearList();

    // `SetNbColumns` does not count column 0, which mostly is the button of the line. `SetNbColumnsPerPage` sets how
    // many blocks of lines stand side by side. A size of more than 65,536 cells is ignored.
    void SetNbColumns(u32 count) { Resize({ count, NbLinesPerPage, NbColumnsPerPage }); }
    void SetNbLinesPerPage(u32 count) { Resize({ NbColumns, count, NbColumnsPerPage }); }
    void SetNbColumnsPerPage(u32 count) { Resize({ NbColumns, NbLinesPerPage, count }); }
    void SetColumnStyle(u32 column, CControlStyle* style);
    CControlStyle* GetColumnStyle(u32 column);

    virtual u32 GetLineCount() const { return GetBoundNodeList().GetCount(); }
    static constexpr u32 kUnknown = 0xFFFFFFFF; // for overrides of GetLineCount that do not know the number
    u32 GetPageSize() const { return NbLinesPerPage * NbColumnsPerPage; }
    u32 GetPageCount() const;
    u32 GetCurrentPage() const { return GetPageSize() ? FirstLineIndex / GetPageSize() : 0; }
    u32 GetFocusedOrTopLine() const; // the line with the focus, or else the first one of the page
    void NextPage();
    void PrevPage();
    void NextPageFast();
    void PrevPageFast();
    void GoToLine(u32 line, bool focus);

    u32 FastPageStep = 0; // 0: there are no buttons for fast paging
    bool Transpose = false;
    float LinesHeight = 0.075f, HorizontalSpacing = 0.075f;
    float MarginLeft = 0, MarginRight = 0; // how far the button of each line reaches beyond its cells
    bool AutoHideNavigationButtons = true;
    bool WithoutNavigation = false;
    // The member that each column shows. Without one, column 0 has a button unless the list is read-only, and any other
    // column stays empty.
    CFastArray<CFastString> ColumnStacks;
    CFastArray<float> ColumnsWidth; // the first width is the sum of the others
    CFastArray<u32> ColumnReadOnly;
    float LineSelectionZOffset = 0.005f;
    SControlStyleRef StyleLineSelected;
    std::function<bool(u32 line)> IsLineSelected; // if empty, `IsSelected` of the line's row decides

protected:
    void ArchiveChild(CClassicArchive& archive, u32 index, CMwNodRef<CControlBase>* child) override;
    virtual CControlStyle* GetLineStyle(u32 line);
    virtual GmVec3 GetLinePosition(u32 pageLine) const;
    virtual void OnLineUpdated(u32 /*pageLine*/, CMwNod* /*row*/, u32 /*line*/, const GmVec3& /*position*/) {}
    virtual void OnLineClicked();

private:
    enum ENavigation { kPrev, kNext, kPageLabel, kPrevFast, kNextFast, kNavigationCount };
    static constexpr u32 kMaxCells = 0x10000;
    struct SSize {
        u32 Columns, LinesPerBlock, BlocksSideBySide;

        u64 GetCellCount() const { return (u64(Columns) + 1) * LinesPerBlock * BlocksSideBySide; }
        bool IsWithinLimit() const
        {
            return Columns < kMaxCells && u64(LinesPerBlock) * BlocksSideBySide <= kMaxCells &&
                   GetCellCount() <= kMaxCells;
        }
    };

    SSize GetShape() const { return { NbColumns, NbLinesPerPage, NbColumnsPerPage }; }
    void Resize(SSize size);
    void ResizeColumns(u32 count);
    CMwNodRef<CControlBase>& GetCell(u32 pageLine, u32 column) { return m_Cells[pageLine * (NbColumns + 1) + column]; }
    void Release(CMwNodRef<CControlBase>& own);
    void ScaleColumnsToTotalWidth();
    void UpdateNavigation();
    void AlignToPage(u32 lineCount);
    CMwNodRef<CControlBase> EndEditionIfRowChanges();
    using CPlaces = std::unordered_map<const CControlBase*, GmVec3>;
    void UpdateLine(u32 pageLine, const SControlBoundList& rows, CPlaces& places);
    CMwNodRef<CControlBase> CreateCell(u32 column, CMwNod& row, CControlStyle* lineStyle);
    void SetBoxIfButton(CControlBase& cell, u32 column) const;
    void HideLine(u32 pageLine);
    const CFastArray<u32>& GetChildIndexes() const;
    CControlStyle* GetStyleLineSelected() const
    {
        return const_cast<CControlList*>(this)->StyleLineSelected.Resolve(*this);
    }
    void SetStyleLineSelected(CControlStyle* style) { StyleLineSelected.Set(*this, style), Draw(); }
    void OnStacksWritten(const CFastArray<CFastString>&);
    void OnStylesWritten(const CFastArray<CMwNodRef<CControlStyle>>&);
    enum class EColumnForm { First, Plain, WithStyleIds };
    void ArchiveColumns(CClassicArchive& archive, EColumnForm form);
    void ReadStyleLineSelected(CClassicArchive& archive);
    void ReadOldLineSettings(CClassicArchive& archive, u32 version);

    u32 NbColumns = 0, NbLinesPerPage = 0, NbColumnsPerPage = 1;
    CFastArray<CMwNodRef<CControlStyle>> ColumnStyles;
    // The id of each column's style in the style sheet; not assigned if the style does not come from the sheet.
    CFastArray<CMwId> ColumnStyleIds;
    u32 FirstLineIndex = 0;
    float m_ColumnsTotalWidth = 0; // 0: as wide as the columns are

    CMwNodRef<CControlBase> m_Navigation[kNavigationCount];
    std::vector<CMwNodRef<CControlBase>> m_Cells; // line by line; null for cells without a control
    struct SRow {
        bool IsShown = false;
        CMwNodLink<CMwNod> Nod = {}; // the row may be destroyed before the list is drawn again
    };
    std::vector<SRow> m_Rows; // the rows of the page
    mutable CFastArray<u32> m_ChildIndexes;
};
