/*
 * Handles the choice of what the painter paints with: an image from the library of the current
 * mode, a mask and a colour. LoadLibraries fills the libraries, and SetUpImagesAndColors shows the
 * masks and colours and hooks up the callbacks. Later picks arrive through those callbacks and end
 * up in the tool, the canvas and the screen. The index that a card reports is used directly as an
 * index into the library's items, so both must keep the same order. The help dialog at the end
 * switches the browser off while it is open.
 */
#include "control/editors/color_chooser2.h"
#include "game/application/ctn_app.h"
#include "game/asset_editors/painter/session.h"
#include "game/cards/grid_card.h"
#include "game/drovalink/browser.h"
#include "game/map/catalog/article.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/menus/system_overlay.h"
#include "hms/solid_vis_cst.h"
#include "system/archive_nod.h"

#include <array>

// The place of a name is the slot in m_CustomColors, so there must be at least as many names as
// custom colours.
static constexpr std::array kColorButtons = { "ButtonCustomColor0", "ButtonCustomColor1", "ButtonCustomColor2",
                                              "ButtonCustomColor3", "ButtonCustomColor4" };

// The images with which the user paints.

void CGameCtnPainter::LoadLibraries()
{
    // Layers and masks come from the folder of this article, while stickers and stencils come from
    // folders that do not depend on it.
    const CFastStringInt own = PainterGetSkinsVehicleFolder(*m_Article);
    m_Stickers = LoadPaintLibrary(u"Stickers\\", u"Sticker", ClassIdOf<CPlugFileTga>);
    m_Stencils = LoadPaintLibrary(u"Stencils\\", u"Brush", ClassIdOf<CPlugFileTga>);
    m_Layers = LoadPaintLibrary(own + u"Layers\\", u"Layer", ClassIdOf<CPlugFileImg>);
    m_Masks = LoadPaintLibrary(own + u"SubObjects\\", u"SubObject", ClassIdOf<CPlugFileImg>);
    // This item has no file, which OnMaskPicked turns into a null mask.
    SPaintItem all = { .Name = u"All", .Icon = new CPlugBitmap };
    all.Icon->DisableRepeatAndMips();
    if (auto* const icon = NodAs<CPlugFileImg>(m_Setting->ImageSubObjectAllIcon.GetOrLoad())) all.Icon->SetImage(icon);
    // All goes in front, so the masks from the folder start at index 1 and index 0 stands for no
    // mask.
    m_Masks.Items.insert(m_Masks.Items.begin(), std::move(all));
    m_Masks.Selected = 0;
}

// Modes without a library get m_NoImages, so callers need no null test. The result is a reference
// because OnImagePicked stores the selection in it.
SPaintLibrary& CGameCtnPainter::GetLibrary()
{
    return m_Tool.Mode == EPaintMode::Brush     ? m_Stencils
           : m_Tool.Mode == EPaintMode::Sticker ? m_Stickers
           : m_Tool.Mode == EPaintMode::Layer   ? m_Layers
                                                : m_NoImages;
}

// Loads the file before it touches anything, so a failure returns false and leaves the former
// image in use.
bool CGameCtnPainter::UseImage(const SPaintItem& item)
{
    const CMwNodRef<CPlugFileImg> image = LoadNodRefFromFid<CPlugFileImg>(*item.File);
    if (!image) return false;
    m_Image->SetImage(image);
    m_Image->TexAddressU = m_Image->TexAddressV = EPlugTexAddress::Clamp;
    // With clamped addressing, places outside the image take the texels of its border. An alpha of
    // 0 there keeps the border from being smeared over the model. Images with three components or
    // fewer are not given such a border.
    m_Image->SetForceBorderAlpha(m_Tool.HasImage() && image->Layout().NbComp > 3, 0);
    if (m_Tool.HasImage()) m_Session->Canvas.SetImage(m_Image.Get());
    // The library image takes the place of a typed text, which has a scale of its own in the tool.
    m_Tool.SetIsImageText(false);
    return true;
}

void CGameCtnPainter::OnImagePicked()
{
    if (!m_Session) return;
    SetColorPickerMode(false);
    SPaintLibrary& library = GetLibrary();
    // SetUpImagesAndColors hooks this method up only if the screen has the card, and the
    // dereference relies on that.
    CGameControlGridCard& images = *m_Session->Screen->GetImages();
    const u32 index = images.GetFocusedItemIndex();
    // An index past the end or a file that does not load leaves the selection as it was.
    if (index >= library.Items.size() || !UseImage(library.Items[index])) return;
    library.Selected = s32(index);
    images.SetSelectedIndex(index);
    // A stroke or a sticker in hand was begun with the former image, so neither may go on with the
    // new one.
    m_IsStroking = false;
    LetGoOfSticker();
    if (m_Tool.Mode == EPaintMode::Layer) ApplySelectedLayer(); // applies the layer even if it was selected before
}

void CGameCtnPainter::OnMaskPicked()
{
    if (!m_Session) return;
    CGameControlGridCard& masks = *m_Session->Screen->GetMasks();
    const u32 index = masks.GetFocusedItemIndex();
    if (index >= m_Masks.Items.size()) return;
    masks.SetSelectedIndex(index);
    const SPaintItem& mask = m_Masks.Items[index];
    m_Session->Canvas.SetMask(mask.File ? LoadNodRefFromFid<CPlugFileImg>(*mask.File) : nullptr);
    m_Masks.Selected = s32(index);
}

// Colours.

bool CGameCtnPainter::HasTeams() const
{
    // Either hue at -0.1 or below means that there are no teams, so { 0.6, -1 } gives false while
    // a hue of 0 counts. The character constants are required too, because OnTeamColorChosen
    // writes to them without a test. There must be a session.
    const GmVec2 hues = m_Session->Scene->EnergyAndTeamHue;
    return hues.x > -0.1f && hues.y > -0.1f && m_Session->Scene->GetCharacterConstants();
}

