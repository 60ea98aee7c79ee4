#include "plug/character/team_hues.h"

#include "core/gm/gm.h"
#include "plug/file/block_compression.h"
#include "plug/file/file_jpg.h"
#include "plug/geometry/visuals/vertex_format.h"

#include <optional>

namespace {

// larger levels of a texture are skipped, because they would hardly change the hues
constexpr u32 kMaxTexels = 512 * 512;

// The average of colours, weighted by their saturation and brightness, so that greys do not count.
class TeamColorStats {
public:
    void Add(u32 argb, float weight)
    {
        if (weight < 0.00001f) return;
        const GmVec4 color = UnpackColor(argb);
        const GmVec3 rgb = { color.x, color.y, color.z };
        const GmVec3 hsv = GmVec3().SetHsvFromRgb({ rgb.x, rgb.y, rgb.z });
        const float strength = weight * hsv.y * hsv.z;
        m_Sum += rgb * strength;
        m_Total += strength;
    }
    float GetHue() const
    {
        if (m_Total < 0.1f) return SPlugTeamHues::kUnknown;
        const GmVec3 average = m_Sum / m_Total;
        return GmVec3().SetHsvFromRgb({ average.x, average.y, average.z }).x;
    }

private:
    GmVec3 m_Sum;
    float m_Total = 0;
};

struct SLevels {
    u32 OfColors = 0, OfMask = 0;
};

// Chooses which level of each texture is read: the largest ones that have the same size and at most kMaxTexels texels.
// Returns nothing if no level of the colours is as large as the mask.
std::optional<SLevels> ChooseLevels(const SPlugImgLayout& colors, const SPlugImgLayout& mask)
{
    if (colors.Height * mask.Width != mask.Height * colors.Width) return {};
    SLevels levels;
    const auto side = [&](u32 whole) { return std::max(whole >> levels.OfColors, 1u); };
    while (side(colors.Width) > std::max(mask.Width, 1u)) ++levels.OfColors;
    if (side(colors.Width) != mask.Width || side(colors.Height) != mask.Height) return {};
    for (; side(colors.Width) * side(colors.Height) > kMaxTexels; ++levels.OfColors) ++levels.OfMask;
    return levels;
}

bool Decode(const CPlugFileImg& image, u32 level, CPlugFileImg& texels)
{
    if (image.IsKindOf(ClassIdOf<CPlugFileJpg>)) {
        if (!DecodeToBgra(image, texels)) return false;
        texels.BuildMips(); // needed because a JPEG file only holds the largest level
        texels.DropLargestMips(level);
    } else if (!BytesPerBlockOrZero(image.Layout().Format) || !DecodeLevelToBgra(image, level, texels)) {
        return false;
    }
    if (texels.IsTopFirst) texels.SwitchRowOrder();
    return true;
}

} // namespace

SPlugTeamHues ComputeTeamHues(const CPlugFileImg& teamMask, const CPlugFileImg& diffuse, const CPlugFileImg& energy)
{
    const SPlugImgLayout &size = diffuse.Layout(), &other = energy.Layout();
    if (size.Width != other.Width || size.Height != other.Height || size.Depth != other.Depth) return {};
    const std::optional<SLevels> levels = ChooseLevels(size, teamMask.Layout());
    CPlugFileImg weights, colors, glow;
    if (!levels || !Decode(teamMask, levels->OfMask, weights) || !Decode(diffuse, levels->OfColors, colors) ||
        !Decode(energy, levels->OfColors, glow))
        return {};

    TeamColorStats ofEnergy, ofTeam;
    for (u32 y = 0; y < weights.Layout().Height; ++y)
        for (u32 x = 0; x < weights.Layout().Width; ++x) {
            ofEnergy.Add(glow.GetPixel(x, y), 1);
            ofTeam.Add(colors.GetPixel(x, y), float(u8(weights.GetPixel(x, y))) / 255);
        }
    return { ofEnergy.GetHue(), ofTeam.GetHue() };
}
