#pragma once

#include "plug/shading/decals/decal_shape.h"

#include <map>

class CClassicBuffer;
class CSceneDecalsManager;
class CSystemFids;

// A decal that somebody has put on the map. With a picture for surfaces it is flat, else a sprite in space.
struct SBitmapDecal : SDecalRef {
    bool IsFlat() const { return Model && Model->DiffuseA; }

    GmIso4 Location;             // its z axis goes into the surface
    GmVec2 LightMapUv{ -1, -1 }; // where the surface lies in the zone's light map, once that is known
};

// A flat decal as it is drawn. For those in space see SDecalDrawItem.
struct SPlugDecal2d {
    CPlugDecalModel* Model;
    GmBoxAligned Box; // around its own origin
    float Opacity;
    u8 AtlasIndex;
    bool FlipU;
    GmIso4 Location;
};

// The decals of one owner: a map, an editor. Those of a higher priority are drawn later, and so on top.
struct SDecalLayer {
    enum EGroup : u32 { Static, Dynamic, kGroupCount }; // what changes often does not rebuild the whole map

    explicit SDecalLayer(s32 priority) : Priority(priority) {}
    ~SDecalLayer(); // leaves its manager
    SDecalLayer(const SDecalLayer&) = delete;

    void SetGroup(EGroup group);
    EGroup GetGroup() const { return m_Group; }
    void SetDrawsPlaced(bool drawsPlaced); // else only the ready ones
    void Invalidate();                     // after writing into the lists below

    const std::vector<SBitmapDecal>& GetBitmapDecals() const { return m_BitmapDecals; }
    void AddBitmapDecal(SBitmapDecal decal);
    // The last one for -1; nothing happens to one that does not exist.
    void SetBitmapDecal(s32 index, SBitmapDecal decal);
    void RemoveBitmapDecal(s32 index);
    void SetBitmapDecals(std::vector<SBitmapDecal> decals);
    void ClearBitmapDecals() { SetBitmapDecals({}); }

    // The models' files are named from the folder. What is missing gets a model that stands in for it.
    void Archive(CClassicArchive& archive, CSystemFids& folder, std::vector<CMwNodRef<CPlugDecalModel>>& models);

    std::vector<SPlugDecal2d> Decals2d; // ready to be drawn
    std::vector<SDecalDrawItem> Decals3d;
    bool IsVisible = true; // else its decals do not look for their light
    const s32 Priority;

private:
    friend CSceneDecalsManager;
    SBitmapDecal* Find(s32 index);

    std::vector<SBitmapDecal> m_BitmapDecals;
    EGroup m_Group = Static;
    bool m_DrawsPlaced = true;
    CSceneDecalsManager* m_Manager = nullptr;
    std::multimap<s32, SDecalLayer*>::iterator m_Place; // in its list
};

// Each layer has its own stand-ins for models whose files are missing: they are the same by name.
bool IsSameDecalModel(const CPlugDecalModel* a, const CPlugDecalModel* b);

// The decals of older maps, as a layer reads them.
void ConvertLegacyDecals(u32 version, CClassicArchive& archive, CClassicBuffer& layer);
