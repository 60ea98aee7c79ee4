#include "hms/fog_plane.h"

#include "core/archive_fields.h"

// clang-format off
MW_CLASS_TABLE(CHmsFogPlane) = {
    .ClassId = 0x06017000,
    .Factory = MwNew<CHmsFogPlane>,
    .Chunks = {
        {0x000, kReadOnly, [](Self& fog, CClassicArchive& archive) {
            DoFields(archive, fog.Plane, fog.ScaledPlane, fog.Color);
            fog.PlaneValue = fog.GetPlaneScale();
        }},
        {0x001, kReadOnly, [](Self& fog, CClassicArchive& archive) { fog.ArchivePlane(archive); }},
        {0x002, kSaved, [](Self& fog, CClassicArchive& archive) {
            fog.ArchivePlane(archive);
            DoFields(archive, fog.ModeA, fog.ModeB);
        }},
    },
};
// clang-format on

// Returns the factor that leads from Plane to ScaledPlane. The factor follows from the largest of the four values,
// because any other value may be 0.
float CHmsFogPlane::GetPlaneScale() const
{
    float GmVec4::*largest = &GmVec4::w;
    for (float GmVec4::*value : { &GmVec4::x, &GmVec4::y, &GmVec4::z })
        if (std::fabs(Plane.*value) > std::fabs(Plane.*largest)) largest = value;
    return Plane.*largest == 0 ? 1 : ScaledPlane.*largest / Plane.*largest;
}

void CHmsFogPlane::ArchivePlane(CClassicArchive& archive)
{
    float scale = GetPlaneScale();
    DoFields(archive, Plane, scale, PlaneValue, Color);
    // Older files hold NaN as the scale of a plane through the origin.
    if (!archive.IsWriting) ScaledPlane = Plane * (std::isnan(scale) ? 1 : scale);
}
