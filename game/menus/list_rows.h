#pragma once

#include "control/lists/list_card.h"
#include "control/lists/list_item.h"
#include "game/files/game_fid.h"
#include "game/map/catalog/article.h"
#include "game/map/medals.h"

// Fill lists of cards anew: one row for each object, made of a model of the list once it is seen. A row shows members
// of its object, and its buttons call the screen. What a model lacks is left out.

using CRowCall = CMwNodCall<u32>; // to the screen, with the index of the row's object

// The objects of any list of nodes. The rows hold them.
struct SRowObjects : std::vector<CMwNodRef<CMwNod>> {
    template <class List> SRowObjects(const List& list)
    {
        for (const auto& object : list) emplace_back(object.Get());
    }
};

void FillFileRows(CControlListCard& list, const CGameFid::List& files, const CRowCall& select);

// Of list items; the first also selects those that say so.
using CControlListItems = CFastBuffer<CMwNodRef<CControlListItem>>;
void FillListItemFileRows(CControlListCard& list, const CControlListItems& items, const CRowCall& select = {});
void FillInputRows(CControlListCard& list, const CControlListItems& items, const CRowCall& select);
void FillStr1Rows(CControlListCard& list, const CControlListItems& items, const CRowCall& select);
// The selected one shows it; without an index none does, and with none at all the rows stay as their model is.
void FillStrInt1Rows(CControlListCard& list, const CControlListItems& items, const CRowCall& select,
                     std::optional<u32> selected = {});
void FillPlayerNameRows(CControlListCard& list, const CControlListItems& items);

// One who has a place among others.
struct SRankingRow {
    CFastStringInt Rank, PlayerName, Score;
    std::optional<EMedal> Medal = {}; // none: nor a place for it
    bool IsSelected = false;
};
void FillRankingRow(CControlBase& row, const SRankingRow& values, const CRowCall& focus = {}, u32 index = 0);
void SetRowSelected(CControlBase& row, bool isSelected);

// Of objects with a member "Name". The second call gets the number of the page whenever that changes.
void FillNamedRows(CControlListCard& list, const SRowObjects& objects, const CRowCall& select,
                   const CRowCall& turnPage);
// One of them may be marked as global, and one selected.
void FillNamedRowsWithGlobal(CControlListCard& list, const SRowObjects& objects, u32 global, u32 selected,
                             const CRowCall& select, const CRowCall& turnPage);

struct STrafficRowCalls {
    CRowCall Select, Remove, ChangeSpeed, Rename;
};
void FillTrafficRows(CControlListCard& list, const SRowObjects& elements, const STrafficRowCalls& calls);

// An entry of the inventory.
struct SArticleRow {
    enum EKind : u32 { Directory, Collector, File }; // each has a row model of its own
    enum class EShape { Other, Road, Rectangle, Large };
    struct SBlockModel {
        CMwId Name;
        EShape Shape = EShape::Other;
        u32 WayPointType = 3; // none
        u32 ProdState = 3;    // released
        bool HasPillars = false, IsUnderground = false, HasReplacement = false;
        CFastStringInt Stats; // for the tool tip
    };

    CMwNodRef<CGameCtnArticle> Article;
    EKind Kind = Collector;
    std::optional<SBlockModel> Block = {}; // of an article that stands for one
};
struct SArticleRowCalls {
    CRowCall Select, GainFocus, LoseFocus, Remove, Add, Sub;
};
struct SArticleRowParts {
    bool HasAmount = false, HasRemove = false;
};
void FillArticleRows(CControlListCard& list, const std::vector<SArticleRow>& articles, const SArticleRowCalls& calls,
                     SArticleRowParts parts);
