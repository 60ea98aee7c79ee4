#pragma once

#include "core/commands/routine.h"
#include "game/menus/list_rows.h"
#include "game/menus/menus_part.h"

struct SServerMap {
    CFastStringInt Name;
    CFastString AuthorLogin;
};

// Lets the player choose the next map of a server, or a map to jump to. The buttons say whether the player decides
// alone (`decidesAlone`), or has the others vote about it.
class CMapListDialog : public CGameMenusPart {
    MW_PART(CMapListDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    struct SChoice {
        enum EAction { None, SetNextMap, JumpToMap } Action = None;
        u32 Map = 0;
    };
    // Returns the action None if the player chooses no map within `timeLimitMs`.
    static CMwRoutineOf<SChoice> DialogMapList(CMwNodRef<CGameCtnMenus> menus, std::vector<SServerMap> maps,
                                               bool decidesAlone, u32 timeLimitMs);

private:
    void Fill(std::vector<SServerMap> maps, bool decidesAlone);
    void OnSelect(u32 index);

    std::vector<SServerMap> m_Maps;
    std::optional<u32> m_Selected;
};
