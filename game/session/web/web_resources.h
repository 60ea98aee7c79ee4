#pragma once

#include "game/drovalink/host.h"
#include "game/online/drova_net_resource.h"
#include "game/session/downloads/downloads.h"
#include "game/session/web/drova_code.h"

#include <unordered_map>

struct SGamePageTime;

// The documents that the player has looked at: pages, and codes that tell the game what to do. Each stays for as long
// as it says, and is asked for again after that. The online game owns it.
class CGameWebResources : public CMwNod, public SGameDrovalinkWeb {
public:
    explicit CGameWebResources(CMwNodRef<CGameDownloads> downloads);
    ~CGameWebResources() override;

    CMwRoutineOf<SDocument> GetDrovaNetResource(SRequest request) override;
    void CancelRequests() { ++m_CancelCount; } // all that have begun by now
    void ForgetAccount();                      // they may be his letters: addresses are those of everybody
    void CancelPageDownloads() override;

    CSystemData* FindSystemData(const CFastString& url) override;
    void AddSystemData(CSystemData& data) override;

    // How long the player reads the pages of a site.
    void StartPageTime(const CFastStringInt& home);
    void StopPageTime();
    void EndPageTime() override;
    std::vector<SGamePageTime> PageTimes;

    void AddResource(CMwNodRef<CGameDrovaNetResource> resource);
    CGameDrovaNetResource* FindResourceByKey(const CFastStringInt& key) const;
    CGameDrovaNetResource* FindResourceByUrl(const CFastString& url) const override;

    // Files of this game that pages may show: registers what lies below "Media\Drovalinks\", once.
    void InstallDrovalinkResourcePacks(bool withUserFolder) override;

    // Set by whoever carries out what codes ask for.
    std::function<CMwRoutine(SDrovaCode code, bool isInstallAllowed)> ProcessDrovaCodeActionsList;
    bool ChoosesMapFolder = false; // while the page that follows the log-in is opened

    u32 GetCancelCount() const { return m_CancelCount; }

    const CMwNodRef<CGameDownloads> Downloads;

private:
    void ForgetUnused();
    void RegisterFile(CSystemFid& fid, const CSystemFids& root);

    u32 m_CancelCount = 0;
    // By name and by address, without regard to case. An address may have changed since.
    std::unordered_map<CFastStringInt, CMwNodRef<CGameDrovaNetResource>> m_ByKey;
    std::unordered_map<CFastString, CMwNodRef<CGameDrovaNetResource>> m_ByUrl;
    std::unordered_map<CFastString, CMwNodRef<CSystemData>> m_SystemData; // by address
    size_t m_TimedPage = kNoPageTime; // the one that is read
    std::optional<u32> m_PageStart;   // ms
    static constexpr size_t kNoPageTime = ~size_t(0);

    // Files for pages: the archives that are installed, and each file by its address.
    std::vector<CMwNodRef<CPlugFileZip>> m_Containers;
    std::unordered_map<CFastString, CMwNodRef<CSystemPackDesc>> m_PackDescs;
};
