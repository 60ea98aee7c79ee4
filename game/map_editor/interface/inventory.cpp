/*
 * Sorts the articles that an editor offers into pages of nested directories, shows them in lists
 * on its screen and remembers a selected article for each page. Fill collects the articles and
 * builds the trees, and Show picks the page to draw. Clicks and focus come back as a level and an
 * index, which open a directory or select an article and tell the editor. Level 0 is the page
 * itself; the higher levels are panels that the pages share, so they close when the page changes.
 * Trees and selections also work if the screen lacks the frames or lists.
 */
#include "game/map_editor/interface/inventory.h"

#include "control/lookup.h"
#include "core/text/format.h"
#include "game/application/maps/course.h"
#include "game/current_game.h"
#include "game/map/blocks/block_info.h"
#include "game/map/catalog/catalog.h"
#include "game/map/catalog/collection.h"
#include "game/map/catalog/collector_list.h"
#include "game/map/document/challenge.h"
#include "game/map_editor/decals/map_decals.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/script/plugins.h"
#include "game/map_editor/tools/tools.h"
#include "game/menus/list_rows.h"

#include <algorithm>

// The names stand in the order of EInventory, whose values index m_Pages. A new page needs its
// name at the same index: a gap would be a null pointer, from which no string_view can be made.
static constexpr const char* kPageFrames[CEditorInventory::kPageCount] = {
    "FrameInventoryArticlesBlocks",      "FrameInventoryArticlesTerraform", "FrameInventoryArticlesObjects",
    "FrameInventoryArticlesMacroBlocks", "FrameInventoryArticlesDecals",    "FrameInventoryArticlesMacroDecals",
    "FrameInventoryArticlesTraffic",     "FrameInventoryArticlesPlugins",
};

// Follows first children down to an article: Roads/Curves/Bend gives Bend. It does not go back to
// siblings, so the result is null if this way ends in null.
static CGameCtnArticle* FindFirstArticle(const CGameCtnArticleNode& root)
{
    const CGameCtnArticleNode* node = &root;
    while (node && node->IsDirectory()) node = static_cast<const CGameCtnArticleNodeDirectory*>(node)->GetChild(0);
    return node ? node->Article.Get() : nullptr;
}

// On the simple screen, the list of directories stands in for the page of blocks, and the usual
// frame for blocks becomes the first panel, which shows the content of a directory.
CEditorInventory::CEditorInventory(CGameCtnEditorCommon& editor, CControlContainer* screen, bool isSimple)
    : m_Editor(editor), m_IsSimple(isSimple)
{
    for (u32 i = 0; i < kPageCount && !isSimple; ++i) m_Pages[i] = FindPanel(screen, kPageFrames[i]);
    if (isSimple) {
        m_Pages[0] = FindPanel(screen, "FrameInventoryDirectories");
        m_DirectoryPanels[0] = FindPanel(screen, "FrameInventoryArticlesBlocks");
    } else {
        m_DirectoryPanels[0] = FindPanel(screen, "FrameInventoryArticlesSubDir1");
        m_DirectoryPanels[1] = FindPanel(screen, "FrameInventoryArticlesSubDir2");
    }
    // Each page needs a root from the start, because Show and MarkPlugin use it without a check
    // for null.
    for (SPanel& page : m_Pages) page.Directory = new CGameCtnArticleNodeDirectory;
    // The stock is read once. Limited editors offer this list from then on, so a block that enters
    // the map's stock later does not appear in this inventory.
    m_Stock = TakeStock();
}

// Puts the panels back to where the screen's file has them, because the screen stays loaded, and the next editor reads
// these places from it.
CEditorInventory::~CEditorInventory()
{
    for (const SPanel& panel : m_DirectoryPanels) PlaceFrame(panel, panel.PlaceInFile);
}

CEditorInventory::SPanel CEditorInventory::FindPanel(CControlContainer* screen, std::string_view frame) const
{
    CControlBase* const found = FindControlByName(screen, frame);
    SPanel panel{ .Frame = found, .List = FindNamed<CControlListCard>(found, "ListCardArticles") };
    auto* const parent = found ? dynamic_cast<CControlFrame*>(found->GetParent()) : nullptr;
    // Must be read before the panel is moved. PlacePanel counts from this place and not from the
    // current one, so repeated moves do not add up.
    if (parent) panel.PlaceInFile = parent->GetChildPlace(parent->FindIndex(found));
    return panel;
}

