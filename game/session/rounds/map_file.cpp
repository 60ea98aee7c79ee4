#include "game/session/rounds/map_file.h"

#include "core/archive_fields.h"
#include "core/known_id.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/load.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/map_info_cache.h"
#include "game/session/ctn_network.h"
#include "game/session/game_server.h"
#include "game/session/messages/ctn_form.h"
#include "game/session/sending.h"
#include "game/session/tuning.h"
#include "game/user_folders.h"
#include "system/archive_nod.h"
#include "system/config/config.h"
#include "system/packs/author_files.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"

#include <algorithm>
#include <cstring>

std::vector<u8> ReadContent(const CSystemFid& file)
{
    const std::unique_ptr<CClassicBuffer> content = file.OpenForReading();
    return content ? content->ReadRest() : std::vector<u8>();
}

SGameMapFile ReadMapFile(CSystemFid* file, u32 maxSize)
{
    if (!file || !file->Exists()) return { .Error = u"File not found." };
    if (file->GetSize() > maxSize) return { .Error = u"Map size exceeds the limit." };
    std::vector<u8> bytes = ReadContent(*file);
    const CAuthorFiles files = UseFilesOfMapAuthor(*file);
    return bytes.empty() ? SGameMapFile{ .Error = u"File not readable." } : ReadMapFile(std::move(bytes));
}

SGameMapFile ReadMapFile(std::vector<u8> bytes)
{
    CClassicBufferMemory buffer(std::move(bytes));
    buffer.HidesDamageFromLog = true;
    const CMwNodRef<CGameCtnChallenge> map =
        NodAs<CGameCtnChallenge>(CSystemArchiveNod::LoadNodFromBuffer(buffer).Get());
    if (!map) return { .Error = u"File corrupted?" };
    return { .Bytes = std::move(buffer.Bytes), .Map = map };
}

u32 ComputeMapCheck(std::span<const u8> file, std::string_view uid)
{
    constexpr size_t kUsedUid = 24;
    constexpr std::string_view kName = "DrovaMap";
    std::array<u8, 32> key;
    for (size_t i = 0; i < key.size(); ++i) {
        key[i] = u8(kName[i % kName.size()]);
        if (uid.size() >= kUsedUid && i < kUsedUid) key[i] ^= u8(uid[i]);
    }
    const u32 size = u32(file.size());
    for (size_t i = 0; i < sizeof size; ++i) key[28 + i] ^= u8(size >> 8 * i);
    const SSha256 digest = HmacSha256(key, { reinterpret_cast<const char*>(file.data()), file.size() });
    u32 words[8];
    std::memcpy(words, digest.data(), sizeof words);
    return words[1] ^ words[3];
}

void CGameMapExchange::Take(SGameMapFile file, CMwId uid)
{
    Uid = uid;
    Bytes = std::move(file.Bytes);
    Map = file.Map;
    Check = ComputeMapCheck(Bytes, uid.GetText());
    Checksum = ComputeSha256({ reinterpret_cast<const char*>(Bytes.data()), Bytes.size() });
    if (Map) Map->FileDigest = Checksum;
}

void CGameMapExchange::Forget()
{
    Uid = {};
    FileOnHost = {};
    Map = {};
    Bytes.clear();
}

// Saving the map

// Saves the map in the cache, where players find it when they come to that map again.
bool CGameMapExchange::SaveInCache()
{
    CSystemPackManager* const packs = m_Session.PackManager.Get();
    if (!packs || !m_Session.CacheFolder || !Map) return false;
    const CFastStringInt name = PathSanitize(Map->MapName, 0) + u".Map.Kvz";
    const CMwNodRef<CSystemFid> file =
        m_Session.CacheFolder->GetOrCreateFidByPath(CSystemPackManager::MakeCacheFileName(name, Checksum));
    if (!file || !file->WriteContent(Bytes)) return false;
    CSystemPackDesc& desc = packs->FindOrCreatePackDesc(Checksum, name, file.Get());
    desc.ContentKind = CSystemConfig::Map + 1;
    desc.MarkUsed();
    packs->AddToCacheSize(*file);
    return true;
}

