#pragma once

#include "control/container.h"

// The usual container. Each child has its own place in it. Without IsBoxFromContent, a child with a layout is also
// aligned within the frame's box.
class CControlFrame : public CControlContainer {
    MW_CLASS(CControlFrame, CControlContainer)

    CControlFrame();

    // If `position.z` is 0, the control is placed slightly in front of the frame.
    u32 AddControl(CControlBase& control, const GmVec3& position = {}) override;
    u32 RemoveControl(CControlBase& control, bool keepInScene = false) override;
    void MoveControl(u32 from, u32 to) override;
    GmIso4 ComputeChildRelativeLocation(u32 index, const GmBoxAligned* box = nullptr) override;
    void OnChildLocationChanged(CControlBase& child) override;
    void UpdateChildren() override;

    // The place that a child was given in the frame. The child's layout or an effect may show it elsewhere.
    const GmIso4& GetChildPlace(u32 index) const { return ChildsRelativeLocations[index]; }
    void SetChildPlace(u32 index, const GmIso4& place);

protected:
    void ArchiveChild(CClassicArchive& archive, u32 index, CMwNodRef<CControlBase>* child) override;

    CFastArray<GmIso4> ChildsRelativeLocations;

private:
    void ReadOldLocations(CClassicArchive& archive);
    void OnLocationsWritten(const CFastArray<GmIso4>&) { Draw(); }
};
