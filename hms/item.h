#pragma once

#include "core/nod_link.h"
#include "hms/corpus.h"
#include "hms/visual_id.h"
#include "plug/geometry/solid.h"

// One object of a scene as it is shown: a solid of its own, and how it is drawn, lit and shadowed. Zones place it by a
// corpus each, and it leaves them when it ends.
class CHmsItem : public CMwNod {
    MW_CLASS(CHmsItem, CMwNod)

    struct SFlags { // the word that files hold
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
        bool IsStatic : 1 = false; // always, when it is so to the eye
        u32 RunTime : 2 = 0;
    };
    struct SGroups {                     // likewise
        bool CastShadowGrp0 : 1 = false; // what casts shadows is in one group at least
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

    // A renderer calls it when it draws the item.
    class CCallback {
    public:
        virtual u32 GetIndex() const = 0; // which of the item's two it is
        virtual void Release() = 0;
        virtual void RenderBefore(SPlugTreeView&) {} // of the first: for each view, just before the item is drawn

    protected:
        ~CCallback() = default;
    };

    ~CHmsItem() override;
    void OnArchiveRead() override;

    CPlugSolid* GetSolid() const { return Solid.Get(); }
    CPlugTree* GetTree() const { return Solid ? Solid->GetTree() : nullptr; }
    void SetSolid(CPlugSolid* solid); // not one that belongs to an item already
    virtual void CreateDefaultSolid();
    void SetSolidNotPickable() { SetSolidPickableDepth(kNoPlace); }
    void SetSolidPickableDepth(u32 depth); // of its trees only those that many levels below the root

    // These keep the item's zones up to date. The other bits may be written as they are.
    void SetVisionStatic(bool isStatic);
    void SetIsStatic(bool isStatic) { Flags.IsStatic = Flags.IsVisionStatic || isStatic; }
    void SetIsBackground(bool isBackground);
    void SetShadowTexCast(u32 count, bool canSelfShadow);
    void SetCastShadowGroups(u32 mask); // of 12 bits
    void SetRecvShadowGroups(u32 mask);
    void SetIsVisible(bool isVisible);
    void SetVIdFlags(u16 flags);
    void SetReflected(bool isReflected) { SetVIdFlags(WithVId(VIdFlags, kVIdReflected, isReflected)); }
    void AddPortal(CMwNodRef<CHmsPortal> portal);
    void SetChildZone(CHmsZone* zone);
    void OnBitsSet();

    // Asking takes from a background item its shadows and its place in the scenery.
    EHmsCategory GetCategory();

    CCallback* GetCallback(u32 index) const { return m_Callbacks[index]; }
    void SetCallback(u32 index, CCallback* callback); // not one for the other index

    // While it crosses a portal, an item is in two zones. Null for a zone stands for the first one.
    std::span<CHmsCorpus* const> GetCorpora() const { return { m_Corpora, size_t(!!m_Corpora[0] + !!m_Corpora[1]) }; }
    CHmsCorpus* FindCorpus(const CHmsZone* zone) const;
    const GmIso4* GetLocation(const CHmsZone* zone = nullptr) const; // null in a zone that it is not in
    const GmVec3* GetVelocity(const CHmsZone* zone = nullptr) const;
    void SetLocation(const GmIso4& location, const CHmsZone* zone = nullptr); // it moves alike in the other zone
    void ApplyLocalTransform(const GmIso4& transform);

    SFlags Flags;
    SGroups Groups;
    u16 VIdFlags = 0;
    CFastArray<CMwNodRef<CHmsPortal>> Portals;
    CMwNodLink<CHmsZone> ChildZone;    // drawn where the item is
    CSceneMobil* SceneMobil = nullptr; // which owns the item
    bool IsSolidSaved = true;          // not one that its owner makes anew
    u8 LightMapDensity = 255, DecalDensity = 255;
    u64 DecalSetMask = ~u64(); // of the decal sets, those that may cover it
    CMwNodRef<CHmsItemShadow> ItemShadow;
    std::array<GmIso4, 2>* LocationMirror = nullptr; // both follow SetLocation

private:
    friend CHmsZone;
    void AddCorpus(CHmsCorpus& corpus) { m_Corpora[GetCorpora().size()] = &corpus; }
    void RemoveCorpus(CHmsCorpus& corpus);
    void UpdateCategory();
    void ClassifyCorpora();
    void KeepInACastGroup();
    void SetCountShadowTexCasted(u32 count) { SetShadowTexCast(count, Flags.CanSelfShadow); }

    void ArchiveSolid(CClassicArchive& archive);
    void ReadFormerSwitches(CClassicArchive& archive, u32 chunk);
    void ReadFormerShortWord(CClassicArchive& archive);
    void ReadFormerWords(CClassicArchive& archive, u32 chunk);

    CMwNodRef<CPlugSolid> Solid;
    CHmsCorpus* m_Corpora[2] = {};
    CCallback* m_Callbacks[2] = {};
};
