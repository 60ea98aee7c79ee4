#pragma once

#include "core/nod_link.h"
#include "game/map/collection_names.h"
#include "game/map/collector_header.h"
#include "plug/file/file_img.h"
#include "system/fid_nod_ref.h"

// Base class of everything that a catalogue lists and that can be chosen for a map or placed on it: blocks, items,
// decorations.
class CGameCtnCollector : public CMwNod {
    MW_CLASS(CGameCtnCollector, CMwNod)

    CGameCtnCollector();
    CMwId* GetIdPtr() override { return &Ident.Id; }
    void OnArchiveRead() override;

    CMwNodRef<CPlugBitmap> CreateIconBitmap() const; // null if there is no icon file, or if it does not load
    static CMwNodRef<CPlugBitmap> CreateIconBitmapFromHeader(CSystemFid& fid); // null for a file without icon

    CMwNodLink<CGameCtnArticle> Article; // the catalogue's entry, once it has loaded or found this object
    SGameCtnIdentifier Ident{ {}, {}, kMakerId };
    CFastStringInt Name, Description;
    CFastString DefaultSkinName;
    CFastString PageName; // page in the catalogue, with '/' between its levels
    u32 CatalogPosition = 1;
    FidNodRef<CPlugFileImg> IconFid;
    // The icon from the header of this object's file, or one that an editor has made.
    std::unique_ptr<SGameCtnCollectorIcon> IconCache;
    // false: archives with the EChunkAudience R do not contain IconFid, because the header has the icon
    bool KeepIconFid = false;
    bool IconUseAutoRender = false;
    u32 IconQuarterRotationY = 0;
    bool IsInternal = false;
    CMwId AuxiliaryId;
    CMwNodRef<CPlugGameSkin> Skin;
    u64 ExtraHeaderValue = 0;

protected:
    virtual void OnLegacyIdentRead() {}

private:
    void ArchivePageAndIcon(CClassicArchive& archive);

    EGameCollection GetCollection() const { return GetCollectionIndex(Ident.Collection); }
    void SetCollection(EGameCollection collection) { Ident.Collection = GetCollectionId(collection); }
    // How many of this collector are available now, and at most. `Article` holds these numbers: without it, they are 0
    // and cannot be set.
    u32 GetAmount() const;
    u32 GetMaxAmount() const;
    void SetAmount(u32 amount);
    void SetMaxAmount(u32 amount);
};

// If `ident` has no name, names it by the path of `fid` below the "Blocks" folder. The user's macroblocks are named by
// this path even if their files hold another name, so that a copy of a file counts as another macroblock.
void DeriveIdentFromFid(CSystemFid& fid, SGameCtnIdentifier& ident);
