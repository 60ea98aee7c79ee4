/*
 * Wraps the archive in a cursor, through which each message class handles its own fields.
 */
#include "net/form/nod.h"

MW_CLASS_TABLE(CNetNod) = {
    .ClassId = 0x12001000,
};

void CNetNod::Archive(CClassicArchive& archive)
{
    SNetFormCursor fields(archive);
    ArchiveFields(fields);
}
