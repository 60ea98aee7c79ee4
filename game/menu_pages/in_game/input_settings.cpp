/*
 * Moves the mouse and pad settings between the player's profile and the controls of a dialog.
 * Opening it copies the profile into the fields, binds the controls to them and shows either the
 * mouse group or the pad group. WriteProfile carries the fields back when the dialog is quit or
 * the key list is opened, then tells a running playground and saves. The key list works
 * differently: it changes the binding config itself, so a copy is taken on opening, which Cancel
 * puts back and OK leaves unused.
 */
#include "game/menu_pages/in_game/input_settings.h"

#include "control/lists/list_card.h"
#include "game/application/ctn_app.h"
#include "game/application/module.h"
#include "game/application/profiles/input_bindings.h"
#include "game/map/document/challenge.h"
#include "game/menu_pages/inputs_page.h"
#include "game/menus/in_game/in_game_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/profile/profile.h"

// clang-format off
MW_PART_TABLE(CInputSettingsDialog, MenusPart<CInputSettingsDialog>) = { 0x080, {
    // the ranges that devices accept
    FIELD(DialogInputSettings_AnalogDeadZone, .Min = 0.01, .Max = 0.9, SET(SetAnalogDeadZone)),
    FIELD(DialogInputSettings_AnalogSensitivity, .Min = 1, .Max = 10, SET(SetAnalogSensitivity)),
    FIELD(DialogInputSettings_RumbleIntensity, .Min = 0, .Max = 1),
    FIELD(DialogInputSettings_MouseLookInvertY),
    FIELD_THEN(DialogInputSettings_MouseAccel, EnableDependentControls),
    FIELD(DialogInputSettings_MouseScaleY, .Min = 0, .Max = 2),
    FIELD(DialogInputSettings_MouseAccelQuantity, .Min = 0, .Max = 10, SET(SetMouseAccelQuantity)),
    FIELD_THEN(DialogInputSettings_MouseSensitivities_EnableSpecific, EnableDependentControls),
    FIELD(DialogInputSettings_MouseSensitivity_Default, .Min = 0, .Max = 10),
    FIELD(DialogInputSettings_MouseSensitivity_Laser, .Min = 0, .Max = 10),
    ACTION(DialogInputSettings_OnQuit),
    ACTION(DialogInputSettings_OnApplyAll),
    ACTION(DialogInputSettings_OnButtonEditBindings),
    ACTION(DialogInputSettingsBindings_OnOk),
    ACTION(DialogInputSettingsBindings_OnCancel),
} };
// clang-format on

void CInputSettingsDialog::DialogInputSettings(const CFastString& onQuit, bool appliesToAllVehicles)
{
    m_OnQuit = onQuit;
    m_AppliesToAllVehicles = appliesToAllVehicles;
    // Has to come before the controls are set up: EnableDependentControls below reads two switches
    // that this call loads, and would otherwise go by the values of an earlier opening.
    ReadProfile();

    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogInputSettings");
    const CGameCtnApp* const app = Menus.App.Get();
    // A missing app and a missing playground both end up as null here, and the cast passes null
    // through. Null then counts as played by mouse, so without a playground the mouse group is
    // shown.
    auto* const playground = static_cast<CGamePlaygroundModule*>(app ? app->CurrentPlayground.Nod() : nullptr);
    const bool hasMouse = !playground || playground->IsPlayedByMouse();
    CControlBase* const pad = FindControlByName(frame, "FrameAnalogSettings");
    CControlBase* const mouse = FindControlByName(frame, "FrameMouseSettings");
    // The two groups exclude each other. The hidden one is still bound below, and WriteProfile
    // stores the fields of both, so its values survive unchanged.
    SetControlVisible(pad, !hasMouse);
    SetControlVisible(mouse, hasMouse);

    BindMenuControls(Menus, frame,
                     { { "ButtonQuit", "DialogInputSettings_OnQuit" },
                       { "ButtonApplyAll", "DialogInputSettings_OnApplyAll", { .IsHidden = appliesToAllVehicles } },
                       { "ButtonEditBindings", "DialogInputSettings_OnButtonEditBindings" } });
    // A slider and its entry name the same field, so they are two ways to edit one value.
    BindMenuControls(Menus, pad,
                     { { "SliderAnalogDeadZone", "DialogInputSettings_AnalogDeadZone" },
                       { "EntryAnalogDeadZone", "DialogInputSettings_AnalogDeadZone" },
                       { "SliderAnalogSensitivity", "DialogInputSettings_AnalogSensitivity" },
                       { "EntryAnalogSensitivity", "DialogInputSettings_AnalogSensitivity" },
                       { "SliderRumbleIntensity", "DialogInputSettings_RumbleIntensity" },
                       { "EntryRumbleIntensity", "DialogInputSettings_RumbleIntensity" } });
    BindMenuControls(
        Menus, mouse,
        { { "ButtonMouseLookInvertY", "DialogInputSettings_MouseLookInvertY" },
          { "ButtonMouseAccelSwitch", "DialogInputSettings_MouseAccel" },
          { "SliderMouseSensitivity_Default", "DialogInputSettings_MouseSensitivity_Default" },
          { "EntryMouseSensitivity_Default", "DialogInputSettings_MouseSensitivity_Default" },
          { "ButtonMouseSensitivitiesEnableSpecific", "DialogInputSettings_MouseSensitivities_EnableSpecific" },
          { "SliderMouseSensitivity_Laser", "DialogInputSettings_MouseSensitivity_Laser" },
          { "EntryMouseSensitivity_Laser", "DialogInputSettings_MouseSensitivity_Laser" },
          { "SliderMouseScaleY", "DialogInputSettings_MouseScaleY" },
          { "EntryMouseScaleY", "DialogInputSettings_MouseScaleY" },
          { "SliderMouseAccelQuantity", "DialogInputSettings_MouseAccelQuantity" },
          { "EntryMouseAccelQuantity", "DialogInputSettings_MouseAccelQuantity" } });
    // The table runs this again after a change of either switch; this call covers the state in
    // which the dialog opens.
    EnableDependentControls();
    Menus.SwitchDialogFrame(frame);
}

