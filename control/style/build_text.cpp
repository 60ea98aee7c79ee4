/*
 * Builds the trees that show a control's text, its icon or both in the look of a style.
 * BuildTextTree sets up a text generator and places it in the box, and BuildText then generates
 * the letters, through the parent's links owner if there is one. BuildTextWithIcon passes a pure
 * text on to BuildText; otherwise it fills the tree with a picture and, if wanted, a second tree
 * of words beside it. The caller's tree is reused between calls, so each way of building has to
 * clear what the other may have left in it.
 */
#include "control/container.h"
#include "control/style/style.h"
#include "control/text/links_owner.h"
#include "plug/font/font.h"
#include "plug/geometry/sprite_tree.h"
#include "plug/geometry/visuals/visual_2d.h"

#include <algorithm>

// Grayed wins over focused, and focused over normal. The selected form of a state is the next
// number, so a control with focus that is also selected gives kIconFocused + 1.
u32 GetIconState(const CControlBase& control, bool isGrayed)
{
    const u32 state = isGrayed ? kIconGrayed : control.IsVisualFocus() ? kIconFocused : kIconNormal;
    return state + (control.IsVisualSelect() ? 1 : 0);
}

// Finds a state that has a picture, trying the wanted one first and then the others in the order
// of its row. If state 3 is wanted and only 0 and 1 have pictures, the row 3, 2, 1, 0 gives 1. A
// state out of range uses the first row.
u32 PickIconState(const CFuncEnum& icons, u32 state)
{
    constexpr u8 kOrders[kIconStateCount][kIconStateCount] = {
        { 0, 1, 2, 3, 4, 5 }, { 1, 0, 3, 2, 5, 4 }, { 2, 3, 0, 1, 4, 5 },
        { 3, 2, 1, 0, 5, 4 }, { 4, 5, 0, 1, 2, 3 }, { 5, 4, 1, 0, 3, 2 },
    };
    const auto& order = kOrders[state < kIconStateCount ? state : 0];
    // Only five of the six entries are tested. If all five are empty, the search ends on the
    // sixth, which is still inside the row, and that state is returned whether it has a picture or
    // not.
    const auto* const found = std::find_if(order, order + 5, [&](u8 each) { return !icons.IsValueEmpty(each); });
    return *found;
}

// Makes the pointer meet the control as a whole, not the trees of its text and icon.
static void MakeUnpickable(CPlugTree& tree)
{
    for (CPlugTree* each : tree.GetHierarchy()) each->Flags.IsPickable = false;
}

static void Finish(CPlugTree& tree)
{
    tree.Flags.IsVisible = tree.Visual || !tree.GetChilds().empty();
    MakeUnpickable(tree);
}

// Returns true if only some lines of a text are to be shown, at the bottom of its box. Such a text is built as if it
// stood at the top, and then moved up, because the generator shows other lines if it aligns a text at the bottom
// itself.
static bool IsPageAtBottom(const SControlText& text)
{
    return text.EndLine != CPlugTreeGenText::kNoEndLine && text.AlignVertical == EAlignVertical::Bottom;
}

void CControlStyle::BuildTextTree(CMwNodRef<CPlugTree>* tree, const SControlText& text) const
{
    const SControlTextLook look = GetTextLook(text.Mode);
    // Without a font there is nothing to generate. The tree is released, and BuildText stops when
    // it finds no tree.
    if (!look.Font) return CControlBase::ReleaseTree(*tree);
    if (!*tree) *tree = new CPlugTree;
    CMwNodRef<CPlugTreeGenText> generator = NodAs<CPlugTreeGenText>((*tree)->GetGenerator());
    if (!generator) {
        (*tree)->DeleteChilds(); // removes what is left of a picture that the tree has shown
        (*tree)->SetGenerator((generator = new CPlugTreeGenText).Get(), false);
    }
    generator->Text = look.CharAttributes + text.Text;
    generator->Font = look.Font;
    generator->Height = look.Height;
    generator->RatioXY = look.RatioXY;
    generator->Color = look.Color;
    generator->Alpha = look.ColorAlpha;
    generator->ForceEmbossed = look.ForceEmbossed;
    generator->AlignHorizontal = text.AlignHorizontal;
    generator->AlignVertical = IsPageAtBottom(text) ? EAlignVertical::Top : text.AlignVertical;
    generator->ClipLength = text.ClipLength;
    generator->MaxLine = text.MaxLine;
    generator->ClipLineMin = text.FirstLine;
    generator->ClipLineMax = text.EndLine;
    generator->DynamicGeometry = text.IsDynamic;
    generator->IndentsWrappedLines = text.IndentsWrappedLines;
    (*tree)->Flags.UseLocation = false;
    // The location has just been switched off, so a text without a box doesn't stay where an
    // earlier build placed it.
    if (!text.Box.IsEmpty()) PlaceInBox(**tree, text);
}

