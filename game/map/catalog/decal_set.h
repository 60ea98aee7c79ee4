#pragma once

#include "core/archive.h"
#include "scene/decals/layer.h"

// Decals that are placed together: as files hold them, and, once somebody needs them, decoded.
struct SGameCtnDecalSet {
    // Seen from the origin. The models' files are named from the folder.
    void SetDecals(std::vector<SBitmapDecal> decals, const GmIso4& origin, CSystemFids& folder);
    const std::vector<SBitmapDecal>& GetDecals(CSystemFids& folder); // none from damaged data, which stays

    void SetData(std::vector<u8> data);
    void ReleaseDecals(); // the data stays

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
