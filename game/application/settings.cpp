/*
 * Hands the configuration to the parts of the program that use it, writes audible volumes back to
 * it, and answers what of other players may be shown. SetConfig comes first: it stores the pointer
 * and the flag RefusesCustomData, which the later functions read.
 */
#include "game/application/settings.h"

#include "audio/port.h"
#include "game/application/app.h"
#include "game/application/content/translations.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/profile.h"
#include "hms/lightmap/light_map.h"
#include "input/port.h"
#include "scene/environment/sea/toy_sea.h"
#include "system/config/config.h"
#include "system/packs/pack_manager.h"

#include <cmath>

void CGameApp::SetConfig(CSystemConfig* config)
{
    Config = config;
    CSystemConfig::s_Instance = config;
    CHmsLightMap::s_Display = config ? &config->ActiveDisplay() : nullptr;
    Game.RefusesCustomData = config && config->RefusesCustomData;
    // A null config has by now cleared the shared pointers and the flag; ports, seas and texts
    // keep what they had.
    if (!config) return;
    if (AudioPort) AudioPort->ApplyConfig(*config);
    if (InputPort) InputPort->ApplyConfig(*config);
    CSceneToySea::ApplyConfigToNewSeas(*config);
    // Without a language, texts stay English.
    if (!config->Language.empty())
        CClassicI18n::s_Instance.SetDictionary(LoadTranslations(config->Language), config->Language);
    if (CSystemPackManager* const packs = CSystemPackManager::s_Instance)
        packs->RequireValidation = config->AutoUpdateFromLocator;
}

void SaveAudioVolumesToConfig(CGameApp& app)
{
    if (!app.Config) return;
    CSystemConfig& config = *app.Config;
    // The tolerance is absolute for small values and relative above 1. From 0.5 to 0.500001 the
    // difference of 0.000001 is below 0.00001, so rounding alone changes no setting.
    const auto keep = [&config](float CSystemConfig::*setting, float heard) {
        const float kept = config.*setting;
        if (std::abs(kept - heard) > 1e-5f * std::max({ 1.f, std::abs(kept), std::abs(heard) }))
            config.Change(setting, heard);
    };
    // Without an enabled port there is no audible volume to save, so the stored ones stay.
    if (app.AudioPort && app.AudioPort->IsEnabled) {
        keep(&CSystemConfig::AudioSoundVolume, app.AudioPort->SoundVolume);
        keep(&CSystemConfig::AudioMusicVolume, app.AudioPort->MusicVolume);
    }
    config.Flush(); // writes all unsaved settings, not only the volumes
}

static bool IsAllowedByPlayer(const CGameApp& app, bool CGamePlayerProfileChunk_GameSettings::*choice)
{
    CGamePlayerProfile* const profile = app.Game.Profile.Get();
    return !app.Config || !profile || (!app.Game.RefusesCustomData && profile->GetGameSettings().*choice);
}
bool CanDisplayChat(const CGameApp& app)
{
    return IsAllowedByPlayer(app, &CGamePlayerProfileChunk_GameSettings::EnableChat);
}
bool CanDisplayAvatars(const CGameApp& app)
{
    return IsAllowedByPlayer(app, &CGamePlayerProfileChunk_GameSettings::EnableAvatars);
}

// Unlike chat and avatars, skins depend on the configuration alone; the profile is not asked.
bool CanDisplayPlayerSkins(const CGameApp& app)
{
    return !app.Config || (!app.Game.RefusesCustomData && !app.Config->IsIgnorePlayerSkins);
}
