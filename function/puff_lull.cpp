/*
 * Moves patches of gusts and calms over a repeating tile and tells how much they change the wind
 * at a point. UpdateCells works out each patch from the time and the wind's angle, and stores it
 * either for the wind or for drawing. GetWindFactor reads what the last call with kWind stored.
 * The rest loads and saves the parameters, and makes materials for files that hold a bitmap
 * instead.
 */
#include "function/puff_lull.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_real.h"
#include "core/text/time_text.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"

// clang-format off
MW_CLASS_TABLE(CFuncPuffLull) = {
    .ClassId = 0x05035000,
    .Factory = MwNew<CFuncPuffLull>,
    .Members = {
        FIELD(TileSizeInWorld, SET(SetTileSizeInWorld)),
        FIELD(PuffWDMax, .Min = 0, .Max = 1),
        FIELD(LullWDMax, .Min = 0, .Max = 1),
        FIELD(GenCount),
        FIELD(GenPuffRatio, .Min = 0, .Max = 1),
        FIELD(GenSize),
        FIELD(GenPuffWDMin, .Min = 0, .Max = 1),
        FIELD(GenPuffWDMax, .Min = 0, .Max = 1),
        FIELD(GenLullWDMin, .Min = 0, .Max = 1),
        FIELD(GenLullWDMax, .Min = 0, .Max = 1),
        VALUE(CFastString, GenLifeTimeMin, GET(GetLifeTimeMin), SET(SetLifeTimeMin)),
        VALUE(CFastString, GenLifeTimeMax, GET(GetLifeTimeMax), SET(SetLifeTimeMax)),
        FIELD(BlendPuff, .Min = 0, .Max = 1),
        FIELD(BlendLull, .Min = 0, .Max = 1),
        FIELD(Combine2nd8th, .Min = 0, .Max = 1),
        NODE(MaterialPuff, CPlugMaterial),
        NODE(MaterialLull, CPlugMaterial),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadOldBitmapAndParams(archive))},
        {0x001, kReadOnly, RUNS(it.ReadOldBitmapAndParams(archive); DoFields(archive, it.PuffWDMax, it.PuffWDMax))},
        {0x002, kSaved, [](Self& func, CClassicArchive& archive) {
            DoFields(archive, func.MaterialPuff, func.MaterialLull);
            func.ArchiveParams(archive);
            // On reading, the second value replaces the first.
            DoFields(archive, func.PuffWDMax, func.PuffWDMax); // files hold PuffWDMax twice, and LullWDMax never
        }},
    },
};
// clang-format on

namespace {

// Rounds down rather than towards zero, so -0.25 gives 0.75 and a patch that leaves the tile on
// one side comes back on the other.
float Fraction(float value) { return value - std::floor(value); }

// Returns the strength of a patch at this age. The patch fades in over the first tenth of its life, and out over the
// last tenth.
float GetFade(float age, float life)
{
    // With a life of 1000, the ages 50 and 950 both give 0.5.
    if (age < 0.1f * life) return age / (0.1f * life);
    return age < 0.9f * life ? 1 : (life - age) / (life - 0.9f * life);
}

CPlugMaterial* MakeMaterial(const CMwNodRef<CPlugBitmap>& bitmap, bool isPuff)
{
    const CMwNodRef<CPlugShaderApply> shader = MakePuffLullShader(isPuff);
    shader->AddBitmapApply(bitmap, CPlugBitmapApply::Modulate, 0);
    return new CPlugMaterial(shader.Get());
}

} // namespace

CMwNodRef<CPlugShaderApply> MakePuffLullShader(bool isPuff)
{
    CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetVertexColor(CPlugShaderApply::CopyVertex);
    shader->SetShadowRecvGroups(0);
    shader->RenderFlags.ProjectorReceiver = false;
    shader->SetSort({ .Position = CPlugShader::Beginning, .Index = 5, .ZTest = false, .ZWrite = false });
    // For a puff, what lies behind is multiplied by 1 minus the drawn colour: a colour of 0.25
    // leaves 0.75 of it.
    shader->SetBlend(isPuff ? SPlugBlend{ EGxBlendFactor::Zero, EGxBlendFactor::OneMinusSrcColor } : kBlendAdditive);
    return shader;
}

// A distance of 0.97 becomes -0.03: the nearer copy of the point lies across the border of the
// tile.
float WrapHalf(float value) { return Fraction(value + 0.5f) - 0.5f; }

// GetWindFactor divides by this size, so it must stay above 0. The comparison also turns a NaN
// into the minimum.
void CFuncPuffLull::SetTileSizeInWorld(float size) { TileSizeInWorld = size > 0.0001f ? size : 0.0001f; }

