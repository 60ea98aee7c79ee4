#pragma once

#include "control/frame.h"

// Shows the current page of its owner and the number of pages, and turns the pages. If nothing else is set, the owner's
// members "CurrentPage" and "PageCount" hold these numbers.
class CControlPager : public CControlFrame {
    MW_CLASS(CControlPager, CControlFrame)

    CControlPager();
    void OnArchiveRead() override;
    bool AcceptsMemberBinding() const override;
    bool BindMemberPath(CMwNod* owner, const SMwMemberPath& path) override;
    void UpdateFromBoundValue() override;
    void UpdateHover() override;

    void OnPrevPage();
    void OnNextPage();
    void OnFastPrevPage();
    void OnFastNextPage();
    void OnFirstPage();
    void OnLastPage();
    void SetStackPageCountText(const CFastString& path); // names the member of the owner that holds the number of pages

    bool UseUpDown = false, UseCounter = false, UseCounterQuadBackground = false;
    bool UseFastPrevNext = false, UseFirstLast = false;
    // How many pages the buttons for fast paging turn. If there are fewer pages than this, these buttons are hidden,
    // and so are the buttons for the first and the last page.
    u32 FastPrevNextIncrement = 10;
    CMwNodLink<CControlLabel> LabelPageCounter;
    CMwNodLink<CControlBase> QuadPageCounter;
    CMwNodLink<CControlBase> ButtonPrevPage, ButtonNextPage, ButtonFastPrevPage, ButtonFastNextPage, ButtonFirstPage,
        ButtonLastPage;

private:
    static constexpr u32 kUnknown = 0xFFFFFFFF;

    u32 ReadNaturalOrZero(const SMwMemberPath& path) const;
    u32 GetCurrentPage() const { return ReadNaturalOrZero(GetMemberPath()); }
    u32 GetPageCount() const;
    bool HasKnownPageCount() const { return GetPageCount() != 0 && GetPageCount() != kUnknown; }
    void SetPage(u32 page);
    void UpdateLabelAndButtons();
    void ArchiveLabelAndButtons(CClassicArchive& archive);

    CFastString StackPageCountText = "PageCount";
    SMwMemberPath m_PageCountPath;
    u32 m_ShownPage = kUnknown, m_ShownCount = kUnknown;
};
