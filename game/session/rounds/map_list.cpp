#include "game/session/rounds/map_list.h"

#include "core/commands/cmd_buffer_core.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/map/catalog/catalog.h"
#include "game/map/collection_names.h"
#include "game/map/lists/map_info_cache.h"
#include "game/session/ctn_network.h"
#include "game/session/listener.h"
#include "game/session/mode_script/playground_script.h"
#include "game/session/rounds/pack_mask.h"
#include "game/session/tools/mode_settings.h"
#include "game/user_folders.h"
#include "platform/text.h"
#include "system/fids.h"

#include <algorithm>
#include <set>

static u32 GetMapListNow() { return CMwCmdBufferCore::s_Instance->Timer.NowMs; }

// Returns whether the loaded title has the environment of the map.
static bool IsOfTitle(const CGameCtnChallengeInfo& map)
{
    if (!CurrentGame().Title) return true;
    const CGameCtnChapter* const chapter = CurrentGame().Catalog->FindChapterByCollection(map.MapIdent.Collection);
    return chapter && chapter->Unlocked;
}

void CGameMapList::Set(std::vector<SMap> maps)
{
    std::erase_if(maps, [](const SMap& map) { return !IsOfTitle(*map.Info); });
    m_Maps = std::move(maps);
    m_NextIndex = 0;
    m_ListTime = GetMapListNow();
    m_IsPackMaskKnown = m_HasAllMaps = false;
    m_Title = m_Session.App ? m_Session.App->GetCurrentTitleId() : CMwId();
    if (m_Session.ServerInfo) m_Session.ServerInfo->UpgradeInfoLevel(EServerInfoUpdate::Settings);
}

void CGameMapList::UseAllUnlessChosen()
{
    if (!m_Session.App) return;
    CGameCtnApp& app = *m_Session.App;
    if (!m_Maps.empty() && !m_HasAllMaps && m_Title == app.GetCurrentTitleId()) return;
    // While the server runs, a tool may have given it another mode than that of the title.
    const CScript* const running =
        m_Session.IsHosting && m_Session.ModeScript ? m_Session.ModeScript->GetCompiledScript() : nullptr;
    const auto types =
        running ? ListMapTypes(app, running) : LoadModeScriptInfo(app, app.Flow->NetworkModeScriptName).Info.MapTypes;
    UserFolders().Refresh(kMapsFolder, true);
    MapInfoCache().RefreshCache();
    std::vector<SMap> maps;
    std::set<u32> uids; // so that a map which lies twice on the disk is played only once
    for (const CMwNodRef<CGameFid>& item : MapInfoCache().GetInfos()) {
        auto& map = static_cast<CGameCtnChallengeInfo&>(*item);
        const auto isItsType = [&](const CFastStringInt& type) { return EqualsNoCase(type, map.MapType); };
        const bool isReady = map.GetFid() && map.Kind != EMapKind::InProgress && !map.HasOldLightMap && IsOfTitle(map);
        if (isReady && (types.empty() || std::ranges::any_of(types, isItsType)) &&
            uids.insert(map.MapIdent.Id.Value).second)
            maps.push_back({ &map });
    }
    if (maps.empty() && m_Session.IsHosting) return; // a new version of the only map may still be on its way
    Set(std::move(maps));
    m_HasAllMaps = true;
}

s32 CGameMapList::Find(CMwId uid) const
{
    const auto found = std::ranges::find(m_Maps, uid, [](const SMap& map) { return map.Info->MapIdent.Id; });
    return found == m_Maps.end() ? -1 : s32(found - m_Maps.begin());
}

const CGameServerMaps::SMap* CGameMapList::GetNextMap() const
{
    return m_Maps.empty() ? nullptr : &m_Maps[m_NextIndex % m_Maps.size()];
}

void CGameMapList::SetNextIndex(u32 index)
{
    if (m_Maps.empty() || index == 0xFFFFFFFF || index % m_Maps.size() == m_NextIndex) return;
    m_NextIndex = u32(index % m_Maps.size());
    NextChosenTime = GetMapListNow();
}

// Reads the map again if its file has changed, because its owner may have put a new version over it. Returns false if
// there was nothing new to read.
static bool ReadAnew(CGameCtnChallengeInfo& map)
{
    CSystemFid* const file = map.GetFid();
    if (!file || map.IsFileUnchanged() || map.IsFileGone()) return false;
    // This call reads the file into `map` if the cache of maps holds that.
    MapInfoCache().GetOrCreateForFid(*file);
    if (!map.IsFileUnchanged()) map.ReadFromFid(*file);
    return true;
}

CMwNodRef<CGameCtnChallengeInfo> CGameMapList::TakeNext()
{
    // Looks for new maps after the last one, because tools can upload maps while the server runs.
    if (m_HasAllMaps && m_NextIndex >= m_Maps.size()) UseAllUnlessChosen();
    for (size_t i = 0; i < m_Maps.size(); ++i) {
        const CMwNodRef<CGameCtnChallengeInfo> map = GetNextMap()->Info;
        m_NextIndex = u32(m_NextIndex % m_Maps.size()) + 1;
        NextChosenTime = GetMapListNow();
        if (ReadAnew(*map)) {
            m_ListTime = NextChosenTime;
            m_IsPackMaskKnown = false;
        }
        if (map->MapIdent.Id.IsAssigned() && IsOfTitle(*map) && m_Session.CheckMapSize(map->GetFid()).empty())
            return map;
    }
    return {};
}

void CGameMapList::NotifyListener()
{
    constexpr u32 kQuiet = 50; // in ms: how long nothing may change before the listener is told
    const u32 now = GetMapListNow(), latest = std::max(NextChosenTime, m_ListTime);
    if (latest <= m_ToldTime || now - latest <= kQuiet) return;
    const bool areMapsChanged = m_ListTime > m_ToldTime;
    m_ToldTime = now;
    if (m_Session.EventListener && !m_Maps.empty())
        m_Session.EventListener->OnMapListOrNextMapChanged(s32(GetCurrentServerMap()), u32(m_NextIndex % m_Maps.size()),
                                                           areMapsChanged);
}

u32 CGameMapList::GetCurrentServerMap() const { return u32(std::max(Find(m_Session.GetCtnServerInfo().MapUid), 0)); }

static SPackMask GetPackMaskOf(const CGameCtnChallengeInfo& map)
{
    return map.PackMask == SPackMask() ? PackMaskFromName(GetCollectionName(map.MapIdent.Collection)) : map.PackMask;
}

void CGameMapList::UpdatePackMask(CGameCtnNetServerInfo& server)
{
    if (std::exchange(m_IsPackMaskKnown, true)) return;
    SPackMask all = {};
    const CGameCtnChallengeInfo* first = nullptr;
    bool areSame = true;
    for (const SMap& map : m_Maps) {
        if (!IsOfTitle(*map.Info)) continue; // such a map is never played, see TakeNext
        if (!first) first = map.Info.Get();
        const SPackMask mask = GetPackMaskOf(*map.Info);
        areSame &= mask == GetPackMaskOf(*first);
        for (size_t i = 0; i < all.size(); ++i) all[i] |= mask[i];
    }
    server.PackMask = { all[0] | u64(all[1]) << 32, all[2] | u64(all[3]) << 32 };
    server.PackMaskName = areSame && first ? GetCollectionName(first->MapIdent.Collection) : PackMaskNameFromMask(all);
}

bool CGameMapList::HasPlayground() const { return m_Session.App && m_Session.App->CurrentPlayground; }
