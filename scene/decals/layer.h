#pragma once

#include "plug/shading/decals/decal_shape.h"

#include <map>

class CClassicBuffer;
class CSceneDecalsManager;
class CSystemFids;

// A decal that somebody has placed, for example on a map or on a block. If the decal's model has a picture for
// surfaces, the decal is flat, else a sprite in space.
struct SBitmapDecal : SDecalRef {
    bool IsFlat() const { return Model && Model->DiffuseA; }

    GmIso4 Location; // the z axis goes into the surface
    // The texture coordinates of the decal in the zone's light map: (-1, -1) until they are known, (1, 1) if the
    // surface has no baked light.
    GmVec2 LightMapUv{ -1, -1 };
};

// A flat decal as it is drawn. For decals in space, see SDecalDrawItem.
struct SPlugDecal2d {
    CPlugDecalModel* Model;
    GmBoxAligned LocalBox; // relative to Location
    float Opacity;
    u8 AtlasIndex;
    bool FlipU;
    GmIso4 Location;
};

// The decals of one owner, such as a map or an editor. A manager lists its layers by `Priority`, the lowest first.
struct SDecalLayer {
    // Each layer is in one of two groups, so that frequent changes of dynamic decals do not rebuild all decals of the
    // map.
    enum EGroup : u32 { Static, Dynamic, kGroupCount };

    explicit SDecalLayer(s32 priority) : Priority(priority) {}
    ~SDecalLayer(); // removes the layer from its manager
    SDecalLayer(const SDecalLayer&) = delete;

    void SetGroup(EGroup group);
    EGroup GetGroup() const { return m_Group; }
    void SetDrawsPlaced(bool drawsPlaced); // if false, only the decals in Decals2d and Decals3d are drawn
    void Invalidate();                     // to be called after a change of Decals2d or Decals3d

    const std::vector<SBitmapDecal>& GetBitmapDecals() const { return m_BitmapDecals; }
    void AddBitmapDecal(SBitmapDecal decal);
    // An index of -1 means the last decal. Nothing happens if there is no such decal.
    void SetBitmapDecal(s32 index, SBitmapDecal decal);
    void RemoveBitmapDecal(s32 index);
    void SetBitmapDecals(std::vector<SBitmapDecal> decals);
    void ClearBitmapDecals() { SetBitmapDecals({}); }

    // Reads or writes the placed decals and `models`. For writing, `models` must hold the models of all decals, because
    // a decal only stores the index of its model. The files of the models are named relative to `folder`, and those
    // outside of it by their paths on the data drive. A missing file gets a model that stands in for it.
    void Archive(CClassicArchive& archive, CSystemFids& folder, std::vector<CMwNodRef<CPlugDecalModel>>& models);

    // Further decals, beside the placed ones. They already have the form in which decals are drawn.
    std::vector<SPlugDecal2d> Decals2d;
    std::vector<SDecalDrawItem> Decals3d;
    bool IsVisible = true; // if false, OnLightmapChange does not update the decals' light; they are still drawn
    const s32 Priority;

private:
    friend CSceneDecalsManager;
    SBitmapDecal* Find(s32 index);

    std::vector<SBitmapDecal> m_BitmapDecals;
    EGroup m_Group = Static;
    bool m_DrawsPlaced = true;
    CSceneDecalsManager* m_Manager = nullptr;
    std::multimap<s32, SDecalLayer*>::iterator m_Place; // the layer's place in the manager's list
};

// Returns whether two models are the same. Each layer has its own stand-ins for missing files. Two stand-ins are the
// same if the paths of their files are the same.
bool IsSameDecalModelFile(const CPlugDecalModel* a, const CPlugDecalModel* b);

// Converts the decals of older macroblocks to the form that SDecalLayer::Archive reads. Older maps have a function of
// their own, ArchiveOldMapDecals.
void ConvertLegacyDecals(u32 version, CClassicArchive& archive, CClassicBuffer& layer);
