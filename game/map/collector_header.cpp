/*
 * Converts the description and the icon of a collector to and from the form in a file's header.
 * SetFromCollector and BuildFromCollector copy from a loaded object before writing; LoadFromHeader
 * gets the icon back from the file alone. The description's version decides which fields are
 * present, so the order of steps in Archive is the file layout. Icons are shrunk before they are
 * written.
 */
#include "game/map/collector_header.h"

#include "game/map/collector.h"

#include <cstring>

constexpr u32 kMaxIconSize = 64;

void SGameCtnCollectorDesc::SetFromCollector(const CGameCtnCollector& collector)
{
    Ident = collector.Ident;
    PageName = collector.PageName;
    Name = collector.Name;
    Version = 7;
    CatalogPosition = u16(collector.CatalogPosition);
    AuxiliaryId = collector.AuxiliaryId;
    IsInternal = collector.IsInternal;
}

void SGameCtnCollectorDesc::Archive(CClassicArchive& archive)
{
    Ident.Archive(archive);
    CMwId version = CMwId::FromNumber(Version);
    version.Archive(archive);
    // The version is stored in the form of an id. A name or an unassigned id in this place means
    // version 0, while the number 7 means version 7.
    Version = version.GetName() || !version.IsAssigned() ? 0 : version.Value;
    archive.DoString(&PageName);
    if (Version == 5) CMwId().Archive(archive);
    if (Version >= 4) AuxiliaryId.Archive(archive);

    u32 flags = IsInternal ? 2 : 0;
    if (Version >= 3)
        archive.DoNat32(&flags);
    else {
        bool unused = false;
        if (Version >= 1) archive.DoBool(&unused);
        // Older versions have no flags. Clearing them makes IsInternal false, although a new
        // description starts with true; version 2 then reads its own bool.
        flags = 0;
    }
    IsInternal = flags & 2;
    if (Version == 2) archive.DoBool(&IsInternal);
    if (Version >= 2) archive.DoNat16(&CatalogPosition);
    if (Version >= 2 && Version <= 5) {
        // These bytes have no use here but must be passed over, or the fields after them would be
        // read from the wrong place.
        u8 unused[7] = {};
        archive.DoData(unused, sizeof unused);
    }
    if (Version >= 7)
        archive.DoStringInt(&Name);
    else
        Name = Widen(Ident.Id.GetText());
}

bool SGameCtnCollectorIcon::LoadFromHeader(CSystemFid& fid)
{
    // This is the class id of CGameCtnCollector, 0x0301A000, plus its header chunk 0x004.
    const std::unique_ptr<CClassicBufferMemory> chunk = fid.OpenHeaderChunk(0x0301A004);
    if (!chunk) return false;
    CClassicArchive archive(*chunk, CClassicArchive::Reads);
    Archive(archive);
    return true;
}

void SGameCtnCollectorIcon::Archive(CClassicArchive& archive)
{
    archive.DoNat16(&Width);
    archive.DoNat16(&Height);
    // Checked before multiplying by 4, because 65535 * 65535 pixels of 4 bytes would not fit into
    // 32 bits.
    if (u32(Width) * Height >= kMaxBlockSize / 4) archive.ThrowCorrupted("Icon too large");
    const u32 size = u32(Width) * Height * 4;
    if (archive.IsWriting) return archive.DoData(Pixels.data(), size);
    const std::vector<u8> bytes = archive.ReadBlock(size);
    Pixels.resize(size / 4);
    if (size) std::memcpy(Pixels.data(), bytes.data(), size);
}

bool SGameCtnCollectorIcon::BuildFromCollector(const CGameCtnCollector& collector)
{
    // A cached icon takes precedence over the icon file. It is copied, so Shrink leaves the cache
    // untouched.
    if (collector.IconCache)
        *this = *collector.IconCache;
    else {
        const CMwNodRef<CPlugFileImg> image =
            collector.IconFid.Fid ? LoadNodRefFromFid<CPlugFileImg>(*collector.IconFid.Fid) : nullptr;
        if (!image) return false;
        const SPlugImgLayout& layout = image->Layout();
        if (layout.Format != EPlugImgFormat::Bgra || layout.NbComp < 3 || !image->IsInSystemMemory()) return false;
        Width = u16(layout.Width);
        Height = u16(layout.Height);
        Pixels.resize(size_t(Width) * Height);
        // With a width of 4, index 6 is the pixel (2, 1). A width of 0 gives no pixels, so the
        // division is not reached.
        for (size_t i = 0; i < Pixels.size(); ++i) Pixels[i] = image->GetPixel(u32(i) % Width, u32(i) / Width);
    }
    Shrink();
    return !Pixels.empty();
}

// Halves the icon's width until it is kMaxIconSize at most, then its height. An odd last column or row is left out.
void SGameCtnCollectorIcon::Shrink()
{
    // Averages the four bytes of two pixels at once, rounding down. The mask drops each byte's
    // lowest bit, so that the shift cannot move it into the next byte: 0x05 and 0x08 give 0 +
    // (0x0C >> 1) = 6.
    const auto mean = [](u32 a, u32 b) { return (a & b) + (((a ^ b) & 0xFEFEFEFE) >> 1); };
    // Works in place: a target is not behind its sources, so no pixel is overwritten before it is
    // read. A width of 131 becomes 65, then 32.
    for (; Width > kMaxIconSize; Width /= 2) {
        const u32 half = Width / 2;
        for (u32 y = 0; y < Height; ++y)
            for (u32 x = 0; x < half; ++x)
                Pixels[y * half + x] = mean(Pixels[y * Width + 2 * x], Pixels[y * Width + 2 * x + 1]);
    }
    for (; Height > kMaxIconSize; Height /= 2)
        for (u32 y = 0; y < Height / 2u; ++y)
            for (u32 x = 0; x < Width; ++x)
                Pixels[y * Width + x] = mean(Pixels[2 * y * Width + x], Pixels[(2 * y + 1) * Width + x]);
    Pixels.resize(size_t(Width) * Height);
}
