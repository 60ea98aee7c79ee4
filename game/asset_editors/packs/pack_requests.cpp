/*
 * Builds the requests about packs and campaigns for the master server. Each function pairs the
 * name of a server method with its parameters and, where a result is expected, with a function
 * that reads it from the answer. The caller gets the request object and, through it, the result.
 */
#include "game/asset_editors/packs/pack_requests.h"

#include "game/session/downloads/updater_list.h"

CGameMasterServer::FRequestFor<FExistingPacks> GetCreditedPackages()
{
    return new CGameMasterServerRequestFor<
        FExistingPacks>("GetCreditedPackages", {}, [](const CGameMasterAnswer& answer, FExistingPacks& packs) {
        for (const TiXmlElement* const element : answer.List("p")) {
            const CXmlShortNameChildFields pack(*element);
            // The values are matched by position, so their order must follow that of the members
            // of SExistingPack.
            packs.push_back({ pack.Text("i"), pack.Text("t"), pack.TextInt("n"), pack.TextInt("c"), pack.Text("u") });
        }
    });
}

CGameMasterServer::FRequestFor<CFastString> RegisterPackage(const SPackRegistration& registration)
{
    const SExistingPack& pack = registration.Pack;
    const CGameMasterServer::FRequestFor<CFastString> request = new CGameMasterServerRequestFor<CFastString>(
        "RegisterPackage",
        { { "i", pack.Id },
          { "t", pack.TitleId },
          { "b", registration.BaseTitleId },
          { "n", pack.Name },
          { "c", pack.Comment },
          { "u", pack.InfoUrl },
          { "f", registration.FileName },
          { "h", ChecksumToHex(registration.FileDigest) },
          { "k", ChecksumToHex(registration.PackChecksum) } },
        [](const CGameMasterAnswer& answer, CFastString& number) { number = answer.Text("i"); });
    // Packs included by other included packs are left out: of records with the levels 0, 1 and 0,
    // two are sent, each as its checksum alone.
    CPlugFilePack::SIncludedPacksHeaders direct;
    for (const auto& record : registration.IncludedPacks.Records)
        if (record.Level == 0) direct.Records.push_back(record);
    request->AddList("p", direct.Records, [](const CPlugFilePack::SIncludedPacksHeaders::SRecord& record) {
        return CGameMasterServerRequestParams{ { "k", ChecksumToHex(record.Checksum) } };
    });
    // Without a stub pack, the request goes without an attachment rather than with an empty one.
    if (!registration.TitleStubPackBytes.empty()) request->Attach(registration.TitleStubPackBytes);
    return request;
}

CGameMasterServer::FRequestFor<CFastStringInt> GetPackageRegistration(const CFastString& number)
{
    return new CGameMasterServerRequestFor<CFastStringInt>(
        "GetPackageRegistration", { { "i", number } },
        [](const CGameMasterAnswer& answer, CFastStringInt& message) { message = answer.TextInt("m"); });
}

// No function reads the answer, as this request has no result value.
CGameMasterServer::FRequest RegisterCampaign(const CFastString& titleId, s32 medals)
{
    return new CGameMasterServerRequest("RegisterCampaign", { { "t", titleId }, { "m", medals } });
}
