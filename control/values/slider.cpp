/*
 * Shows a bound value's ratio as a cursor on a bar, and turns keys and pointer drags back into
 * that value. Input ends in SetRatio, which stores the ratio, writes it to the member and redraws;
 * UpdateFromBoundValue goes the other way. A drag starts in OnInputEvent, is carried on by
 * UpdateHover and lasts as long as m_DragRatio is set, so whatever stops it has to call EndDrag.
 * The sprite trees are kept between calls of Draw.
 */
#include "control/values/slider.h"

#include "control/style/style.h"
#include "core/chunk_rows.h"
#include "input/clicks.h"
#include "input/held_inputs.h"
#include "plug/geometry/sprite_tree.h"
#include "plug/sound/sound.h"

// clang-format off
MW_CLASS_TABLE(CControlSlider) = {
    .ClassId = 0x0700B000,
    .Factory = MwNew<CControlSlider>,
    .Members = {
        FIELD(Axis),
        FIELD(Ratio),
        FIELD(IconIdBar),
        FIELD(IconIdCursor),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadOldStyle(archive))},
        {0x001, kReadOnly, STORES(OldNods<3>())},
        {0x002, kSaved, STORES(it.Axis)},
        {0x003, kSaved, STORES(it.IconIdBar, it.IconIdCursor)},
        {0x004, kSaved, RUNS(it.ArchiveHasSize(archive))},
        {0x0A03C001, kReadOnly, STORES(OldNods<3>())},
    },
};
// clang-format on

void CControlSlider::OnCreate()
{
    Ratio = 0;
    CControlBase::OnCreate();
}

void CControlSlider::ReadOldStyle(CClassicArchive& archive)
{
    // The fields are read straight into the style, so the control first needs one of its own;
    // other controls may share the present one.
    MakeStyleUnique();
    CControlStyle& style = GetStyleOrDefault();
    DoFields(archive, style.SliderSound, style.SliderBarWidth, style.SliderBarHeight, OldReals<1>());
}

// The file holds the opposite of IsBoxFromContent. Negating before and after DoFields lets the
// same code read and write, as writing then gives back the old value.
void CControlSlider::ArchiveHasSize(CClassicArchive& archive)
{
    bool hasSize = !IsBoxFromContent;
    DoFields(archive, hasSize);
    IsBoxFromContent = !hasSize;
}

// The value.

bool CControlSlider::AcceptsMemberBinding() const
{
    float ratio;
    return GetBoundValueRatio(&ratio, FallbackRange);
}

void CControlSlider::UpdateFromBoundValue()
{
    float ratio;
    if (!GetBoundValueRatio(&ratio, FallbackRange)) return;
    ratio = ClampReal(ratio, 0, 1);
    if (std::exchange(Ratio, ratio) != ratio) Draw();
}

void CControlSlider::SetRatio(float ratio)
{
    const auto held = Hold(this);
    Ratio = ClampReal(ratio, 0, 1);
    PlaySound(GetStyleOrDefault().SliderSound.Get());
    if (IsReadOnly) return;
    SetBoundValueRatio(Ratio, FallbackRange);
    Draw();
}

// Input.

bool CControlSlider::OnInputEvent(const SInputValue& event)
{
    if (IsReadOnly) return CControlBase::OnInputEvent(event);
    const auto held = Hold(this);
    const bool isPressed = event.Value != 0, isClick = AsSingleClick(event).Input == Input("_MouseButLeft");
    if (isPressed && (event.Input == Input("_Right") || event.Input == Input("_Left"))) {
        const float step =
            std::max(0.1f, GetBoundValueRatioStep(FallbackRange)); // a smaller step would not reach the next value
        // SetRatio clamps, so the last step can be shorter: at 0.95, the Right key asks for 1.05
        // and gets 1.
        SetRatio(event.Input == Input("_Right") ? Ratio + step : Ratio - step);
        return true;
    }
    if (isClick && isPressed && IsUnderPointer()) {
        IsFocusCaptured = true;
        // -1 marks the drag as begun. It lies outside 0 to 1, so the first Drag can't take the
        // pointer's ratio for an unchanged one and skip it.
        m_DragRatio = -1;
        Drag();
        return true;
    }
    if (isClick && !isPressed && IsFocusCaptured) {
        EndDrag();
        return true;
    }
    return CControlBase::OnInputEvent(event);
}

void CControlSlider::EndDrag()
{
    // UpdateHover also comes here when nothing is dragged, and the focus flags must then stay as
    // they are.
    if (!m_DragRatio) return;
    m_DragRatio.reset();
    IsFocusCaptured = HasDragChangedValue = false;
}

