#pragma once

#include "game/files/game_fid.h"

// Looks for what a player types in the names and ids of many maps: for each letter in all of them, so they lie side by
// side.
class CMapSearch {
public:
    CMapSearch() = default;
    explicit CMapSearch(std::span<const CMwNodRef<CGameFid>> maps);

    // The places of those that have the text somewhere, without regard to case and style codes.
    std::vector<u32> Find(std::u16string_view text) const;

private:
    std::string m_Names;        // and ids, each with a zero behind it
    std::vector<size_t> m_Ends; // of each map's
};
