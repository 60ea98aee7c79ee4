#pragma once

#include "control/lookup.h"

// Shows a number or a switch as a cursor on a bar. Keys and the pointer move it.
class CControlSlider : public CControlBase {
    MW_CLASS(CControlSlider, CControlBase)

    enum class EAxis : u32 { X, Y };

    CControlSlider() { IsBoxFromContent = true; }
    void OnCreate() override;
    void Draw() override;
    void Clean() override;
    // If IsBoxFromContent is set, the size comes from the style, unless the slider is hidden or a designer has drawn
    // its model.
    GmBoxAligned ComputeBox(bool excludeBackground = false) override;

    bool AcceptsMemberBinding() const override;
    void UpdateFromBoundValue() override;
    void UpdateHover() override;
    bool OnInputEvent(const SInputValue& event) override;
    void OnFocusLost() override;
    void OnRemovedFromScene() override;

    EAxis Axis = EAxis::X; // files hold the axis, but it has no effect
    float Ratio = 0;
    CMwId IconIdBar, IconIdCursor;
    SControlValueRange FallbackRange; // `Min` and `Max` only count for natural numbers without a range of their own
    // Set once the drag has changed the value. Later changes of the drag can then belong to the same undo step.
    bool HasDragChangedValue = false;

private:
    enum EPart { kBar, kBarFocused, kCursor, kCursorFocused, kPartCount };

    void SetRatio(float ratio);
    void Drag();
    void EndDrag();
    void DrawParts(CPlugTree& drawTree, GmVec2 size);
    void ReleaseParts();
    void ReadOldStyle(CClassicArchive& archive);
    void ArchiveHasSize(CClassicArchive& archive);

    CMwNodRef<CPlugTree> m_Parts[kPartCount];
    GmVec2 m_DrawnSize;
    std::optional<float> m_DragRatio; // only set while the user drags the slider with the pointer
};
template <> inline constexpr SMwEnum EnumOf<CControlSlider::EAxis> = { "", { "X", "Y" } };

// Binds a slider to a member that holds a natural number below `valueCount`, and hides or disables the slider as
// `state` tells.
void BindSliderAndState(CControlSlider* slider, CMwNod* owner, std::string_view path, u32 valueCount,
                        SControlAvailability state);
