/*
 * Lets the player adjust stereoscopic display while seeing the effect. The dialog holds no copy of
 * the settings: getters read those of the application, and Change replaces them, applies them and
 * passes the strength to the viewport. The screen size is apart from this and lives in the
 * viewport. On quitting, the strength goes to the profile, along with the screen distance in
 * advanced mode, and the profile is saved.
 */
#include "game/menu_pages/in_game/stereoscopy_settings.h"

#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/profile.h"
#include "hms/view/viewport.h"
#include "system/config/config.h"

#include <cmath>

// clang-format off
MW_PART_TABLE(CStereoscopyDialog, MenusPart<CStereoscopyDialog>) = { 0x180, {
    VALUE(float, DialogStereoscopySettings_DisplaySize_cm, GET(GetScreenDiagonalCm), SET(SetDisplaySize)),
    VALUE(float, DialogStereoscopySettings_DisplaySize_inch, GET(GetScreenDiagonalInches), SET(SetScreenDiagonalInches)),
    VALUE(float, DialogStereoscopySettings_Strength, .Min = 0, .Max = 1, GET(Get<&SSettings::Strength>), SET(Set<&SSettings::Strength>)),
    VALUE(u32, DialogStereoscopySettings_StrengthPercent, .Min = 0, .Max = 100, GET(GetPercent), SET(SetPercent)),
    VALUE(float, DialogStereoscopySettings_ScreenDist, .Min = 0, .Max = 100, GET(Get<&SSettings::ScreenDistance>), SET(Set<&SSettings::ScreenDistance>)),
    VALUE(float, DialogStereoscopySettings_ColorFactor, .Min = 0, .Max = 1, GET(Get<&SSettings::ColorFactor>), SET(Set<&SSettings::ColorFactor>)),
    VALUE(bool, DialogStereoscopySettings_HeadTrack, GET(HasHeadTrack), SET(SetHeadTrack)),
    VALUE(EStereoMode, DialogStereoscopySettings_Mode, GET(GetMode), SET(SetMode)),
    MENUS_ACTION(DialogStereoscopySettings_Enable, Enable<true>),
    MENUS_ACTION(DialogStereoscopySettings_Disable, Enable<false>),
    ACTION(DialogStereoscopySettings_DefaultValues),
    ACTION(DialogStereoscopySettings_OnQuit),
} };
// clang-format on

static bool IsAdvanced(const CGameCtnMenus& menus)
{
    // Without an app or a config the answer is no, so the advanced controls stay hidden and
    // quitting leaves the stored screen distance alone.
    const CSystemConfig* const config = menus.App ? menus.App->Config.Get() : nullptr;
    return config && config->ActiveDisplay().StereoscopyAdvanced;
}

void CStereoscopyDialog::DialogStereoscopySettings(const CFastString& onLeave)
{
    m_OnLeave = onLeave;
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogStereoscopySettings");
    // Some values have two controls. The strength has a slider from 0 to 1 and an entry in
    // percent, and the display size has one entry for each unit; both read the same source, so no
    // second value has to be kept in step.
    BindMenuControls(Menus, frame,
                     { { "ButtonQuit", "DialogStereoscopySettings_OnQuit" },
                       { "ButtonEnable", "DialogStereoscopySettings_Enable" },
                       { "ButtonDisable", "DialogStereoscopySettings_Disable" },
                       { "ButtonDefaultValues", "DialogStereoscopySettings_DefaultValues" },
                       { "SliderStrength", "DialogStereoscopySettings_Strength" },
                       { "EntryStrength", "DialogStereoscopySettings_StrengthPercent" },
                       { "SliderScreenDist", "DialogStereoscopySettings_ScreenDist" },
                       { "EntryScreenDist", "DialogStereoscopySettings_ScreenDist" },
                       { "SliderColorFactor", "DialogStereoscopySettings_ColorFactor" },
                       { "EntryColorFactor", "DialogStereoscopySettings_ColorFactor" },
                       { "EntryDisplaySize_cm", "DialogStereoscopySettings_DisplaySize_cm" },
                       { "EntryDisplaySize_inch", "DialogStereoscopySettings_DisplaySize_inch" },
                       { "CheckHeadTrack", "DialogStereoscopySettings_HeadTrack" },
                       { "ButtonHeadTrack", "DialogStereoscopySettings_HeadTrack" },
                       { "EnumMode", "DialogStereoscopySettings_Mode" } });
    ShowEnableOrDisableButton();
    SetControlVisible(FindControlByName(frame, "FrameAdvanced"), IsAdvanced(Menus));
    Menus.SwitchDialogFrame(frame);
}

