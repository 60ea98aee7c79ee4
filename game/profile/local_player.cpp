#include "game/player_name.h"
#include "game/players/avatar.h"
#include "game/players/player_info.h"
#include "game/players/player_services.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/profile/profile.h"
#include "system/config/config.h"
#include "system/packs/pack_manager.h"

using SStoredSkin = CGamePlayerProfileChunk_VehiclesSettings::SSkin;

// As the others will look for it. Nothing without such a content.
static SGameSkinRef FindSkin(const SStoredSkin& stored)
{
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    CSystemPackDesc* const pack = packs ? packs->GetOrCreatePackDesc(stored.Checksum, stored.Name) : nullptr;
    if (!pack) return {};
    if (pack->Checksum == SSha256()) pack->SetChecksum(stored.Checksum);
    return { .Name = pack->Name, .Checksum = pack->Checksum };
}

void CGamePlayerInfo::FillFromProfile(CGamePlayerProfile& profile)
{
    const CGamePlayerProfileChunk_AccountSettings& account = profile.EnsureAccountSettings();
    Name = account.NickName.empty() ? WidenLatin1(account.OnlineLogin) : account.NickName;
    NormalizePlayerName(Name);
    ZonePath = account.GetAuthorIdentity().Zone;
    Description = account.Description;
    ClubLink = account.ClubLinkUrl;
    Language = CSystemConfig::s_Instance ? CSystemConfig::s_Instance->Language : CFastString();
    Avatar = PlayerServices.FindAvatar(account.AvatarName);
    Skins.clear();
    Horn = {};
    const CGamePlayerProfileChunk_VehiclesSettings* const vehicles = profile.VehiclesSettings.Get();
    if (!vehicles) return;
    for (const auto& vehicle : vehicles->Vehicles)
        Skins.push_back({ .Model = vehicle.Model, .Skin = FindSkin(vehicle.Skin) });
    const SStoredSkin& horn = vehicles->Horn;
    if (!horn.Name.empty()) Horn = { .Name = horn.Name, .Checksum = horn.Checksum };
    const GmVec3& trail = vehicles->LightTrailColor;
    SetLightTrailColor({ trail.x, trail.y, trail.z });
}
