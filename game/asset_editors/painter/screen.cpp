/*
 * Connects the controls of a page with the painter and shows the painter's state on them. The
 * constructor binds controls to members of the painter by their names, and the destructor removes
 * these bindings and the callbacks again. In between, the painter calls the Show methods whenever
 * the tool, a colour, the skin, the undo list or a library is to appear differently. Controls are
 * not stored but looked up by name at each use, starting from the linked page.
 */
#include "game/asset_editors/painter/screen.h"

#include "control/button.h"
#include "control/editors/color_chooser2.h"
#include "control/lists/list_item.h"
#include "control/values/slider.h"
#include "core/text/format.h"
#include "function/enum.h"
#include "game/application/translated.h"
#include "game/cards/grid_card.h"
#include "plug/shading/device_level.h"
#include "plug/shading/shader_apply.h"

// Controls, and the members of the painter that they show or call.
static constexpr std::pair<const char*, const char*> kMembers[] = {
    { "ButtonSave", "SaveSkin" },
    { "ButtonSaveAs", "SaveSkinAs" },
    { "ButtonReload", "ReloadSkin" },
    { "ButtonHelp", "WantHelpDialog" },
    { "ButtonUndo", "Undo" },
    { "ButtonRedo", "Redo" },
    { "ButtonFill", "ButtonFillModeEnabled" },
    { "ButtonBrush", "ButtonBrushModeEnabled" },
    { "ButtonSticker", "ButtonStickerModeEnabled" },
    { "ButtonLayer", "ButtonLayerModeEnabled" },
    { "ButtonTeam", "ButtonTeamModeEnabled" },
    { "ButtonPaintSymmetry", "ButtonPaintSymModeSelected" },
    { "ButtonColorPicker", "ButtonColorPickerModeSelected" },
    { "ButtonTextToBitmap", "ButtonPaintWithTextEnabled" },
    { "EntryTextToBitmap", "TextToCreateBitmap" },
    { "ButtonCurrentColor", "OnButtonCurrentColorClicked" },
    { "ButtonCustomColor0", "OnButtonCustomColor0Clicked" },
    { "ButtonCustomColor1", "OnButtonCustomColor1Clicked" },
    { "ButtonCustomColor2", "OnButtonCustomColor2Clicked" },
    { "ButtonCustomColor3", "OnButtonCustomColor3Clicked" },
    { "ButtonCustomColor4", "OnButtonCustomColor4Clicked" },
    { "SliderShininess", "Shininess" },
    { "SliderTransparency", "Transparency" },
    { "SliderScale", "Scale" },
};

CPaintScreen::CPaintScreen(CControlContainer& page, CMwNod& painter) : m_Page(&page), m_Painter(painter)
{
    for (const auto& [control, member] : kMembers) BindControlMember(Find(control), &painter, member);
    // Comes after the loop, so that it covers the bindings made there. The destructor makes the
    // same call with false.
    UpdateBindingsForOwner(&page, painter, true);
    for (const char* name :
         { "ButtonSave", "ButtonSaveAs", "ButtonReload", "ButtonBack", "ButtonHelp", "ButtonUndo", "ButtonRedo" })
        SetControlSelected(Find(name), true);
    // ShowTool leaves GridSubObjects out of its lists, so that this choice holds for every tool.
    // Adding the grid there would show the masks on devices of level 1 too.
    SetControlVisible(GetMasks(), SPlugDeviceLevel::GetCurrent().Major > 1);
    if (CControlBase* const back = Find("ButtonBack"); back && back->HasFocus()) Unfocus(back);
}

CPaintScreen::~CPaintScreen()
{
    // The page is only linked and may live longer than this object. So whatever in it leads back
    // to the painter is removed here.
    UpdateBindingsForOwner(m_Page.Get(), m_Painter, false);
    // The comma puts both calls under the `if`. The empty library leaves the grid without rows, so
    // that it no longer refers to the icons.
    for (CGameControlGridCard* const grid : { GetImages(), GetMasks() })
        if (grid) ShowLibrary(grid, {}), grid->SetSelectCallback({});
    if (GetChooser()) GetChooser()->Listener = {};
    for (const u32 teamColorIndex : { 0, 1 })
        if (CControlColorChooser* const chooser = GetTeamChooser(teamColorIndex)) chooser->HueListener = {};
}

CGameControlGridCard* CPaintScreen::GetImages() const
{
    return FindNamed<CGameControlGridCard>(m_Page.Get(), "GridButtons");
}
CGameControlGridCard* CPaintScreen::GetMasks() const
{
    return FindNamed<CGameControlGridCard>(m_Page.Get(), "GridSubObjects");
}
CControlColorChooser2* CPaintScreen::GetChooser() const
{
    return FindNamed<CControlColorChooser2>(m_Page.Get(), "CompleteColorChooser");
}
CControlColorChooser* CPaintScreen::GetTeamChooser(u32 teamColorIndex) const
{
    // Any index other than 0 leads to the second chooser.
    return FindNamed<CControlColorChooser>(m_Page.Get(),
                                           teamColorIndex == 0 ? "ColorChooserHueColor0" : "ColorChooserHueColor1");
}
bool CPaintScreen::HasSliderDragChangedShininess() const
{
    const auto* const slider = FindNamed<CControlSlider>(m_Page.Get(), "SliderShininess");
    // A page without this slider counts as one whose slider was not dragged.
    return slider && slider->HasDragChangedValue;
}

