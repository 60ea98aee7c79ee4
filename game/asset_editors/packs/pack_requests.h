#pragma once

#include "game/online/master_server.h"
#include "plug/container/file_pack.h"

// What the master server knows of packs.

struct SExistingPack {
    CFastString Id, TitleId;
    CFastStringInt Name, Comment;
    CFastString Url;
};
using FExistingPacks = std::vector<SExistingPack>;
CGameMasterServer::FRequestFor<FExistingPacks> GetCreditedPackages(); // asks for the packs of the player's account

struct SPackRegistration {
    SExistingPack Pack; // a pack without an `Id` is a new one
    CFastString BaseTitleId;
    CFastStringInt FileName;
    SSha256 FileDigest = {}, Checksum = {};
    CFastString Impostor = {}; // the small pack that shows a title to players who lack it, as bytes
    CPlugFilePack::SIncludedPacksHeaders IncludedPacks = {};
    std::optional<s32> CampaignMedals = {}; // if set, the campaign of the title is registered, too
};
// RegisterPackage answers with the pack's number on the master server. GetPackageRegistration takes this number, and
// answers with a message to the player.
CGameMasterServer::FRequestFor<CFastString> RegisterPackage(const SPackRegistration& pack);
CGameMasterServer::FRequestFor<CFastStringInt> GetPackageRegistration(const CFastString& number);
CGameMasterServer::FRequest RegisterCampaign(const CFastString& titleId, s32 medals);
