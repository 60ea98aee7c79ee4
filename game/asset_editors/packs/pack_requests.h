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
CGameMasterServer::FRequestFor<FExistingPacks> GetCreditedPackages(); // of the account

struct SPackRegistration {
    SExistingPack Pack; // without id: a new one
    CFastString BaseTitleId;
    CFastStringInt FileName;
    SSha256 FileDigest = {}, Checksum = {};
    CFastString Impostor = {}; // bytes that tell of a title
    CPlugFilePack::SIncludedPacksHeaders IncludedPacks = {};
    std::optional<s32> CampaignMedals = {}; // of a title with a campaign, which is registered, too
};
CGameMasterServer::FRequestFor<CFastString> RegisterPackage(const SPackRegistration& pack); // gives its number there
CGameMasterServer::FRequestFor<CFastStringInt> GetPackageRegistration(const CFastString& number); // a message
CGameMasterServer::FRequest RegisterCampaign(const CFastString& titleId, s32 medals);
