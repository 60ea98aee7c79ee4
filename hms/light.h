#pragma once

#include "core/buffer.h"
#include "core/gm/gm_box.h"
#include "core/gm/gm_plane.h"
#include "core/nod_link.h"
#include "gx/light.h"
#include "hms/zone_elem.h"

#include <optional>

// A light's presence in one zone. The light holds it.
class CHmsCorpusLight : public CHmsZoneElem {
    MW_CLASS(CHmsCorpusLight, CHmsZoneElem)

    enum ERadius : u32 { kDiffuse, kSpecular, kIndex, kShadow, kFlare, kLargestInUse };

    void SetLocation(const GmIso4& location);
    static float GetRadius(const GxLightBall& ball, ERadius which);
    // Returns nothing for lights that reach everywhere.
    std::optional<GmBoxAligned> GetInfluenceBox(ERadius which) const;
    std::optional<GmVec3> GetDirection() const; // only suns and spots have a direction

    CHmsLight* Light = nullptr;
    CMwNodRef<CHmsCorpusLight> Companion; // the mirror image of this light, if it has one

private:
    friend CHmsZone;
    void AttachLight(CHmsLight& light);
    void Detach();

    GxLight::EKind m_Kind = GxLight::Ambient; // the zone lists the light under this kind
    u32 m_Place = kNoPlace, m_PlaceInAll = kNoPlace;
};

// A light in a scene. It can be in several zones, and moves alike in all of them. `Zone` is the zone in which
// SetTargetLocation() places the light.
class CHmsLight : public CHmsPoc {
    MW_CLASS(CHmsLight, CHmsPoc)

    enum EUpdateType : u32 { Static, Dynamic }; // static lights are part of the scenery

    ~CHmsLight() override;
    void PlaceInZone(CHmsZone* zone, const GmIso4& location) override;
    const GmIso4& GetTargetLocation() const override;
    void SetTargetLocation(const GmIso4& location) override;

    GxLight* GetMainGxLight() const { return MainGxLight.Get(); }
    void SetMainGxLight(GxLight* light);
    // Also tells the vertex packers of the light's zones, because these hold the static lamps. Writing UpdateType alone
    // does not tell them.
    void SetUpdateType(EUpdateType type);
    void SetForceShadowGroup(bool isForced, u32 index);
    CHmsCorpusLight* FindCorpusLight(const CHmsZone* zone) const;

    EUpdateType UpdateType = Dynamic;
    CMwNodRef<CPlugBitmap> BitmapFlare, BitmapSprite, BitmapProjector;
    CFastBuffer<CMwNodRef<CHmsCorpusLight>> CorpusLights; // the zones add and remove them
    CMwNodLink<CHmsItem> ItemContainer;                   // the moving item that carries the light, if any
    bool ForceShadowGroup = false, NeverSkipShadow = false;
    u32 ForceShadowGroupIndex = 0;
    // true: the light has a mirror image, its companion, on the other side of MirrorPlane. A change of this field only
    // has an effect in zones that the light enters later.
    bool HasMirrorCompanion = false;
    GmPlane MirrorPlane{ { 0, 1, 0 }, 0 }; // in the light's own frame

private:
    void WriteUpdateType(EUpdateType type) { UpdateType = type == Static ? Static : Dynamic; }
    void SetForceShadowGroupIndex(u32 index) { ForceShadowGroupIndex = std::min(index, 15u); }
    void ArchiveLight(CClassicArchive& archive, u32 chunk);

    CMwNodRef<GxLight> MainGxLight;
};
template <> inline constexpr SMwEnum EnumOf<CHmsLight::EUpdateType> = { "", { "Static", "Dynamic" } };
