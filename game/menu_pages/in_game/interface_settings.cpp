/*
 * Edits the crosshair and the colours of allies and opponents, and shows each committed change in
 * the running game. ReadProfile fills the fields and the three hues; after that, controls and
 * colour choosers change them and call one of two commit methods, which write a whole group back
 * to the profile and notify the playground. The hues are no table fields: they arrive through
 * listeners, one for each entry of EHue. Commits change the profile in memory, and OK saves it.
 * Without a profile the dialog shows defaults and commits do nothing.
 */
#include "game/menu_pages/in_game/interface_settings.h"

#include "game/application/ctn_app.h"
#include "game/application/module.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/profile.h"
#include "game/user_folders.h"

// clang-format off
MW_PART_TABLE(CInterfaceSettingsDialog, MenusPart<CInterfaceSettingsDialog>) = { 0x0A0, {
    FIELD_THEN(DialogInterfaceSettings_CrosshairCustomColor, CommitCrosshairSettings),
    FIELD_THEN(DialogInterfaceSettings_CrosshairSaturation, CommitCrosshairSettings, .Min = 0, .Max = 1),
    FIELD_THEN(DialogInterfaceSettings_CrosshairSize, CommitCrosshairSettings, .Min = 0, .Max = 2),
    FIELD_THEN(DialogInterfaceSettings_CrosshairOpacity, CommitCrosshairSettings, .Min = 0, .Max = 1),
    FIELD(DialogInterfaceSettings_CrosshairName),
    FIELD_THEN(DialogInterfaceSettings_AllyCustomColor, CommitPlayerColors),
    FIELD_THEN(DialogInterfaceSettings_OppoCustomColor, CommitPlayerColors),
    ACTION(DialogInterfaceSettings_OnOk),
    ACTION(DialogInterfaceSettings_OnCrosshairNameSelect),
    ACTION(DialogInterfaceSettings_OnCrosshairNameSelect_Yes),
    ACTION(DialogInterfaceSettings_OnCrosshairNameUseDefault),
} };
// clang-format on

static CGamePlayerProfileChunk_GameSettings* GetGameSettings()
{
    // The profile may be missing, so each caller checks for null: reading falls back to defaults,
    // committing returns early.
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    return profile ? &profile->GetGameSettings() : nullptr;
}

void CInterfaceSettingsDialog::DialogInterfaceSettings(const CFastString& onLeave)
{
    m_OnLeave = onLeave;
    // Needed before the choosers are bound, because BindHueChooser takes its starting colour from
    // the hues loaded here.
    ReadProfile();
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogInterfaceSettings");
    // Cancel is hidden because changes reach the profile at once and no earlier values are kept
    // that it could restore.
    BindMenuControls(Menus, frame,
                     { { "ButtonOk", "DialogInterfaceSettings_OnOk" },
                       { "ButtonCancel", "Dialog_OnCancel", { .IsHidden = true } },
                       { "ButtonCrosshairNameSelect", "DialogInterfaceSettings_OnCrosshairNameSelect" },
                       { "ButtonCrosshairNameUseDefault", "DialogInterfaceSettings_OnCrosshairNameUseDefault" },
                       { "ButtonCrosshairCustomColor", "DialogInterfaceSettings_CrosshairCustomColor" },
                       { "SliderCrosshairSaturation", "DialogInterfaceSettings_CrosshairSaturation" },
                       { "SliderCrosshairSize", "DialogInterfaceSettings_CrosshairSize" },
                       { "SliderCrosshairOpacity", "DialogInterfaceSettings_CrosshairOpacity" },
                       { "EntryCrosshairName", "DialogInterfaceSettings_CrosshairName" },
                       { "ButtonAllyCustomColor", "DialogInterfaceSettings_AllyCustomColor" },
                       { "ButtonOppoCustomColor", "DialogInterfaceSettings_OppoCustomColor" } });
    // Each name must go with its own index, which selects both the starting hue and the listener.
    // With two of them exchanged, the chooser for allies would recolour the opponents.
    BindHueChooser("ColorChooser", kCrosshair);
    BindHueChooser("ColorChooserAlly", kAllies);
    BindHueChooser("ColorChooserOppo", kOpponents);
    Menus.SwitchDialogFrame(frame);
}

void CInterfaceSettingsDialog::BindHueChooser(const char* name, u32 hueIndex)
{
    // The index is known only at run time, while OnHue takes it as a template argument, so all
    // variants are listed and one is picked. The order must follow EHue: index 1 picks OnHue<1>,
    // which writes the hue of the allies. A further hue needs a further line here.
    const CColorChooserListener::CListener listeners[] = {
        MwBind<&CInterfaceSettingsDialog::OnHue<0>, GmColor, bool>(*this),
        MwBind<&CInterfaceSettingsDialog::OnHue<1>, GmColor, bool>(*this),
        MwBind<&CInterfaceSettingsDialog::OnHue<2>, GmColor, bool>(*this)
    };
    // Only the hue is stored, so the chooser starts with the pure colour, at full saturation and
    // value. A hue of 0 gives plain red.
    m_HueListeners[hueIndex].Bind(
        FindNamed<CControlColorChooser>(Menus.FindDialog("FrameDialogInterfaceSettings"), name),
        GmColor().SetRgbFromHsv({ m_Hues[hueIndex], 1, 1 }), listeners[hueIndex]);
}
template <u32 Hue> void CInterfaceSettingsDialog::OnHue(GmColor color, bool)
{
    // Saturation and value of the chosen colour are dropped here. The crosshair has its own
    // saturation, set by a slider.
    m_Hues[Hue] = GmVec3().SetHsvFromRgb(color).x;
    // Hue 0 belongs to the crosshair; 1 and 2 share one commit, which writes both player colours.
    Hue == kCrosshair ? CommitCrosshairSettings() : CommitPlayerColors();
}

