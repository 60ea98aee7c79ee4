/*
 * Keeps several surfaces together as one and passes each request on to the parts. A compound owns
 * the file format and the resting places of its parts, while an instance shares a compound and
 * only has locations of its own. SetCompound must run before GetBox can use an instance's
 * locations.
 */
#include "plug/physics/gm_surf_compound.h"

#include "core/archive.h"
#include "core/known_version.h"

void GmSurfCompound::Archive(CClassicArchive& archive, u32 depth)
{
    archive.DoCount(&Parts, sizeof(GmIso4) + sizeof(EGmSurfType));
    for (SPart& part : Parts) {
        ArchiveByType(archive, &part.Surf, depth + 1);
        // A missing part is refused on loading, because the other methods use Surf without a test
        // for null.
        if (!part.Surf && !archive.IsWriting)
            archive.ThrowCorrupted("A part of a compound surface is missing",
                                   archive.HasStoppedInChunk ? kNewerVersionCode : 0);
    }
    // The locations follow after all the surfaces in the file, so the two loops cannot be merged.
    for (SPart& part : Parts) part.Location.Archive(archive);
}

GmBoxAligned GmSurfCompound::GetBox(const GmIso4& location) const
{
    GmBoxAligned box;
    for (const SPart& part : Parts) box.AddBox(part.Surf->GetBox(GmIso4().SetMult(part.Location, location)));
    return box;
}

u32 GmSurfCompound::GetNeededMaterialCount() const
{
    // The parts index one shared list of materials, so the greatest need counts and not the sum:
    // needs of 2 and 5 give 5.
    u32 count = 0;
    for (const SPart& part : Parts) count = std::max(count, part.Surf->GetNeededMaterialCount());
    return count;
}

void GmSurfCompound::Rebuild()
{
    for (const SPart& part : Parts) part.Surf->Rebuild();
}

void GmSurfCompound::SetSurfaceIdsFromMaterials(std::span<const u8> ids)
{
    for (const SPart& part : Parts) part.Surf->SetSurfaceIdsFromMaterials(ids);
}

void GmSurfCompound::SetSurfaceId(u8 id)
{
    for (const SPart& part : Parts) part.Surf->SetSurfaceId(id);
}

void GmSurfCompoundInstance::SetCompound(std::shared_ptr<const GmSurfCompound> compound)
{
    m_Compound = std::move(compound);
    Locations.clear();
    for (const GmSurfCompound::SPart& part : m_Compound->Parts) Locations.push_back(part.Location);
}

std::shared_ptr<GmSurfCompoundInstance> GmSurfCompoundInstance::Clone() const
{
    // The copy shares the compound, but moving its parts leaves the first instance as it is.
    auto clone = std::make_shared<GmSurfCompoundInstance>();
    clone->m_Compound = m_Compound;
    clone->Locations = Locations;
    return clone;
}

GmBoxAligned GmSurfCompoundInstance::GetBox(const GmIso4& location) const
{
    GmBoxAligned box;
    for (size_t i = 0; i < Locations.size(); ++i)
        box.AddBox(m_Compound->Parts[i].Surf->GetBox(GmIso4().SetMult(Locations[i], location)));
    return box;
}
