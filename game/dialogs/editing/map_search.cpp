/*
 * The constructor and Find fold case in the same way, and `m_MapEnds` turns the position of a hit
 * back into the index of a map.
 */
#include "game/dialogs/editing/map_search.h"

#include "game/map/lists/challenge_info.h"
#include "platform/text.h"
#include "plug/font/text_state.h"
#include "system/fids.h"

CMapSearch::CMapSearch(std::span<const CMwNodRef<CGameFid>> maps)
{
    m_MapEnds.reserve(maps.size());
    for (const CMwNodRef<CGameFid>& map : maps) {
        const CFastString id = static_cast<const CGameCtnChallengeInfo&>(*map).MapIdent.Id.GetText();
        m_NamesAndIds += ToUtf8(FoldCase(StripStyleCodes(map->Name) + u'\0' + Widen(id) + u'\0'));
        m_MapEnds.push_back(m_NamesAndIds.size());
    }
}

std::vector<u32> CMapSearch::Find(std::u16string_view text) const
{
    std::vector<u32> found;
    const std::string folded = ToUtf8(FoldCase(text));
    u32 map = 0;
    // Continues after the map just found, so that none is listed twice: with ends 10 and 25, a hit
    // at 3 resumes at 10.
    for (size_t at = 0; at < m_NamesAndIds.size() && (at = m_NamesAndIds.find(folded, at)) != folded.npos;
         at = m_MapEnds[map]) {
        while (m_MapEnds[map] <= at) ++map;
        found.push_back(map);
    }
    return found;
}