// The articles of each page.

// Returns the articles of the blocks in the map's BlockStock. Sets their NbAvailableMax and NbAvailableCurrent to the
// number of such blocks that the map allows. In a puzzle, NbAvailableCurrent then counts how many are left.
CEditorInventory::FArticles CEditorInventory::TakeStock() const
{
    const CGameCtnChallenge* const map = m_Editor.Challenge.Get();
    FArticles articles;
    if (!map || !map->BlockStock || !map->Collection) return articles;
    for (const CGameCtnCollectorList::SStock& entry : map->BlockStock->Stocks)
        if (CGameCtnArticle* const article = map->Collection->FindBlockInfoArticle(entry)) {
            article->NbAvailableMax = article->NbAvailableCurrent = entry.Count;
            articles.emplace_back(article);
        }
    return articles;
}

CEditorInventory::FArticles CEditorInventory::GetArticles(EInventory page) const
{
    if (m_Editor.IsPuzzleOrSimple()) return page == EInventory::Blocks ? m_Stock : FArticles();
    const CGameCtnCollection& collection = *m_Editor.Challenge->Collection;
    const auto choose = [](const FArticles& all, auto isIt) {
        FArticles chosen;
        std::ranges::copy_if(all, std::back_inserter(chosen),
                             [&](const auto& article) { return !article->Desc.IsInternal && isIt(*article); });
        return chosen;
    };
    const auto chooseItems = [&](auto isIt) {
        FArticles items = choose(collection.ArticleObjectInfoList, isIt);
        const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
        const CGameCtnChapter* const common =
            catalog ? catalog->FindChapterByCollection(catalog->CommonCollectionId) : nullptr;
        // If the map's own collection is the common one, its items are in the list already and
        // would appear twice.
        if (!common || common->CollectionId == collection.CollectionId) return items;
        const FArticles others = choose(common->GetArticles(), isIt);
        items.insert(items.end(), others.begin(), others.end());
        return items;
    };
    const auto isAny = [](const CGameCtnArticle&) { return true; };
    switch (page) {
    case EInventory::Blocks:
        return choose(collection.ArticleBlockInfoList, std::mem_fn(&CGameCtnArticle::IsPlainBlock));
    case EInventory::Terrain:
        return choose(collection.ArticleBlockInfoList, std::mem_fn(&CGameCtnArticle::IsTerrainBlock));
    case EInventory::Items:
        return chooseItems(std::mem_fn(&CGameCtnArticle::IsOrnament));
    case EInventory::Traffic:
        return chooseItems(std::mem_fn(&CGameCtnArticle::IsNonOrnamentItem));
    case EInventory::Macroblocks:
        return choose(collection.ArticleMacroBlockInfoList, isAny);
    case EInventory::MacroDecals:
        return choose(collection.ArticleMacroDecalsList, isAny);
    default:
        return {};
    }
}

void CEditorInventory::Fill()
{
    if (!m_Editor.Challenge || !m_Editor.Challenge->Collection) return;
    for (const EInventory page : { EInventory::Blocks, EInventory::Terrain, EInventory::Macroblocks, EInventory::Items,
                                   EInventory::Traffic, EInventory::MacroDecals })
        FillPage(page, GetArticles(page));
}

void CEditorInventory::FillPage(EInventory page, const FArticles& articles)
{
    SPanel& panel = m_Pages[u32(page)];
    // Stores the new articles and compares the former ones with them in one step. If they are
    // equal, the tree stays, and so do the directories that the user has opened.
    if (std::exchange(panel.PageArticles, articles) == articles) return;
    panel.Directory = new CGameCtnArticleNodeDirectory;
    CGameCtnArticleNodeDirectory& root = *panel.Directory;
    // The simple screen groups blocks by amount. Terrain and plug-ins form a flat list, and other
    // pages follow the paths of their articles.
    if (page == EInventory::Blocks && m_IsSimple)
        AddByAmountInStock(root, articles);
    else
        for (const auto& article : articles)
            if (page == EInventory::Terrain || page == EInventory::Plugins)
                root.AddArticle(*article), article->ShortcutString = Grouped(u32(root.ChildNodes.size()));
            else
                AddByPagePath(root, *article);
    // Another page gets its list when Show turns to it. On the current one, open panels still
    // refer to directories of the former tree, so they close before the new root is drawn.
    if (page != m_Page) return;
    ClosePanelsFrom(1);
    FillList(0);
}

