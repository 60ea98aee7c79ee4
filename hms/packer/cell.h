#pragma once

#include "gx/light_spot.h"
#include "hms/packer/batch.h"

// What lies in one cell of the packer's octree. Each object of the cell is in a batch, or single.
struct CHmsVPackerCell : GmOctreeCell {
    struct SLightBallLoc {
        CHmsCorpusLight* Corpus;
        CMwNodRef<GxLightBall> Light;
        GmVec3 Position;
    };
    struct SLightSpotLoc {
        CHmsCorpusLight* Corpus;
        CMwNodRef<GxLightSpot> Light;
        GmVec3 Position, Direction;
    };

    bool IsInUse() const override;

    // Puts the object into the first batch that takes it. If no batch does, makes a new batch of the object and the
    // first single object that it can merge with. If there is no such single object, if the object cannot be packed, or
    // if it lies outside the grid, the object becomes single.
    void Pack(SHmsVPackerObject& object);
    void Unpack(SHmsVPackerObject& object);
    void AddLodNode(SHmsVPackerLodNode& node);
    void RemoveLight(const CHmsCorpusLight& light);

    std::vector<std::unique_ptr<SHmsVPackerBatch>> Batches;
    std::vector<SHmsVPackerObject*> SingleObjects;
    std::vector<SHmsVPackerLodNode*> LodNodes;
    float LargestLodDistance = 0; // beyond this distance, all LodNodes show their coarsest level
    std::vector<SLightBallLoc> BallLights;
    std::vector<SLightSpotLoc> SpotLights;
    // contains all that the lights of this cell, and of the cells below it in the octree, can reach
    GmBoxAligned LightInfluenceBox;

private:
    SHmsVPackerBatch* FindBatch(const SHmsVPackerObject& object) const;
    SHmsVPackerObject* FindPartner(const SHmsVPackerObject& object) const;
    void NewBatch(SHmsVPackerObject& object, SHmsVPackerObject& partner);
};
