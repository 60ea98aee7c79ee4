#pragma once

#include "plug/physics/gm_surf.h"

// Several surfaces in one, each in its place.
class GmSurfCompound : public GmSurf {
public:
    struct SPart {
        GmSurfRef Surf;
        GmIso4 Location;
    };

    GmSurfCompound() : GmSurf(EGmSurfType::Compound) {}
    void AddSurface(GmSurfRef surf, const GmIso4& location) { Parts.push_back({ std::move(surf), location }); }

    void Archive(CClassicArchive& archive, u32 depth) override;
    GmBoxAligned GetBox(const GmIso4& location) const override;
    u32 GetNeededMaterialCount() const override;
    void Rebuild() override;
    void SetSurfaceIdsFromMaterials(std::span<const u8> ids) override;
    void SetSurfaceId(u8 id) override;

    std::vector<SPart> Parts; // the Surf of a part is never null
};

// Places the surfaces of a shared compound at locations of its own, so that they can move. Files hold neither the
// compound nor the locations.
class GmSurfCompoundInstance : public GmSurf {
public:
    GmSurfCompoundInstance() : GmSurf(EGmSurfType::CompoundInstance) {}
    void SetCompound(std::shared_ptr<const GmSurfCompound> compound);
    std::shared_ptr<GmSurfCompoundInstance> Clone() const;

    void Archive(CClassicArchive&, u32) override {}
    GmBoxAligned GetBox(const GmIso4& location) const override;

    const GmSurfCompound* GetCompound() const { return m_Compound.get(); }
    std::vector<GmIso4> Locations; // one per part of the compound

private:
    std::shared_ptr<const GmSurfCompound> m_Compound;
};
