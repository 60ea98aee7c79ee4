#pragma once

#include "core/archive_fields.h"
#include "core/gm/gm.h"
#include "game/identifier.h"

// Folders are named as seen from the data folder, and only by the archives of files.
inline void DoField(CClassicArchive& archive, CMwNodRef<CSystemFids>& folder) { archive.DoFids(&folder); }

// What the header of a collection's file tells menus and the catalogue: the collection itself stays unloaded.
struct SGameCtnCollectionHeader {
    void Archive(CClassicArchive& archive);

    CMwId CollectionId;
    bool NeedUnlock = false;
    bool IsEditable = true;
    CFastStringInt IconPath, LoadScreenPath, MapPath; // below the data folder
    s32 SortIndex = 0;
    CMwId DefaultZoneModelId;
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

// Where its pictures for menus are.
struct SGameCtnMenusIconsFolder {
    void Archive(CClassicArchive& archive) { DoFields(archive, u8(), Folder); }

    CMwNodRef<CSystemFids> Folder;
};