// Moves the cursor to the pointer. The cursor is a square, and goes from one end of the bar to the other.
void CControlSlider::Drag()
{
    const CPlugTree* const tree = GetDisplayTree();
    if (!tree) return;
    GmIso4 place;
    if (tree->Flags.UseLocation) place.MultLeftInverse(tree->Location);
    const GmBoxAligned box = ComputeBox().Transform(place.MultLeft(GetLocation()));
    // The square cursor is as wide as the bar is high, so it can move by the difference. The ratio
    // grows as x falls: with half sizes 0.5 and 0.1, `way` is 0.8, a pointer at the centre gives
    // 0.5, and one 0.4 below Center.x gives 1.
    const float way = 2 * (box.HalfDiag.x - box.HalfDiag.y);
    const float ratio = ClampReal(1 - (GetPointerPosition().x - box.Center.x + way / 2) / way, 0, 1);
    // Without this, a pointer at rest would set the value and play the sound again on each
    // UpdateHover.
    if (std::exchange(m_DragRatio, ratio) == ratio) return;
    float before, after;
    GetBoundValueRatio(&before, FallbackRange);
    SetRatio(ratio);
    GetBoundValueRatio(&after, FallbackRange);
    // Setting the value can run code that ends the drag; the flag that EndDrag has cleared must
    // then stay cleared.
    if (m_DragRatio && before != after) HasDragChangedValue = true;
}

// Carries on a drag, since no input event does so. EndDrag has to come before Drag, or a released
// button would still move the value. Reading the member last makes the cursor show what the member
// really holds.
void CControlSlider::UpdateHover()
{
    const auto held = Hold(this);
    // The button may have been released over a dialog, which got that event.
    if (IsReadOnly || IsInputNotHeld(Input("_MouseButLeft"))) EndDrag();
    if (m_DragRatio) Drag();
    UpdateFromBoundValue();
    CControlBase::UpdateHover();
}

void CControlSlider::OnFocusLost()
{
    EndDrag();
    CControlBase::OnFocusLost();
}

void CControlSlider::OnRemovedFromScene()
{
    EndDrag();
    CControlBase::OnRemovedFromScene();
}

// Drawing.

GmBoxAligned CControlSlider::ComputeBox(bool excludeBackground)
{
    if (!IsBoxFromContent || HasDesignedSolid() || IsActuallyHidden())
        return CControlBase::ComputeBox(excludeBackground);
    const CControlStyle& style = GetStyleOrDefault();
    return { {}, { (style.SliderCursorWidth + style.SliderBarWidth) / 2, style.SliderBarHeight / 2, 0 } };
}

void CControlSlider::Draw()
{
    const CMwNodRef<CPlugTree> drawTree = HasDesignedSolid() || IsActuallyHidden() ? nullptr : GetDrawTree();
    const GmBoxAligned box = drawTree ? ComputeBox() : GmBoxAligned();
    if (!box.IsEmpty()) DrawParts(*drawTree, { 2 * box.HalfDiag.x, 2 * box.HalfDiag.y });
    CControlBase::Draw();
}

void CControlSlider::DrawParts(CPlugTree& drawTree, GmVec2 size)
{
    const CControlStyle& style = GetStyleOrDefault();
    const struct {
        const CFuncEnum* Icons;
        CMwId Id;
        u32 State;
        GmVec2 Size;
    } parts[kPartCount] = {
        { style.SliderBarIcons.Get(), IconIdBar, kIconSelected, size },
        { style.SliderBarIcons.Get(), IconIdBar, kIconFocusedSelected, size },
        { style.SliderCursorIcons.Get(), IconIdCursor, kIconSelected, { size.y, size.y } },
        { style.SliderCursorIcons.Get(), IconIdCursor, kIconFocusedSelected, { size.y, size.y } },
    };
    // Sizes are fixed when the trees are built, so a new size needs new trees, as does another
    // draw tree. The parts are built together, so the first one's parent stands for all.
    if (std::exchange(m_DrawnSize, size) != size || (m_Parts[0] && m_Parts[0]->GetParent() != &drawTree))
        ReleaseParts();
    const bool isFocused = HasFocus() || IsFocusCaptured;
    for (u32 i = 0; i < kPartCount; ++i) {
        const auto& [icons, id, state, partSize] = parts[i];
        CMwNodRef<CPlugTree>& tree = m_Parts[i];
        if (!tree) {
            const SPlugSprite sprite{ .Size = partSize };
            icons ? icons->CreateValueQuad(&tree, PickIconState(*icons, state), sprite, id)
                  : BuildSpriteTree(&tree, nullptr, sprite);
            drawTree.AddChild(tree.Get());
        }
        const bool isCursor = i >= kCursor;
        // Matches the sum in Drag: on a bar of 1 by 0.2, ratio 0 puts the cursor at 0.4 and ratio
        // 1 at -0.4. The negative depth puts it in front of the bar.
        if (isCursor) tree->SetLocation({ {}, { (size.x - size.y) * (0.5f - Ratio), 0, -0.5f } });
        tree->Flags.IsVisible = isFocused == (state == kIconFocusedSelected);
    }
}

void CControlSlider::ReleaseParts()
{
    for (CMwNodRef<CPlugTree>& part : m_Parts) ReleaseTree(part);
}

void CControlSlider::Clean()
{
    ReleaseParts();
    CControlBase::Clean();
}

void BindSliderAndState(CControlSlider* slider, CMwNod* owner, std::string_view path, u32 valueCount,
                        SControlAvailability state)
{
    // Set before binding, since AcceptsMemberBinding already uses this range. Five values give 0
    // to 4.
    if (slider) slider->FallbackRange = { 0, s32(valueCount) - 1 };
    BindControlMemberAndState(slider, owner, path, state);
}
