#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "game/map/cells.h"
#include "game/map/terrain/zone.h"

// The ground of one column of cells, on a map or in a block model: the frontiers that lead to it from the void, and the
// zone that the column shows. Files name the zones by their ids. The collection that owns the zones finds them again.
class CGameCtnZoneGenealogy : public CMwNod {
    MW_CLASS(CGameCtnZoneGenealogy, CMwNod)

    static constexpr u32 kNoIndex = 0xFFFFFFFF;
    void OnArchiveRead() override { m_RemovedIds.clear(); }

    // The content as files hold it: with the ids of zones in place of pointers.
    struct SIds {
        CFastBuffer<CMwId> ZoneIds;
        CMwId CurrentZoneId;
        u32 CurrentIndex = kNoIndex;
        ECardinalDir Dir = kNorth;
    };
    // Where the collection lacks zones, the column shows other zones in their place. The original ids are kept, too,
    // and are saved again as long as nobody changes the column.
    SIds GetIdsToSave() const { return m_IdsToSave ? *m_IdsToSave : SIds{ ZoneIds, CurrentZoneId, CurrentIndex, Dir }; }
    void SetIds(SIds ids);
    void SetIdsToSave(SIds ids) { m_IdsToSave = std::make_unique<SIds>(std::move(ids)); }

    void Reset();
    void ClearZones(); // forgets the zones, but keeps their ids
    void AddZone(CGameCtnZoneFrontier& zone);
    void RemoveLastZone();
    void ReplaceFirstZone(CGameCtnZoneFrontier& zone);
    void RemoveFirstZone(bool rebase);
    void EnterLastChildZone();

    CGameCtnZoneFrontier* GetLastZone() const { return Zones.empty() ? nullptr : Zones.back(); }
    bool HasZones() const { return CurrentZone && !Zones.empty(); }
    bool IsCurrentFlat() const { return IsCurrent(ClassIdOf<CGameCtnZoneFlat>); }
    bool IsCurrentFrontier() const { return IsCurrent(ClassIdOf<CGameCtnZoneFrontier>); }
    bool IsCurrentTransition() const { return IsCurrent(ClassIdOf<CGameCtnZoneTransition>); }
    bool IsSingleFlat() const { return Zones.size() == 1 && IsCurrentFlat(); }
    // Counts the steps from the base zone to the shown ground, not its height. Flat ground has an even number, and the
    // frontiers and transitions between flat ground have odd ones.
    s32 GetLevel() const;

    // GetLastHeight and GetParentHeight return -1 if the height is unknown.
    s32 GetLastHeight() const;
    s32 GetParentHeight() const;
    void SetHeights(s32 bottom, s32 top);
    void ComputeHeights(s32 base);
    // Returns the form and the heights of the ground, for HeightRelation and IsOnClipHeight. Only IsOnClipHeight needs
    // `side`.
    SGameCtnTerrainColumn DescribeGround(s32 heightOffset = 0, u32 side = kNoDir) const;

    // Makes the column show `zone`. Returns false if `zone` does not fit the last frontier in Zones, but shows it all
    // the same.
    bool SetCurrentZone(CGameCtnZone* zone, u32 index, u32 dir);
    void SetCurrentState(CMwId zoneId, u32 index, u32 dir);
    void UpdateZoneIds(bool evenIfUpToDate);
    void AppendZoneId(CMwId id) { ZoneIds.push_back(id); }

    void CopyFrom(const CGameCtnZoneGenealogy& other);
    // Copies the zones and their heights, but not the zone that `other` shows. This column then shows no zone.
    void CopyZonesFrom(const CGameCtnZoneGenealogy& other);
    void CopyIdsFrom(const CGameCtnZoneGenealogy& other) { SetIds(other.GetIdsToSave()); }

    void Mirror(bool noHalfTurn);
    // Returns whether both columns look the same once `b` is turned by `turn` quarter turns.
    static bool IsSameShape(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b, u32 turn);

    CGameCtnZone* CurrentZone = nullptr;
    CFastBuffer<CGameCtnZoneFrontier*> Zones; // the first frontier leads from the void to the base zone
    CFastBuffer<s32> ZoneHeights;             // the level to which each zone leads; unknown if Zones has another size
    u32 CurrentIndex = kNoIndex;              // the shown piece of ground, by its number in the zone's block model
    ECardinalDir Dir = kNorth;                // the direction of the shown piece; files may hold any number
    CFastBuffer<CMwId> ZoneIds;
    CMwId CurrentZoneId;
    s32 BaseHeight = -1;
    s32 BottomHeight = 0, TopHeight = 0;
    bool IsLegacyState = false; // the column comes from a file that did not name the current zone

private:
    bool IsCurrent(u32 classId) const { return CurrentZone && CurrentZone->IsKindOf(classId); }
    bool AreHeightsKnown() const { return ZoneHeights.size() == Zones.size(); }
    bool FitsLastFrontier(const CGameCtnZone& zone) const;
    void RebaseHeights();

    void AddZoneId();
    void RemoveLastZoneId();
    void ClearZoneIds();
    CFastBuffer<CMwId> m_RemovedIds; // the id last removed at each place of ZoneIds; AddZoneId brings it back
    std::unique_ptr<SIds> m_IdsToSave;
};
