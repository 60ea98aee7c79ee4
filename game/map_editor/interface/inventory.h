#pragma once

#include "control/lists/list_card.h"
#include "game/map_editor/interface/article_tree.h"
#include "game/map_editor/modes.h"

#include <array>

class CGameCtnEditorCommon;

// The inventory, from which the user chooses: pages with articles, such as blocks. Directories open in panels beside
// the pages. A screen that lacks frames or lists shows less, but the articles are there all the same.
class CEditorInventory : public CMwNod {
public:
    static constexpr u32 kPageCount = 8;
    using FArticles = CFastBuffer<CMwNodRef<CGameCtnArticle>>;

    CEditorInventory(CGameCtnEditorCommon& editor, CControlContainer* screen, bool isSimple);
    ~CEditorInventory() override;

    void Fill(); // fills all pages except Decals and Plugins, which other code fills by FillPage
    void FillPage(EInventory page, const FArticles& articles); // replaces the articles of a page
    void Show(EInventory page);                                // None hides all pages, except on a simple screen
    EInventory GetPage() const { return m_Page; }
    CGameCtnArticleNodeDirectory* GetRoot(EInventory page) const; // null for None
    CGameCtnArticle* GetSelected(EInventory page) const;          // null if nothing is selected
    // the selected article, else the first in the open directory
    CGameCtnArticle* GetSelectedOrFirstInDirectory(EInventory page) const;
    void SelectFirst(EInventory page);
    bool SelectArticle(EInventory page, const SGameCtnIdentifier& ident); // false if the page has no such article
    // null deselects; also selects an article that is on none of the pages
    void SetSelected(EInventory page, CGameCtnArticle* article);
    void ChooseRow(u32 index); // `index` is a place in the list that was opened last
    // Closes the list that was opened last, or else deselects the article. Returns false if there was neither.
    bool CloseDirectoryOrDeselect();
    void MarkPlugin(const CFastStringInt& name, bool isOpen);
    // adds one to the stock of the article, or takes one away; returns false if users cannot change that stock
    bool ChangeStock(CGameCtnArticle* article, bool adds);

private:
    // A list of the screen, with the directory that it shows.
    struct SPanel {
        CMwNodLink<CControlBase> Frame;
        CMwNodLink<CControlListCard> List;
        CMwNodRef<CGameCtnArticleNodeDirectory> Directory;
        GmIso4 PlaceInFile; // where the screen's file puts the frame
        FArticles PageArticles = {};
        bool IsOpenByFocus = false; // the pointer or the keys have come to the directory, but it was not clicked yet
    };
    static constexpr u32 kSubPanels = 2;

    SPanel FindPanel(CControlContainer* screen, std::string_view frame) const;
    void AddByPagePath(CGameCtnArticleNodeDirectory& root, CGameCtnArticle& article) const;
    void AddByAmountInStock(CGameCtnArticleNodeDirectory& root, FArticles articles) const;
    FArticles GetArticles(EInventory page) const;
    FArticles TakeStock() const;
    bool IsMarked(const CGameCtnArticle& article) const;

    SPanel* GetPanel(u32 level); // 0: the page; 1, 2: the panels beside it; null for other levels, or without a page
    void FillList(u32 level);
    void ToggleDirectory(u32 level, u32 index);
    void ClosePanelsFrom(u32 level);
    static void PlaceFrame(const SPanel& panel, const GmIso4& place);
    void PlacePanel(const SPanel& panel, const SPanel& parent, u32 row) const;
    void SelectOrOpenRow(u32 level, u32 index);
    template <u32 level> void OnSelect(u32 index) { SelectOrOpenRow(level, index); }
    template <u32 level> void OnFocus(u32 index);
    template <u32 level> void OnAdd(u32 index);
    template <u32 level> void OnDeleteArticle(u32 index);
    template <u32 level> void OnTakeFromStock(u32 index) { ChangeStock(GetArticle(level, index), false); }
    template <u32 level> void FillRows(SPanel& panel);
    CGameCtnArticle* GetArticle(u32 level, u32 index); // null for a directory

    CGameCtnEditorCommon& m_Editor;
    const bool m_IsSimple;
    EInventory m_Page = EInventory::None;
    bool m_ShowsAmounts = false;
    FArticles m_Stock; // the articles of the blocks in the map's BlockStock, which says how many of each there are
    std::array<SPanel, kPageCount> m_Pages;
    std::array<SPanel, kSubPanels> m_DirectoryPanels;
    std::array<CMwNodLink<CGameCtnArticle>, kPageCount> m_Selected;
};
