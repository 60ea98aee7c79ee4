#pragma once

#include "core/buffer.h"
#include "game/map/clip_trigger.h"
#include "game/map/document/anim_slot.h"

#include <array>

class CEditedMap;
class CGameCtnEditorCommon;

// The decals, traffic lanes, cut scenes, places for animations and ways of walking bodies on a map. Drawing them by
// hand makes no undo step. But placing a macroblock may add some, and removing blocks or items may remove some. Undo
// then takes back only what that step has added or removed, and what was drawn since stays.
struct SMapExtras {
    SMapExtras() = default;
    explicit SMapExtras(const CGameCtnChallenge& map);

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
    struct SAnimSlot : SGameCtnAnimSlot {
        bool operator==(const SAnimSlot& other) const
        {
            return AnimId == other.AnimId && YawAndPosition == other.YawAndPosition;
        }
    };
    struct SBodyPath { // a way of walking bodies from one item's spot to another
        struct SEnd {
            GmVec3 Item; // where the item stands
            u32 Spot = 0;
            bool operator==(const SEnd&) const = default;
        } From, To;
        CMwNodRef<CPlugBodyPath> Path;
        bool operator==(const SBodyPath&) const = default;
    };
    CFastBuffer<u8> Decals; // a copy of the map's DecalsData
    std::vector<SLane> Lanes;
    std::array<std::vector<SClip>, 3> Clips; // the clips of ClipGroupInGame, ClipGroupEndRace and ClipGroupGamePlay
    std::vector<SAnimSlot> AnimSlots;
    std::vector<SBodyPath> Ways;
};

struct SMapExtrasChange {
    SMapExtras Before, After; // a list that is the same in both is left empty
};
void ApplyMapExtrasChange(CGameCtnEditorCommon& editor, const SMapExtrasChange& change, bool isUndo);

// Notes all changes of what SMapExtras holds, for as long as the object lives. The changes become a part of the next
// undo step.
class CMapExtrasRecorder {
public:
    explicit CMapExtrasRecorder(CEditedMap& map);
    ~CMapExtrasRecorder();
    CMapExtrasRecorder(const CMapExtrasRecorder&) = delete;

private:
    CEditedMap* const m_Map; // null during undo, or while another CMapExtrasRecorder lives
    SMapExtras m_Before;
};
