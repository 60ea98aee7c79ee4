/*
 * Shows a gradient with a cursor on it and lets the user pick a colour by dragging: a strip for
 * the hue, or a square for saturation and value. A colour comes in through SetColor or, during a
 * drag, from the pointer through DragStep; both update Color, move the cursor and redraw, but only
 * DragStep calls a listener. Draw builds the gradient and the cursor when they are needed, and
 * Clean drops them. The gradient's image is written into a private copy of ColorChooserShader, so
 * other users of that shader keep theirs.
 */
#include "control/editors/color_chooser.h"

#include "core/chunk_rows.h"
#include "core/commands/cmd.h"
#include "core/commands/frame_moments.h"
#include "core/gm/gm_real.h"
#include "input/clicks.h"
#include "input/held_inputs.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_gen.h"
#include "plug/geometry/visuals/visual_2d.h"
#include "plug/shading/shader_apply.h"
#include "system/archive_nod.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CControlColorChooser) = {
    .ClassId = 0x0701E000,
    .Factory = MwNew<CControlColorChooser>,
    .Members = {
        FIELD(StyleType, SET(SetStyleType)),
        FIELD(ColorChooserSize, SET(SetChooserSize)),
        FIELD(Color),
        FIELD(Hue, .Access = kRead, .Min = 0, .Max = 1),
        NODE(ColorChooserShader, CPlugShader, SET(SetChooserShader)),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(
            DoFields(archive, it.ColorChooserSize.x);
            it.ColorChooserSize.y = it.ColorChooserSize.x)},
        {0x001, kSaved, STORES(it.ColorChooserShader)},
        {0x002, kSaved, STORES(it.ColorChooserSize)},
        {0x003, kSaved, STORES(it.StyleType)},
    },
};
// clang-format on

CControlColorChooser::CControlColorChooser()
    : m_DragCommand(new CMwCmdFastCall(MwBind<&CControlColorChooser::DragStep>(*this)))
{
    m_DragCommand->SelectBuffer(kMomentUpdate);
}

// The command is bound to this object, so it must not run once the object is gone.
CControlColorChooser::~CControlColorChooser() { m_DragCommand->Stop(); }

void CControlColorChooser::OnCreate()
{
    CControlFrame::OnCreate();
    IsReadOnly = IsFocusCaptured = false;
}

void CControlColorChooser::OnArchiveRead()
{
    // Loading replaces ColorChooserShader without its setter, so the copy of the former shader is
    // dropped here and GetOwnShader makes a new one on demand.
    CControlFrame::OnArchiveRead();
    m_OwnShader = nullptr;
}

// The colour.

static float ToUnit(float value) { return ClampReal(value, 0, 1); }

// The cursor stands for the hue on a slider, and for saturation and value on a square; the
// gradient stands for the rest. With EPart::Cursor a slider takes only the hue of `color`, while a
// square takes its saturation and value and keeps the present hue. EPart::Gradient does the
// reverse, and EPart::All takes the whole colour.
void CControlColorChooser::SetColor(const GmColor& color, EPart part)
{
    const GmVec3 wanted = GmVec3().SetHsvFromRgb(color), present = GmVec3().SetHsvFromRgb(Color);
    const bool isSlider = StyleType == EStyleType::HueSlider;
    const bool takesHue = part == EPart::All || (part == EPart::Cursor) == isSlider;
    if (takesHue) Hue = wanted.x;
    if (part == EPart::All)
        Color = color;
    else if (takesHue)
        Color.SetRgbFromHsv({ wanted.x, present.y, present.z });
    else
        Color.SetRgbFromHsv({ present.x, wanted.y, wanted.z });
    // The image does not depend on what the cursor shows, so moving the cursor alone needs no new
    // one. DragStep relies on this too.
    if (part != EPart::Cursor) UpdateGradientImage();
    if (part != EPart::Gradient) SetCursorRatio(isSlider ? GmVec2{ wanted.x, 0.5f } : GmVec2{ wanted.y, wanted.z });
    ShowColorInCursor();
    Draw();
}

