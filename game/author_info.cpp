/*
 * Passes a u32 and then the four texts to the archive.
 */
#include "game/author_info.h"

#include "core/archive_fields.h"

void SGameCtnAuthorInfo::Archive(CClassicArchive& archive)
{
    DoFields(archive, u32(), Login, NickName, ZonePath, ExtraInfo);
}
