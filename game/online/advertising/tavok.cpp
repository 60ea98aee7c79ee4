/*
 * Chooses ads for the elements of a zone, fetches missing content, and reports how long it was
 * seen. The constructor reads the list of ads and connects to the report server. ChooseContent
 * picks an item, and its download waits in m_Downloads until Update stores it. CollectImpressions
 * adds finished runs to m_Records, which SendReport turns into a signed request. The server's
 * answer can change the period and the key of later reports, so Update has to be called regularly.
 */
#include "game/online/advertising/tavok.h"

#include "core/commands/clock.h"
#include "core/gm/gm_random.h"
#include "core/text/encode.h"
#include "core/text/format.h"
#include "core/text/xml_tree.h"
#include "game/online/custom_files.h"

#include <algorithm>

// Gives no key unless the text is hexadecimal and has exactly the key's length. The bytes are
// reversed: the text 000102 and so on up to 0F gives a key that starts with 0x0F.
std::optional<SAdKey> ParseAdKey(std::string_view text)
{
    SAdKey key;
    CFastString bytes;
    if (!ParseHexBytes(text, &bytes) || bytes.size() != key.size()) return {};
    std::ranges::reverse_copy(bytes, key.begin());
    return key;
}

// SendReport combines this mask with the report key byte by byte. The bytes of the setting are
// reversed by ParseAdKey, like those of the report key.
static SAdKey GetReportMask()
{
    const CSystemEngine* const engine = CSystemEngine::s_Instance;
    const CFastString text = engine ? engine->GetSettings().ReadIniString("AdvertisingReportMask") : CFastString();
    return ParseAdKey(text).value_or(SAdKey());
}

CGameAdvertisingTavok::CGameAdvertisingTavok(const SSettings& settings, CNetMasterServer* masterServer)
    : ReportServer(settings.ReportServer), ReportPath(settings.ReportPath),
      m_ReportKey(ParseAdKey(settings.ReportKey).value_or(SAdKey())), m_MasterServer(masterServer)
{
    SetReportPeriod(settings.ReportPeriod);
    ReadItems(settings.AdXml);
    // Without a server or a path there is no client. Ads are still chosen and shown, but
    // SendReport drops the records.
    if (ReportServer.empty() || EqualsNoCase(ReportServer, "null") || ReportPath.empty()) return;
    m_HttpClient = new CNetHttpClient;
    if (!m_HttpClient->Connect(ReportServer, settings.ReportPort)) m_HttpClient = nullptr;
}

// Update removes the downloads it has dealt with, so those left here are still running or have not
// been taken yet.
CGameAdvertisingTavok::~CGameAdvertisingTavok()
{
    for (const SDownload& download : m_Downloads)
        if (m_MasterServer) m_MasterServer->CancelDownload(*download.Transfer);
}

// The lower bound keeps a period of 0 from causing a report at each Update that may send one.
void CGameAdvertisingTavok::SetReportPeriod(u32 ms) { m_ReportPeriod = std::max(ms, 1000u); }

// Text that is not XML, or has another root element, adds no items. Elements then keep the game's
// own images.
void CGameAdvertisingTavok::ReadItems(const CFastString& xml)
{
    CXmlTree document;
    if (xml.empty() || !document.LoadFromMemory(xml)) return;
    const TiXmlElement* const root = document.RootElement();
    if (!root || root->ValueStr() != "tavok_ad") return;
    for (const TiXmlElement* item = root->FirstChildElement("item"); item; item = item->NextSiblingElement("item")) {
        const auto read = [=](const char* name) { return XmlReadElementText(item->FirstChildElement(name)); };
        u32 contentId = 0;
        ParseNatural(read("contentid"), &contentId);
        m_Items.push_back({ contentId, read("url"), read("name"), read("zone"), read("author"), read("host") });
    }
}

// The element's name must be equal, while the other three are patterns, and an empty pattern fits
// everything. An item for the zone "Stadium*" without author and host fits "Stadium.day" on each
// server.
bool CGameAdvertisingTavok::SItem::Fits(std::string_view elementName, const SAdZone& zone) const
{
    const auto matches = [](const CFastString& text, const CFastString& pattern) {
        return pattern.empty() || MatchWildcard(text, pattern, false);
    };
    return ElementName == elementName && matches(zone.ZoneName, Zone) && matches(zone.Author, Author) &&
           matches(zone.Host, Host);
}

void CGameAdvertisingTavok::SetZone(const SAdZone& zone)
{
    // The report names m_Zone, so the old records must go out before it is replaced. At the first
    // zone there is nothing to report yet.
    if (zone.ZoneName != m_Zone.ZoneName && !m_Zone.ZoneName.empty()) SendReport();
    m_Zone = zone;
}

// Chooses an ad, and downloads it if it is missing. The download has a low priority, because a large ad would hold up
// the player's own downloads.
void CGameAdvertisingTavok::ChooseContent(CGameAdvertisingElement& element)
{
    // An element chooses once. A later call leaves its choice alone, even in another zone.
    if (m_Zone.ZoneName.empty() || element.Tavok_ContentId != CGameAdvertisingElement::kNotChosen) return;
    std::vector<const SItem*> fitting;
    for (const SItem& item : m_Items)
        if (item.Fits(element.GetIdName(), m_Zone)) fitting.push_back(&item);
    // Set before the search can end without a result, so that "nothing fits" counts as a choice
    // and is not tried again.
    element.Tavok_ContentId = 0;
    if (fitting.empty()) return;
    const SItem& item = *fitting[size_t(GmRandInt(0, s32(fitting.size()) - 1))];
    if (item.ContentId == 0) return; // an item without content: the game's own image stays
    // Set before the download starts, because TakeDownload finds the waiting elements by this id.
    element.Tavok_ContentId = item.ContentId;
    if (element.ShowContent(item.ContentId) || !m_MasterServer || !IsWebUrl(item.Url)) return;
    constexpr SNetDownloadOptions kOptions = { .Priority = 3000, .AllowRedirect = true, .MaxSize = 16 << 20 };
    // StoreContent judges a file by its ending, so the query is cut off: "ad.dds?x=1" becomes
    // "ad.dds".
    SDownload download = { {}, item.ContentId, Widen(StripUrlQuery(item.Url)) };
    if (m_MasterServer->StartGet(&download.Transfer, item.Url, kOptions)) m_Downloads.push_back(download);
}