// SetColor does not call this, so a listener can pass the colour on to another chooser's SetColor
// without setting off a chain of reports.
void CControlColorChooser::Report(bool isSameDrag)
{
    const CListener& listener = StyleType == EStyleType::HueSlider ? HueListener : SquareListener;
    if (listener.Function) listener(Color, isSameDrag);
}

// The gradient.

void CControlColorChooser::SetChooserShader(CPlugShader* shader)
{
    ColorChooserShader = shader;
    m_OwnShader = nullptr;
    Rebuild();
}

void CControlColorChooser::SetStyleType(EStyleType type)
{
    StyleType = type;
    UpdateGradientImage();
    Rebuild();
}

void CControlColorChooser::SetChooserSize(const GmVec2& size)
{
    ColorChooserSize = size;
    Rebuild();
}

void CControlColorChooser::Rebuild()
{
    // If nothing has been built yet, there is nothing to replace: the next Draw uses the new
    // settings anyway.
    if (!m_GradientTree) return;
    Clean();
    Draw();
}

// Copies the shader, its first bitmap apply and the bitmap in that, because UpdateGradientImage
// replaces the image in the bitmap. Returns null if there is no shader to copy. A shader without a
// bitmap is copied too, but gets no gradient.
CPlugShader* CControlColorChooser::GetOwnShader()
{
    if (m_OwnShader || !ColorChooserShader) return m_OwnShader.Get();
    m_OwnShader = CloneNodViaArchive(*ColorChooserShader);
    if (!m_OwnShader || m_OwnShader->BitmapApply.empty() || !m_OwnShader->BitmapApply[0]) return m_OwnShader.Get();
    CMwNodRef<CPlugBitmapApply>& apply = m_OwnShader->BitmapApply[0];
    apply = CloneNodViaArchive(*apply);
    if (!apply || !apply->Bitmap || !apply->Bitmap->Image) return m_OwnShader.Get();
    apply->Bitmap = CloneNodViaArchive(*apply->Bitmap);
    apply->Bitmap->SetCanBeDeletedFromSystemMemory(false);
    // This calls GetOwnShader again, which returns at once because m_OwnShader is already set.
    UpdateGradientImage();
    return m_OwnShader.Get();
}

void CControlColorChooser::UpdateGradientImage()
{
    const CPlugShader* const shader = GetOwnShader();
    if (!shader || shader->BitmapApply.empty() || !shader->BitmapApply[0]) return;
    CPlugBitmap* const bitmap = shader->BitmapApply[0]->Bitmap.Get();
    if (!bitmap || !bitmap->Image) return;
    const CMwNodRef<CPlugFileGen> image = new CPlugFileGen;
    const GmVec3 hsv = GmVec3().SetHsvFromRgb(Color);
    // The square uses the stored Hue, since a grey Color has no hue of its own. Otherwise dragging
    // to saturation 0 would lose the hue of the square.
    if (StyleType == EStyleType::HueSlider)
        image->GenerateHueStrip(256, hsv.y, hsv.z, 0, 1);
    else
        image->GenerateSvImage(16, 32, Hue);
    bitmap->SetImage(image.Get());
    bitmap->SetChanged();
}

// Drawing. The lowest hue or saturation is at the left end, where x is largest.

void CControlColorChooser::Draw()
{
    const CMwNodRef<CPlugTree> drawTree = HasDesignedSolid() ? nullptr : GetDrawTree();
    // The trees are also rebuilt if the draw tree has been replaced, as they would still hang in
    // the old one.
    if (drawTree && (!m_GradientTree || m_GradientTree->GetParent() != drawTree)) {
        ReleaseTree(m_GradientTree);
        ReleaseTree(m_CursorTree);
        BuildGradient(*drawTree);
        BuildCursor(*drawTree);
    }
    CControlFrame::Draw();
}

