#pragma once

#include "core/nod_link.h"
#include "game/map/collection_names.h"
#include "game/map/collector_header.h"
#include "plug/file/file_img.h"
#include "system/fid_nod_ref.h"

// Base of all that a catalogue lists and that a map or an editor picks from: blocks, items, decorations.
class CGameCtnCollector : public CMwNod {
    MW_CLASS(CGameCtnCollector, CMwNod)

    CGameCtnCollector();
    CMwId* GetIdPtr() override { return &Ident.Id; }
    void OnArchiveRead() override;

    CMwNodRef<CPlugBitmap> CreateIconBitmap() const; // null without an icon's file, or with one that does not load
    static CMwNodRef<CPlugBitmap> CreateIconBitmapFromHeader(CSystemFid& fid); // null for a file without icon

    CMwNodLink<CGameCtnArticle> Article; // that has loaded it
    SGameCtnIdentifier Ident{ {}, {}, kMakerId };
    CFastStringInt Name, Description;
    CFastString DefaultSkinName;
    CFastString PageName; // of the catalogue, with '/' between its levels
    u32 CatalogPosition = 1;
    FidNodRef<CPlugFileImg> IconFid;
    std::unique_ptr<SGameCtnCollectorIcon> IconCache; // from the header of the own file
    bool KeepIconFid = false;                         // else files made for reading have the icon in their header alone
    bool IconUseAutoRender = false;
    u32 IconQuarterRotationY = 0;
    bool IsInternal = false;
    CMwId AuxiliaryId;
    CMwNodRef<CPlugGameSkin> Skin;
    u64 ExtraHeaderValue = 0;

protected:
    virtual void OnLegacyIdentRead() {}

private:
    void ArchivePage(CClassicArchive& archive);

    EGameCollection GetCollection() const { return GetCollectionIndex(Ident.Collection); }
    void SetCollection(EGameCollection collection) { Ident.Collection = GetCollectionId(collection); }
    // Those of the article: none without it.
    u32 GetAmount() const;
    u32 GetMaxAmount() const;
    void SetAmount(u32 amount);
    void SetMaxAmount(u32 amount);
};

// Completes an identifier without a name from the place of its file below the "Blocks" folder. The user's macroblocks
// are known by that alone, whatever their files say: a copy is another one.
void DeriveIdentFromFid(CSystemFid& fid, SGameCtnIdentifier& ident);
