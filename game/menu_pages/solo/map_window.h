#pragma once

#include "platform/types.h"

#include <algorithm>

// The part of a group's maps that lies in the grid: up to three pages side by side, so that one page can slide to the
// next. If the group has more than three pages, the player sees the middle one of those in the grid. Otherwise all
// pages of the group stay in the grid.
struct SMapWindow {
    SMapWindow(u32 cellCount, u32 mapCount, u32 page)
        : MapsPerPage(std::max(cellCount / 3, 1u)), PageCount((mapCount + MapsPerPage - 1) / MapsPerPage),
          Page(std::min(page, std::max(PageCount, 1u) - 1)),
          First(PageCount > 3 ? (s32(Page) - 1) * s32(MapsPerPage) : 0)
    {
    }
    u32 GetSeenPageInGrid() const { return PageCount > 3 ? 1 : Page; }
    bool IsSeen(u32 cell) const { return cell / MapsPerPage == GetSeenPageInGrid(); }

    const u32 MapsPerPage, PageCount, Page;
    const s32 First; // index of the map in the first cell; negative if the first cells are empty
};
