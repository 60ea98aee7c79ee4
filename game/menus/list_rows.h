#pragma once

#include "control/lists/list_card.h"
#include "control/lists/list_item.h"
#include "game/files/game_fid.h"
#include "game/map/catalog/article.h"
#include "game/map/medals.h"

// Functions that get a list of cards fill it anew, with one row for each object. A row is a copy of one of the list's
// card models, made when the row is first seen. The row shows members of its object, and its buttons call the code that
// has filled the list. Controls that a model lacks are left out.

using CRowCall = CMwNodCall<u32>; // a call with the index of a row's object, or of a page

// The objects of any list of nodes. The list of cards keeps them alive.
struct SRowObjects : std::vector<CMwNodRef<CMwNod>> {
    template <class List> SRowObjects(const List& list)
    {
        for (const auto& object : list) emplace_back(object.Get());
    }
};

void FillFileRows(CControlListCard& list, const CGameFid::List& files, const CRowCall& select);

// Rows for list items.
using CControlListItems = CFastBuffer<CMwNodRef<CControlListItem>>;
// Also selects the rows whose items have `IsSelected`, or only the last of them if the list allows no more.
void FillListItemFileRows(CControlListCard& list, const CControlListItems& items, const CRowCall& select = {});
void FillInputRows(CControlListCard& list, const CControlListItems& items, const CRowCall& select);
void FillStr1Rows(CControlListCard& list, const CControlListItems& items, const CRowCall& select);
// The control "QuadSelected" marks the row `selected`, and is hidden in all other rows. With kNoPlace, no row is
// marked. Without `selected`, the control stays as it is in the card model.
void FillStrInt1Rows(CControlListCard& list, const CControlListItems& items, const CRowCall& select,
                     std::optional<u32> selected = {});
void FillPlayerNameRows(CControlListCard& list, const CControlListItems& items);

// A player in a ranking.
struct SRankingRow {
    CFastStringInt Rank, PlayerName, Score;
    std::optional<EMedal> Medal = {}; // none: the medal is hidden
    bool IsSelected = false;
};
void FillRankingRow(CControlBase& row, const SRankingRow& values, const CRowCall& select = {}, u32 index = 0);
void SetRowSelected(CControlBase& row, bool isSelected);

// Rows for objects with a member "Name". `turnPage` gets the index of the page that the list turns to.
void FillNamedRows(CControlListCard& list, const SRowObjects& objects, const CRowCall& select,
                   const CRowCall& turnPage);
// Like FillNamedRows, but selects the row `selected`, and shows the control "QuadIsGlobal" in the row `globalRow` only.
// Both can be kNoPlace, for no row.
void FillNamedRowsWithGlobal(CControlListCard& list, const SRowObjects& objects, u32 globalRow, u32 selected,
                             const CRowCall& select, const CRowCall& turnPage);

struct STrafficRowCalls {
    CRowCall Select, Remove, ChangeSpeed, Rename;
};
void FillTrafficRows(CControlListCard& list, const SRowObjects& elements, const STrafficRowCalls& calls);

// An entry of the inventory.
struct SArticleRow {
    enum EKind : u32 { Directory, Collector, File }; // each kind has a row model of its own
    enum class EShape { Other, Road, Rectangle, Large };
    struct SBlockModel {
        CMwId Name;
        EShape Shape = EShape::Other;
        u32 WayPointType = 3; // 3: no waypoint
        u32 ProdState = 3;    // an EProdState; 3: Release
        bool HasPillars = false, IsUnderground = false, ReplacesOtherBlocks = false;
        CFastStringInt Stats; // for the tool tip
    };

    CMwNodRef<CGameCtnArticle> Article;
    EKind Kind = Collector;
    std::optional<SBlockModel> Block = {}; // set for articles that stand for a block
};
struct SArticleRowCalls {
    CRowCall Select, GainFocus, LoseFocus, Remove, Add, Sub;
};
struct SArticleRowParts {
    bool HasAmount = false, HasRemove = false;
};
void FillArticleRows(CControlListCard& list, const std::vector<SArticleRow>& articles, const SArticleRowCalls& calls,
                     SArticleRowParts parts);