CFastString CFuncPuffLull::GetLifeTimeMin() const { return FormatDurationHMS(GenLifeTimeMinMs); }
CFastString CFuncPuffLull::GetLifeTimeMax() const { return FormatDurationHMS(GenLifeTimeMaxMs); }
void CFuncPuffLull::SetLifeTimeMin(const CFastString& text) { ParseDurationHMS(text, &GenLifeTimeMinMs); }
void CFuncPuffLull::SetLifeTimeMax(const CFastString& text) { ParseDurationHMS(text, &GenLifeTimeMaxMs); }

void CFuncPuffLull::UpdateCells(u32 timeMs, EPatchUse use, float windAngle)
{
    constexpr double kEighth = 0.7853982;
    const double eighths = windAngle / kEighth, nearest = std::nearbyint(eighths);
    const double angles[2] = { nearest * kEighth, (nearest + (eighths >= nearest ? 1 : -1)) * kEighth };
    // The distance to the nearest eighth is at most 0.5, and is doubled to run from 0 to 1. If the
    // wind is at 1.625 eighths, the nearest is 2 and the distance 0.75. With Combine2nd8th at 0.5,
    // share is 0.25 and the second weight 0.5.
    const float share = 2 * float(std::fabs(nearest - eighths)) - (1 - Combine2nd8th);
    // Halfway between two eighths the second weight reaches 1 too, so nothing jumps when the two
    // directions swap places. A Combine2nd8th near 0 would divide by zero, and switches the second
    // patch off.
    const float weights[2] = { 1, Combine2nd8th > 0.001f ? ClampReal(share / Combine2nd8th, 0, 1) : 0 };
    for (u32 i = 0; i < 2; ++i) {
        const GmVec2 direction{ float(-std::sin(angles[i])), float(-std::cos(angles[i])) };
        for (std::vector<SPuffLullCell>* cells : { &Puffs, &Lulls })
            for (SPuffLullCell& cell : *cells) {
                // PeriodMs must not be 0. At the end of a period the patch jumps back to Start,
                // unseen because its fade is 0 there.
                const float age = float(timeMs % cell.PeriodMs), fade = GetFade(age, float(cell.PeriodMs)) * weights[i];
                const GmVec2 drifted = cell.Start + direction * (age * cell.Speed);
                const GmVec2 pos{ Fraction(drifted.x), Fraction(drifted.y) };
                if (use == kWind)
                    cell.Wind[i] = { fade, pos, cell.Radius };
                else
                    cell.Display[i] = { fade, pos * TileSizeInWorld, 2 * cell.Radius * fade * TileSizeInWorld };
            }
    }
}

float CFuncPuffLull::GetWindFactor(GmVec2 point) const
{
    const GmVec2 inTiles = point * (1 / TileSizeInWorld);
    float factor = 1;
    for (const std::vector<SPuffLullCell>* cells : { &Puffs, &Lulls })
        for (const SPuffLullCell& cell : *cells)
            for (const auto& [fade, pos, radius] : cell.Wind) {
                // Cells that UpdateCells has not yet filled have a fade and a radius of 0.
                // Skipping them avoids a division by zero.
                if (fade < 0.0001f) continue;
                const GmVec2 offset{ WrapHalf(pos.x - inTiles.x), WrapHalf(pos.y - inTiles.y) };
                const float reach = Dot(offset, offset) / (radius * radius);
                // The change falls off with the square of the distance. At half the radius reach
                // is 0.25, so a change of 0.5 gives 1.375. Patches that overlap multiply.
                if (reach <= 1) factor *= 1 + (1 - reach) * fade * cell.RelativeWindChange;
            }
    return ClampReal(factor, 1 - LullWDMax, 1 + PuffWDMax);
}

void CFuncPuffLull::ArchiveParams(CClassicArchive& archive)
{
    // The chunks 0x000, 0x001 and 0x002 all hold the fields in this order, so a change here breaks
    // existing files.
    DoFields(archive, BlendPuff, BlendLull, TileSizeInWorld, GenCount, GenPuffRatio, GenSize, GenPuffWDMin,
             GenPuffWDMax, GenLullWDMin, GenLullWDMax, GenLifeTimeMinMs, GenLifeTimeMaxMs);
}

// Old files have one bitmap for both kinds of patches.
void CFuncPuffLull::ReadOldBitmapAndParams(CClassicArchive& archive)
{
    const auto bitmap = ReadField<CMwNodRef<CPlugBitmap>>(archive);
    // The parameters follow even if there is no bitmap, and must be read before returning.
    ArchiveParams(archive);
    if (!bitmap) return;
    MaterialPuff = MakeMaterial(bitmap, true);
    MaterialLull = MakeMaterial(bitmap, false);
}
