/*
 * Finds the triggers that a run enters in three passes: it collects the distinct cells of the
 * path, marks each with the first trigger that covers it, and then walks the path again in order
 * of its points to list the changes.
 */
#include "game/clips/trigger_hits.h"

#include "game/map/clip_trigger.h"

#include <unordered_map>

namespace {

struct SHash {
    size_t operator()(const GmNat3& cell) const { return cell.x * 73856093u ^ cell.y * 19349663u ^ cell.z * 83492791u; }
};

} // namespace

std::vector<SMediaTriggerHit> FindTriggerHits(std::span<const SGameCtnMediaClipTrigger> triggers,
                                              std::span<const SMediaPathPoint> path, const SCellGeometry& grid,
                                              const GmNat3& mapSize, u32 excluded, u32 elsewhere)
{
    // Begins with the cells through which the run leads, because triggers may have far more cells.
    std::unordered_map<GmNat3, u32, SHash> clips;
    // Spends memory on short buckets, since there may be far more lookups than stored cells.
    clips.max_load_factor(0.25f);
    // Pointers to the map's elements stay valid when it grows, so they can be kept while cells are
    // still being added.
    std::vector<const u32*> clipOfPoint;
    clipOfPoint.reserve(path.size());
    const GmNat3* last = nullptr;
    for (const SMediaPathPoint& point : path) {
        const GmNat3 cell = grid.WorldToCell(point.Position + kAboveGround, mapSize);
        // Successive points in one cell share the entry without another lookup.
        if (last && *last == cell) {
            clipOfPoint.push_back(clipOfPoint.back());
            continue;
        }
        const auto place = clips.try_emplace(cell, kNoTriggeredClip).first;
        last = &place->first;
        clipOfPoint.push_back(&place->second);
    }
    SGameCtnMediaClipTrigger met;
    for (const auto& [cell, clip] : clips) met.Coords.push_back(cell);
    met.UpdateBox();
    // The unsigned subtraction checks both bounds at once: with min 10 and max 12, cell 9 wraps to
    // a huge number, which is above 2.
    const auto isNear = [min = met.BoxMin, max = met.BoxMax](const GmNat3& cell) {
        return cell.y - min.y <= max.y - min.y && cell.x - min.x <= max.x - min.x && cell.z - min.z <= max.z - min.z;
    };
    for (u32 clip = 0; clip < triggers.size(); ++clip) {
        if (clip == excluded) continue;
        for (const GmNat3& cell : triggers[clip].Coords) {
            const auto found = isNear(cell) ? clips.find(cell) : clips.end();
            // Only unmarked cells are taken, so the lower index wins an overlap.
            if (found != clips.end() && found->second == kNoTriggeredClip) found->second = clip;
        }
    }
    // Has to wait for all triggers, or `elsewhere` would occupy cells that belong to them.
    for (auto& [cell, clip] : clips)
        if (clip == kNoTriggeredClip) clip = elsewhere;

    std::vector<SMediaTriggerHit> hits;
    // Unmarked cells leave the last hit in place: clips 3, none, 3, 5, 3 give the hits 3, 5, 3.
    for (size_t i = 0; i < path.size(); ++i)
        if (*clipOfPoint[i] != kNoTriggeredClip && (hits.empty() || hits.back().Clip != *clipOfPoint[i]))
            hits.push_back({ path[i].Time, *clipOfPoint[i] });
    return hits;
}