void CControlColorChooser::BuildGradient(CPlugTree& drawTree)
{
    const CMwNodRef<CPlugVisualQuads2D> quad = new CPlugVisualQuads2D;
    quad->SetQuadCount(1);
    quad->SetQuad(0, {}, ColorChooserSize, { 1, 1, 1, 1 });
    quad->AddTexCoordLayer();
    const auto texCoords = quad->FindVertexData<GmVec2>(TexCoordUsage(0));
    // In the corner order that GetBevel lists, the first two corners have the largest x and get 0
    // as their first coordinate. It therefore grows from left to right, like the ratio in
    // DragStep.
    constexpr GmVec2 kCorners[] = { { 0, 0 }, { 0, 1 }, { 1, 0 }, { 1, 1 } };
    for (u32 i = 0; i < 4; ++i) texCoords[i] = kCorners[i];
    quad->ComputeBBox();
    m_GradientTree = new CPlugTree;
    m_GradientTree->SetVisual(quad.Get(), GetOwnShader());
    drawTree.AddChild(m_GradientTree.Get());
    m_GradientTree->UpdateBBox();
}

namespace {

struct SCursorQuad {
    GmVec2 Center, Size;
};

// Returns the quad that shows the colour, then the quads of the frame around that one.
std::vector<SCursorQuad> GetSliderCursor(GmVec2 size)
{
    // For a height of 10, t is 2: the colour is 6 by 8, and the bars around it make the cursor 10
    // wide and 12 high, so it stands out 1 above and below the strip.
    const float h = size.y, t = h / 5;
    return { { {}, { h - 2 * t, h - t } },
             { { (h - t) / 2, 0 }, { t, h + t } },
             { { (t - h) / 2, 0 }, { t, h + t } },
             { { 0, h / 2 }, { h - 2 * t, t } },
             { { 0, -h / 2 }, { h - 2 * t, t } } };
}

std::vector<SCursorQuad> GetSquareCursor(GmVec2 size)
{
    // For a size of 60 by 60, s is 6, t is 2 and g is 4: the frame's quads reach from 3 to 5 on
    // each side, right up to the colour, which ends at 3.
    const float s = (size.x + size.y) / 20, t = std::min(size.x, size.y) / 30, g = (s + t) / 2;
    return { { {}, { s, s } },        { { g, 0 }, { t, s } },  { { -g, 0 }, { t, s } },
             { { 0, g }, { s, t } },  { { 0, -g }, { s, t } }, { { g, g }, { t, t } },
             { { -g, g }, { t, t } }, { { g, -g }, { t, t } }, { { -g, -g }, { t, t } } };
}

// Returns the corner colours for a quad of the frame: white where it touches the colour, black outside.
std::array<GmVec4, 4> GetBevel(GmVec2 center)
{
    constexpr GmVec2 kCorners[] = { { 1, -1 }, { 1, 1 }, { -1, -1 }, { -1, 1 } };
    std::array<GmVec4, 4> colors;
    for (u32 i = 0; i < 4; ++i) {
        // A quad at { g, 0 } is white at its two corners with the smaller x; one at { g, g } is
        // white only at the corner nearest the centre.
        const float light = kCorners[i].x * center.x <= 0 && kCorners[i].y * center.y <= 0;
        colors[i] = { light, light, light, 1 };
    }
    return colors;
}

} // namespace

void CControlColorChooser::BuildCursor(CPlugTree& drawTree)
{
    const bool isSlider = StyleType == EStyleType::HueSlider;
    const std::vector<SCursorQuad> quads =
        isSlider ? GetSliderCursor(ColorChooserSize) : GetSquareCursor(ColorChooserSize);
    m_Cursor = new CPlugVisualQuads2D;
    m_Cursor->SetUseVertexColor(true);
    m_Cursor->SetQuadCount(u32(quads.size()));
    for (u32 i = 0; i < quads.size(); ++i) {
        m_Cursor->SetQuad(i, quads[i].Center, quads[i].Size, { 0, 0, 0, 1 });
        if (!isSlider) m_Cursor->SetQuadColors(i, GetBevel(quads[i].Center));
    }
    // Must follow the loop, which has given the first quad a frame colour.
    ShowColorInCursor();
    m_Cursor->ComputeBBox();
    m_CursorTree = new CPlugTree;
    m_CursorTree->SetVisual(m_Cursor.Get(), new CPlugShaderApply, nullptr, true);
    // m_CursorPosition outlives the trees, so a rebuilt cursor returns to its former place.
    PlaceCursor();
    drawTree.AddChild(m_CursorTree.Get());
    m_CursorTree->UpdateBBox();
}

