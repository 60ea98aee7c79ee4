#pragma once

#include "game/drovalink/host.h"
#include "game/online/drova_net_resource.h"
#include "game/session/downloads/downloads.h"
#include "game/session/web/drova_code.h"

#include <unordered_map>

struct SGamePageTime;

// The documents that the game has loaded: pages, and codes that tell the game what to do. A document can say for how
// long it counts as fresh. CGameCtnNetwork owns this object.
class CGameWebResources : public CMwNod, public SGameDrovalinkWeb {
public:
    explicit CGameWebResources(CMwNodRef<CGameDownloads> downloads);
    ~CGameWebResources() override;

    CMwRoutineOf<SDocument> GetDrovaNetResource(SRequest request) override;
    void CancelRequests() { ++m_CancelCount; } // cancels all requests that have begun by now
    // Forgets all documents when the player signs out: they may be private letters, and the next player would find them
    // under the same addresses. Then loads this computer's own pages again, such as load screens.
    void ForgetAccount();
    void PausePageDownloads() override;

    CSystemData* FindSystemData(const CFastString& url) override;
    void AddSystemData(CSystemData& data) override;

    // StartPageTime, StopPageTime and EndPageTime measure how long the player reads the pages of a site.
    void StartPageTime(const CFastStringInt& siteHome);
    void StopPageTime();
    void EndPageTime() override;
    std::vector<SGamePageTime> PageTimes;

    void AddResource(CMwNodRef<CGameDrovaNetResource> resource);
    CGameDrovaNetResource* FindResourceByKey(const CFastStringInt& key) const;
    CGameDrovaNetResource* FindResourceByUrl(const CFastString& url) const override;
    // Returns the document for pages of other hosts that include it. This document is fetched without cookies and
    // without data about the player, so it is not the one that the player gets at the same address.
    CMwNodRef<CGameDrovaNetResource> GetPublicResource(const CFastString& url);

    // Installs the archives of files for pages, and registers the files that lie below "loadscreens" and "resources" in
    // "Media\Drovalinks\". Archives and files that are known already are skipped.
    void InstallDrovalinkResourcePacks(bool withUserFolder) override;

    // Carries out the actions that a code asks for. Set by game/flow/downloads/drova_code.cpp.
    std::function<CMwRoutine(SDrovaCode code, bool isInstallAllowed)> ProcessDrovaCodeActionsList;
    // true while the page that follows the log-in is opened: this page may choose where maps are installed
    bool CanCodeChooseMapFolder = false;

    u32 GetCancelCount() const { return m_CancelCount; }

    const CMwNodRef<CGameDownloads> Downloads;

private:
    void ForgetUnused();
    void RegisterFile(CSystemFid& fid, const CSystemFids& root);

    u32 m_CancelCount = 0;
    // Documents by the FoldUrl of their names and addresses. A document may still be listed under an address that it
    // had before. `m_PublicByUrl` has those of GetPublicResource.
    std::unordered_map<CFastString, CMwNodRef<CGameDrovaNetResource>> m_ByKey, m_ByUrl, m_PublicByUrl;
    struct SMedia {
        CMwNodRef<CSystemData> Data;
        // no page had it when AddSystemData last looked, and none has asked for it since
        bool IsUnused = false;
    };
    std::unordered_map<CFastString, SMedia> m_MediaByUrl; // pictures, sounds and films
    u32 m_LastMediaCheck = 0;                             // when AddSystemData last looked for unused ones, in ms
    // the index in `PageTimes` of the site that the player reads, or kNoPageTime
    size_t m_TimedPage = kNoPageTime;
    std::optional<u32> m_PageStart; // when the player began to read the site `m_TimedPage`; in ms
    static constexpr size_t kNoPageTime = ~size_t(0);

    // Files for pages: the archives that are installed, and each file by its address.
    std::vector<CMwNodRef<CPlugFileZip>> m_Containers;
    std::unordered_map<CFastString, CMwNodRef<CSystemPackDesc>> m_LocalFiles;
};