// Makes the controls of a switched-off option read-only. The value behind them stays in its field
// and still goes to the profile, so it is there again once the option is turned on. With
// acceleration on and specific sensitivities off, the two acceleration controls can be edited and
// the two laser controls cannot.
void CInputSettingsDialog::EnableDependentControls()
{
    const struct {
        const char* Control;
        bool IsInUse;
    } controls[] = {
        { "SliderMouseSensitivity_Laser", DialogInputSettings_MouseSensitivities_EnableSpecific },
        { "EntryMouseSensitivity_Laser", DialogInputSettings_MouseSensitivities_EnableSpecific },
        { "SliderMouseAccelQuantity", DialogInputSettings_MouseAccel },
        { "EntryMouseAccelQuantity", DialogInputSettings_MouseAccel },
    };
    for (const auto& each : controls)
        SetControlReadOnly(FindControlByName(Menus.FindDialog("FrameDialogInputSettings"), each.Control),
                           !each.IsInUse);
}
void CInputSettingsDialog::SetMouseAccelQuantity(float quantity)
{
    // Bounds the value from below only: -2 becomes 0, while 3.5 passes unchanged.
    DialogInputSettings_MouseAccelQuantity = std::max(quantity, 0.f);
}

// The settings in the player's profile.

void CInputSettingsDialog::ReadProfile()
{
    const CGameCtnChallenge* const map = CurrentGame().Map.Get();
    // Kept in a member so that WriteProfile stores the pad values under the same vehicle they were
    // read for, whatever map is current by then. Without a map it is a default identifier.
    m_Vehicle = map ? map->GetEffectiveVehicle() : SGameCtnIdentifier();
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    CGamePlayerProfileChunk_VehiclesSettings::SVehicle vehicle;
    // A local copy, so editing the fields does not touch the profile. Without a profile it keeps
    // the defaults of its type.
    if (profile) vehicle = profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->GetVehicle(m_Vehicle);
    DialogInputSettings_AnalogSensitivity = vehicle.AnalogSensitivity;
    DialogInputSettings_AnalogDeadZone = profile ? vehicle.AnalogDeadZone : 1;

    const auto* const game = profile ? &profile->GetGameSettings() : nullptr;
    const auto mouse = game ? game->Mouse : CGamePlayerProfileChunk_GameSettings::SMouse();
    DialogInputSettings_RumbleIntensity = game ? game->RumbleIntensity : 1;
    DialogInputSettings_MouseLookInvertY = mouse.IsYInverted;
    DialogInputSettings_MouseAccel = mouse.Accelerates;
    DialogInputSettings_MouseScaleY = mouse.ScaleY;
    DialogInputSettings_MouseAccelQuantity = mouse.Acceleration;
    DialogInputSettings_MouseSensitivities_EnableSpecific = mouse.HasLaserSensitivity;
    DialogInputSettings_MouseSensitivity_Default = mouse.Sensitivity;
    DialogInputSettings_MouseSensitivity_Laser = mouse.LaserSensitivity;
}

