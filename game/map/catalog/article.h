#pragma once

#include "core/nod_link.h"
#include "game/map/collection_names.h"
#include "game/map/collector_header.h"
#include "game/map/object_type.h"
#include "system/packs/pack_desc.h"

// An entry of a catalogue. It stands for the file of a collector without loading it, and knows which skins the
// collector can wear and how many copies of the collector are left.
class CGameCtnArticle : public CMwNod {
    MW_CLASS(CGameCtnArticle, CMwNod)

    ~CGameCtnArticle() override;

    // Creates an article from the header of a file. `ident` replaces the identifier in the header, `defaultSkin` is for
    // files without a skin.
    static CMwNodRef<CGameCtnArticle> CreateFromFid(CSystemFid& fid, const SGameCtnIdentifier* ident = nullptr,
                                                    CPlugGameSkin* defaultSkin = nullptr);
    // Returns null if `collector` has no file.
    static CMwNodRef<CGameCtnArticle> CreateFromCollector(CGameCtnCollector& collector);
    static CMwNodRef<CGameCtnArticle> CreateFromIdent(CSystemFid* fid, const SGameCtnIdentifier& ident,
                                                      const CFastString& pageName);

    // Returns the object in the file. Null if it does not load, or if it is not loaded yet and `onlyIfLoaded` is set.
    // Without `onlyIfLoaded` the article then holds the object until Purge.
    CMwNod* GetCollector(bool onlyIfLoaded = false);
    void Preload() { GetCollector(); }
    void Purge();
    static void PurgeAll();
    // To be called before the decoration `decorationIdent` is loaded with this skin. If its name, environment or skin
    // differs from the last call, calls Purge for the articles of all decorations and of other environments. If the
    // environment or the skin differs, but the author does not, calls Purge for all articles.
    static void SetLoadContext(const SGameCtnIdentifier& decorationIdent, CSystemPackDesc* decorationSkin);

    // The kind of collector, which the file tells without being loaded.
    bool IsCollectorOfClass(u32 classId) const;
    bool IsBlockInfo() const { return IsCollectorOfClass(ClassIdOf<CGameCtnBlockInfo>); }
    bool IsTerrainBlock() const;
    bool IsPlainBlock() const { return IsBlockInfo() && !IsTerrainBlock(); }
    bool IsMacroBlock() const { return IsCollectorOfClass(ClassIdOf<CGameCtnMacroBlockInfo>); }
    bool IsMacroDecals() const { return IsCollectorOfClass(ClassIdOf<CGameCtnMacroDecals>); }
    EObjectInfoType GetObjectInfoType() const; // Undefined for what is no item
    bool IsPlaceableItem() const { return IsPlaceableType(GetObjectInfoType()); }
    bool IsNonOrnamentItem() const { return IsNonOrnamentType(GetObjectInfoType()); }
    bool IsOrnament() const { return IsOrnamentType(GetObjectInfoType()); }
    bool IsVehicle() const { return IsVehicleType(GetObjectInfoType()); }
    // Entries that an editor has added to those of the catalogue: pictures for decals, and plug-ins.
    bool IsDecalPage() const { return Ident.Author.GetText() == "DecalPageHackId"; }
    bool IsPlugin() const { return Ident.Author.GetText() == "PluginHackId"; }

    void SetPage(const CFastString& name); // "Roads/Ramps"

    static constexpr u32 kNoSkin = 0xFFFFFFFF;
    u32 AddSkin(CSystemPackDesc& skin);
    void RemoveSkin(const CSystemPackDesc& skin);
    u32 IndexOfSkin(const CSystemPackDesc* skin) const;
    void SetCurrentSkin(const CSystemPackDesc* skin) { CurrentSkin = IndexOfSkin(skin); }
    u32 FindSkinIndexByFile(const CSystemFid* fid) const;
    u32 FindSkinIndexByChecksum(const SSha256& checksum) const;
    u32 FindSkinIndexByName(std::u16string_view name) const;
    u32 FindDefaultSkinIndex() const { return FindSkinIndexByName(u"Default"); }
    bool HasDefaultSkin() const { return FindDefaultSkinIndex() != kNoSkin; }
    CFastStringInt GetSkinName(u32 index) const;
    CSystemPackDesc* GetSkinOrDefault(u32 index) const;
    CSystemPackDesc* GetCurrentSkin() const { return GetSkinOrDefault(CurrentSkin); }
    SSha256 GetSkinChecksum(u32 index) const; // kNoSkin stands for the default skin; zeros if there is none

    void RefreshBitmap();
    bool HasIcon() const;
    void SetBitmapIcon(CPlugBitmap* bitmap, CMwId spriteName);
    CMwNodRef<CPlugBitmap> GetIconBitmap();
    CMwNodRef<CPlugBitmap> GetSkinIconBitmap(u32 index) { return GetIconBitmapForSkin(GetSkinChecksum(index)); }
    CMwNodRef<CPlugBitmap> GetIconBitmapForSkin(const SSha256& checksum);
    CMwNodRef<CFuncEnum> CreateIconEnum(u32 skinIndex, bool preferOwnIcon); // returns the icon as cards show it

    struct SShownAmounts {
        bool Current, Max;
    };
    void UpdateAmountString(SShownAmounts shown);

    CMwNodLink<CSystemFid> CollectorFid;
    SGameCtnIdentifier Ident;
    CMwNodRef<CPlugBitmap> BitmapIcon;
    CMwId IconId;
    SGameCtnCollectorDesc Desc;
    CMwNodRef<CPlugGameSkin> GameSkin;
    CFastStringInt Name;
    CFastString PageName;
    std::vector<CFastString> PagePath; // the parts of PageName
    u32 NbAvailableCurrent = 0, NbAvailableMax = 0;
    bool IsAvailableForLoadedTile = true;
    CFastString ShortcutString, AmountString;
    u32 CurrentSkin = kNoSkin;
    CFastBuffer<CMwNodLink<CSystemPackDesc>> SkinPackDescs; // an element becomes null when its skin is gone

private:
    // Returns whether the collector is loaded. If it is, sets the collector's `Article` to this article.
    bool GetIsLoaded() const { return const_cast<Self*>(this)->GetCollector(true); }
    EGameCollection GetCollection() const { return GetCollectionIndex(Ident.Collection); }
    void SetCollection(EGameCollection collection) { Ident.Collection = GetCollectionId(collection); }

    CMwNodRef<CMwNod> m_HeldCollector;
};
