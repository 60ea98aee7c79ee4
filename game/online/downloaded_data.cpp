/*
 * Turns the entries of an answer into files in the cache, and compares their content with the
 * checksum before it counts. ReadDownloadList fetches nothing, so a file may still be missing
 * afterwards.
 */
#include "game/online/downloaded_data.h"

#include "core/text/encode.h"
#include "game/online/custom_files.h"
#include "game/online/master_server_request.h"
#include "system/engine.h"
#include "system/fids.h"
#include "system/packs/pack_desc.h"

bool SDownloadedData::IsPresent() const { return File && ComputeFidChecksum(*File) == Checksum; }

CFastString SDownloadedData::Read() const
{
    const std::unique_ptr<CClassicBuffer> file = File ? File->OpenForReading() : nullptr;
    if (!file) return {};
    const std::vector<u8> bytes = file->ReadRest();
    CFastString text(bytes.begin(), bytes.end());
    // Checks the very bytes that are returned, so a change of the file after an earlier IsPresent
    // is noticed.
    return ComputeSha256(text) == Checksum ? text : CFastString();
}

std::vector<SDownloadedData> ReadDownloadList(const CGameMasterAnswer& answer, std::u16string_view endingInCache)
{
    std::vector<SDownloadedData> data;
    for (const TiXmlElement* const entry : answer.List("d")) {
        const CXmlShortNameChildFields fields(*entry);
        SDownloadedData each{ fields.Text("u"), ChecksumFromText(fields.Text("h")) };
        if (!IsWebUrl(each.Url) || each.Checksum == SSha256()) continue;
        const CFastString name = BytesToHex({ reinterpret_cast<const char*>(each.Checksum.data()), 32 });
        // The 32 bytes become 64 hex digits. The ending is added as it is, so it must bring its
        // own dot.
        const CFastStringInt path = u"Cache\\Online\\" + WidenLatin1(name) + CFastStringInt(endingInCache);
        each.File = CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(path);
        data.push_back(std::move(each));
    }
    return data;
}