// Creates missing directories on the way. With two panels, an article of Roads/Curves/Wide/Left
// ends up in Curves, as there is no panel for the rest. Empty names are skipped before the depth
// is counted.
void CEditorInventory::AddByPagePath(CGameCtnArticleNodeDirectory& root, CGameCtnArticle& article) const
{
    CGameCtnArticleNodeDirectory* directory = &root;
    u32 depth = 0; // counts the directories on the way to the article; only kSubPanels panels can show them
    for (const CFastString& name : article.PagePath)
        if (!name.empty() && depth++ < kSubPanels) directory = &directory->EnsureDirectory(name, article);
    directory->AddArticle(article);
    article.ShortcutString = Grouped(u32(directory->ChildNodes.size()));
}

// Sorts articles into directories by their NbAvailableCurrent: up to 19, up to 39, and so on.
void CEditorInventory::AddByAmountInStock(CGameCtnArticleNodeDirectory& root, FArticles articles) const
{
    // Sorting first creates the directories in the order of their numbers: 19 goes to directory 1,
    // 20 to 2 and 999 to 50. The list is a copy, so the caller's order is kept.
    std::ranges::stable_sort(articles, {}, [](const auto& article) { return article->NbAvailableCurrent; });
    for (const auto& article : articles)
        root.EnsureDirectory(std::to_string(article->NbAvailableCurrent / 20 + 1), *article).AddArticle(*article);
}

// Returns whether the stock may be changed, not whether it did change: taking from 0 or adding to
// 999 still returns true. The amount goes to the article, the map's BlockStock and the text of the
// row.
bool CEditorInventory::ChangeStock(CGameCtnArticle* article, bool adds)
{
    constexpr u32 kMax = 999;
    if (!article || !article->IsBlockInfo()) return false;
    if (m_Editor.IsPuzzleOrSimple()) return false; // users of limited editors cannot change the stock
    u32& amount = article->NbAvailableCurrent;
    // The amount is unsigned, so taking from 0 would wrap to a huge number. Adding -1 relies on
    // the same wrapping: 5 becomes 4.
    if (adds ? amount < kMax : amount > 0) amount += adds ? 1 : -1;
    article->NbAvailableMax = amount;
    if (CGameCtnChallenge* const map = m_Editor.Challenge.Get(); map && map->BlockStock) {
        // Taken before SetCount to have something to compare with. At a limit the count stays the
        // same, and the map is not marked as changed.
        const SMapRules former(*map);
        map->BlockStock->SetCount(article->Ident, s32(amount));
        if (SMapRules(*map) != former) m_Editor.MarkChanged(CGameCtnEditorCommon::EChange::Rules);
    }
    article->UpdateAmountString({ .Current = true, .Max = true });
    return true;
}

// Showing a page and its lists.

CGameCtnArticleNodeDirectory* CEditorInventory::GetRoot(EInventory page) const
{
    return u32(page) < kPageCount ? m_Pages[u32(page)].Directory.Get() : nullptr;
}

CGameCtnArticle* CEditorInventory::GetSelected(EInventory page) const
{
    return u32(page) < kPageCount ? m_Selected[u32(page)].Get() : nullptr;
}

// Without a selection, the current page falls back on the first article of its deepest open
// directory, since the last open panel in the loop wins. Other pages have no fallback, because the
// panels do not show their directories.
CGameCtnArticle* CEditorInventory::GetSelectedOrFirstInDirectory(EInventory page) const
{
    if (CGameCtnArticle* const selected = GetSelected(page); selected || page != m_Page) return selected;
    const CGameCtnArticleNode* node = nullptr;
    for (const SPanel& panel : m_DirectoryPanels)
        if (panel.Directory) node = panel.Directory.Get();
    return node ? FindFirstArticle(*node) : nullptr;
}

// Returns null beyond the last panel or while no page is current. Opening a directory relies on
// this to stop at the last level.
CEditorInventory::SPanel* CEditorInventory::GetPanel(u32 level)
{
    if (u32(m_Page) >= kPageCount || level > kSubPanels) return nullptr;
    return level == 0 ? &m_Pages[u32(m_Page)] : &m_DirectoryPanels[level - 1];
}

