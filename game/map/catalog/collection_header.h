#pragma once

#include "core/archive_fields.h"
#include "core/gm/gm.h"
#include "game/identifier.h"

// Reads or writes a folder as its path below the data folder. Does nothing unless `archive` is a CSystemArchiveNod.
inline void DoField(CClassicArchive& archive, CMwNodRef<CSystemFids>& folder) { archive.DoFids(&folder); }

// What menus and the catalogue read from the header of a collection's file, so that they need not load the collection.
struct SGameCtnCollectionHeader {
    void Archive(CClassicArchive& archive);

    CMwId CollectionId;
    bool NeedUnlock = false;
    bool IsEditable = true;
    CFastStringInt IconPath, LoadScreenPath, WorldMapPath; // relative to the data folder
    s32 SortIndex = 0;
    CMwId DefaultZoneBlockId;
    SGameCtnIdentifier Vehicle;
    GmVec2 MapRectMin{ -1, -1 }, MapRectMax{ 1, 1 };
    GmVec2 MapCoordElem, MapCoordIcon, MapCoordDesc;
    CFastStringInt LongDesc, DisplayName;
};

// Where the blocks and items of a collection are.
struct SGameCtnCollectionFolders {
    void Archive(CClassicArchive& archive);
    bool HasAny() const;

    CMwNodRef<CSystemFids> BlockInfo, ObjectInfo, Decoration, CardEventInfo, MacroBlockInfo, MacroDecals;
};

// Where the collection's pictures for menus are.
struct SGameCtnMenusIconsFolder {
    void Archive(CClassicArchive& archive) { DoFields(archive, u8(), Folder); }

    CMwNodRef<CSystemFids> Folder;
};
