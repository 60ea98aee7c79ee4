/*
 * Turns a failed version check into an exception with a code of its own, after logging the version
 * found and the newest known.
 */
#include "plug/physics/strict_version.h"

#include "core/known_version.h"
#include "core/log.h"
#include "core/text/format.h"

u32 DoKnownVersion(CClassicArchive& archive, u32 newest)
{
    u32 version = newest;
    if (CheckChunkVersion(archive, &version)) return version;
    Log(Format("Physics data was saved by a newer program : version %u, known up to %u", version, newest));
    throw CClassicBufferException{ kNewerVersionCode, kSavedByNewerProgram };
}
