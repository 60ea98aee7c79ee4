/*
 * Keeps a set of decals in two forms: the bytes in `DecalData` and the decoded `Decals` with their
 * `DecalModels`. SetDecals fills both at once, while SetData stores only bytes and leaves the
 * decoding to the first GetDecals. `m_IsDecoded` tells whether `Decals` may be returned as it is.
 */
#include "game/map/catalog/decal_set.h"

#include "core/log.h"

#include <algorithm>

void SGameCtnDecalSet::SetDecals(std::vector<SBitmapDecal> decals, const GmIso4& origin, CSystemFids& modelFolder)
{
    DecalModels.clear();
    DecalData.clear();
    for (SBitmapDecal& decal : decals) {
        decal.Location.MultLeftInverse(origin);
        // Decals with the same model file come to share one model, so `DecalModels` holds each
        // file once.
        const auto known = std::ranges::find_if(
            DecalModels, [&](const auto& model) { return IsSameDecalModelFile(model.Get(), decal.Model.Get()); });
        if (known == DecalModels.end())
            DecalModels.push_back(decal.Model);
        else
            decal.Model = *known;
    }
    Decals = std::move(decals);
    m_IsDecoded = true;
    if (Decals.empty()) return;
    SDecalLayer layer(0);
    layer.SetBitmapDecals(Decals);
    CClassicBufferMemory buffer;
    CClassicArchive writer(buffer, CClassicArchive::Writes);
    layer.Archive(writer, modelFolder, DecalModels);
    DecalData = std::move(buffer.Bytes);
}

void SGameCtnDecalSet::SetData(std::vector<u8> data)
{
    DecalData = std::move(data);
    ReleaseDecals();
}

void SGameCtnDecalSet::ReleaseDecals()
{
    DecalModels.clear();
    Decals.clear();
    m_IsDecoded = false;
}

const std::vector<SBitmapDecal>& SGameCtnDecalSet::GetDecals(CSystemFids& modelFolder)
{
    // The flag is set before decoding, so damaged data is tried and logged once, not at each call.
    if (std::exchange(m_IsDecoded, true)) return Decals;
    DecalModels.clear();
    Decals.clear();
    if (DecalData.empty()) return Decals;
    CClassicBufferMemory buffer(DecalData);
    CClassicArchive reader(buffer, CClassicArchive::Reads);
    SDecalLayer layer(0);
    try {
        layer.Archive(reader, modelFolder, DecalModels);
        // Reached only if Archive did not throw, so damaged data leaves `Decals` empty.
        Decals = layer.GetBitmapDecals();
    } catch (const CClassicBufferException&) {
        Log("A set of decals is damaged.");
    }
    return Decals;
}