void CStereoscopyDialog::ShowEnableOrDisableButton()
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogStereoscopySettings");
    // One state drives both buttons in opposite ways, so exactly one of them is visible.
    const bool isEnabled = !Menus.App || GetSettings().IsEnabled;
    SetControlVisible(FindControlByName(frame, "ButtonEnable"), !isEnabled);
    SetControlVisible(FindControlByName(frame, "ButtonDisable"), isEnabled);
}

// The settings, which the application keeps.

const CStereoscopyDialog::SSettings& CStereoscopyDialog::GetSettings() const
{
    // Static because the method returns a reference, which must stay valid after the call. It
    // stands in for the settings when there is no app.
    static const SSettings kDefaults;
    return Menus.App ? Menus.App->Stereoscopy : kDefaults;
}

// Takes a complete set by value, so a caller can start from a copy of the current settings and
// alter one member. The set is stored first because ApplyStereoscopySettings gets no arguments.
// The viewport is optional and needs the strength separately.
void CStereoscopyDialog::Change(SSettings settings)
{
    if (!Menus.App) return;
    Menus.App->Stereoscopy = settings;
    Menus.App->ApplyStereoscopySettings();
    if (CHmsViewport* viewport = Menus.App->Viewport.Get()) viewport->Stereo.SetStereoStrength(settings.Strength);
}

template <bool IsEnabled> void CStereoscopyDialog::Enable()
{
    Set<&SSettings::IsEnabled>(IsEnabled);
    // Comes after the setting has changed, as it reads the new state to swap the two buttons.
    ShowEnableOrDisableButton();
}

// Members not named here take their defaults. The switch is carried over, so resetting the values
// turns stereoscopy neither on nor off.
void CStereoscopyDialog::DialogStereoscopySettings_DefaultValues() { Change({ .IsEnabled = GetSettings().IsEnabled }); }

// Rounds to the nearest whole number: a strength of 0.296 shows as 30, where a plain cast would
// cut it to 29.
u32 CStereoscopyDialog::GetPercent() const { return u32(std::lround(GetSettings().Strength * 100)); }

float CStereoscopyDialog::GetScreenDiagonalCm() const
{
    const CHmsViewport* const viewport = Menus.App ? Menus.App->Viewport.Get() : nullptr;
    // The viewport works in metres, so 0.6 is shown as 60. Without a viewport the result is 0.
    return viewport ? viewport->Stereo.GetScreenDiagonal(viewport->GetSize()) * 100 : 0;
}

void CStereoscopyDialog::SetDisplaySize(float centimetres)
{
    CHmsViewport* const viewport = Menus.App ? Menus.App->Viewport.Get() : nullptr;
    // Zero and negative sizes are ignored and the former size stays. An entry of 60 is passed on
    // as 0.6.
    if (viewport && centimetres > 0) viewport->Stereo.SetScreenDiagonal(centimetres / 100, viewport->GetSize());
}

void CStereoscopyDialog::DialogStereoscopySettings_OnQuit()
{
    // Strength and screen distance are the only values that go into the profile here. Without a
    // profile nothing is stored or saved, but the dialog is still left.
    if (CGamePlayerProfile* const profile = CurrentGame().Profile.Get()) {
        auto& game = profile->GetGameSettings();
        game.StereoscopyStrength01 = GetSettings().Strength;
        if (IsAdvanced(Menus)) game.StereoscopyAdvancedScreenDist = GetSettings().ScreenDistance;
        if (Menus.App) Menus.App->SaveCurrentProfile();
    }
    if (!Menus.RunAction(m_OnLeave)) Menus.QuitMenus();
}
