#pragma once

#include "game/application/server_request.h"
#include "game/online/ctn_server_info.h"

class CGameCtnNetwork;

// The maps that a server plays, one after the other and from the start again.
class CGameMapList final : public CGameServerMaps {
public:
    explicit CGameMapList(CGameCtnNetwork& session) : m_Session(session) {}

    // Replaces the list; the first map comes next. Leaves out maps of an environment that the loaded title lacks,
    // because TakeNext would skip them.
    void Set(std::vector<SMap> maps);
    // Unless `Set` has chosen maps for the loaded title, puts all maps on the list that suit the mode and the title of
    // the server, as they are on the disk now.
    void UseAllUnlessChosen();
    const std::vector<SMap>& Get() const { return m_Maps; }
    s32 Find(CMwId uid) const; // the index of the map in the list, or -1

    u32 GetNextIndex() const { return m_NextIndex; } // after the last map, this is the number of maps
    const SMap* GetNextMap() const;                  // null without maps
    void SetNextIndex(u32 index);
    // Returns the next map. Skips maps without a uid, those that are too large to be sent to players, and those of an
    // environment that the loaded title lacks: other players of the title may not have this environment. Returns null
    // if this leaves none.
    CMwNodRef<CGameCtnChallengeInfo> TakeNext();

    // Tells the session's listener what has changed, once nothing more has changed for a moment.
    void NotifyListener();

    std::vector<SMap> GetServerMaps() const override { return m_Maps; }
    u32 GetCurrentServerMap() const override;
    void UpdatePackMask(CGameCtnNetServerInfo& server) override;
    bool HasPlayground() const override;

    u32 NextChosenTime = 0; // in ms: when SetNextIndex or TakeNext last set the next map; 0: not yet

private:
    CGameCtnNetwork& m_Session;
    std::vector<SMap> m_Maps;
    u32 m_NextIndex = 0;
    u32 m_ListTime = 0, m_ToldTime = 0;
    bool m_IsPackMaskKnown = false;
    bool m_HasAllMaps = false; // UseAllUnlessChosen has made the list
    CMwId m_Title;             // the title that was loaded when the list was made
};
