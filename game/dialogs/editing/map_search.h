#pragma once

#include "game/files/game_fid.h"

// Finds the maps whose name or id contains a text. The names and ids of all maps lie side by side in one string, which
// makes the search fast.
class CMapSearch {
public:
    CMapSearch() = default;
    explicit CMapSearch(std::span<const CMwNodRef<CGameFid>> maps);

    // Returns the indices of the maps whose name or id contains `text`, without regard to case. Style codes in names
    // are skipped.
    std::vector<u32> Find(std::u16string_view text) const;

private:
    std::string m_NamesAndIds;     // the names and ids of all maps, each followed by a zero
    std::vector<size_t> m_MapEnds; // where the part of each map in `m_NamesAndIds` ends
};
