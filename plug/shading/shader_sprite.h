#pragma once

#include "plug/shading/shader_apply.h"

// Draws sprites: their size and colour come from the vertices, and no light falls on them.
class CPlugShaderSprite : public CPlugShaderApply {
    MW_CLASS(CPlugShaderSprite, CPlugShaderApply)

    CPlugShaderSprite();
    void OnCreate() override; // takes the engine's program for sprites, where there is one
    u32 GetVertexRequirements() const override;
};

// For sprites along a path.
class CPlugShaderSpritePath : public CPlugShaderSprite {
    MW_CLASS(CPlugShaderSpritePath, CPlugShaderSprite)

    CMwNodRef<CFuncKeysPath> FuncKeysPath;
};
