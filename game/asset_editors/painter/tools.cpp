/*
 * Carries out what the user does with the painter's tools: choosing a mode, setting values,
 * filling, applying layers, picking colours, writing texts and undoing. The methods change
 * `m_Tool` and pass the work on to the session's canvas, strokes, surfaces and screen. Several of
 * them use `m_Session` without a check, so call those while a session exists. A change to the
 * picture starts with PushUndo, which saves the target before anything is painted on it.
 */
#include "game/application/ctn_app.h"
#include "game/asset_editors/painter/session.h"
#include "game/cameras/orbital_camera.h"
#include "game/cards/grid_card.h"
#include "game/menus/ctn_menus.h"
#include "game/resources.h"
#include "hms/solid_vis_cst.h"
#include "hms/view/paint_device.h"
#include "plug/font/font.h"

// The modes of the painter.

void CGameCtnPainter::SetPainterModeUpToLayer(EPaintMode mode)
{
    if (mode <= EPaintMode::Layer) SetPainterMode(mode);
}

void CGameCtnPainter::SetPainterMode(EPaintMode mode)
{
    if (!m_Session || mode == m_Tool.Mode) return;
    // The picker, a picked-up sticker and a running stroke belong to the former tool and end
    // before the mode changes.
    SetColorPickerMode(false);
    LetGoOfSticker();
    m_IsStroking = m_IsChooserOpen = m_Tool.IsImageMirrored = false;
    m_Tool.SetMode(mode);
    // Reads the mode, so it must come after SetMode.
    SelectDepthFadePicture();
    if (CHmsSolidVisCst_BoBody* const body = m_Session->Scene->GetCharacterConstants())
        body->Look.ShowsTeamColors = mode == EPaintMode::Team;
    const SPaintLibrary& library = GetLibrary();
    m_Session->Screen->ShowTool(mode, HasTeams());
    CPaintScreen::ShowLibrary(m_Session->Screen->GetImages(), library);
    // SetMode has ended the use of a text, so the picture selected in the library takes its place.
    if (library.GetSelected()) UseImage(*library.GetSelected());
}

void CGameCtnPainter::ToggleStickerPickUp(const bool&)
{
    m_ClickPicksUpSticker = !m_ClickPicksUpSticker;
    SelectDepthFadePicture();
}

void CGameCtnPainter::SelectDepthFadePicture()
{
    if (!m_Session) return;
    const bool isLarge = m_Tool.Mode == EPaintMode::Sticker && m_ClickPicksUpSticker;
    m_Session->Canvas.SetDepthFade((isLarge ? m_Setting->BitmapStickerFade : m_Setting->BitmapBrushFade).GetOrLoad());
}

// The values of the tool.

float CGameCtnPainter::GetScaleNormalized() const { return m_Setting ? m_Tool.GetScaleNormalized(*m_Setting) : 0; }

void CGameCtnPainter::SetScaleNormalized(const float& scale)
{
    if (m_Setting) m_Tool.SetScaleNormalized(*m_Setting, scale);
}

void CGameCtnPainter::SetShininess(const float& shininess)
{
    m_Tool.Shininess = shininess;
    if (!m_Session || m_Tool.Mode != EPaintMode::Fill || !m_LastFill) return;
    // A copy is needed, because PushUndo clears `m_LastFill` through MarkModified.
    const GmColor color = *m_LastFill;
    // Fills again with the new shininess. Once a drag of the slider has changed the shininess, its
    // further changes add no undo step, so one undo takes back the whole drag.
    if (!m_Session->Screen->HasSliderDragChangedShininess()) PushUndo();
    FillWithoutUndoStep(color);
}

void CGameCtnPainter::HasToAlignSticker()
{
    if (m_Tool.Mode == EPaintMode::Sticker) {
        // A sticker that is picked up keeps its place and its angle.
        if (m_Session->Strokes.IsStickerPickedUp()) return;
        m_Session->Strokes.AlignSticker();
    }
    // Must come last, since AlignSticker still reads the angle.
    m_Tool.Angle = 0;
}

void CGameCtnPainter::LetGoOfSticker()
{
    m_Session->Strokes.LetGoOfSticker();
    m_Session->Scene->Orbit->SetCanCameraMove(true);
}

// Filling, layers, the colour picker and texts.

void CGameCtnPainter::FillWithoutUndoStep(const GmColor& color)
{
    m_LastFill = color;
    m_Session->Canvas.Fill(color, m_Tool.Shininess);
}

