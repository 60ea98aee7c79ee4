#pragma once

#include "game/online/master_server.h"
#include "plug/container/file_pack.h"

// What the master server knows of packs.

struct SExistingPack {
    CFastString Id, TitleId;
    CFastStringInt Name, Comment;
    CFastString InfoUrl;
};
using FExistingPacks = std::vector<SExistingPack>;
// Makes the request for the packs of the player's account. AskMasterServer sends it.
CGameMasterServer::FRequestFor<FExistingPacks> GetCreditedPackages();

struct SPackRegistration {
    SExistingPack Pack; // a pack without an `Id` is a new one
    CFastString BaseTitleId;
    CFastStringInt FileName;
    SSha256 FileDigest = {}, PackChecksum = {};
    CFastString TitleStubPackBytes = {}; // a small pack that shows the title to players who lack it
    CPlugFilePack::SIncludedPacksHeaders IncludedPacks = {};
    // The `Medals` of the title's descriptor. If set, the campaign of the title is registered, too.
    std::optional<s32> CampaignMedals = {};
};
// Requests about packs, which AskMasterServer sends. The answer to RegisterPackage is a number. GetPackageRegistration
// takes this number, and its answer is a message to the player.
CGameMasterServer::FRequestFor<CFastString> RegisterPackage(const SPackRegistration& pack);
CGameMasterServer::FRequestFor<CFastStringInt> GetPackageRegistration(const CFastString& number);
CGameMasterServer::FRequest RegisterCampaign(const CFastString& titleId, s32 medals);
