#pragma once

#include "core/gm/gm_2d.h"
#include "core/nod_link.h"

// What lies under the pointer: the scene asks, and the renderer answers while it draws a frame.
class CHmsPicker : public CMwNod {
    MW_CLASS(CHmsPicker, CMwNod)

    // What the scene asks, and what the renderer answers. PickPos and PickNormal are given in the space of the view (V)
    // and in that of the zone (Z).
    struct SPick {
        bool IsEnable = false;
        GmVec2 InputPos{ -1, -1 }; // where the pointer is; the screen reaches from -1 to 1
        GmRect Window{ -1, -1, 1, 1 };
        CMwNodLink<CHmsCamera> Camera;
        CMwNodLink<CHmsZoneOverlay> Overlay;
        GmVec2 PosRect;
        GmVec3 RayDir, RayPos;
        CMwNodLink<CHmsCorpus> Corpus;
        CMwNodLink<CPlugTree> Tree;
        GmIso4 Location;
        GmVec3 PickPosV, PickPosZ, PickNormalV, PickNormalZ;
        float PickZ = 0, PickZNoBiasZ = 0, Depth = -1;
    };

    void CopyResult(const CHmsPicker& other) { Result = other.Result; }

    SPick Result;
    u32 In3dQuadIndex = 0xFFFFFFFF; // the quad of an overlay that was hit
    u32 VisDynaHandle = 0xFFFFFFFF; // the moving model that was hit
};
