#pragma once

#include "plug/shading/shader_apply.h"

// Draws sprites: their size and colour come from the vertices. By default, no light falls on them.
class CPlugShaderSprite : public CPlugShaderApply {
    MW_CLASS(CPlugShaderSprite, CPlugShaderApply)

    CPlugShaderSprite();
    void OnCreate() override; // takes the engine's vertex program for sprites, if there is one
    u32 GetVertexRequirements() const override;
};

// A shader for sprites along a path.
class CPlugShaderSpritePath : public CPlugShaderSprite {
    MW_CLASS(CPlugShaderSpritePath, CPlugShaderSprite)

    CMwNodRef<CFuncKeysPath> FuncKeysPath;
};
