/*
 * Stores the shader constants of one solid instance as lists of four-float registers, found by id
 * in a linear search. Setters pack a scale and an offset into these registers and getters unpack
 * them, so both sides of a pair must keep the same layout. The static kind derives its light-map
 * transform from two rectangles.
 */
#include "hms/solid_vis_cst.h"

#include "core/gm/gm_real.h"

std::span<GmVec4> CHmsSolidVisCst::GetOrAddConstant(EGpuConstant id)
{
    for (SConstant& constant : m_Constants)
        if (constant.Id == id) return constant.Values;
    // When m_Constants grows, the inner vectors are moved and keep their buffers, so spans
    // returned earlier stay valid.
    m_Constants.push_back({ id, std::vector<GmVec4>(GetGpuConstantRegisterCount(id)) });
    return m_Constants.back().Values;
}

std::span<const GmVec4> CHmsSolidVisCst::FindConstant(EGpuConstant id) const
{
    for (const SConstant& constant : m_Constants)
        if (constant.Id == id) return constant.Values;
    return {};
}

static EGpuConstant TransformOf(EHmsLightMapSet set)
{
    return set == EHmsLightMapSet::First ? EGpuConstant::CorpusToLightGenP : EGpuConstant::CorpusToLightGenSH;
}

std::optional<GmScaleOffset2> CHmsSolidVisCst::GetLightMapTransform(EHmsLightMapSet set) const
{
    const std::span<const GmVec4> rows = FindConstant(TransformOf(set));
    if (rows.empty()) return {};
    return GmScaleOffset2{ { rows[0].x, rows[1].y }, { rows[0].w, rows[1].w } };
}

void CHmsSolidVisCst::SetLightMapTransform(const GmScaleOffset2& transform, EHmsLightMapSet set)
{
    const std::span<GmVec4> rows = GetOrAddConstant(TransformOf(set));
    rows[0] = { transform.Scale.x, 0, 0, transform.Offset.x };
    rows[1] = { 0, transform.Scale.y, 0, transform.Offset.y };
}

std::optional<GmScaleOffset2> CHmsSolidVisCst::GetAllocTransform() const
{
    const std::span<const GmVec4> rows = FindConstant(EGpuConstant::CorpusToLightGenSprite_SxyTwz);
    if (rows.empty()) return {};
    // The y offset lies in z and the x offset in w, the reverse of their usual order.
    return GmScaleOffset2{ { rows[0].x, rows[0].y }, { rows[0].w, rows[0].z } };
}

void CHmsSolidVisCst::SetAllocTransform(const GmScaleOffset2& spriteTransform)
{
    const auto& [scale, offset] = spriteTransform;
    GetOrAddConstant(EGpuConstant::CorpusToLightGenSprite_SxyTwz)[0] = { scale.x, scale.y, offset.y, offset.x };
}

void CHmsSolidVisCst_Static::SetLightMapTransformFromRect(SHmsAtlasSize atlas, const GmRect& solidUvRect,
                                                          EHmsLightMapSet set)
{
    // An empty rectangle or atlas gives 0 here instead of infinity or NaN.
    const auto divided = [](GmVec2 v, GmVec2 by) {
        return GmVec2{ by.x != 0 ? v.x / by.x : 0, by.y != 0 ? v.y / by.y : 0 };
    };
    const GmVec2 size = solidUvRect.GetSize(), texels = { float(atlas.Width), float(atlas.Height) };
    const GmScaleOffset2 toUnit = { divided({ 1, 1 }, size), divided({ -solidUvRect.XMin, -solidUvRect.YMin }, size) };
    // LightMapRect is read only now, so it must be filled before the call, and a later change
    // needs another call.
    const GmScaleOffset2 toAtlas = { divided({ float(LightMapRect.Width), float(LightMapRect.Height) }, texels),
                                     divided({ float(u32(LightMapRect.x)), float(u32(LightMapRect.y)) }, texels) };
    // toUnit applies first. A unit offset of -1, an atlas scale of 0.25 and an atlas offset of
    // 0.125 give -1 * 0.25 + 0.125 = -0.125.
    SetLightMapTransform(GmScaleOffset2().SetConcat(toUnit, toAtlas), set);
}

void CHmsSolidVisCst_Dynamic::SetFactor(bool isDimmed, float brightness)
{
    m_Brightness = isDimmed ? ClampReal(brightness, 0, 1) : 1;
}
