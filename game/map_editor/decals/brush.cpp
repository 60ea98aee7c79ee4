/*
 * Holds the decal that an editor places or changes, and keeps its size, opacity and turn in line
 * with the brush's settings. Model and picture determine a base size in metres, which Size scales;
 * ApplySizeAndOpacity writes the result into Decal. The setters limit their values and then call
 * it, and the Step methods go through the setters. Code that changes the base size must therefore
 * apply it afterwards, as SetModel and SetGroup do.
 */
#include "game/map_editor/decals/brush.h"

#include "core/gm/gm_box.h"
#include "core/gm/gm_random.h"
#include "core/text/format.h"
#include "game/map_editor/decals/editor_decals.h"
#include "game/map_editor/decals/templates.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_atlas.h"
#include "system/fid.h"

#include <cmath>
#include <optional>

// clang-format off
MW_CLASS_TABLE(CGameCtnDecalsBrush) = {
    .ClassId = 0x03118000,
    .Factory = MwNew<CGameCtnDecalsBrush>,
    .Members = {
        VALUE(u32, NbDecals, .Access = kRead, GET(GetNbDecals)),
        FIELD(DecalProj),
        FIELD(GridStepPos),
        FIELD(GridStepRoll),
        FIELD(GridStepSize),
        FIELD(GridStepOpacity),
        FIELD(GridStepThickness),
        FIELD(Size, SET(SetSize)),
        FIELD(EraserSize),
        FIELD(Opacity, SET(SetOpacity)),
        FIELD(Thickness, SET(SetThickness)),
        ACTION(Reset),
        FIELD(RandomizeAtlasId),
        FIELD(RandomizeRoll),
        FIELD(RandomRollMin),
        FIELD(RandomRollMax),
        FIELD(RandomizeSize),
        FIELD(RandomSizeMin),
        FIELD(RandomSizeMax),
        FIELD(RandomizeOpacity),
        FIELD(RandomOpacityMin),
        FIELD(RandomOpacityMax),
    },
};
// clang-format on

CGameCtnDecalsBrush::CGameCtnDecalsBrush(CGameCtnEditorDecals* owner) : m_Owner(owner) {}

u32 CGameCtnDecalsBrush::GetNbDecals() const { return m_Owner ? m_Owner->GetNbDecals() : 0; }

void CGameCtnDecalsBrush::ResetAll()
{
    // A new brush supplies the defaults, so they are written down only in the class. The members
    // are copied one by one because GroupDecals, the random ranges and m_Owner must keep their
    // values.
    const CGameCtnDecalsBrush fresh;
    Size = fresh.Size;
    Thickness = fresh.Thickness;
    Opacity = fresh.Opacity;
    Roll = fresh.Roll;
    m_BaseSize = fresh.m_BaseSize;
    EraserSize = fresh.EraserSize;
    DecalProj = fresh.DecalProj;
    GridStepPos = fresh.GridStepPos;
    GridStepRoll = fresh.GridStepRoll;
    GridStepSize = fresh.GridStepSize;
    GridStepOpacity = fresh.GridStepOpacity;
    GridStepThickness = fresh.GridStepThickness;
    Decal = fresh.Decal;
    AtlasGroupId = {};
    RandomizeAtlasId = RandomizeRoll = RandomizeSize = RandomizeOpacity = false;
}

// Size, opacity, thickness and roll of the brush's decals.

void CGameCtnDecalsBrush::ApplySizeAndOpacity()
{
    const GmVec2 size = m_BaseSize * Size;
    // The thickness follows the smaller side: a decal of 2 by 1 metres with Thickness 0.5 is 0.5
    // metres thick.
    Decal.Size = { size.x, size.y, Thickness * std::min(size.x, size.y) };
    Decal.Opacity = Opacity;
}

void CGameCtnDecalsBrush::SetSize(float size)
{
    // The comparison is false for NaN, so NaN ends up as the smallest size too. The same holds for
    // opacity and thickness below.
    Size = size > 0.01f && std::isfinite(size) ? size : 0.01f;
    ApplySizeAndOpacity();
}

void CGameCtnDecalsBrush::SetOpacity(float opacity)
{
    Opacity = opacity > 0.1f ? std::min(opacity, 1.f) : 0.1f;
    ApplySizeAndOpacity();
}

void CGameCtnDecalsBrush::SetThickness(float thickness)
{
    Thickness = thickness > 0.05f && std::isfinite(thickness) ? thickness : 0.05f;
    ApplySizeAndOpacity();
}

void CGameCtnDecalsBrush::SetRoll(float roll)
{
    // Decal holds only its present orientation, so it is turned by the difference: going from 30
    // to 45 degrees turns it by 15, here converted to radians.
    const float turn = (roll - std::exchange(Roll, roll)) * (kPi / 180);
    if (std::isfinite(turn))
        Decal.Location = { GmMat3().RotateZ(turn).MultLeft(Decal.Location), Decal.Location.Transl };
}

void CGameCtnDecalsBrush::SetBaseSize(GmVec2 size)
{
    // Also catches pictures without a usable scale, since a TexelByMeter of 0 makes the sides
    // infinite or NaN. LoadFromDecal divides by the base size, so it must never be 0.
    const auto isSize = [](float side) { return side > 0 && std::isfinite(side); };
    m_BaseSize = isSize(size.x) && isSize(size.y) ? size : GmVec2{ 1, 1 };
}

