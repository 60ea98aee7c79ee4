#pragma once

#include "plug/geometry/pre_light.h"
#include "plug/geometry/tree.h"

class CPlugSolid_HmsData;

// An object of the world as it looks and sounds: a hierarchy of trees, or a copy of another solid's hierarchy.
class CPlugSolid : public CPlug {
    MW_CLASS(CPlugSolid, CPlug)

    CPlugSolid();
    ~CPlugSolid() override;

    CPlugTree* GetTree() const { return m_Tree.Get(); }
    void SetTree(CPlugTree* tree, bool updateBBox = true);
    void AddChildTree(CPlugTree* tree);
    CPlugTree* FindTreeById(CMwId name) const;

    // Passes the settings of the materials on to the visuals, and chooses whether files hold packed normals, which save
    // space. A vehicle without packed normals counts as imported by an older program, and may have to be imported
    // again.
    void SetVisualFlags(bool packsNormals);

    // Returns a new solid with a copy of the model's tree, or null if `modelSolid` is no solid.
    static CMwNodRef<CPlugSolid> CreateFromModel(CMwNod* modelSolid);
    void DropModel(); // forgets the model, but keeps the copy of its tree

    // Sounds or particles that are placed in the solid. Place i has the object Models[ModelIndexs[i]] and the location
    // Locations[i].
    struct SPlacements {
        CFastBuffer<CMwNodRef<CMwNod>> Models;
        CFastBuffer<u32> ModelIndexs;
        CFastBuffer<GmIso4> Locations;

        void Archive(CClassicArchive& archive);
    };

    CMwNodRef<CPlugSolid> Model;
    bool UseModel = true;
    SPlacements Sounds, Particles;
    u32 PreLightGenTileCountU = 0;
    float ExclusionEllipsoidRadius = 0;
    CFastBuffer<float> LodDistances;
    std::optional<SPlugPreLight> PreLight;
    u64 ImportTime = 0;
    CHmsItem* Item = nullptr;                            // the item that shows the solid in a scene
    std::unique_ptr<CPlugSolid_HmsData> LightMappedMesh; // made when it is first needed

private:
    void SoundAdd() {}
    void ParticleAdd() {}
    void ArchiveTree(CClassicArchive& archive);

    CMwNodRef<CPlugTree> m_Tree;
};

CMwNodRef<CPlugSolid> CreateSolidFromVisual(CPlugVisual& visual, CPlug& shading); // `shading` is a material or a shader