// Places a text in its box, in the plane of the box's two larger extents.
void CControlStyle::PlaceInBox(CPlugTree& tree, const SControlText& text) const
{
    const GmVec3 &center = text.Box.Center, &half = text.Box.HalfDiag;
    // The axis with the smallest extent is the flat one, and z wins a tie. Half extents of { 2, 1,
    // 0 } give a text across x and along y; { 0, 1, 2 } give one across z and along y.
    const u32 flat = half.z <= half.x && half.z <= half.y ? 2 : half.x <= half.y ? 0 : 1;
    const u32 across = flat == 0 ? 2 : 0, along = flat == 1 ? 2 : 1;
    // With None the coordinate is 0, wherever the box stands. Otherwise it is the middle or an
    // edge: a centre of 1, a half extent of 0.5 and a side of 1 give 1.5.
    const auto anchor = [&](u32 axis, float side, bool isCentred, bool isNone) {
        return isNone ? 0 : isCentred ? center[axis] : center[axis] + side * half[axis];
    };
    const bool isCentred =
        text.AlignVertical == EAlignVertical::VCenter || text.AlignVertical == EAlignVertical::VCenter2;
    GmIso4 location;
    // Letters are laid out in x and y. The turn brings their width, or in the next case their
    // height, onto the z axis.
    if (flat == 0) location.RotateY(-kPi / 2);
    if (flat == 1) location.RotateX(-kPi / 2);
    location.Transl[flat] = center[flat];
    // Greater coordinates lie to the left and at the top, so Left and Top take the positive side.
    location.Transl[across] =
        anchor(across, text.AlignHorizontal == EAlignHorizontal::Left ? 1.f : -1.f,
               text.AlignHorizontal == EAlignHorizontal::HCenter, text.AlignHorizontal == EAlignHorizontal::None);
    location.Transl[along] = anchor(along, text.AlignVertical == EAlignVertical::Top ? 1.f : -1.f, isCentred,
                                    text.AlignVertical == EAlignVertical::None);
    tree.SetLocation(location);
    // Replaces the clip length that BuildTextTree has copied from the text. This needs the
    // generator to be in the tree already.
    if (FitTextSize) static_cast<CPlugTreeGenText*>(tree.GetGenerator())->ClipLength = 2 * half[across];
}

void CControlStyle::BuildText(CMwNodRef<CPlugTree>* tree, CControlBase& control, const SControlText& text) const
{
    BuildTextTree(tree, text);
    if (!*tree) return;
    SControlLinksOwner* const links = control.GetParent() ? control.GetParent()->GetUrlLinks() : nullptr;
    if (links)
        links->GenerateText(control, **tree);
    else
        (*tree)->Generate(true);
    if (IsPageAtBottom(text)) {
        GmIso4 location = (*tree)->Flags.UseLocation ? (*tree)->Location : GmIso4();
        // PlaceInBox has put the origin on the bottom edge, but the letters hang down from it as
        // if aligned at the top. Moving up by the full height, 0.2 for a half height of 0.1,
        // brings them into the box. The height is known only after generating.
        location.Transl.y += 2 * std::max(0.f, (*tree)->BBox.HalfDiag.y);
        (*tree)->SetLocation(location);
    }
    Finish(**tree);
}

// Moves a picture so that its edge or its middle stands at the control's place, as the alignments say.
static void AlignPicture(CPlugTree& tree, const SControlText& text)
{
    const bool isAligned = text.AlignHorizontal != EAlignHorizontal::None || text.AlignVertical != EAlignVertical::None;
    auto* const visual = NodAs<CPlugVisual2D>(tree.Visual.Get());
    if (!isAligned || !visual) return;
    // The alignment goes into the vertices instead, so the location that the caller has set must
    // no longer count.
    tree.Flags.UseLocation = false;
    visual->ComputeBBox();
    const auto& [center, half] = visual->GetBBox();
    const GmVec2 offset =
        CControlBase::GetAlignmentOffset({ 2 * half.x, 2 * half.y }, text.AlignHorizontal, text.AlignVertical);
    GmIso3 move;
    // Subtracting the middle and the half extent brings the edge with the greatest x to 0, and the
    // offset moves it from there. With a middle of 0.1 and a half extent of 0.2, the move is the
    // offset minus 0.3.
    if (text.AlignHorizontal != EAlignHorizontal::None) move.Transl.x = offset.x - half.x - center.x;
    if (text.AlignVertical != EAlignVertical::None) move.Transl.y = offset.y - half.y - center.y;
    visual->Transform2D(move);
    visual->ComputeBBox();
}