void CControlColorChooser::Clean()
{
    ReleaseTree(m_GradientTree);
    ReleaseTree(m_CursorTree);
    m_Cursor = nullptr;
    CControlFrame::Clean();
}

GmBoxAligned CControlColorChooser::ComputeBox(bool excludeBackground)
{
    // Goes past CControlFrame to the box of CControlBase.
    return CControlBase::ComputeBox(excludeBackground);
}

void CControlColorChooser::ShowColorInCursor()
{
    if (!m_Cursor) return;
    const GmVec4 color{ Color.r, Color.g, Color.b, 1 };
    m_Cursor->SetQuadColors(0, { color, color, color, color });
    m_Cursor->MarkChanged();
}

void CControlColorChooser::SetCursorRatio(GmVec2 ratio)
{
    // For a size of 200 by 100, the ratio { 0.25, 0.75 } gives the position { 50, 25 }. DragStep
    // reverses this: 0.5 - 50 / 200 is 0.25, and 0.5 + 25 / 100 is 0.75.
    m_CursorPosition = { (0.5f - ToUnit(ratio.x)) * ColorChooserSize.x, (ToUnit(ratio.y) - 0.5f) * ColorChooserSize.y };
    PlaceCursor();
}

void CControlColorChooser::PlaceCursor()
{
    if (m_CursorTree) m_CursorTree->SetLocation({ {}, { m_CursorPosition.x, m_CursorPosition.y, -0.1f } });
}

// Dragging the pointer over the colours.

void CControlColorChooser::DragStep()
{
    // Keeps the control alive until the end of the step, even if the listener lets go of it.
    const auto held = Hold(this);
    // Asks whether the button is still held, because a dialog may have got the release of the button. The first step
    // comes with the press itself, so it also counts if the button was released within the same frame.
    if (IsReadOnly || (m_IsDragging && IsInputNotHeld(Input("_MouseButLeft")))) return EndDrag();
    // Brings the pointer into the control's own coordinates. Outside the gradient the ratios are
    // clamped, so the cursor stays at the edge while the drag goes on.
    const GmVec3 pointer = GetPointerPosition().InverseTransform(GetLocation());
    const GmVec2 ratio{ ToUnit(0.5f - pointer.x / ColorChooserSize.x), ToUnit(0.5f + pointer.y / ColorChooserSize.y) };
    const GmVec3 present = GmVec3().SetHsvFromRgb(Color);
    if (StyleType == EStyleType::HueSlider) {
        Hue = ratio.x;
        Color.SetRgbFromHsv({ Hue, present.y, present.z });
        SetCursorRatio({ ratio.x, 0.5f });
    } else {
        Color.SetRgbFromHsv({ Hue, ratio.x, ratio.y });
        SetCursorRatio(ratio);
    }
    ShowColorInCursor();
    Report(m_IsDragging);
    Draw();
}

void CControlColorChooser::EndDrag()
{
    m_IsDragging = IsFocusCaptured = false;
    m_DragCommand->Stop();
}

void CControlColorChooser::OnFocusLost()
{
    EndDrag();
    CControlFrame::OnFocusLost();
}

void CControlColorChooser::OnRemovedFromScene()
{
    // Without this, the command would go on calling DragStep for a control that has left the
    // scene.
    EndDrag();
    CControlFrame::OnRemovedFromScene();
}

bool CControlColorChooser::OnInputEvent(const SInputValue& event)
{
    const auto held = Hold(this);
    if (AsSingleClick(event).Input == Input("_MouseButLeft") && !IsReadOnly) {
        if (event.Value == 0 && m_IsDragging) {
            EndDrag();
            return true;
        }
        if (event.Value != 0 && IsUnderPointer()) {
            // Set before the first step, because that step may call EndDrag, directly or through a
            // listener, and its reset must remain visible afterwards.
            IsFocusCaptured = true;
            m_IsDragging = false; // false during the first step, so that listeners learn that a new drag begins
            DragStep();
            m_IsDragging = IsFocusCaptured; // IsFocusCaptured is false if the drag has ended already
            if (m_IsDragging) m_DragCommand->Start();
        }
    }
    return CControlFrame::OnInputEvent(event);
}