// The team is a template argument because the listener passes on only a colour and a bool. Call it
// only after HasTeams() has returned true.
template <u32 Team> void CGameCtnPainter::OnTeamColorChosen(GmColor color, bool)
{
    m_Session->Scene->GetCharacterConstants()->Look.OwnTeamColors[Team].SetLinearFromSrgb(color);
}

void CGameCtnPainter::SetUpImagesAndColors()
{
    CPaintScreen& screen = *m_Session->Screen;
    CPaintScreen::ShowLibrary(screen.GetMasks(), m_Masks);
    if (screen.GetImages()) screen.GetImages()->SetSelectCallback({ *this, &CGameCtnPainter::OnImagePicked });
    if (screen.GetMasks()) screen.GetMasks()->SetSelectCallback({ *this, &CGameCtnPainter::OnMaskPicked });
    for (size_t i = 0; i < m_CustomColors.size(); ++i) screen.ShowColor(kColorButtons[i], m_CustomColors[i]);
    screen.ShowColor("ButtonCurrentColor", m_Tool.Color);
    if (CControlColorChooser2* const chooser = screen.GetChooser()) {
        chooser->SetHueSliderColor(GmColor().SetRgbFromHsv({ 0.17f, 0.898f, 0.898f }));
        chooser->SetColor(m_Tool.Color);
        chooser->Listener = MwBind<&CGameCtnPainter::OnColorChosen, GmColor, bool>(*this);
    }
    if (!HasTeams()) return;
    // The hue describes a linear colour but the choosers work in sRGB. OnTeamColorChosen converts
    // the other way before it stores the colour.
    const auto getColor = [](float hue) { return GmColor().SetSrgbFromLinear(GmColor().SetRgbFromHsv({ hue, 1, 1 })); };
    const GmVec2 hues = m_Session->Scene->EnergyAndTeamHue;
    for (const u32 teamColorIndex : { 0, 1 })
        if (CControlColorChooser* const chooser = screen.GetTeamChooser(teamColorIndex)) {
            chooser->SetColor(getColor(teamColorIndex == 0 ? hues.x : hues.y));
            chooser->HueListener = teamColorIndex == 0
                                       ? MwBind<&CGameCtnPainter::OnTeamColorChosen<0>, GmColor, bool>(*this)
                                       : MwBind<&CGameCtnPainter::OnTeamColorChosen<1>, GmColor, bool>(*this);
        }
    OnTeamColorChosen<0>(getColor(hues.x), false);
}

void CGameCtnPainter::OnColorChosen(GmColor color, bool isSameDrag)
{
    m_Tool.Color = color;
    m_Session->Screen->ShowColor("ButtonCurrentColor", color);
    if (m_Tool.Mode != EPaintMode::Fill) return;
    // A drag in the chooser calls this many times. Only a call that starts a new change saves an
    // undo step, so one undo takes back the whole drag.
    if (!isSameDrag) PushUndo();
    FillWithoutUndoStep(color);
}

void CGameCtnPainter::UseCustomColor(u32 slot)
{
    if (!m_Session) return;
    // With Ctrl held the slot takes the current colour; otherwise the current colour is taken from
    // the slot.
    if (m_IsCtrlHeld) {
        m_CustomColors[slot] = m_Tool.Color;
        m_Session->Screen->ShowColor(kColorButtons[slot], m_CustomColors[slot]);
    } else {
        m_Session->Screen->ShowChosenColor(m_CustomColors[slot]);
        // Passing false gives each click its own undo step in Fill mode.
        OnColorChosen(m_CustomColors[slot], false);
    }
}

void CGameCtnPainter::EngageColorChooserMode()
{
    if (!m_Session) return;
    // This is a toggle: a second call closes the chooser again.
    m_IsChooserOpen = !m_IsChooserOpen;
    m_Session->Screen->ShowTool(m_Tool.Mode, HasTeams());
    m_Session->Screen->ShowChosenColor(m_Tool.Color);
    SetControlVisible(m_Session->Screen->GetChooser(), m_IsChooserOpen);
}

void CGameCtnPainter::OnButtonCurrentColorClicked()
{
    CGameControlGridCard* const images = m_Session ? m_Session->Screen->GetImages() : nullptr;
    if (images && m_Tool.Mode == EPaintMode::Fill) images->SetSelectedIndex(kNoPlace);
}

// Help.

static void SetBrowserEnabled(const CGameCtnMenus& menus, bool isEnabled)
{
    // The app, its overlay and the browser may each be absent, and then nothing happens.
    const CGameCtnApp* const app = menus.App.Get();
    CGameDrovalinkBrowser* const browser =
        app && app->SystemOverlay ? app->SystemOverlay->GetDrovalinkBrowser().Get() : nullptr;
    if (browser) browser->UpdateEnabled(isEnabled);
}

void CGameCtnPainter::WantHelpDialog()
{
    CGameMenuFrame* const frame = m_Menus ? m_Menus->FindDialog("DialogPainterHelp") : nullptr;
    if (!frame) return;
    SetBrowserEnabled(*m_Menus, false);
    // The handler is bound by its name as text, so this string must change along with the method's
    // name. That handler is what enables the browser again.
    BindControlMember(FindControlByName(frame, "ButtonOk"), this, "OnOkInHelpFrame");
    m_Menus->ShowDialog(frame);
}

void CGameCtnPainter::OnOkInHelpFrame()
{
    if (!m_Menus) return;
    m_Menus->QuitMenus();
    SetBrowserEnabled(*m_Menus, true);
}