void CControlStyle::BuildTextWithIcon(CMwNodRef<CPlugTree>* tree, CControlBase& control, const SControlText& text,
                                      const SControlTextIcon& icon) const
{
    // TextAndIcon in the style forces nothing and leaves the choice to the icon's own display
    // type. Icons in button style ignore the style's setting altogether.
    const bool isForced = !icon.UsesButtonStyle && EnumForceDisplayType != EControlDisplayType::TextAndIcon;
    const EControlDisplayType type = isForced ? EnumForceDisplayType : icon.DisplayType;
    if (type == EControlDisplayType::Text) return BuildText(tree, control, text);

    // A reused tree may hold a text generator with its letters, or an older picture, and may have
    // been hidden by Finish, so everything is reset.
    if (!*tree) *tree = new CPlugTree;
    (*tree)->SetGenerator(nullptr, false);
    (*tree)->SetVisual(nullptr);
    (*tree)->DeleteChilds();
    (*tree)->Flags.IsVisible = true;

    const CFuncEnum* const icons = EnumForceIcons ? EnumForceIcons.Get()
                                   : icon.Icons   ? icon.Icons
                                                  : ButtonDefaultIcons.Get();
    const GmVec2 usual =
        icon.UsesButtonStyle ? GmVec2{ ButtonIconWidth, ButtonIconHeight } : GmVec2{ EnumIconWidth, EnumIconHeight };
    const bool hasBox = !text.Box.IsEmpty();
    const GmVec2 size = hasBox ? GmVec2{ 2 * text.Box.HalfDiag.x, 2 * text.Box.HalfDiag.y } : usual;
    CMwNodRef<CPlugTree> picture;
    // Only in button style is another state sought when the wanted one has no picture; otherwise
    // the state is used as given.
    if (icons && icons->CreateValueQuad(&picture, icon.UsesButtonStyle ? PickIconState(*icons, icon.State) : icon.State,
                                        { .Size = size, .Skew = GetQuadSkew(), .Cell = icon.IconCell },
                                        icon.IconId.IsAssigned() ? icon.IconId : ButtonDefaultIconId)) {
        if (!icon.KeepPlacement) {
            GmIso4 location = picture->Flags.UseLocation ? picture->Location : GmIso4();
            // Without a box, a picture of { 0.1, 0.1 } moves by { -0.05, 0.035 }.
            location.Transl += hasBox ? text.Box.Center : GmVec3{ -size.x * 0.5f, size.y * 0.35f, 0 };
            picture->SetLocation(location);
        }
        AlignPicture(*picture, text);
        (*tree)->AddChild(picture.Get());
    }
    (*tree)->UpdateBBox();
    if (type == EControlDisplayType::TextAndIcon) {
        // The text stands left of the picture if the control is aligned to the right, and else right of it.
        const bool isRight = text.AlignHorizontal == EAlignHorizontal::Right;
        SControlText beside = text;
        // Without the box, BuildText leaves the words unplaced, and the location set below alone
        // decides where they stand.
        beside.Box = {};
        beside.IsDynamic = false;
        beside.AlignVertical = EAlignVertical::VCenter2;
        beside.AlignHorizontal = isRight ? EAlignHorizontal::Right : EAlignHorizontal::Left;
        CMwNodRef<CPlugTree> words;
        BuildText(&words, control, beside);
        if (words) {
            words->UpdateBBox();
            const GmBoxAligned& box = (*tree)->BBox;
            const SControlTextLook look = GetTextLook(text.Mode);
            // A height of 0.04 and a ratio of 1 give a gap of 0.01.
            const float gap = look.Height * look.RatioXY * 0.25f;
            if (words->BBox.IsEmpty())
                words->Flags.IsVisible = false;
            else {
                GmIso4 location;
                // If no picture was made, the words stay at the origin.
                if (!box.IsEmpty())
                    location.Transl = { isRight ? box.Max().x + gap : box.Min().x - gap, box.Center.y, -box.Center.z };
                words->SetLocation(location);
            }
            (*tree)->AddChild(words.Get());
            (*tree)->UpdateBBox();
        }
    }
    MakeUnpickable(**tree);
}