// The settings in the player's profile.

void CInterfaceSettingsDialog::ReadProfile()
{
    const CGamePlayerProfileChunk_GameSettings* const game = GetGameSettings();
    // Copies, with the defaults of the type when there is no profile. Later edits therefore reach
    // the profile through the commit methods alone.
    const auto crosshair = game ? game->Crosshair : CGamePlayerProfileChunk_GameSettings::SCrosshair();
    const auto allies = game ? game->Allies : CGamePlayerProfileChunk_GameSettings::SColorOf();
    const auto opponents = game ? game->Opponents : CGamePlayerProfileChunk_GameSettings::SColorOf();
    DialogInterfaceSettings_CrosshairCustomColor = crosshair.Color.IsCustom;
    DialogInterfaceSettings_CrosshairSaturation = crosshair.Saturation;
    DialogInterfaceSettings_CrosshairOpacity = crosshair.Opacity;
    DialogInterfaceSettings_CrosshairSize = crosshair.Size;
    DialogInterfaceSettings_CrosshairName = crosshair.Name;
    DialogInterfaceSettings_AllyCustomColor = allies.IsCustom;
    DialogInterfaceSettings_OppoCustomColor = opponents.IsCustom;
    m_Hues[kCrosshair] = crosshair.Color.Hue;
    m_Hues[kAllies] = allies.Hue;
    m_Hues[kOpponents] = opponents.Hue;
}

// Replaces the whole crosshair entry, not just the value that changed. Each member must therefore
// hold what ReadProfile loaded or the player chose, or a change of size would overwrite the
// opacity with something stale. A new crosshair setting has to be added in both methods.
void CInterfaceSettingsDialog::CommitCrosshairSettings()
{
    CGamePlayerProfileChunk_GameSettings* const game = GetGameSettings();
    if (!game) return;
    game->Crosshair = { .Color = { DialogInterfaceSettings_CrosshairCustomColor, m_Hues[kCrosshair] },
                        .Saturation = DialogInterfaceSettings_CrosshairSaturation,
                        .Opacity = DialogInterfaceSettings_CrosshairOpacity,
                        .Size = DialogInterfaceSettings_CrosshairSize,
                        .Name = DialogInterfaceSettings_CrosshairName };
    RefreshGame();
}

void CInterfaceSettingsDialog::CommitPlayerColors()
{
    CGamePlayerProfileChunk_GameSettings* const game = GetGameSettings();
    if (!game) return;
    // Both colours are written even if one has changed; the other gets the value it already had.
    game->Allies = { DialogInterfaceSettings_AllyCustomColor, m_Hues[kAllies] };
    game->Opponents = { DialogInterfaceSettings_OppoCustomColor, m_Hues[kOpponents] };
    RefreshGame();
}

// Does nothing when no playground is running; the profile already holds the new values by then.
void CInterfaceSettingsDialog::RefreshGame()
{
    CMwNod* const playground = Menus.App ? Menus.App->CurrentPlayground.Nod() : nullptr;
    if (playground) static_cast<CGamePlaygroundModule*>(playground)->OnInterfaceSettingsChanged();
}

void CInterfaceSettingsDialog::DialogInterfaceSettings_OnOk()
{
    CommitCrosshairSettings();
    CommitPlayerColors();
    // Saved after both commits, so that the file includes them, and before the leaving action,
    // which may lead elsewhere. Leaving happens even without an app or profile.
    if (Menus.App) Menus.App->SaveCurrentProfile();
    if (!Menus.RunAction(m_OnLeave)) Menus.QuitMenus();
}

// The crosshair's picture. The dialog closes before the player chooses a file for it.

void CInterfaceSettingsDialog::DialogInterfaceSettings_OnCrosshairNameSelect()
{
    // Leaving comes first. In the reverse order, the action would run with the file dialog already
    // open and could replace it.
    if (!Menus.RunAction(m_OnLeave)) Menus.QuitMenus();
    // Static, so the list stays valid after this method has returned, while the player is still
    // choosing.
    static constexpr u32 kPacks[] = { ClassIdOf<CPlugFilePack> };
    if (Menus.BasicDialogs)
        Menus.BasicDialogs->DoDialogOpen(
            { .Kind = kCrosshairsFolder, .ClassId = ClassIdOf<CPlugFileZip>, .FurtherClassIds = kPacks },
            { .Message = u"Select your crosshair",
              .Path = DialogInterfaceSettings_CrosshairName,
              .OnValidate = { *this, &CInterfaceSettingsDialog::DialogInterfaceSettings_OnCrosshairNameSelect_Yes } });
}

void CInterfaceSettingsDialog::DialogInterfaceSettings_OnCrosshairNameSelect_Yes()
{
    // Runs after the settings frame was left. The other crosshair members still hold their values,
    // so the commit changes nothing but the name.
    DialogInterfaceSettings_CrosshairName = Menus.BasicDialogs->GetChosenName();
    CommitCrosshairSettings();
}

void CInterfaceSettingsDialog::DialogInterfaceSettings_OnCrosshairNameUseDefault()
{
    // The entry field and the profile both end up with an empty name, and the commit lets the
    // playground follow at once.
    DialogInterfaceSettings_CrosshairName.clear();
    CommitCrosshairSettings();
}