void CPaintScreen::Show(std::initializer_list<const char*> controls, bool areVisible) const
{
    for (const char* const name : controls) SetControlVisible(Find(name), areVisible);
}

void CPaintScreen::ShowTool(EPaintMode mode, bool hasTeams)
{
    // Each call sets all groups below, whether visible or not, so that nothing of the former tool
    // remains. For Fill, `hasImage` and `isTeam` are both false: the shininess and the colour
    // chooser are seen, but not the scale or the team colours. For Layer, only the shininess
    // remains of these groups.
    const bool hasImage = mode == EPaintMode::Brush || mode == EPaintMode::Sticker, isTeam = mode == EPaintMode::Team;
    Show({ "ButtonSave",         "ButtonSaveAs",       "ButtonReload",       "ButtonBack",         "ButtonHelp",
           "ButtonUndo",         "ButtonRedo",         "ButtonBrush",        "ButtonFill",         "ButtonSticker",
           "ButtonLayer",        "ButtonColorPicker",  "ButtonCurrentColor", "ButtonCustomColor0", "ButtonCustomColor1",
           "ButtonCustomColor2", "ButtonCustomColor3", "ButtonCustomColor4", "QuadTempBg",         "LabelToolTip",
           "LabelCurrentSkin",   "GridButtons" },
         true);
    // Depends on `hasTeams` alone, so that the player can switch to the team colours from any
    // tool.
    Show({ "ButtonTeam" }, hasTeams);
    Show({ "FrameSliderScale", "FrameSliderTransparency", "ButtonPaintSymmetry", "FrameTextToBitmap" }, hasImage);
    Show({ "FrameSliderShininess" }, !isTeam);
    Show({ "FrameColorChooser" }, hasImage || mode == EPaintMode::Fill);
    Show({ "FrameSliderTeamColor0", "FrameSliderTeamColor1" }, isTeam);
}

void CPaintScreen::ShowColor(const char* name, const GmColor& color) const
{
    auto* const button = FindNamed<CControlButton>(m_Page.Get(), name);
    if (!button) return;
    // A button takes its icons from a CFuncEnum. The plain colour therefore becomes a shader, and
    // this shader the only value of a new enum.
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetVertexColorMode(CPlugShaderGeneric::CopyGlobal, color);
    const CMwNodRef<CFuncEnum> icons = new CFuncEnum;
    icons->AddValue(shader.Get());
    button->SetIcons(icons.Get());
    button->SetDisplayType(EControlDisplayType::Icon);
    button->Draw();
}

void CPaintScreen::ShowChosenColor(const GmColor& color) const
{
    ShowColor("ButtonCurrentColor", color);
    if (GetChooser()) GetChooser()->SetColor(color);
}

void CPaintScreen::ShowSkin(const CFastStringInt& name) const
{
    // Names that begin with a bar stay as they are, and others get a prefix: "Red" becomes
    // "|SkinName|Red". The test for an empty name comes first, because such a name has no first
    // character to look at.
    const bool hasKey = name.empty() || name[0] == u'|';
    SetControlText(Find("LabelCurrentSkin"), hasKey ? name : u"|SkinName|" + name);
}

void CPaintScreen::ShowUndo(bool canUndo, bool canRedo) const
{
    // The buttons are not hidden but made read-only, as ShowTool keeps them visible for every
    // tool.
    SetControlReadOnly(Find("ButtonUndo"), !canUndo);
    SetControlReadOnly(Find("ButtonRedo"), !canRedo);
}

void CPaintScreen::ShowToolTip() const
{
    // The page may already be gone. Then, or if no control has the focus, the label is emptied, so
    // that no old tooltip stays.
    const CControlBase* const focused = m_Page ? m_Page->GetDeepestFocused() : nullptr;
    SetControlText(Find("LabelToolTip"), focused ? Translated(focused->ToolTip) : CFastStringInt());
}

void CPaintScreen::ShowLibrary(CGameControlGridCard* grid, const SPaintLibrary& library)
{
    if (!grid) return;
    std::vector<CMwNodRef<CControlListItem>> rows;
    // Makes one row for each item, in the same order. The index of a row is thus also the index of
    // its item, on which the selection below relies.
    for (const SPaintItem& item : library.Items) rows.emplace_back(new CControlListItem)->Nod1 = item.Icon.Get();
    // Setup gets back the manager that the grid already has. The reference keeps it alive during
    // the call.
    const CMwNodRef<CGameControlCardManager> manager = grid->GetCardManager();
    grid->Setup(CGameControlGrid::kLocalItems, manager.Get(), rows);
    // Comes after Setup, because the index refers to the new rows.
    grid->SetSelectedIndex(u32(library.Selected));
}
