#pragma once

#include "core/nod_link.h"
#include "scene/decals/layer.h"

// The decal that an editor is about to place, or is changing, and the steps by which keys and the wheel change it.
class CGameCtnDecalsBrush : public CMwNod {
    MW_CLASS(CGameCtnDecalsBrush, CMwNod)

    explicit CGameCtnDecalsBrush(CGameCtnEditorDecals* owner = nullptr);

    void ResetAll(); // keeps only GroupDecals and the ranges of random values
    void Reset() { SetSize(1); }
    void SetSize(float size);
    void SetOpacity(float opacity);
    void SetThickness(float thickness);
    void SetRoll(float roll); // sets Roll, in degrees, and turns Decal by as much as Roll has changed
    void StepSize(s32 count);
    void StepThickness(s32 count);
    void StepOpacity(s32 count);
    void StepRoll(s32 count); // after a full turn, the angle goes on growing and does not start at 0 again
    void StepEraserSize(s32 count);

    void SetModel(CPlugDecalModel* model, CMwId id, CMwId group);
    void LoadFromDecal(const SBitmapDecal& decal);
    void SetGroup(std::vector<SBitmapDecal> decals);
    bool HasDecals() const { return Decal.Model || !GroupDecals.empty(); }
    void Randomize(); // chooses new values for all that is to be random
    CFastStringInt GetDescription() const;

    enum class EProjection : u32 { CameraDir, GeometryNormal };
    float Size = 1, Thickness = 0.5f, Opacity = 1; // Thickness is relative to the smaller side of the decal
    float Roll = 0;                                // in degrees
    float EraserSize = 0.2f;
    EProjection DecalProj = EProjection::GeometryNormal;
    float GridStepPos = 0; // in metres: the steps to which the brush snaps; 0: none
    float GridStepRoll = 5, GridStepSize = 0.2f, GridStepOpacity = 0.05f, GridStepThickness = 0.05f;
    SBitmapDecal Decal;
    CMwId AtlasGroupId;                    // the group of the decal's picture
    std::vector<SBitmapDecal> GroupDecals; // relative to the brush; if there are any, they are placed instead of Decal

    bool RandomizeAtlasId = false, RandomizeRoll = false, RandomizeSize = false, RandomizeOpacity = false;
    float RandomRollMin = 0, RandomRollMax = 360;
    float RandomSizeMin = 0.5f, RandomSizeMax = 1.5f;
    float RandomOpacityMin = 0.3f, RandomOpacityMax = 1;

private:
    u32 GetNbDecals() const;
    void SetBaseSize(GmVec2 size);
    void ApplySizeAndOpacity();

    CMwNodLink<CGameCtnEditorDecals> m_Owner;
    GmVec2 m_BaseSize{ 1, 1 }; // how large Decal is while Size is 1, in metres
};
template <>
inline constexpr SMwEnum EnumOf<CGameCtnDecalsBrush::EProjection> = { "", { "CameraDir", "GeometryNormal" } };
