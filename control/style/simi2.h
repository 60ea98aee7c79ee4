#pragma once

#include "core/gm/gm_2d.h"
#include "core/nod.h"

struct SInputValue;

// Lets editors change a position, a rotation and a scale within the plane: by the members, or by dragging with the
// mouse.
class CControlSimi2 : public CMwNod {
    MW_CLASS(CControlSimi2, CMwNod)

    struct SSimilarity {
        float PosX = 0, PosY = 0, Rot = 0, ScaleX = 1, ScaleY = 1;
    };
    void SetTarget(SSimilarity* target); // `target` belongs to the caller, who must set null before `target` is gone
    void ResetSimilarity();

    // Dragging with the right button moves the target. If Alt is held when the drag begins, the right button scales the
    // target, and the middle button turns it.
    void HandleDragInput(const SInputValue& event, bool isAltHeld, GmVec2 pointer);
    void UpdateDrag(GmVec2 pointer); // to be called in each frame

    GmRect ReferenceRect{ -1, -1, 1, 1 }; // the pointer's place is taken relative to this rectangle, as -1 to 1

private:
    enum class EDrag { None, Move, Turn, Scale };
    template <auto Field> float Get() const { return m_Target ? m_Target->*Field : SSimilarity().*Field; }
    template <auto Field> void Set(float value)
    {
        if (m_Target) m_Target->*Field = value;
    }
    GmVec2 GetPlaceInReferenceRect(GmVec2 pointer) const;

    SSimilarity* m_Target = nullptr;
    EDrag m_Drag = EDrag::None;
    GmVec2 m_StartPointer;
    SSimilarity m_Start;
};
