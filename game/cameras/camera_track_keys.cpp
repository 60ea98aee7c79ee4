/*
 * Turns the keys of a cut scene into views. The anchor's frame places the eye, then GetDescOf adds
 * the lens and, if there is a target, turns the camera towards it.
 */
#include "game/cameras/camera_track_keys.h"

#include <algorithm>

GmIso4 SCameraTrackKey::GetAnchorFrame(const GmIso4* anchor) const
{
    if (!anchor) return {};
    // Without the orientation, the eye moves along with the anchor but does not swing round it.
    return UseAnchorOrientation ? *anchor : GmIso4{ {}, anchor->Transl };
}

SCameraDesc SCameraTrackKey::GetDescOf(const GmIso4& view, const GmIso4* target) const
{
    SCameraDesc desc = { view, { .Fov = Value.Fov, .NearZ = std::max(Value.NearZ, 0.2f) } };
    if (target) {
        const GmVec3 ahead = GmVec3(Value.TargetPos).MultIso4(*target) - view.Transl;
        desc.Location.SetFromDirUp(ahead, { 0, 1, 0 });
        // Focuses on the target's own position, not on the point looked at.
        desc.Lens.DofFocusZ = Length(target->Transl - view.Transl);
    }
    return desc;
}

void SCameraPathKey::UpdateOrientation() { Orientation.SetFromEuler(Value.Yaw, Value.Pitch, Value.Roll); }

SCameraDesc SCameraPathKey::GetDesc(const GmIso4* anchor, const GmIso4* target) const
{
    // The anchor affects only the eye here. Orientation stays as it is.
    const GmVec3 eye = GmVec3(Value.Pos).MultIso4(GetAnchorFrame(anchor));
    return GetDescOf({ GmMat3().SetFromQuat(Orientation), eye }, target);
}

SCameraDesc SCameraCustomKey::GetDesc(const GmIso4* anchor, const GmIso4* target) const
{
    GmIso4 view = SCameraFreeKey{ Value.Pos, Value.Pitch, Value.Yaw, Value.Roll }.GetLocation();
    SCameraDesc desc = GetDescOf(view.MultLeft(GetAnchorFrame(anchor)), target);
    // GetDescOf has replaced the whole rotation, so the roll is applied again.
    if (target) desc.Location.GmMat3::MultRight(GmMat3().RotateZ(Value.Roll));
    return desc;
}