void CEditorInventory::Show(EInventory page)
{
    const bool showsAmounts = m_Editor.ShowsBlockStock || m_Editor.Map.Kind == CGameCtnEditorCommon::EMapEditor::Puzzle;
    if (m_IsSimple && page != EInventory::Blocks) return; // a simple screen has only the page of blocks
    if (page == m_Page && showsAmounts == m_ShowsAmounts) return;
    m_ShowsAmounts = showsAmounts;
    ClosePanelsFrom(1);
    m_Page = page;
    // The simple screen only shows its list of directories if there are several.
    const bool hasChoice = !m_IsSimple || m_Pages[0].Directory->ChildNodes.size() > 1;
    for (u32 i = 0; i < kPageCount; ++i) SetControlVisible(m_Pages[i].Frame.Get(), hasChoice && i == u32(page));
    // FillList finds its panel through m_Page, so this has to come after the page is set.
    FillList(0);
}

// Describes the model of a block for its row. Only the name is known as long as the model is not loaded.
static std::optional<SArticleRow::SBlockModel> DescribeBlock(CGameCtnArticle& article)
{
    using EShape = SArticleRow::EShape;
    if (!article.IsBlockInfo()) return {};
    SArticleRow::SBlockModel block{ .Name = article.Ident.Id };
    auto* const model = static_cast<CGameCtnBlockInfo*>(article.GetCollector(true));
    if (!model) return block;
    const CGameCtnZone* const zone = model->IsTerrain() ? model->ZoneLink.Get() : nullptr;
    block.Shape = model->GetKind() == EBlockKind::Road       ? EShape::Road
                  : model->GetKind() == EBlockKind::RectAsym ? EShape::Rectangle
                  : zone && zone->IsLargeZone                ? EShape::Large
                                                             : EShape::Other;
    block.HasPillars = std::ranges::any_of(model->GetVariants(), &CGameCtnBlockInfoVariant::HasPillarUnits);
    block.IsUnderground = std::ranges::any_of(model->GetVariants(), &CGameCtnBlockInfoVariant::IsAllUnderground);
    block.WayPointType = u32(model->WayPointType);
    block.ProdState = u32(model->ProdState);
    block.ReplacesOtherBlocks = model->HasReplacementUnits();
    block.Stats = model->GetStatsTextWide();
    return block;
}

// The callbacks of a row receive just an index, so the level is built into them as a template
// parameter. Each child node gets exactly one row, even without an article, because the index is
// later used to look up the child.
template <u32 level> void CEditorInventory::FillRows(SPanel& panel)
{
    const bool isPlugins = m_Page == EInventory::Plugins;
    const bool isCounted = m_Page == EInventory::Blocks || m_Page == EInventory::Terrain;
    std::vector<SArticleRow> rows;
    for (const auto& node : panel.Directory->ChildNodes) {
        CGameCtnArticle* const article = node->Article.Get();
        const SArticleRow::EKind kind = node->IsDirectory() ? SArticleRow::Directory
                                        : isPlugins         ? SArticleRow::File
                                                            : SArticleRow::Collector;
        rows.push_back(
            { article, kind, article && kind == SArticleRow::Collector ? DescribeBlock(*article) : std::nullopt });
    }
    FillArticleRows(*panel.List, rows,
                    { .Select = { *this, &CEditorInventory::OnSelect<level> },
                      .GainFocus = { *this, &CEditorInventory::OnFocus<level> },
                      .Remove = { *this, &CEditorInventory::OnDeleteArticle<level> },
                      .Add = { *this, &CEditorInventory::OnAdd<level> },
                      .Sub = { *this, &CEditorInventory::OnTakeFromStock<level> } },
                    { .HasAmount = m_ShowsAmounts && isCounted, .HasRemove = m_Page == EInventory::Macroblocks });
}

void CEditorInventory::FillList(u32 level)
{
    SPanel* const panel = GetPanel(level);
    if (!panel || !panel->List || !panel->Directory) return;
    if (level == 0)
        FillRows<0>(*panel);
    else if (level == 1)
        FillRows<1>(*panel);
    else
        FillRows<2>(*panel);
    for (u32 i = 0; i < panel->Directory->ChildNodes.size(); ++i)
        if (const CGameCtnArticle* const article = GetArticle(level, i); article && IsMarked(*article))
            panel->List->SelectCard(i);
}

