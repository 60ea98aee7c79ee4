#pragma once

#include "core/buffer.h"
#include "game/map/clip_trigger.h"
#include "game/map/document/anim_slot.h"

#include <array>

class CGameCtnEditorCommon;

// The decals, lanes, clips, spots and ways of a map. Drawing them by hand makes no undo step. But placing a macroblock
// may add some, and removing blocks or items may remove some. Undo then takes back only what that step has added or
// removed, and what was drawn since stays.
struct SLooseParts {
    SLooseParts() = default;
    explicit SLooseParts(const CGameCtnChallenge& map);

    struct SLane {
        CMwNodRef<CPlugSpline3D> Spline;
        CMwNodRef<CPlugTrafficFlowDescriptor> Flow;
        bool operator==(const SLane& other) const; // compares only the splines, by their points
    };
    struct SClip {
        CMwNodRef<CGameCtnMediaClip> Clip;
        SGameCtnMediaClipTrigger Trigger;
        bool operator==(const SClip& other) const { return Clip == other.Clip; }
    };
    struct SSpot : SGameCtnAnimSlot {
        bool operator==(const SSpot& other) const { return Id == other.Id && Values == other.Values; }
    };
    struct SWay { // a way of walking bodies from one item's spot to another
        struct SEnd {
            GmVec3 Item; // where the item stands
            u32 Spot = 0;
            bool operator==(const SEnd&) const = default;
        } From, To;
        CMwNodRef<CPlugBodyPath> Path;
        bool operator==(const SWay&) const = default;
    };
    CFastBuffer<u8> Decals; // the map's DecalsData
    std::vector<SLane> Lanes;
    std::array<std::vector<SClip>, 3> Clips; // of ClipGroupInGame, ClipGroupEndRace and ClipGroupGamePlay
    std::vector<SSpot> Spots;
    std::vector<SWay> Ways;
};

struct SLooseChange {
    SLooseParts Before, After; // a list that is the same in both is left empty
};
void ApplyLooseChange(CGameCtnEditorCommon& editor, const SLooseChange& change, bool isUndo);

// While a CLooseChange lives, changes of loose parts belong to the next undo step.
class CLooseChange {
public:
    explicit CLooseChange(CGameCtnEditorCommon& editor);
    ~CLooseChange();
    CLooseChange(const CLooseChange&) = delete;

private:
    CGameCtnEditorCommon* const m_Editor; // null inside another CLooseChange or an undo: then this object does nothing
    SLooseParts m_Before;
};
