#pragma once

#include "core/gm/gm.h"
#include "game/menus/cover_flow_desc.h"

// The arithmetic of the scene behind the menus: where its items stand, and how they get there.

// Returns `value`, moved towards `target`: slower when it is near, but never so slowly that it does not arrive.
float ApproachSpring(float speed, float seconds, float target, float value);
float EaseInOut(float t); // rises from 0 to 1 while `t` does, slowly at both ends

// How one item flies: with Out towards the camera, with In back to its place. With Bump it jumps where it stands.
struct SCoverFlowZoom {
    enum EKind : u32 { In, Bump, Out, None } Kind = None;
    float Progress = 0; // from 0 to 1

    static float GetProgress(const CGameCoverFlowDesc::SLayout& layout, EKind kind, u32 elapsedMs);
    float GetShiftToCamera(const CGameCoverFlowDesc::SLayout& layout) const;
    float GetBumpHeight(const CGameCoverFlowDesc::SLayout& layout) const;
};

struct SCoverFlowItem {
    // how far the item is from the middle, in cells; in the arrangement Free: in scene units
    float XFromMiddle = 0, YFromMiddle = 0;
    float Focus = 0;           // 1 if the item has the focus, else 0; changes gradually
    SCoverFlowZoom Zoom;       // its Kind is None while this item does not zoom
    float GroupExtraDepth = 0; // how much farther than usual the item's group is from the camera
};
GmIso4 GetCoverFlowLocation(u32 arrangement, const CGameCoverFlowDesc::SLayout& layout, const SCoverFlowItem& item);
s32 GetCoverFlowMiddleRow(u32 arrangement);

// Returns how much farther back the camera stands, so that a narrow screen shows as much as one of 16:9.
float GetExtraCameraDistance(float aspect, float distance);
