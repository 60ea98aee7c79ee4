/*
 * Treats the whole file as a bare zip archive with nothing before it, and can also unpack such an
 * archive directly into a folder.
 */
#include "plug/container/file_zip.h"

#include <algorithm>

MW_CLASS_TABLE(CPlugFileZip) = {
    .ClassId = 0x09084000,
    .Factory = MwNew<CPlugFileZip>,
};

bool CPlugFileZip::OpenContainer(std::unique_ptr<CClassicBuffer> stream, CFastStringInt name)
{
    return OpenArchive(std::move(stream), std::move(name));
}

bool CPlugFileZip::WriteContainer(CClassicBuffer& file, std::span<const u8> archive)
{
    return file.WriteAll(archive.data(), u32(archive.size()));
}

bool CPlugFileZip::ExtractBufferToFolder(CClassicBuffer& buffer, CSystemFids& folder)
{
    const auto zip = CZipReader::Open(std::make_unique<CClassicBufferMemory>(buffer.ReadRest()));
    const auto isSound = [&](const CZipReader::SEntry& entry) { return zip->Unpack(entry).has_value(); };
    const auto extract = [&](const CZipReader::SEntry& entry) {
        const std::optional<std::vector<u8>> bytes = zip->Unpack(entry);
        CSystemFid* const fid = folder.GetOrCreateFidByPath(entry.Path);
        return bytes && fid && fid->WriteContent(*bytes);
    };
    // The first pass unpacks each entry only to test it, and the second unpacks it again to write
    // it, so the contents need not all be in memory at once. A failed write ends the second pass,
    // but the files written before it stay.
    return zip && std::ranges::all_of(zip->GetEntries(), isSound) && std::ranges::all_of(zip->GetEntries(), extract);
}
