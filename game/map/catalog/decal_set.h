#pragma once

#include "core/archive.h"
#include "scene/decals/layer.h"

// Decals that are placed together. They are kept as files hold them, and decoded when they are first needed.
struct SGameCtnDecalSet {
    // Stores the decals relative to `origin`. The files of their models are named relative to `modelFolder`.
    void SetDecals(std::vector<SBitmapDecal> decals, const GmIso4& origin, CSystemFids& modelFolder);
    // Returns no decals if the data is damaged, but keeps the data.
    const std::vector<SBitmapDecal>& GetDecals(CSystemFids& modelFolder);

    void SetData(std::vector<u8> data);
    void ReleaseDecals(); // frees what was decoded; the data stays

    void Archive(CClassicArchive& archive)
    {
        archive.DoArray(&DecalData);
        if (!archive.IsWriting) m_IsDecoded = false;
    }

    std::vector<u8> DecalData;
    std::vector<CMwNodRef<CPlugDecalModel>> DecalModels;
    std::vector<SBitmapDecal> Decals;

private:
    bool m_IsDecoded = false;
};
