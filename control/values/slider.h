#pragma once

#include "control/lookup.h"

// A number or a switch as a cursor on a bar, which keys and the pointer move.
class CControlSlider : public CControlBase {
    MW_CLASS(CControlSlider, CControlBase)

    enum class EAxis : u32 { X, Y };

    CControlSlider() { IsBoxFromContent = true; }
    void OnCreate() override;
    void Draw() override;
    void Clean() override;
    GmBoxAligned ComputeBox(bool excludeBackground = false) override; // by its style, unless it has a size

    bool AcceptsMemberBinding() const override;
    void UpdateFromBoundValue() override;
    void UpdateHover() override;
    bool OnInputEvent(const SInputValue& event) override;
    void OnFocusLost() override;
    void OnRemovedFromScene() override;

    EAxis Axis = EAxis::X; // only stored
    float Ratio = 0;
    CMwId IconIdBar, IconIdCursor;
    SControlValueRange Range; // of a plain number
    bool IsDragging = false; // from the second change of a drag on: what changes then is one step for whoever undoes it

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
    std::optional<float> m_PointerRatio; // while the pointer holds the cursor
};
template <> inline constexpr SMwEnum EnumOf<CControlSlider::EAxis> = { "", { "X", "Y" } };

// Over the values from 0 on, such as those of an enumeration.
void BindSliderAndState(CControlSlider* slider, CMwNod* owner, std::string_view path, u32 valueCount,
                        SControlAvailability state);