void CGameCtnPainter::ApplySelectedLayer()
{
    const SPaintItem* const layer = GetLibrary().GetSelected();
    if (!layer || !UseImage(*layer)) return;
    // the layer "PreLight" holds the light on the model: the picture is multiplied by it, and not covered with it
    const bool isPreLight = layer->Name == u"PreLight";
    // Checked before PushUndo, so that a refused layer leaves no undo step. Layers other than
    // "PreLight" need a fourth component to blend with.
    if (m_Image->GetImageNbComp() < (isPreLight ? 3u : 4u)) return;
    PushUndo();
    if (isPreLight)
        m_Session->Canvas.Multiply(*m_Image);
    else
        m_Session->Canvas.BlendLayer(*m_Image, m_Tool.Shininess);
}

void CGameCtnPainter::SetColorPickerMode(bool isOn)
{
    if (!m_Session) return;
    CPlugBitmap& painted = *m_Session->Surfaces.Target.Bitmap;
    // The picker needs the painted pixels in system memory, so it stays off if they cannot be read
    // back. The chosen colour is shown again just when the mode goes from on to off.
    if (std::exchange(m_IsPickingColor, isOn && m_Session->Device.ReadBackBitmap(painted)) == isOn || isOn) return;
    m_Session->Screen->ShowChosenColor(m_Tool.Color);
}

void CGameCtnPainter::PickColor()
{
    const auto hit = m_Session->Strokes.FindHit();
    const CPlugFileImg& image = *m_Session->Surfaces.Target.Bitmap->Image;
    const auto uv = hit ? m_Session->Strokes.FindUv(*hit) : std::nullopt;
    if (!uv || !image.IsInSystemMemory()) return;
    // Wraps coordinates outside 0 to 1: with a size of 8, both 1.25 and 0.25 give texel 2, and
    // -0.25 gives 6. The limit of size - 1 catches a fraction that rounds up to 1.
    const auto getTexel = [](float x, u32 size) { return std::min(u32((x - std::floor(x)) * float(size)), size - 1); };
    const u32 x = getTexel(uv->x, image.Layout().Width), y = getTexel(uv->y, image.Layout().Height);
    // If the top row is stored first, y is counted from the other end: with a height of 8, row 2
    // becomes row 5.
    const u32 texel = image.GetPixel(x, image.IsTopFirst ? image.Layout().Height - 1 - y : y);
    const auto getPart = [texel](u32 shift) { return float(texel >> shift & 0xFF) / 255; };
    m_Tool.Color = { getPart(16), getPart(8), getPart(0) };
    // The alpha of the painted texture holds the shininess: 0x80FF0000 is red with a shininess of
    // 128 / 255, about 0.5.
    m_Tool.Shininess = getPart(24);
    m_Session->Screen->ShowColor("ButtonCurrentColor", m_Tool.Color);
}

void CGameCtnPainter::CreateTextBitmap(const bool&)
{
    const CGameResources* const resources = CurrentGame().Resources.Get();
    if (!m_Session || !m_Tool.HasImage() || !resources || !resources->InterfaceFont) return;
    SetColorPickerMode(false);
    if (CGameControlGridCard* const images = m_Session->Screen->GetImages()) images->SetSelectedIndex(kNoPlace);
    m_Session->Text.Draw(*resources->InterfaceFont, TextToCreateBitmap);
    m_Session->Canvas.SetImage(m_Session->Text.GetBitmap().Get());
    // Switches to the size for texts. If a text is already in use, this changes nothing, so a new
    // text keeps the size that the user has set.
    m_Tool.SetIsImageText(true);
}

bool CGameCtnPainter::HasImage() const
{
    // A text counts as chosen by itself, because CreateTextBitmap clears the selection in the
    // library.
    const bool isChosen = m_Tool.IsText() || GetLibrary().GetSelected();
    return m_Tool.HasImage() && isChosen && m_Session->Canvas.GetImage();
}

// Undo.

void CGameCtnPainter::PushUndo()
{
    m_Session->Surfaces.PushUndo();
    MarkModified();
}

void CGameCtnPainter::Undo()
{
    if (m_Session && m_Session->Surfaces.Undo()) MarkModified();
}

void CGameCtnPainter::Redo()
{
    if (m_Session && m_Session->Surfaces.Redo()) MarkModified();
}

void CGameCtnPainter::MarkModified()
{
    m_IsModified = true;
    // After another change, a new shininess must not fill over it. FillWithoutUndoStep sets the
    // colour again, so it has to run after PushUndo.
    m_LastFill.reset();
    ShowUndo();
}

void CGameCtnPainter::ShowUndo() const
{
    m_Session->Screen->ShowUndo(m_Session->Surfaces.GetUndoCount() != 0, m_Session->Surfaces.GetRedoCount() != 0);
}
