#pragma once

#include "core/nod_link.h"
#include "hms/corpus.h"
#include "hms/visual_id.h"
#include "plug/geometry/solid.h"

// What a scene shows of one of its objects: a solid of its own, and how that is drawn, lit and shadowed. In each zone
// that contains the item, a corpus gives it a place. An item that is destroyed leaves its zones.
class CHmsItem : public CMwNod {
    MW_CLASS(CHmsItem, CMwNod)

    struct SFlags { // stored in files as one word
        u32 CountShadowTexCasted : 8 = 0;
        bool IsVisionStatic : 1 = false;
        bool IsBackground : 1 = false;
        bool UseAccurateBBoxTest : 1 = false;
        u32 Unnamed : 12 = 0;
        bool CanSelfShadow : 1 = true;
        bool Unnamed2 : 1 = false;
        bool CopyCameraTranslationXZ : 1 = false;
        bool BackgroundZClipCullBefore : 1 = false;
        bool CanFakeShadow : 1 = true;
        bool LightLensFlareEnable : 1 = true;
        bool IsStatic : 1 = false; // also true whenever `IsVisionStatic` is
        u32 UnsavedBits : 2 = 0;
    };
    struct SGroups { // files store these bits in one word
        // this group comes on by itself if the item casts shadows, but is in no other cast group
        bool CastShadowGrp0 : 1 = false;
        bool CastShadowGrp1 : 1 = false;
        bool CastShadowGrp2 : 1 = false;
        bool CastShadowGrp3 : 1 = false;
        u32 OtherCastShadowGrps : 8 = 0;
        bool IsForcePointDynamicCollisionResponse : 1 = false;
        u32 Unnamed : 2 = 2;
        bool IsVisible : 1 = true;
        bool LightEGroup0 : 1 = true;
        bool LightEGroup1 : 1 = false;
        bool LightEGroup2 : 1 = false;
        bool LightEGroup3 : 1 = false;
        bool RecvShadowGrp0 : 1 = true;
        bool RecvShadowGrp1 : 1 = true;
        bool RecvShadowGrp2 : 1 = true;
        bool RecvShadowGrp3 : 1 = true;
        u32 OtherRecvShadowGrps : 8 = 0xFF;
    };

    // Code that a renderer calls when it draws the item.
    class CCallback {
    public:
        virtual u32 GetIndex() const = 0; // 0 or 1: an item can have one callback of each index
        virtual void Release() = 0;
        // called for each view before the item is drawn, if GetIndex() is 0
        virtual void RenderBefore(SPlugTreeView&) {}

    protected:
        ~CCallback() = default;
    };

    ~CHmsItem() override;
    void OnArchiveRead() override;

    CPlugSolid* GetSolid() const { return Solid.Get(); }
    CPlugTree* GetTree() const { return Solid ? Solid->GetTree() : nullptr; }
    void SetSolid(CPlugSolid* solid); // does nothing if `solid` already belongs to an item
    virtual void CreateDefaultSolid();
    void SetSolidNotPickable() { SetSolidPickableDepth(kNoPlace); }
    // makes exactly those trees pickable that lie `depth` levels below the root
    void SetSolidPickableDepth(u32 depth);

    // Bits that have a setter must be changed by it, because the item's zones or other bits may depend on them. Other
    // bits may be written directly.
    void SetVisionStatic(bool isVisionStatic);
    void SetIsStatic(bool isStatic) { Flags.IsStatic = Flags.IsVisionStatic || isStatic; }
    void SetIsBackground(bool isBackground);
    void SetShadowTexCast(u32 count, bool canSelfShadow);
    void SetCastShadowGroups(u32 mask); // a bit for each of the 12 groups
    void SetRecvShadowGroups(u32 mask);
    void SetIsVisible(bool isVisible);
    void SetVIdFlags(u16 flags);
    void SetReflected(bool isReflected) { SetVIdFlags(WithVId(VIdFlags, kVIdReflected, isReflected)); }
    void AddPortal(CMwNodRef<CHmsPortal> portal);
    void SetChildZone(CHmsZone* zone);
    void OnBitFieldSet();

    // Returns the item's category. This call also changes a background item: it stops casting shadows, and
    // `IsVisionStatic` becomes false.
    EHmsCategory GetCategory();

    CCallback* GetCallback(u32 index) const { return m_Callbacks[index]; }
    void SetCallback(u32 index, CCallback* callback); // ignores a callback that has another index

    // An item can be in two zones at once. Where the zone is null, the item's first zone is meant.
    std::span<CHmsCorpus* const> GetCorpora() const { return { m_Corpora, size_t(!!m_Corpora[0] + !!m_Corpora[1]) }; }
    CHmsCorpus* FindCorpus(const CHmsZone* zone) const;
    const GmIso4* GetLocation(const CHmsZone* zone = nullptr) const; // null if the item is not in `zone`
    const GmVec3* GetVelocity(const CHmsZone* zone = nullptr) const;
    // Moves the item to `location` in `zone`, and by the same step in its other zone.
    void SetLocation(const GmIso4& location, const CHmsZone* zone = nullptr);
    void ApplyLocalTransform(const GmIso4& transform);

    SFlags Flags;
    SGroups Groups;
    u16 VIdFlags = 0;
    CFastArray<CMwNodRef<CHmsPortal>> Portals;
    CMwNodLink<CHmsZone> ChildZone;    // a zone that is drawn at the location of the item
    CSceneMobil* SceneMobil = nullptr; // the mobil that owns this item
    bool IsSolidSaved = true;          // false if the owner generates the solid itself
    u8 LightMapDensity = 255, DecalDensity = 255;
    u64 DecalSetMask = ~u64(); // the decal sets that may cover this item
    CMwNodRef<CHmsItemShadow> ItemShadow;
    std::array<GmIso4, 2>* LocationMirror = nullptr; // SetLocation copies the location into both elements

private:
    friend CHmsZone;
    void AddCorpus(CHmsCorpus& corpus) { m_Corpora[GetCorpora().size()] = &corpus; }
    void RemoveCorpus(CHmsCorpus& corpus);
    void UpdateCategory();
    void UpdateRenderPassLists();
    void EnsureCastShadowGroup();
    void SetCountShadowTexCasted(u32 count) { SetShadowTexCast(count, Flags.CanSelfShadow); }

    void ArchiveSolid(CClassicArchive& archive);
    void ReadOldSwitches(CClassicArchive& archive, u32 chunk);
    void ReadOldFlags(CClassicArchive& archive);
    void ReadOldFlagsAndGroups(CClassicArchive& archive, u32 chunk);

    CMwNodRef<CPlugSolid> Solid;
    CHmsCorpus* m_Corpora[2] = {};
    CCallback* m_Callbacks[2] = {};
};
