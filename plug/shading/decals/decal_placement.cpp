/*
 * Stores decals, finds the first fault in each, tallies faults as text and computes Morton keys.
 * ValidateDecalPlacement runs ValidateDecalRef before it looks at the position. A caller hands a
 * fault other than None to ReportDecalError, and SDecalError::GetText words the resulting entry.
 */
#include "plug/shading/decals/decal_placement.h"

#include "core/archive.h"
#include "core/gm/gm_real.h"
#include "core/text/format.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_atlas.h"
#include "plug/geometry/solid.h"

#include <algorithm>

void ArchiveDecalPlacements(std::span<const CMwNodRef<CPlugDecalModel>> models,
                            std::vector<SDecalPlacement>& placements, CClassicArchive& archive, u32 version)
{
    constexpr u32 kNoModel = 0xFFFFFFFF;
    archive.DoCount(&placements, 68);
    for (SDecalPlacement& decal : placements) {
        // When writing, a model that is not in the list gets the index models.size(), and the
        // check below throws. When reading, DoNat32 replaces the value computed here.
        u32 index = decal.Model ? u32(std::ranges::find(models, decal.Model) - models.begin()) : kNoModel;
        archive.DoNat32(&index);
        if (index != kNoModel && index >= models.size())
            archive.ThrowCorrupted("A decal refers to a model that does not exist");
        decal.Model = index != kNoModel ? models[index] : nullptr;
        decal.Id.Archive(archive);
        decal.Size.Archive(archive);
        for (float* value : { &decal.Opacity, &decal.U, &decal.V }) archive.DoReal(value);
        decal.Orientation.Archive(archive);
        if (version >= 2) archive.DoBool(&decal.FlipU);
        // Only a read of version 0 gets past this line. A write of version 0 stores the matrix
        // unchanged, so an L1C1 of 1 comes back as -1.
        if (version >= 1 || archive.IsWriting) continue;
        GmMat3& turn = decal.Orientation; // in older files, the x coordinates of all three axes have the other sign
        for (float* value : { &turn.RotL1C1, &turn.RotL2C1, &turn.RotL3C1 }) *value = -*value;
    }
}

EDecalFault ValidateDecalRef(const SDecalRef& decal)
{
    const CPlugDecalModel* model = decal.Model.Get();
    if (!model) return EDecalFault::NullModel;
    if (model->Flags.IsObsolete) return EDecalFault::InvalidModel;
    const bool isFlat = bool(model->DiffuseA);
    // DiffuseA wins over the other two. Without it, a model needs a SpriteBitmap3d and no Solid,
    // which also keeps the pointer used below from being null.
    if (!isFlat && (model->Solid || !model->SpriteBitmap3d)) return EDecalFault::InvalidModel;

    const CPlugBitmapAtlas* atlas = (isFlat ? model->DiffuseA : model->SpriteBitmap3d)->Atlas.Get();
    if (!atlas || atlas->FindSpriteIndex(decal.Id) < 0) return EDecalFault::UnknownAtlasId;
    const GmVec3& size = decal.Size;
    // Must come before the limits below: a comparison with NaN is false, so NaN would pass as
    // None.
    if (!IsRealValid(size.x) || !IsRealValid(size.y) || !IsRealValid(size.z)) return EDecalFault::InvalidSize;
    // Sprites are scaled by x alone, so y and z matter only for flat decals: 1 * 1 * 1e-16 is
    // below 1e-15 and gives NullSize.
    const bool isNull = isFlat ? size.x * size.y * size.z < 1e-15f : size.x < 1e-7f;
    return isNull ? EDecalFault::NullSize : EDecalFault::None;
}

EDecalFault ValidateDecalPlacement(const SDecalPlacement& placement)
{
    if (const EDecalFault fault = ValidateDecalRef(placement); fault != EDecalFault::None) return fault;
    // The range test is negated so that NaN fails too.
    for (float position : { placement.U, placement.V })
        if (!(position >= -0.0001f && position <= 1.0001f)) return EDecalFault::InvalidPosition;
    return EDecalFault::None;
}

CFastString SDecalError::GetText() const
{
    const CFastString name = Format("\"%s\"", Id.GetText(true).c_str());
    // Indexed by the value of EDecalFault, so the order must follow the enum.
    const CFastString texts[] = { "",
                                  "Null Model",
                                  "Can't find AtlasId " + name,
                                  "Can't find PlugTreeId " + name,
                                  "Invalid Model",
                                  "Invalid Position",
                                  "Invalid Size",
                                  "Null Size" };
    return (Count ? Grouped(Count) + " " : "") + texts[u32(Fault)];
}

void ReportDecalError(std::vector<SDecalError>& errors, const SDecalRef& decal, EDecalFault fault)
{
    const auto isSame = [&](const SDecalError& error) {
        return error.Model == decal.Model && error.Id == decal.Id && error.Fault == fault;
    };
    const auto found = std::ranges::find_if(errors, isSame);
    if (found == errors.end())
        errors.push_back({ decal.Model, decal.Id, fault, 1 });
    else
        ++found->Count;
}

u32 DecalMortonKey(float u, float v)
{
    // Clamped before the conversion, because converting a float outside the range of u32 is
    // undefined. The fraction is cut off: 0.5 gives 32767.
    const auto toBits = [](float x) { return u32(ClampReal(x * 65535, 0, 65535)); };
    const u32 bitsU = toBits(u), bitsV = toBits(v);
    u32 key = 0;
    // Bit i of u lands on bit 31 - 2i and bit i of v just below it, so bitsU = 1 with bitsV = 0
    // gives 0x80000000.
    for (u32 i = 0; i < 16; ++i) key |= (bitsU >> i & 1) << (31 - 2 * i) | (bitsV >> i & 1) << (30 - 2 * i);
    return key;
}
