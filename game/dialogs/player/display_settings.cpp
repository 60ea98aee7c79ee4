// The display settings. The player changes copies of most of them, which are stored when the player applies them.
#include "control/lists/list_item.h"
#include "control/values/enum.h"
#include "control/values/slider.h"
#include "core/gm/gm_real.h"
#include "core/members/member_path.h"
#include "game/application/ctn_app.h"
#include "game/application/switcher.h"
#include "game/dialogs/card_grid_dialog.h"
#include "game/dialogs/player/broadcast_settings.h"
#include "game/menus/menu.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/scene/game_scene.h"
#include "hms/view/viewport.h"
#include "motion/weather/weather_look.h"
#include "scene/effects/fx.h"
#include "scene/scene3d.h"
#include "system/config/config.h"
#include "system/machine/graphics_adapter.h"

namespace {

// These numbers are stored in the configuration as the display mode, so their order must not
// change.
enum EDisplayMode : u32 { kFullScreen, kWindow, kWholeDesktop };
// The order has to match the table in GetRatio and the names in EnumOf, since both are found by
// position.
enum class EDisplayRatio : u32 { Any, Ratio5_4, Ratio4_3, Ratio16_10, Ratio16_9 };

// Returns width divided by height, or 0 if sizes of any ratio are welcome. A value beyond the
// table also gives 0, so it filters nothing.
float GetRatio(EDisplayRatio ratio)
{
    constexpr float kRatios[] = { 0, 5.f / 4, 4.f / 3, 16.f / 10, 16.f / 9 };
    return u32(ratio) < std::size(kRatios) ? kRatios[u32(ratio)] : 0;
}

// Compares relatively: 1366 / 768 is about 1.7786, which is 0.05 percent off 16/9. The closest two
// ratios, 5/4 and 4/3, lie more than 6 percent apart, so no size fits two of them. The ratio must
// not be 0; callers leave out the test for Any.
bool HasRatio(const SHmsNat2& size, float ratio)
{
    constexpr float kTolerance = 0.01f; // 1366 x 768, too, counts as 16/9
    return size.y != 0 && std::abs(float(size.x) / float(size.y) / ratio - 1) <= kTolerance;
}

// Returns true while a game is played. The picture behind the dialog is then not blurred, so that the player sees what
// a change does to it.
bool IsPlaying(const CGameCtnApp& app)
{
    using enum CGameSwitcher::EMode;
    // Without a switcher, the player counts as not playing.
    const auto mode = app.Switcher ? app.Switcher->GetMode() : None;
    return mode == Playground || mode == PlaygroundInEditor;
}

} // namespace

template <>
inline constexpr SMwEnum EnumOf<EDisplayRatio> = { "EDisplayRatio",
                                                   { "|DisplayRatio|Any", "5/4", "4/3", "16/10", "16/9" } };

