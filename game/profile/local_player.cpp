/*
 * Fills the player info that represents the local player from a profile: name, zone, texts,
 * avatar, skins, horn and trail color. PublishLocalPlayer does this for the current profile and
 * then marks the info as changed. Skins are resolved to packs on the way, which may write a new
 * checksum back into the profile's vehicle settings.
 */
#include "game/current_game.h"
#include "game/player_name.h"
#include "game/players/avatar.h"
#include "game/players/player_info.h"
#include "game/players/player_services.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/profile/own_content.h"
#include "game/profile/profile.h"
#include "system/config/config.h"
#include "system/packs/pack_manager.h"

using SStoredSkin = CGamePlayerProfileChunk_VehiclesSettings::SSkin;

// Returns the name and the checksum by which other machines find a skin, or nothing if none is chosen. If the player
// has changed the skin's file since choosing it, the skin stays chosen, and `stored` gets the new checksum.
static SGameSkinRef FindSkin(SStoredSkin& stored)
{
    CSystemPackDesc* const pack = GetOrCreateOwnPackDesc(stored.Checksum, stored.Name);
    if (!pack) return {};
    if (pack->Checksum == SSha256()) pack->SetChecksum(stored.Checksum);
    // Just for a pack with a file: without one there is nothing to compute from, and the checksum
    // chosen earlier must stay.
    if (pack->GetFid()) stored.Checksum = pack->GetOrComputeChecksum();
    return { .Name = pack->Name, .Checksum = pack->Checksum };
}

void CGamePlayerInfo::FillFromProfile(CGamePlayerProfile& profile)
{
    CGamePlayerProfileChunk_AccountSettings& account = profile.EnsureAccountSettings();
    // The login stands in if no nickname is set.
    Name = account.NickName.empty() ? WidenLatin1(account.OnlineLogin) : account.NickName;
    NormalizePlayerName(Name);
    ZonePath = account.GetAuthorIdentity().Zone;
    Description = account.Description;
    ClubLink = account.ClubLinkUrl;
    Language = CSystemConfig::s_Instance ? CSystemConfig::s_Instance->Language : CFastString();
    Avatar = g_PlayerServices.FindAvatar(account.AvatarName);
    // Cleared before the check for vehicle settings, so that a profile without them does not keep
    // the skins and horn of an earlier fill.
    Skins.clear();
    Horn = {};
    CGamePlayerProfileChunk_VehiclesSettings* const vehicles = profile.VehiclesSettings.Get();
    if (!vehicles) return;
    for (auto& vehicle : vehicles->Vehicles)
        Skins.push_back({ .Model = vehicle.Model, .Skin = FindSkin(vehicle.Skin) });
    if (!vehicles->Horn.Name.empty()) Horn = FindSkin(vehicles->Horn);
    const GmVec3& trail = vehicles->LightTrailColor;
    SetLightTrailColor({ trail.x, trail.y, trail.z });
}

void PublishLocalPlayer()
{
    CGamePlayerInfo* const player = CurrentGame().LocalPlayer.Get();
    if (!player || !CurrentGame().Profile) return;
    player->FillFromProfile(*CurrentGame().Profile);
    player->NetLevel = kPlayerAll;
    player->MarkChanged();
}