// Rounds `value` to a multiple of `step`, and returns the multiple that is `count` steps further. Returns nothing if
// `step` is not above 0.
static std::optional<float> Step(float value, float step, s32 count)
{
    // With value 0.33, step 0.05 and count 1, 6.6 rounds to 7, and the result is 8 * 0.05 = 0.4. A
    // step of 0 makes this infinite or NaN, but the check below then returns nothing.
    const float place = std::nearbyint(value / step) + float(count);
    return step > 0 && std::isfinite(step * place) ? std::optional(step * place) : std::nullopt;
}

void CGameCtnDecalsBrush::StepSize(s32 count)
{
    // One whole step is the lower limit here, so that stepping down from 0.2 by 0.2 stays at 0.2
    // and does not drop to the 0.01 of SetSize.
    if (const auto size = Step(Size, GridStepSize, count)) SetSize(std::max(*size, GridStepSize));
}
void CGameCtnDecalsBrush::StepThickness(s32 count)
{
    if (const auto thickness = Step(Thickness, GridStepThickness, count)) SetThickness(*thickness);
}
void CGameCtnDecalsBrush::StepOpacity(s32 count)
{
    if (const auto opacity = Step(Opacity, GridStepOpacity, count)) SetOpacity(*opacity);
}
// Without a usable step, the roll is set to itself, which turns the decal by 0.
void CGameCtnDecalsBrush::StepRoll(s32 count) { SetRoll(Step(Roll, GridStepRoll, count).value_or(Roll)); }
void CGameCtnDecalsBrush::StepEraserSize(s32 count)
{
    constexpr float kStep = 0.05f;
    EraserSize = std::max(Step(EraserSize, kStep, count).value_or(0), 0.f);
}

// The decal that the brush places.

static GmVec2 MeasurePicture(const CPlugDecalModel* model, CMwId id)
{
    // Returns the size in metres of the picture that `id` names in the atlas, or else of the whole
    // image. A sprite of 256 by 128 texels at 128 texels per metre measures 2 by 1.
    const CPlugBitmap* const bitmap = model ? model->DiffuseA.Get() : nullptr;
    if (!bitmap) return { 1, 1 };
    const s32 sprite = bitmap->Atlas ? bitmap->Atlas->FindSpriteIndex(id) : -1;
    GmVec2 texels;
    if (sprite >= 0)
        texels = { float(bitmap->Atlas->Sprites[sprite].Width), float(bitmap->Atlas->Sprites[sprite].Height) };
    else if (bitmap->Image)
        texels = { float(bitmap->Image->Layout().Width), float(bitmap->Image->Layout().Height) };
    return { texels.x / model->TexelByMeter, texels.y / model->TexelByMeter };
}

void CGameCtnDecalsBrush::SetModel(CPlugDecalModel* model, CMwId id, CMwId group)
{
    Decal.Model = model;
    Decal.Id = id;
    AtlasGroupId = group;
    SetBaseSize(MeasurePicture(model, id));
    ApplySizeAndOpacity();
}

void CGameCtnDecalsBrush::LoadFromDecal(const SBitmapDecal& decal)
{
    // The members are set directly, because the setters would limit the values and rewrite Decal.
    // A decal 3 metres wide whose picture has a base width of 2 gives Size 1.5.
    if (decal.Model) SetBaseSize(MeasurePicture(decal.Model.Get(), decal.Id));
    const float thickness = decal.Size.z / std::min(decal.Size.x, decal.Size.y);
    Size = decal.Size.x / m_BaseSize.x;
    Opacity = decal.Opacity;
    Thickness = std::isfinite(thickness) ? thickness : 0.5f;
    // Decal.Location already contains the decal's turn, so Roll counts from there.
    Roll = 0;
    GroupDecals.clear();
    // Comes last so that Decal keeps its exact size, even if its sides are not in the proportions
    // of the picture. The next call of a setter brings it back to them.
    Decal = decal;
}

void CGameCtnDecalsBrush::SetGroup(std::vector<SBitmapDecal> decals)
{
    GroupDecals = std::move(decals);
    GmBoxAligned box{ {}, {} };
    for (const SBitmapDecal& decal : GroupDecals)
        box.AddBox(GmBoxAligned{ {}, decal.Size * 0.5f }.Transform(decal.Location));
    // Takes the extent of the group in x and z, twice the half diagonal, as the base size. SetSize
    // then writes it into Decal, so that Decal spans the group.
    SetBaseSize({ 2 * box.HalfDiag.x, 2 * box.HalfDiag.z });
    SetSize(1);
}

void CGameCtnDecalsBrush::Randomize()
{
    // The picture comes before the size, because SetModel changes the base size that the size is
    // multiplied by.
    if (RandomizeAtlasId && Decal.Model) {
        const CMwNodRef<CPlugDecalModel> model = Decal.Model;
        const std::vector<SDecalTemplate> templates = GetDecalTemplates(*model, AtlasGroupId);
        const SDecalTemplate picked =
            templates.empty() ? SDecalTemplate() : templates[GmRandInt(0, s32(templates.size()) - 1)];
        SetModel(model.Get(), picked.Id, picked.GroupId);
    }
    if (RandomizeRoll) SetRoll(GmRandReal(RandomRollMin, RandomRollMax));
    if (RandomizeSize) SetSize(GmRandReal(RandomSizeMin, RandomSizeMax));
    if (RandomizeOpacity) SetOpacity(GmRandReal(RandomOpacityMin, RandomOpacityMax));
}

CFastStringInt CGameCtnDecalsBrush::GetDescription() const
{
    CFastStringInt text = Decal.Model && Decal.Model->Fid ? Decal.Model->Fid->FileName : CFastStringInt(u"?");
    if (Decal.Id.IsAssigned()) text += u".Atlas(" + Widen(Decal.Id.GetText()) + u")";
    return text + Widen(Format(" (Opacity=%.2f)", Opacity));
}