namespace {

// Keeps the copies that the controls edit. Load fills them from the configuration and the screen,
// Bind ties the controls to them by name, and Store writes them back when the player applies.
// Cancelling just closes the dialog, and the next Load overwrites the copies. The fog scale and
// the stereoscopy switch go round the copies, so cancelling does not take them back.
class CDisplaySettings : public CGameMenusPart {
    MW_PART(CDisplaySettings, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    void DialogGraphicSettings_Show();

private:
    // kUserCount is not a user but the size of the array in which Store notes what has changed.
    enum EUser { kEffects, kOthers, kUserCount }; // what has to be updated after a change; nothing for kOthers
    // A setting that is one of several named values.
    struct SChoice {
        EUser User;
        // Control is the part of a control's name after "Enum" or "Slider", Member names the copy
        // here, and ConfigMember names the stored setting, from which the names of the values are
        // taken.
        const char *Control, *Member, *ConfigMember;
        // These two pointers lead to the copy and to the setting it belongs to, so that one loop
        // can load or store the whole table.
        u32 CDisplaySettings::*Value;
        u32 CSystemConfigDisplay::*Stored;
    };
    static const SChoice kChoices[];

    CGameMenuFrame* GetFrame() const { return Menus.FindSystemDialog("FrameDialogGraphicSettings"); }
    CSystemConfig* GetConfig() const { return Menus.App ? Menus.App->Config.Get() : nullptr; }
    CHmsViewport* GetViewport() const { return Menus.App ? Menus.App->Viewport.Get() : nullptr; }
    // Returns true if the device can draw into several bitmaps at once. Edges are then smoothed in the finished
    // picture, not while the scene is drawn.
    bool IsDeferred() const
    {
        // Without a viewport, the answer is no, and the settings that depend on it are disabled.
        return GetViewport() && (GetViewport()->Device.Caps & SHmsDeviceState::kDrawsSeveralBitmaps) != 0;
    }
    // One control serves two settings, depending on the device. Load, Bind and Store have to agree
    // on which one is meant, or the value of one setting would end up in the other.
    u32 CSystemConfigDisplay::*GetAntialiasing() const
    {
        return IsDeferred() ? &CSystemConfigDisplay::DeferredAA : &CSystemConfigDisplay::Antialiasing;
    }
    float GetFogScale() const { return SMotionWeatherLook::s_FogDistanceScale; }
    void SetFogScale(float scale)
    {
        // Keeps the range even if a value comes from elsewhere than the slider: 0.1 becomes 0.25,
        // and 10 becomes 4.
        SMotionWeatherLook::s_FogDistanceScale = ClampReal(scale, 0.25f, 4);
    } // applies at once
    void Load(const CSystemConfigDisplay& display);
    void Bind(CGameMenuFrame* frame);
    void BindChoice(CControlBase* frame, const std::string& control, const char* member,
                    std::span<const char* const> names, SControlAvailability state = {});
    void Store(CSystemConfig& config);
    void StoreWindow() const;

    void DialogGraphicSettings_UpdateMode();
    void DialogGraphicSettings_FillResolutions();
    void DialogGraphicSettings_OnResolutionChosen();
    void DialogGraphicSettings_UpdateResolutionText();
    void DialogGraphicSettings_ToggleFrame(const char* name);
    void DialogGraphicSettings_OnApply();
    void Close() { Menus.CloseDialog(m_Shown); }
    void DialogGraphicSettings_OnAdvanced() { DialogGraphicSettings_ToggleFrame("FrameAdvanced"); }
    void DialogGraphicSettings_OnBroadcast();

    u32 DialogGraphicSettings_DisplayMode = kFullScreen;
    // Only filters the list of resolutions. It is not stored; Load works it out from the stored
    // resolution.
    EDisplayRatio DialogGraphicSettings_DisplayRatio = EDisplayRatio::Any;
    // Just a text to show. Store takes the size from the numbers below and does not read this
    // back.
    CFastString DialogGraphicSettings_Resolution;
    // The size in window mode, kept apart from m_Resolution so that switching between the modes
    // loses neither of them.
    u32 DialogGraphicSettings_WindowSizeX = 0, DialogGraphicSettings_WindowSizeY = 0;
    bool DialogGraphicSettings_WindowBorder = false;
    u32 DialogGraphicSettings_Antialias = 0, DialogGraphicSettings_Filter = 0, DialogGraphicSettings_GpuSync = 0,
        DialogGraphicSettings_DisplaySync = 0, DialogGraphicSettings_TripleBuffer = 0, DialogGraphicSettings_Bloom = 0,
        DialogGraphicSettings_MotionBlur = 0, DialogGraphicSettings_SSAO = 0, DialogGraphicSettings_WaterReflect = 0,
        DialogGraphicSettings_CarReflect = 0;
    float DialogGraphicSettings_MotionBlurIntens = 0;
    // The size for full screen, changed when the player picks a row of the grid.
    SHmsNat2 m_Resolution;
    // Belongs to the dialog shown last; Close needs it to end that dialog.
    CGameCtnMenus::CAnswer m_Shown;
};

// clang-format off
#define CHOICE(user, name, stored) \
    { user, #name, "DialogGraphicSettings_" #name, #stored, &CDisplaySettings::DialogGraphicSettings_##name, \
      &CSystemConfigDisplay::stored }
// Load, Bind and Store all run through this table, so a further setting of this kind needs a line
// here, a member and a line in the part table. CHOICE(kOthers, Filter, FilterAnisoQ) stands for
// the controls EnumFilter and SliderFilter, the copy DialogGraphicSettings_Filter and the setting
// FilterAnisoQ. Antialiasing and SSAO are handled apart, because the first has two possible
// settings and the second is read from the viewport.
constexpr CDisplaySettings::SChoice CDisplaySettings::kChoices[] = {
    CHOICE(kOthers, Filter, FilterAnisoQ),
    CHOICE(kOthers, GpuSync, GpuSync),
    CHOICE(kOthers, DisplaySync, DisplaySync),
    CHOICE(kOthers, TripleBuffer, TripleBuffer),
    CHOICE(kEffects, Bloom, FxBloomHdr),
    CHOICE(kEffects, MotionBlur, FxMotionBlur),
    CHOICE(kOthers, WaterReflect, WaterReflect),
    CHOICE(kOthers, CarReflect, VehicleReflect),
};
#undef CHOICE

// Bind refers to these members and actions by their names as text, so a name changed here has to
// be changed there as well. The display mode and the ratio also name a method, because other
// controls depend on them.
MW_PART_TABLE(CDisplaySettings, MenusPart<CDisplaySettings>) = { 0x380, {
    FIELD_THEN(DialogGraphicSettings_DisplayMode, DialogGraphicSettings_UpdateMode),
    FIELD_THEN(DialogGraphicSettings_DisplayRatio, DialogGraphicSettings_FillResolutions),
    FIELD(DialogGraphicSettings_Resolution),
    FIELD(DialogGraphicSettings_WindowSizeX),
    FIELD(DialogGraphicSettings_WindowSizeY),
    FIELD(DialogGraphicSettings_WindowBorder),
    FIELD(DialogGraphicSettings_Antialias),
    FIELD(DialogGraphicSettings_Filter),
    FIELD(DialogGraphicSettings_GpuSync),
    FIELD(DialogGraphicSettings_DisplaySync),
    FIELD(DialogGraphicSettings_TripleBuffer),
    FIELD(DialogGraphicSettings_Bloom),
    FIELD(DialogGraphicSettings_MotionBlur),
    FIELD(DialogGraphicSettings_MotionBlurIntens, .Max = 1),
    FIELD(DialogGraphicSettings_SSAO),
    VALUE(float, DialogGraphicSettings_FogScale, .Min = 0.25f, .Max = 4, GET(GetFogScale), SET(SetFogScale)),
    FIELD(DialogGraphicSettings_WaterReflect),
    FIELD(DialogGraphicSettings_CarReflect),
    ACTION(DialogGraphicSettings_OnApply),
    MENUS_ACTION(DialogGraphicSettings_OnCancel, Close),
    ACTION(DialogGraphicSettings_OnAdvanced),
    ACTION(DialogGraphicSettings_OnBroadcast),
} };
// clang-format on

void CDisplaySettings::Load(const CSystemConfigDisplay& display)
{
    for (const SChoice& choice : kChoices) this->*choice.Value = display.*choice.Stored;
    DialogGraphicSettings_Antialias = display.*GetAntialiasing();
    DialogGraphicSettings_MotionBlurIntens = display.FxMotionBlurIntens;
    DialogGraphicSettings_DisplayMode = display.DisplayMode;
    m_Resolution = { display.Width, display.Height };
    // Any remains if no ratio fits. As a size fits one ratio at most, the order of the loop does
    // not matter: 1280 x 1024 gives 5/4, and 1920 x 1080 gives 16/9.
    DialogGraphicSettings_DisplayRatio = EDisplayRatio::Any;
    for (const auto ratio :
         { EDisplayRatio::Ratio16_9, EDisplayRatio::Ratio16_10, EDisplayRatio::Ratio4_3, EDisplayRatio::Ratio5_4 })
        if (HasRatio(m_Resolution, GetRatio(ratio))) DialogGraphicSettings_DisplayRatio = ratio;
    const CHmsViewport* const viewport = GetViewport();
    // The stored display mode may be out of date, because the tool bar can also switch between window and full screen.
    const bool isFullScreen = viewport && viewport->Device.IsFullScreen;
    // Corrects only a contradiction about full screen. A stored kWholeDesktop stays as it is while
    // the device is not in full screen, but a stored kFullScreen then becomes kWindow.
    if (viewport && isFullScreen != (DialogGraphicSettings_DisplayMode == kFullScreen))
        DialogGraphicSettings_DisplayMode = isFullScreen ? kFullScreen : kWindow;
    // The window is measured as it is now rather than read from the configuration, since the
    // player may have resized it.
    const SHmsNat2 window = viewport ? viewport->Device.WindowSize : SHmsNat2();
    DialogGraphicSettings_WindowSizeX = window.x;
    DialogGraphicSettings_WindowSizeY = window.y;
    // Menus.App needs no check here, because DialogGraphicSettings_Show goes on only with a
    // configuration, and GetConfig finds one only through the application.
    DialogGraphicSettings_WindowBorder =
        Menus.App->ChangeableWindowFrame && Menus.App->ChangeableWindowFrame->HasBorder();
    DialogGraphicSettings_SSAO = viewport ? u32(viewport->AmbientOcc) : 0;
}

// Ties one member to two controls that show the same value: for "Bloom", EnumBloom shows its name
// and SliderBloom gets as many steps as there are names.
void CDisplaySettings::BindChoice(CControlBase* frame, const std::string& control, const char* member,
                                  std::span<const char* const> names, SControlAvailability state)
{
    BindEnumAndState(FindNamed<CControlEnum>(frame, "Enum" + control), &Menus, member, names, state);
    BindSliderAndState(FindNamed<CControlSlider>(frame, "Slider" + control), &Menus, member, u32(names.size()), state);
}

void CDisplaySettings::Bind(CGameMenuFrame* frame)
{
    // Takes the names of the values from the description of the stored setting, so the dialog need
    // not repeat them. The text has to name an existing member of the display configuration, since
    // the result is used without a check.
    const auto namesOf = [](const char* member) {
        SMwMemberPath path;
        path.SetFromText(CSystemConfigDisplay::ClassInfo, member);
        return path.GetTargetInfo().Member->ValueNames();
    };
    // Motion blur needs a device that draws into several bitmaps, and the size and border of the
    // window need a frame that can be changed. Controls without their condition stay in place but
    // are disabled.
    const SControlAvailability deferredOnly{ .IsDisabled = !IsDeferred() },
        ofWindow{ .IsDisabled = !Menus.App->ChangeableWindowFrame };
    // Motion blur is the one entry of the table with a condition of its own, and it is recognised
    // by its stored setting.
    for (const SChoice& choice : kChoices)
        BindChoice(frame, choice.Control, choice.Member, namesOf(choice.ConfigMember),
                   choice.Stored == &CSystemConfigDisplay::FxMotionBlur ? deferredOnly : SControlAvailability());
    // The name has to follow the same condition as GetAntialiasing, or the names shown would
    // belong to the other setting.
    BindChoice(frame, "Antialias", "DialogGraphicSettings_Antialias",
               namesOf(IsDeferred() ? "DeferredAA" : "Antialiasing"));
    // The names come from the viewport's own enumeration, because the value is also read from and
    // written to the viewport.
    BindChoice(frame, "SSAO", "DialogGraphicSettings_SSAO", EnumOf<CHmsViewport::EAmbientOcc>.Values,
               { .IsDisabled = !GetViewport() || !GetViewport()->HmsAmbientOcc });
    BindChoice(frame, "DisplayMode", "DialogGraphicSettings_DisplayMode", namesOf("DisplayMode"));
    BindMenuControls(
        Menus, frame,
        { { "ButtonApply", "DialogGraphicSettings_OnApply" },
          { "ButtonCancel", "DialogGraphicSettings_OnCancel" },
          { "ButtonAdvanced", "DialogGraphicSettings_OnAdvanced" },
          { "ButtonBroadcast", "DialogGraphicSettings_OnBroadcast", { .IsDisabled = !CurrentGame().Profile } },
          { "SliderDisplayRatio", "DialogGraphicSettings_DisplayRatio", { .IsHidden = true } },
          { "EnumDisplayRatio", "DialogGraphicSettings_DisplayRatio" },
          { "EntryResolution", "DialogGraphicSettings_Resolution" },
          { "EntryWindowSizeX", "DialogGraphicSettings_WindowSizeX", ofWindow },
          { "EntryWindowSizeY", "DialogGraphicSettings_WindowSizeY", ofWindow },
          { "ButtonWindowBorder", "DialogGraphicSettings_WindowBorder", ofWindow },
          { "SliderMotionBlurIntens", "DialogGraphicSettings_MotionBlurIntens", deferredOnly },
          { "EntryMotionBlurIntens", "DialogGraphicSettings_MotionBlurIntens", deferredOnly },
          { "SliderFogScale", "DialogGraphicSettings_FogScale" },
          { "EntryFogScale", "DialogGraphicSettings_FogScale" } });
    // Bound to the application itself, so neither Load nor Store deals with this switch.
    for (const char* control : { "ButtonStereoscopy", "SliderStereoscopy" })
        BindControlMember(FindControlByName(frame, control), Menus.App.Get(), "StereoscopyEnable");
}

// Prepares the whole frame before showing it. Load has to come first, because the later steps read
// the mode, the ratio and the resolution that it sets. Without a frame or a configuration, nothing
// is shown.
void CDisplaySettings::DialogGraphicSettings_Show()
{
    CGameMenuFrame* const frame = GetFrame();
    CSystemConfig* const config = GetConfig();
    if (!frame || !config) return;
    Load(config->ActiveDisplay());
    Bind(frame);
    // The frame may have been left with one of its inner frames open, so both are closed before it
    // is shown.
    SetControlVisible(FindControlByName(frame, "FrameAdvanced"), false);
    SetControlVisible(FindControlByName(frame, "FrameBroadcast"), false);
    SetControlVisible(FindControlByName(frame, "QuadBgBlur"),
                      !Menus.App->ActiveMenus.empty() && !IsPlaying(*Menus.App));
    DialogGraphicSettings_FillResolutions();
    DialogGraphicSettings_UpdateMode();
    Menus.Part<CBroadcastSettings>().DialogBroadcast_Load(frame);
    m_Shown = Menus.ShowSystemDialog(frame);
}

void CDisplaySettings::DialogGraphicSettings_UpdateMode()
{
    // Shows the controls if their mode is the current one and hides them otherwise. In
    // kWholeDesktop both groups vanish, as neither a resolution nor a window size can be chosen
    // there.
    const auto show = [this](std::initializer_list<const char*> controls, u32 mode) {
        for (const char* control : controls)
            SetControlVisible(FindControlByName(GetFrame(), control), DialogGraphicSettings_DisplayMode == mode);
    };
    show({ "LabelDisplayRatio", "EnumDisplayRatio", "GridResolution" }, kFullScreen);
    show({ "LabelWindowSizeX", "LabelWindowSizeY", "EntryWindowSizeX", "EntryWindowSizeY", "LabelWindowBorder",
           "ButtonWindowBorder" },
         kWindow);
    // The size shown depends on the mode, so the text has to follow each change of it.
    DialogGraphicSettings_UpdateResolutionText();
}

void CDisplaySettings::DialogGraphicSettings_UpdateResolutionText()
{
    // Full screen uses the chosen resolution, which also stands in for the desktop if there is no
    // viewport. With 1920 x 1080 chosen and a window of 1280 x 720, the text is "1920x1080" in
    // full screen and "1280x720" in window mode.
    SHmsNat2 size = m_Resolution;
    if (DialogGraphicSettings_DisplayMode == kWindow)
        size = { DialogGraphicSettings_WindowSizeX, DialogGraphicSettings_WindowSizeY };
    else if (DialogGraphicSettings_DisplayMode == kWholeDesktop && GetViewport())
        size = GetViewport()->Device.DesktopSize;
    DialogGraphicSettings_Resolution = std::to_string(size.x) + "x" + std::to_string(size.y);
    // The member was changed by code and not through its control, so the control is told to show
    // the new text.
    RefreshControl(FindControlByName(GetFrame(), "EntryResolution"));
}

// Rebuilds the list from the modes of the graphics adapter, both when the dialog opens and after
// the ratio changes. The chosen resolution itself stays, even if the filter leaves it out.
void CDisplaySettings::DialogGraphicSettings_FillResolutions()
{
    auto* const grid = FindNamed<CGameControlGridCard>(GetFrame(), "GridResolution");
    if (!grid) return;
    const float ratio = GetRatio(DialogGraphicSettings_DisplayRatio);
    std::vector<CMwNodRef<CControlListItem>> rows;
    // Remains kNoPlace if the filter leaves out the chosen resolution, and no row is then marked.
    u32 chosen = kNoPlace;
    for (const auto& [width, height] : GraphicsAdapter.Modes) {
        if (ratio != 0 && !HasRatio({ width, height }, ratio)) continue;
        // Counts rows and not modes. With the modes 800 x 600, 1280 x 720 and 1920 x 1080 and the
        // ratio 16/9, the first is skipped, so 1920 x 1080 is at place 1.
        if (m_Resolution == SHmsNat2{ width, height }) chosen = u32(rows.size());
        CControlListItem& row = *rows.emplace_back(new CControlListItem);
        // The row carries the numbers as well as the text, so that OnResolutionChosen need not
        // parse the text.
        row.Nat1 = width;
        row.Nat2 = height;
        row.Str1 = std::to_string(width) + " x " + std::to_string(height);
    }
    grid->SetSelectCallback({ *this, &CDisplaySettings::DialogGraphicSettings_OnResolutionChosen });
    grid->Setup(CGameControlGrid::kLocalItems,
                MakeCardManager([](CMwNod*) -> CFastString { return "Resolution"; }).Get(), rows);
    // Has to follow Setup, because the place refers to the new rows.
    grid->SetSelectedIndex(chosen);
}

void CDisplaySettings::DialogGraphicSettings_OnResolutionChosen()
{
    auto* const grid = FindNamed<CGameControlGridCard>(GetFrame(), "GridResolution");
    const u32 index = grid ? grid->GetFocusedItemIndex() : kNoPlace;
    // Without a grid or a focused row, the former resolution is kept.
    if (index == kNoPlace) return;
    // FillResolutions fills this grid with list items, which is what the cast relies on.
    const auto* const row = static_cast<const CControlListItem*>(grid->GetNodToDisplay(index));
    m_Resolution = { row->Nat1, row->Nat2 };
    grid->SetSelectedIndex(index);
    DialogGraphicSettings_UpdateResolutionText();
}

// Opens one of the two inner frames and closes the other, or closes the wanted one if it was open.
// At most one of them is visible afterwards.
void CDisplaySettings::DialogGraphicSettings_ToggleFrame(const char* name)
{
    CControlBase* const wanted = FindControlByName(GetFrame(), name);
    // Has to be read before the loop, which hides the wanted frame too; read later, it would be
    // false and the frame could not be closed again.
    const bool wasVisible = wanted && wanted->GetIsVisible();
    for (const char* frame : { "FrameAdvanced", "FrameBroadcast" })
        SetControlVisible(FindControlByName(GetFrame(), frame), false);
    SetControlVisible(wanted, !wasVisible);
}

void CDisplaySettings::DialogGraphicSettings_OnBroadcast()
{
    // The service is set up when the player asks for this frame, not whenever the display settings
    // open. Its status is brought up to date last.
    Menus.Part<CBroadcastSettings>().InitService();
    DialogGraphicSettings_ToggleFrame("FrameBroadcast");
    Menus.Part<CBroadcastSettings>().DialogBroadcast_UpdateStatus(GetFrame());
}

// Changes the real window, which matters only in window mode; otherwise the entered size is left
// unused.
void CDisplaySettings::StoreWindow() const
{
    CGameApp::CWindowFrame* const frame = Menus.App->ChangeableWindowFrame;
    if (!frame || !GetViewport() || DialogGraphicSettings_DisplayMode != kWindow) return;
    const SHmsNat2 size = { DialogGraphicSettings_WindowSizeX, DialogGraphicSettings_WindowSizeY };
    // Leaves the window alone if neither its size nor its border differs, so that applying other
    // settings does not disturb it.
    if (size != GetViewport()->Device.WindowSize || DialogGraphicSettings_WindowBorder != frame->HasBorder())
        frame->Change(size.x, size.y, DialogGraphicSettings_WindowBorder);
}

// Stores most settings in the configuration file, and updates the screen and the effects that they change.
void CDisplaySettings::Store(CSystemConfig& config)
{
    using FDisplay = CSystemConfigDisplay;
    // A reference and not a copy, because it is read again below, after the new values have been
    // stored.
    const FDisplay& display = *config.Display;
    bool isChanged[kUserCount] = {};
    const auto store = [&](EUser user, auto setting, const auto& value) {
        // Collects with |=, so that an unchanged setting does not wipe out the change of an
        // earlier one. If Bloom changes and MotionBlur does not, kEffects stays marked.
        isChanged[user] |= config.Change(setting, value);
    };
    for (const SChoice& choice : kChoices) store(choice.User, choice.Stored, this->*choice.Value);
    store(kOthers, GetAntialiasing(), DialogGraphicSettings_Antialias);
    store(kOthers, &FDisplay::DisplayMode, DialogGraphicSettings_DisplayMode);
    store(kOthers, &FDisplay::Width, m_Resolution.x);
    store(kOthers, &FDisplay::Height, m_Resolution.y);
    store(kEffects, &FDisplay::FxMotionBlurIntens, DialogGraphicSettings_MotionBlurIntens);
    CHmsViewport* const viewport = GetViewport();
    // Ambient occlusion goes straight to the viewport and does not pass through the configuration
    // here.
    if (viewport) viewport->AmbientOcc = CHmsViewport::EAmbientOcc(DialogGraphicSettings_SSAO);
    // The screen may differ from the setting even if the setting stays, because the tool bar changes only the screen.
    if (viewport) viewport->SetFullScreen(display.DisplayMode == kFullScreen);
    // Follows SetFullScreen, so that leaving full screen has been asked for before the window gets
    // its size.
    StoreWindow();
    // Both the scene of the game and the one behind the menus show the effects, and either may be
    // missing.
    CScene3d* const scenes[] = { Menus.App->GameScene ? Menus.App->GameScene->GetScene() : nullptr,
                                 Menus.Menus ? Menus.Menus->BackgroundScene.Nod.Get() : nullptr };
    for (CScene3d* scene : scenes) {
        if (!scene || !isChanged[kEffects]) continue;
        // The intensity is handed over only if the scene has a motion blur. The refresh below is
        // needed in any case, since bloom may be what has changed.
        if (CSceneFx* const blur = scene->GetSceneFx(ClassIdOf<CSceneFxMotionBlur>))
            blur->SetIntensity(display.FxMotionBlurIntens);
        scene->RefreshFx();
    }
    // Comes once, after the last change, instead of after each setting.
    config.Flush();
}

void CDisplaySettings::DialogGraphicSettings_OnApply()
{
    CSystemConfig* const config = GetConfig();
    // In safe mode the display settings are left as they are, on the screen as well as in the
    // configuration. The broadcast settings are still stored, and the dialog closes either way.
    if (config && !config->IsSafeMode && config->Display) Store(*config);
    Menus.Part<CBroadcastSettings>().DialogBroadcast_Store(GetFrame());
    Close();
}

} // namespace

void CGameCtnApp::OnGraphicSettings()
{
    if (Menus) Menus->Part<CDisplaySettings>().DialogGraphicSettings_Show();
}
