#include "control/style/simi2.h"

#include "input/desc.h"

// clang-format off
#define PART(name) VALUE(float, name, GET(Get<&SSimilarity::name>), SET(Set<&SSimilarity::name>))

MW_CLASS_TABLE(CControlSimi2) = {
    .ClassId = 0x07021000,
    .Factory = MwNew<CControlSimi2>,
    .Members = { PART(PosX), PART(PosY), PART(Rot), PART(ScaleX), PART(ScaleY) },
};
// clang-format on

void CControlSimi2::SetTarget(SSimilarity* target)
{
    m_Target = target;
    m_Drag = EDrag::None;
}

void CControlSimi2::ResetSimilarity()
{
    if (m_Target) *m_Target = {};
    m_Drag = EDrag::None;
}

// Returns a place of the pointer in coordinates that go from -1 to 1 across `ReferenceRect`. For a rectangle without
// area, both coordinates are 0, so that nothing moves.
GmVec2 CControlSimi2::GetPlaceInReferenceRect(GmVec2 pointer) const
{
    const GmVec2 size = ReferenceRect.GetSize();
    if (size.x == 0 || size.y == 0) return {};
    return { (2 * pointer.x - ReferenceRect.XMin - ReferenceRect.XMax) / size.x,
             (2 * pointer.y - ReferenceRect.YMin - ReferenceRect.YMax) / size.y };
}

void CControlSimi2::HandleDragInput(const SInputValue& event, bool isAltHeld, GmVec2 pointer)
{
    const bool isRight = event.Input == Input("_MouseButRight"), isMiddle = event.Input == Input("_MouseButMiddle");
    if (!m_Target || (!isRight && !isMiddle)) return;
    if (event.Value == 0) {
        if (isMiddle == (m_Drag == EDrag::Turn)) m_Drag = EDrag::None;
        return;
    }
    if (m_Drag != EDrag::None || (isMiddle && !isAltHeld)) return;
    m_Drag = isMiddle ? EDrag::Turn : isAltHeld ? EDrag::Scale : EDrag::Move;
    m_Start = *m_Target;
    m_StartPointer = GetPlaceInReferenceRect(pointer);
}

void CControlSimi2::UpdateDrag(GmVec2 pointer)
{
    if (!m_Target) return;
    const GmVec2 by = GetPlaceInReferenceRect(pointer) - m_StartPointer;
    switch (m_Drag) {
    case EDrag::Move:
        m_Target->PosX = m_Start.PosX + by.x;
        m_Target->PosY = m_Start.PosY + by.y;
        break;
    case EDrag::Turn:
        m_Target->Rot = m_Start.Rot + by.x;
        break;
    case EDrag::Scale: // ScaleX is reversed, because x grows towards the left of the screen
        m_Target->ScaleX = m_Start.ScaleX - by.x;
        m_Target->ScaleY = m_Start.ScaleY + by.y;
        break;
    case EDrag::None:
        break;
    }
}
