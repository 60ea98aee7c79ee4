#pragma once

#include "game/online/advertising/element.h"
#include "net/master/server.h"

#include <array>

// The place for which advertising is chosen and counted: an environment, a vehicle or the menus. `Author` has made the
// map or the vehicle.
struct SAdZone {
    CFastString ZoneName = {}, Author = {}, Host = {}, Login = {};
};

// A secret of 128 bits that the ad server and its clients share. ParseAdKey puts the last byte of the text first.
using SAdKey = std::array<u8, 16>;
std::optional<SAdKey> ParseAdKey(std::string_view text); // 32 hexadecimal digits, perhaps after "0x"

// Chooses what the advertising images show, and reports what was seen of them.
class CGameAdvertisingTavok {
public:
    struct SSettings {
        CFastString ReportServer = {}, ReportPath = {}; // nothing is reported if one of the two is empty
        u32 ReportPort = 80, ReportPeriod = 600000;     // the period in ms
        CFastString ReportKey = {};
        CFastString AdXml = {}; // the list of ads
    };
    CGameAdvertisingTavok(const SSettings& settings, CNetMasterServer* masterServer);
    CGameAdvertisingTavok(const CGameAdvertisingTavok&) = delete;
    ~CGameAdvertisingTavok();

    using FElements = std::span<const CMwNodRef<CGameAdvertisingElement>>;
    void SetZone(const SAdZone& zone);
    // Chooses which ad the element shows, if any. Does nothing if the choice was made before, or while the zone has no
    // name.
    void ChooseContent(CGameAdvertisingElement& element);
    void CollectImpressions(CGameAdvertisingElement& element);
    void Update(FElements elements, bool mayReport);
    void SendReport();

    const CFastString ReportServer, ReportPath;

private:
    struct SItem {
        u32 ContentId;
        CFastString Url, ElementName;
        CFastString Zone, Author, Host; // patterns for the places where the ad is shown; an empty one fits all

        bool Fits(std::string_view elementName, const SAdZone& zone) const;
    };
    struct SRecord {
        CFastString ElementName;
        u64 ContentId;
        u32 TimeMs, ImpressionCount;
    };
    struct SDownload {
        CMwNodRef<CNetMasterServerDownload> Transfer;
        u32 ContentId;
        CFastStringInt FileName;
    };

    void ReadItems(const CFastString& xml);
    CFastString BuildReport() const; // returns an empty text if nothing was seen
    void SetReportPeriod(u32 ms);
    bool TakeAnswer(const CNetHttpResult& result); // returns false while the answer is awaited
    bool TakeDownload(const SDownload& download, FElements elements);

    SAdZone m_Zone;
    SAdKey m_ReportKey = {};
    u32 m_ReportPeriod = 0, m_LastReport = 0; // ms
    std::vector<SItem> m_Items;
    std::vector<SRecord> m_Records;
    std::vector<SDownload> m_Downloads;
    std::vector<CMwNodRef<CNetHttpResult>> m_PendingReports;
    CMwNodRef<CNetHttpClient> m_HttpClient;
    CMwNodLink<CNetMasterServer> m_MasterServer;
};
