#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"
#include "core/ring_buffer.h"

// Many decals of one model. Renderers find the arrays in the lists of a zone.
class CHmsDecalArray : public CMwNod {
    MW_CLASS(CHmsDecalArray, CMwNod)

    struct SDecal {
        GmMat3 Rotation;
        GmVec3 Center, HalfDiag;
        float Opacity = 1;
        u8 AtlasIndex = 0;
        bool FlipU = false;
    };

    CMwNodRef<CMwNod> Source; // the model of the decals
    CFastRingBuffer<SDecal> Decals;
    CMwNodRef<CMwNod> RenderData;
};

// Many small lights of one kind. The code that lists an array in a zone fills it anew for each frame.
class CHmsLightArray : public CMwNod {
    MW_CLASS(CHmsLightArray, CMwNod)

    struct SBall {
        GmColor Color;
        GmVec3 Position;
        float Radius = 0;
    };
    // A light that reaches only what lies between two heights. The heights count from the light's position.
    struct SColumn : SBall {
        float MinY = 0, MaxY = 0, HalfSize = 0, MinDotN = 0;
    };

    CMwNodRef<CMwNod> Source; // the model of the lights; null if they belong to characters
    std::vector<SBall> Balls;
    std::vector<SColumn> Columns;
};