std::optional<SResult> CGameMapExchange::SaveAmongDownloads()
{
    if (!Map || Bytes.empty() || Uid != Map->Identifier.Id) return SResult{ u"There is no map" };
    // The player may only have an older version of the map, which can have the same id. The file of a listed map may
    // also be gone: the maps of a title's campaigns stay in the list without their files.
    const auto isHere = [&](const auto& entry) {
        const auto& map = static_cast<const CGameCtnChallengeInfo&>(*entry);
        return map.MapIdent.Id == Uid && map.GetFid() && ReadContent(*map.GetFid()) == Bytes;
    };
    const CGameFid::List& infos = MapInfoCache().GetInfos();
    if (const auto known = std::ranges::find_if(infos, isHere); known != infos.end()) {
        // Remembers what the map was made with, so that it looks the same when the player plays it alone. The player's
        // own maps use the player's own files instead.
        const bool isOwn = m_Session.App && IsOwnLogin(*m_Session.App, Map->Author.Login);
        if (m_Session.PackManager && !isOwn)
            m_Session.PackManager->NoteFilesUsedBy(*(*known)->GetFid(), Map->CustomContents);
        return {};
    }
    const auto toName = [](const CFastStringInt& text) {
        const CFastStringInt name = PathSanitize(text, 0);
        return IsSingleName(name) ? name : CFastStringInt(u"_");
    };
    const CFastStringInt path = toName(FromUtf8(Map->Identifier.Author.GetText())) + u'\\' + toName(Map->MapName);
    CMwNodRef<CSystemFid> file;
    for (u32 number = 1; !file || file->Exists(); ++number) {
        const CFastStringInt suffix = number == 1 ? u"" : Widen(Format(" (%u)", number));
        file = UserFolders().FindFid(kDownloadedMapsFolder, path + suffix + u".Map.Kvz", true);
        if (!file) return SResult{ u"No file can have this name" };
    }
    if (SResult written = file->WriteContent(Bytes); !written) return written;
    if (m_Session.PackManager) m_Session.PackManager->NoteFilesUsedBy(*file, Map->CustomContents);
    const bool isListed = MapInfoCache().GetOrCreateForFid(*file);
    MapInfoCache().SortAndRefreshCache(); // the map may lie in a new folder
    return SResult{ isListed ? u"" : u"The file is damaged" };
}

// Sending the map

void CGameMapExchange::Request(CMwId uid)
{
    m_Requested = uid;
    Answer = EAnswer::None;
    Received.clear();
    CGameCtnNetForm form(CGameCtnNetForm::MapRequest);
    form.Payload.Write(uid);
    SendGameFormToServer(m_Session, form);
}

void CGameMapExchange::OnRequest(CClassicArchive& archive, u8 player)
{
    const CMwId uid = ReadKnownId(archive);
    if (const SNetServerConnectionRef client = m_Session.Server->FindPlayer(player)) InfoOf(*client).WantedMap = uid;
}

// If a player asks several times while a map is being sent, only the last request is answered.
void CGameMapExchange::AnswerRequests()
{
    if (!m_Session.IsServer) return;
    for (const SNetServerConnectionRef& client : std::vector(m_Session.Server->Players)) {
        SGameConnectionInfo& info = InfoOf(*client);
        if (!info.WantedMap || !info.LongAnswer.expired()) continue;
        CGameCtnNetForm form(CGameCtnNetForm::MapFile);
        WriteMapOrRefusal(form.Payload, *std::exchange(info.WantedMap, std::nullopt));
        m_Session.Server->SendLongAnswer(*client, form);
    }
}

void CGameMapExchange::WriteMapOrRefusal(CGameNetPayload& payload, CMwId uid) const
{
    std::vector<u8> other;
    if (uid != Uid && uid.IsAssigned()) {
        const CGameCtnChallengeInfo* const info = MapInfoCache().FindByUid(uid);
        const CSystemFid* const file = info ? info->GetFid() : nullptr;
        if (file && file->GetSize() <= CGameCtnNetForm::kMaxMapFile) other = ReadContent(*file);
    }
    const std::vector<u8>& bytes = uid == Uid ? Bytes : other;
    if (!uid.IsAssigned() || bytes.empty()) return payload.Write(CMwId());
    payload.Write(uid, u32(bytes.size()));
    payload.Bytes.insert(payload.Bytes.end(), bytes.begin(), bytes.end());
}

void CGameMapExchange::OnAnswer(CClassicArchive& archive)
{
    CMwId uid;
    DoFields(archive, uid);
    // the player has an answer already, or has stopped waiting
    if (!m_Requested.IsAssigned() || Answer != EAnswer::None) return;
    if (uid != m_Requested) {
        // An answer without a uid is a refusal. An answer with another uid belongs to an earlier request.
        if (!uid.IsAssigned()) Answer = EAnswer::Refused;
        return;
    }
    u32 size = 0;
    DoFields(archive, size);
    Received = archive.Buffer->ReadRest();
    Answer = EAnswer::Received;
}
