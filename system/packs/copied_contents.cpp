/*
 * Writes a reference as its place in a list kept in memory, so reading needs the list that writing
 * has filled, in the same order.
 */
#include "system/packs/copied_contents.h"

#include "core/archive_fields.h"

bool CMemoryCopyContents::WriteReference(CClassicArchive& archive, CSystemPackDesc* content)
{
    FContents* const contents = s_Current ? s_Current->m_Contents : nullptr;
    if (!contents || !content) return false;
    // The size before the append is the place of the new entry: the first gets 0.
    DoFields(archive, u8(kMark), u32(contents->size()));
    contents->emplace_back(content);
    return true;
}

bool CMemoryCopyContents::ReadReference(CClassicArchive& archive, CMwNodRef<CSystemPackDesc>* content)
{
    const FContents* const contents = s_Current ? s_Current->m_Contents : nullptr;
    if (!contents) return false;
    u32 place = 0;
    DoFields(archive, place);
    if (place >= contents->size()) archive.ThrowCorrupted("A copy refers to content that the original does not have");
    *content = (*contents)[place];
    return true;
}