// Returns whether an article is marked in its list. Plug-ins are marked while they are open, no matter who opened them.
bool CEditorInventory::IsMarked(const CGameCtnArticle& article) const
{
    return m_Page == EInventory::Plugins ? m_Editor.PluginManager->IsOpen(article.Name)
                                         : &article == GetSelected(m_Page);
}

// Directories.

void CEditorInventory::ToggleDirectory(u32 level, u32 index)
{
    SPanel *const parent = GetPanel(level), *const panel = GetPanel(level + 1);
    CGameCtnArticleNodeDirectory* const directory = parent ? parent->Directory->GetChildDirectory(index) : nullptr;
    if (!panel || !directory) return;
    const bool isOpen = panel->Directory.Get() == directory;
    // If the focus has opened the directory, the first click is used up by clearing the flag. The
    // next one closes it.
    if (isOpen && std::exchange(panel->IsOpenByFocus, false)) return;
    ClosePanelsFrom(level + 1);
    if (isOpen) return;
    // Has to precede PlacePanel, which counts the children of this directory, and FillList, which
    // draws them.
    panel->Directory = directory;
    PlacePanel(*panel, *parent, index);
    SetControlVisible(panel->Frame.Get(), true);
    if (panel->List) panel->List->SetCurrentPage(0); // the list may still be at a later page of the last directory
    FillList(level + 1);
}

// Deeper panels close too, since their directories lie inside this one. The level must be at least
// 1, because level - 1 is the index. The selection stays.
void CEditorInventory::ClosePanelsFrom(u32 level)
{
    for (; level <= kSubPanels; ++level) {
        m_DirectoryPanels[level - 1].Directory = {};
        m_DirectoryPanels[level - 1].IsOpenByFocus = false;
        SetControlVisible(m_DirectoryPanels[level - 1].Frame.Get(), false);
    }
}

void CEditorInventory::PlaceFrame(const SPanel& panel, const GmIso4& place)
{
    auto* const parent = panel.Frame ? dynamic_cast<CControlFrame*>(panel.Frame->GetParent()) : nullptr;
    if (parent) parent->SetChildPlace(parent->FindIndex(panel.Frame.Get()), place);
}

// Places a panel so that its first row is level with the directory, but not so low that its last row leaves the
// inventory.
void CEditorInventory::PlacePanel(const SPanel& panel, const SPanel& parent, u32 row) const
{
    constexpr u32 kRows = 15;
    if (!parent.List || m_IsSimple) return;
    const u32 count = std::min(u32(panel.Directory->ChildNodes.size()), kRows);
    GmIso4 place = panel.PlaceInFile;
    // A smaller y is further down. For a directory of 2 children in row 14, min(14, 13) moves the
    // panel down 13 rows, so both children fit. With 15 children or more, it stays at the top. Row
    // 16 counts as row 1 of the second page.
    place.Transl.y -= float(std::min(row % kRows, kRows - count)) * std::max(parent.List->GridSize.y, 0.f);
    PlaceFrame(panel, place);
}

// Selecting articles.

CGameCtnArticle* CEditorInventory::GetArticle(u32 level, u32 index)
{
    const SPanel* const panel = GetPanel(level);
    const auto* const node = panel && panel->Directory ? panel->Directory->GetChildArticle(index) : nullptr;
    return node ? node->Article.Get() : nullptr;
}

void CEditorInventory::SelectOrOpenRow(u32 level, u32 index)
{
    CGameCtnArticle* const article = GetArticle(level, index);
    if (!article) {
        ToggleDirectory(level, index);
        // On the page of decals, the user then places the selected decal or, if none is selected, the first one of the
        // open directory.
        if (m_Page == EInventory::Decals) ApplyCurrentDecal(m_Editor);
        return;
    }
    // An article was found, so GetPanel has accepted m_Page, and it is a valid index here.
    m_Selected[u32(m_Page)] = article;
    // A plug-in is opened or closed. No card is selected here, because its mark depends on whether
    // the plug-in is open.
    if (m_Page == EInventory::Plugins) return m_Editor.PluginManager->Toggle(article->Name);
    if (SPanel* const panel = GetPanel(level); panel->List) panel->List->SelectCard(index);
    m_Editor.OnArticleChosen();
}