// Does nothing at all without a profile: the playground is not told and nothing is saved.
void CInputSettingsDialog::WriteProfile()
{
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    if (!profile) return;
    // Covers the vehicles that the profile lists. The vehicle of this dialog is looked up and
    // written separately below, so it gets the values in either case.
    if (m_AppliesToAllVehicles) DialogInputSettings_OnApplyAll();
    auto& vehicle = profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->GetVehicle(m_Vehicle);
    vehicle.AnalogSensitivity = DialogInputSettings_AnalogSensitivity;
    vehicle.AnalogDeadZone = DialogInputSettings_AnalogDeadZone;
    auto& game = profile->GetGameSettings();
    game.RumbleIntensity = DialogInputSettings_RumbleIntensity;
    // The values go by position, so their order must match the members of SMouse. Swapping the
    // first two, both bool, would still compile and would exchange inverted look with
    // acceleration.
    game.Mouse = { DialogInputSettings_MouseLookInvertY,
                   DialogInputSettings_MouseAccel,
                   DialogInputSettings_MouseScaleY,
                   DialogInputSettings_MouseAccelQuantity,
                   DialogInputSettings_MouseSensitivities_EnableSpecific,
                   DialogInputSettings_MouseSensitivity_Default,
                   DialogInputSettings_MouseSensitivity_Laser };
    TellGameAndSaveProfile();
}

void CInputSettingsDialog::TellGameAndSaveProfile() const
{
    CGameCtnApp* const app = Menus.App.Get();
    if (!app) return;
    // The playground is optional, but the save below happens with or without one.
    if (auto* playground = static_cast<CGamePlaygroundModule*>(app->CurrentPlayground.Nod()))
        playground->OnInputSettingsChanged();
    app->SaveCurrentProfile();
}

// Changes the vehicles in memory only. When the button is used, the playground hears of it and the
// profile is saved with the next WriteProfile, at the latest on quitting.
void CInputSettingsDialog::DialogInputSettings_OnApplyAll()
{
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    if (!profile) return;
    for (auto& vehicle : profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->Vehicles) {
        vehicle.AnalogSensitivity = DialogInputSettings_AnalogSensitivity;
        vehicle.AnalogDeadZone = DialogInputSettings_AnalogDeadZone;
    }
}

void CInputSettingsDialog::DialogInputSettings_OnQuit()
{
    // Quitting keeps the changes, as this dialog has no way to drop them. They are stored before
    // the action runs, since that may open something that reads the profile.
    WriteProfile();
    if (!Menus.RunAction(m_OnQuit)) Menus.QuitMenus();
}

// The keys. The dialog for all keys uses the same frame as the dialog for the keys of a single device.

static constexpr const char* kKeysFrame = "FrameDialogSetInputDevice";

void CInputSettingsDialog::DialogInputSettings_OnButtonEditBindings()
{
    CGameMenuFrame* const frame = Menus.FindDialog(kKeysFrame);
    if (!frame) return;
    WriteProfile(); // stores what the player has changed until now
    BindMenuControls(Menus, frame, { { "ButtonOk", "DialogInputSettingsBindings_OnOk" } });
    auto& inputs = Menus.Part<CInputsPage>();
    // Without an app there is no config and the copy is empty. The copy must be taken before the
    // list is shown, because from then on the player changes the config itself.
    m_Keys = Menus.App ? GetInputBindingsConfig(*Menus.App, Menus.App->GetPlayBindingSet()) : nullptr;
    m_FormerKeys = m_Keys ? m_Keys->GetBindingsWithParents() : std::vector<CInputBindingsConfig::SConfigBindings>();
    inputs.InputsList_SetDevice(FindNamed<CControlListCard>(frame, "ListCardInputs"), {},
                                { *this, &CInputSettingsDialog::OnKeyWanted });
    inputs.InputsList_Update();
    Menus.SwitchDialogFrame(frame);
}

// Waits for a key until the player or the end of a race closes the list.
static CMwRoutine WaitForKeyInList(CMwNodRef<CGameCtnMenus> menus)
{
    // The reference is a parameter by value, so it lives in the coroutine across the frames. The
    // frame is checked before each step, so the wait takes no further step once the list is
    // closed.
    CMwRoutine wait = CInputsPage::InputsList_WaitForKey(menus);
    while (menus->IsDialogFrameShown(kKeysFrame) && wait.Resume()) co_await NextFrame();
}
void CInputSettingsDialog::OnKeyWanted(u32) { m_KeyWait.Start(WaitForKeyInList(&Menus)); }

void CInputSettingsDialog::DialogInputSettingsBindings_OnCancel()
{
    // Null when the list was opened for a single device, and then Cancel only closes it. A config
    // is only ever taken from an existing app, which the use of Menus.App below relies on.
    if (m_Keys) {
        // Restoring comes first: the copy dates from the opening of the list and knows nothing of
        // devices added since, so their bindings have to be made on top of it.
        m_Keys->SetBindingsWithParents(m_FormerKeys);
        BindNewInputDevices(*Menus.App); // those that were plugged in while the list was open
    }
    m_Keys = nullptr;
    CloseOpenDialog();
}

void CInputSettingsDialog::DialogInputSettingsBindings_OnOk()
{
    m_Keys = nullptr; // a later "Cancel" in the list for a single device must not restore them
    // The fields of the settings dialog were already written when the list opened; only the keys
    // have changed since, so telling and saving is enough.
    TellGameAndSaveProfile();
    Menus.AnswerAndClose(kInGameBindingsDone);
}
