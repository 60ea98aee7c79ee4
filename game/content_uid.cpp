/*
 * Joins 16 random bytes and the CRC-32 of the saved object into 20 bytes and encodes them as text.
 * Two calls for the same unchanged object therefore give different identifiers.
 */
#include "game/content_uid.h"

#include "core/compress.h"
#include "core/text/encode.h"
#include "system/archive_nod.h"
#include "system/machine/system_info.h"

CMwId CreateContentUid(CMwNod& nod)
{
    const std::array<u8, 16> unique = CreateUuidBytes();
    CFastString bytes(unique.begin(), unique.end());
    CClassicBufferMemory content;
    CSystemArchiveNod::SaveNodToBuffer(content, nod);
    const u32 checksum = ComputeCrc32(content.Bytes);
    bytes.append(reinterpret_cast<const char*>(&checksum), sizeof checksum);
    return CMwId::FromUniqueName(EncodeBase63(bytes));
}
