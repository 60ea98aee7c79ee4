/*
 * Reads and writes the header chunks of a collection's file, with the same code for both
 * directions. Reading starts from default values, so fields that an older version lacks keep them,
 * and the order of the calls is the stored order.
 */
#include "game/map/catalog/collection_header.h"

void SGameCtnCollectionHeader::Archive(CClassicArchive& archive)
{
    if (!archive.IsWriting) *this = {};
    u8 version = 10;
    DoFields(archive, version, CollectionId, NeedUnlock);
    if (version >= 1) DoFields(archive, IconPath, CFastStringInt());
    if (version >= 2) DoFields(archive, SortIndex);
    if (version >= 3) DoFields(archive, DefaultZoneBlockId);
    if (version >= 4) DoFields(archive, Vehicle);
    if (version >= 5) DoFields(archive, WorldMapPath, MapRectMin, MapRectMax);
    if (version >= 5 && version < 8) DoFields(archive, MapCoordElem);
    // Version 5 has one position for both. Versions 6 and 7 store the icon's own, and from version
    // 8 on all positions follow the load screen.
    if (version == 5) MapCoordIcon = MapCoordElem;
    if (version == 6 || version == 7) DoFields(archive, MapCoordIcon);
    if (version >= 7) DoFields(archive, LoadScreenPath);
    if (version >= 8) DoFields(archive, MapCoordElem, MapCoordIcon, MapCoordDesc, LongDesc);
    if (version >= 9) DoFields(archive, DisplayName);
    if (version >= 10) DoFields(archive, IsEditable);
}

void SGameCtnCollectionFolders::Archive(CClassicArchive& archive)
{
    if (!archive.IsWriting) *this = {};
    u8 version = 4;
    DoFields(archive, version, BlockInfo, ObjectInfo, Decoration);
    if (version == 1 || version == 2) {
        // Must be read even if ObjectInfo is set, because the later fields lie behind it.
        CMwNodRef<CSystemFids> items;
        DoFields(archive, items);
        if (!ObjectInfo) ObjectInfo = items;
    }
    if (version >= 2) DoFields(archive, CardEventInfo);
    if (version >= 3) DoFields(archive, MacroBlockInfo);
    if (version >= 4) DoFields(archive, MacroDecals);
}

bool SGameCtnCollectionFolders::HasAny() const
{
    return BlockInfo || ObjectInfo || Decoration || CardEventInfo || MacroBlockInfo || MacroDecals;
}