void CGameAdvertisingTavok::CollectImpressions(CGameAdvertisingElement& element)
{
    while (const auto seen = element.Impressions.PopFinished()) {
        const CFastString name = element.GetIdName();
        const u64 content = seen->ContentId;
        // Runs of the same element name and content share one record, whichever instance they come
        // from.
        auto record = std::ranges::find_if(
            m_Records, [&](const SRecord& each) { return each.ElementName == name && each.ContentId == content; });
        if (record == m_Records.end()) record = m_Records.insert(record, { name, content, 0, 0 });
        record->TimeMs += seen->TimeMs;
        ++record->ImpressionCount;
        // Later runs overwrite this value. The added 1 keeps the divisor above 0.
        element.Tavok_MaxImpression = seen->SizeSum / float(seen->FrameCount + 1);
    }
}

CFastString CGameAdvertisingTavok::BuildReport() const
{
    CFastString report;
    const auto encode = [](const CFastString& text) { return UrlEncode(Widen(text)); };
    const auto add = [&](const char* name, const CFastString& value) {
        if (!value.empty()) report += CFastString("&") + name + '=' + encode(value);
    };
    add("host", m_Zone.Host);
    add("author", m_Zone.Author);
    add("login", m_Zone.Login);
    // Unlike the values above, the zone is sent even if it is empty.
    report += "&zone=" + encode(m_Zone.ZoneName);
    u32 count = 0;
    // Records without time are left out and do not use up a number. Times are rounded to seconds:
    // 1499 ms becomes 1 and 1500 ms becomes 2.
    for (const SRecord& record : m_Records)
        if (record.TimeMs != 0)
            report += Format("&v%u=%s|%llx|%u|%u", count++, encode(record.ElementName).c_str(),
                             static_cast<unsigned long long>(record.ContentId), record.ImpressionCount,
                             (record.TimeMs + 500) / 1000);
    return count == 0 ? CFastString() : report;
}

void CGameAdvertisingTavok::SendReport()
{
    constexpr size_t kMaxPending = 2;
    // Noted even if nothing is sent, so the next period starts here in each case.
    m_LastReport = MwGetTime(EMwClock::Computer);
    // While two reports wait for an answer, the records stay and go on growing until a later call.
    if (m_Records.empty() || m_PendingReports.size() >= kMaxPending) return;
    const CFastString report = m_HttpClient ? BuildReport() : CFastString();
    // Cleared even without a client, since otherwise they would pile up.
    m_Records.clear();
    if (report.empty()) return;
    SAdKey key = GetReportMask();
    for (size_t i = 0; i < key.size(); ++i) key[i] ^= m_ReportKey[i];
    const SMd5 digest = HmacMd5(key, report);
    // Takes the first four bytes with the lowest first: 78 56 34 12 gives 0x12345678. The cast
    // keeps the shift by 24 out of the sign bit of int.
    const u32 signature = digest[0] | digest[1] << 8 | digest[2] << 16 | u32(digest[3]) << 24;
    CNetHttpResult* const request =
        m_HttpClient->RequestGet(ReportPath + Format("/ad_report.php?protocol=4&s=%x", signature) + report);
    if (request) m_PendingReports.emplace_back(request);
}

// Returns true once the request can be dropped, which includes failed ones. The answer "0;60000"
// sets a period of one minute and keeps the key. A third value replaces the key if it can be read.
bool CGameAdvertisingTavok::TakeAnswer(const CNetHttpResult& result)
{
    if (!result.IsFinished()) return false;
    const std::vector<CFastString> tokens = Split(result.Body, ";", false);
    u32 error = 0, period = 0;
    if (result.Status != CNetHttpResult::EStatus::Done || tokens.size() < 2 || !ParseNatural(tokens[0], &error) ||
        error != 0 || !ParseNatural(tokens[1], &period))
        return true;
    SetReportPeriod(period);
    if (tokens.size() > 2) m_ReportKey = ParseAdKey(tokens[2]).value_or(m_ReportKey);
    return true;
}

// Returns true once the download can be dropped. Each element that has chosen this content gets
// it, not just the one that started the download. After an error the elements keep what they show.
bool CGameAdvertisingTavok::TakeDownload(const SDownload& download, FElements elements)
{
    if (!download.Transfer->Finished) return false;
    if (download.Transfer->ErrorCode != 0) return true;
    for (const auto& element : elements)
        if (element->Tavok_ContentId == download.ContentId)
            element->StoreContent(download.ContentId, download.Transfer->Data, download.FileName);
    return true;
}

void CGameAdvertisingTavok::Update(FElements elements, bool mayReport)
{
    // Answers come first, so that a new period, a new key and the freed place already count for
    // the report below.
    std::erase_if(m_PendingReports, [this](const auto& result) { return TakeAnswer(*result); });
    std::erase_if(m_Downloads, [&](const SDownload& download) { return TakeDownload(download, elements); });
    if (mayReport && MwGetTime(EMwClock::Computer) - m_LastReport > m_ReportPeriod) SendReport();
}