// Opens the directory that gets the focus, unless an article is selected. Does nothing on the simple screen.
template <u32 level> void CEditorInventory::OnFocus(u32 index)
{
    const SPanel* const panel = GetPanel(level);
    SPanel* const next = GetPanel(level + 1);
    const auto* const directory = panel && panel->Directory ? panel->Directory->GetChildDirectory(index) : nullptr;
    // A directory that is open already must be left out, because ToggleDirectory would close it.
    if (m_IsSimple || !directory || !next || next->Directory.Get() == directory || GetSelected(m_Page)) return;
    ToggleDirectory(level, index);
    // Set after the call, because ToggleDirectory closes the panels first, which clears the flag.
    next->IsOpenByFocus = true;
}

template <u32 level> void CEditorInventory::OnAdd(u32 index)
{
    CGameCtnArticle* const article = GetArticle(level, index);
    if (article && m_Page == EInventory::Plugins)
        m_Editor.PluginManager->ChooseToEdit(article->Name);
    else
        ChangeStock(article, true);
}

template <u32 level> void CEditorInventory::OnDeleteArticle(u32 index)
{
    if (CGameCtnArticle* const article = GetArticle(level, index)) AskDeleteArticle(m_Editor, *article);
}

// The deepest open panel takes the row. The level is compared before it is lowered, so the
// unsigned count ends after 0 and the loop still visits the page itself.
void CEditorInventory::ChooseRow(u32 index)
{
    for (u32 level = kSubPanels + 1; level-- > 0;)
        if (const SPanel* const panel = GetPanel(level); panel && panel->Directory)
            return SelectOrOpenRow(level, index);
}

// Goes back one step per call. With Bend selected in Roads/Curves, the first call closes Curves,
// the second Roads, the third drops the selection, and the fourth returns false. The simple screen
// keeps its directory open.
bool CEditorInventory::CloseDirectoryOrDeselect()
{
    for (u32 level = m_IsSimple ? 0 : kSubPanels; level > 0; --level)
        if (m_DirectoryPanels[level - 1].Directory) return ClosePanelsFrom(level), true;
    if (!GetSelected(m_Page)) return false;
    m_Selected[u32(m_Page)] = nullptr;
    if (const SPanel* const panel = GetPanel(0); panel->List) panel->List->DeselectAllCards();
    return true;
}

bool CEditorInventory::SelectArticle(EInventory page, const SGameCtnIdentifier& ident)
{
    const CGameCtnArticleNodeDirectory* const root = GetRoot(page);
    const CGameCtnArticleNode* const node = root ? root->FindArticle(ident) : nullptr;
    if (!node) return false;
    SetSelected(page, node->Article.Get());
    return true;
}

// Null deselects. Filling each level again brings the marks up to date; FillList skips closed
// panels.
void CEditorInventory::SetSelected(EInventory page, CGameCtnArticle* article)
{
    m_Selected[u32(page)] = article;
    if (page != m_Page) return;
    for (u32 level = 0; level <= kSubPanels; ++level) FillList(level);
}

void CEditorInventory::SelectFirst(EInventory page)
{
    const CGameCtnArticleNode* const root = GetRoot(page);
    if (CGameCtnArticle* const first = root ? FindFirstArticle(*root) : nullptr) m_Selected[u32(page)] = first;
    if (page != m_Page) return;
    FillList(0);
    // The simple screen may hide its list of directories, so the first one is opened here. The
    // check keeps ToggleDirectory from closing it if it is open.
    if (m_IsSimple && !m_DirectoryPanels[0].Directory) ToggleDirectory(0, 0);
}

// Also works while another page is current. It searches the root alone, since FillPage puts
// plug-ins directly into it. A card is toggled just when its mark differs, so repeating a call
// changes nothing.
void CEditorInventory::MarkPlugin(const CFastStringInt& name, bool isOpen)
{
    const SPanel& page = m_Pages[u32(EInventory::Plugins)];
    for (u32 i = 0; page.List && i < page.Directory->ChildNodes.size(); ++i) {
        const CGameCtnArticle* const article = page.Directory->ChildNodes[i]->Article.Get();
        if (article && article->Name == name && page.List->IsCardSelected(i) != isOpen)
            page.List->ToggleCardSelection(i);
    }
}
