#pragma once

#include "core/buffer.h"
#include "game/map/clip_trigger.h"
#include "game/map/document/anim_slot.h"

#include <array>

class CGameCtnEditorCommon;

// What a map has beside its blocks, ground, items and off-zone. Whoever draws it by hand makes no step for undo. But a
// macroblock brings some, a sweep takes all, and ways go with their items: their share goes back and forth with their
// step, and what was drawn since stays.
struct SLooseParts {
    SLooseParts() = default;
    explicit SLooseParts(const CGameCtnChallenge& map);

    struct SLane {
        CMwNodRef<CPlugSpline3D> Spline;
        CMwNodRef<CPlugTrafficFlowDescriptor> Flow;
        bool operator==(const SLane& other) const; // by its points
    };
    struct SClip {
        CMwNodRef<CGameCtnMediaClip> Clip;
        SGameCtnMediaClipTrigger Trigger;
        bool operator==(const SClip& other) const { return Clip == other.Clip; }
    };
    struct SSpot : SGameCtnAnimSlot {
        bool operator==(const SSpot& other) const { return Id == other.Id && Values == other.Values; }
    };
    struct SWay { // of walking bodies, between spots of items
        struct SEnd {
            GmVec3 Item; // where it stands
            u32 Spot = 0;
            bool operator==(const SEnd&) const = default;
        } From, To;
        CMwNodRef<CPlugBodyPath> Path;
        bool operator==(const SWay&) const = default;
    };
    CFastBuffer<u8> Decals; // as the map has them
    std::vector<SLane> Lanes;
    std::array<std::vector<SClip>, 3> Clips; // in the game, after the race and while it is played
    std::vector<SSpot> Spots;
    std::vector<SWay> Ways;
};

struct SLooseChange {
    SLooseParts Before, After; // where both are the same, neither says anything
};
void ApplyLooseChange(CGameCtnEditorCommon& editor, const SLooseChange& change, bool isUndo);

// What changes while it lives belongs to the next step for undo.
class CLooseChange {
public:
    explicit CLooseChange(CGameCtnEditorCommon& editor);
    ~CLooseChange();
    CLooseChange(const CLooseChange&) = delete;

private:
    CGameCtnEditorCommon* const m_Editor; // null: within another
    SLooseParts m_Before;
};
