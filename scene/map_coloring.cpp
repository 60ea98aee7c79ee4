/*
 * Keeps a hue, an intensity and an emblem for each base and each capturable zone, and passes them
 * on for drawing. Init sets the sizes of the lists. In each frame BeginFrame resets the states,
 * others then set them, and UpdateVis copies them: bases go to the lighting groups of the default
 * zone, capturables to the constants of their mobils. SetEmblems numbers the sprites of an atlas,
 * and EmblemIndex finds its picture by that number.
 */
#include "scene/map_coloring.h"

#include "core/archive_fields.h"
#include "hms/item.h"
#include "hms/zone.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_atlas.h"
#include "scene/objects/mobil.h"
#include "scene/scene.h"
#include "system/fid.h"

#include <algorithm>
#include <optional>

MW_CLASS_TABLE(CSceneMgrMapColoring) = {
    .ClassId = 0x0A08E000,
    .Factory = MwNew<CSceneMgrMapColoring>,
};

// At rest a base has full intensity, but a capturable zone has none.
static constexpr SSceneMapColoringState kBase = { .Intensity = 1 }, kCapturable;
static constexpr float kHues[] = { 1 / 3.f, 2 / 3.f,  1 / 6.f,  1 / 2.f, 5 / 6.f,   0,         1,        1 / 12.f,
                                   1 / 4.f, 5 / 12.f, 7 / 12.f, 3 / 4.f, 11 / 12.f, 11 / 12.f, 11 / 12.f };

void CSceneMgrMapColoring::Init(u32 baseCount, std::span<CSceneMobil* const> capturables)
{
    BaseStates.assign(baseCount, kBase);
    CapturableStates.assign(capturables.size(), kCapturable);
    m_CapturableMobils.assign(capturables.begin(), capturables.end());
}

void CSceneMgrMapColoring::ResetStates()
{
    std::ranges::fill(BaseStates, kBase);
    std::ranges::fill(CapturableStates, kCapturable);
}

static void AssignHues(std::span<SSceneMapColoringState> states)
{
    // The 15 hues repeat: base 16 gets kHues[1], which is 2/3. The whole state is replaced, so
    // emblem and mirroring go back to their defaults; set those afterwards.
    for (size_t i = 0; i < states.size(); ++i) states[i] = { kHues[i % std::size(kHues)], 1 };
}

void CSceneMgrMapColoring::AssignHuesToBases() { AssignHues(BaseStates); }

void CSceneMgrMapColoring::AssignDefaultHues()
{
    AssignHuesToBases();
    AssignHues(CapturableStates);
}

void CSceneMgrMapColoring::SetEmblems(std::span<CSystemFid* const> files)
{
    // The same files in the same order cost no new atlas, so this may be called often. The list is
    // stored before the atlas is built, so a failed build is not tried again until the list
    // changes.
    if (std::ranges::equal(files, m_EmblemFiles, {}, {}, &CMwNodRef<CSystemFid>::Get)) return;
    m_EmblemFiles.assign(files.begin(), files.end());
    if (!EmblemBitmap) EmblemBitmap = new CPlugBitmap;
    if (!BuildBitmapAtlasFromFiles(*EmblemBitmap, files)) return;
    u32 index = 0;
    // The position of a sprite becomes the id that FindEmblem looks up.
    for (CPlugBitmapAtlas::SSprite& sprite : EmblemBitmap->Atlas->Sprites) sprite.Id = CMwId::FromNumber(index++);
}

SSceneMapColoringState CSceneMgrMapColoring::LerpState(const SSceneMapColoringState& a, const SSceneMapColoringState& b,
                                                       float t)
{
    // An index and a switch cannot be blended, so both come from `a`, even at t = 1. The hue moves
    // straight between the numbers, not around the colour circle: halfway from 11/12 to 1/12 it is
    // 1/2. t is not clamped.
    return { a.Hue + (b.Hue - a.Hue) * t, a.Intensity + (b.Intensity - a.Intensity) * t, a.EmblemIndex, a.Mirror };
}

void CSceneMgrMapColoring::ArchiveState(SSceneMapColoringState& state, CClassicArchive& archive)
{
    // Mirror is stored as bit 0 of a byte; other bits are ignored on reading.
    u8 switches = state.Mirror;
    DoFields(archive, state.Hue, state.Intensity, state.EmblemIndex, switches);
    state.Mirror = switches & 1;
}

// Returns the scale and the offset that lead from coordinates in an emblem to those in the whole bitmap, or nothing if
// the bitmap lacks the emblem.
static std::optional<std::array<float, 4>> FindEmblem(const CPlugBitmap* bitmap, u32 emblem)
{
    const CPlugBitmapAtlas* const atlas = bitmap && bitmap->Image ? bitmap->Atlas.Get() : nullptr;
    const s32 index = atlas ? atlas->FindSpriteIndex(CMwId::FromNumber(emblem)) : -1;
    if (index < 0) return {};
    const SPlugImgLayout& image = bitmap->Image->Layout();
    const GmRect rect =
        CPlugBitmapAtlas::GetSpriteUVRect(atlas->Sprites[size_t(index)], { float(image.Width), float(image.Height) });
    // An emblem that fills the right half of the bitmap gives { 0.5, 1, 0.5, 0 }.
    return { { rect.GetSize().x, rect.GetSize().y, rect.XMin, rect.YMin } };
}

static void ShowState(CHmsSolidVisCst_Static& constants, const SSceneMapColoringState& state,
                      const CPlugBitmap* emblems)
{
    constants.SetSceneValue(state.Hue);
    // The last component runs against the intensity: 0.75 is stored as 0.25.
    constants.GetOrAddConstant(EGpuConstant::BoPoleEnergyTcSxyTzw)[0] = { 1, 1, 0, 1 - state.Intensity };
    const auto emblem = FindEmblem(emblems, state.EmblemIndex);
    // Without an emblem, a constant that was never set stays absent, while an existing one keeps
    // its last coordinates.
    if (!emblem && constants.FindConstant(EGpuConstant::BoPoleEmblemTcSxyTzw).empty()) return;
    GmVec4& shown = constants.GetOrAddConstant(EGpuConstant::BoPoleEmblemTcSxyTzw)[0];
    if (emblem) shown = { (*emblem)[0], (*emblem)[1], (*emblem)[2], (*emblem)[3] };
    // The sign is set, not multiplied, because x may still hold the value of the frame before.
    // Multiplying by -1 would turn a kept emblem around in each frame.
    shown.x = std::copysign(shown.x, state.Mirror ? -1.f : 1.f);
}

void CSceneMgrMapColoring::UpdateVis()
{
    if (CHmsZone* const zone = GetScene()->GetDefaultZone()) {
        // Groups[0] is for what belongs to no base; group i shows BaseStates[i - 1].
        SHmsLightingState& shown = zone->LightingState;
        if (const auto emblem = FindEmblem(EmblemBitmap.Get(), 0)) shown.Groups[0].EmblemAtlasCoords = *emblem;
        // GroupCount can exceed the room in Groups, so both limit the loop. The added 1 makes up
        // for group 0: with 17 bases and a GroupCount of 4, groups 1 to 3 show bases 0 to 2, and
        // later groups stay as they were.
        const size_t count = std::min<size_t>({ shown.GroupCount, shown.Groups.size(), BaseStates.size() + 1 });
        for (size_t i = 1; i < count; ++i) {
            const SSceneMapColoringState& state = BaseStates[i - 1];
            SHmsLightingState::SMapBaseLook& group = shown.Groups[i];
            group.Hue = state.Hue;
            group.Intensity = state.Intensity;
            if (const auto emblem = FindEmblem(EmblemBitmap.Get(), state.EmblemIndex))
                group.EmblemAtlasCoords = *emblem;
        }
    }
    // A state belongs to the mobil with the same index. Mobils that are gone or have no corpora
    // are skipped, since the look is set on the first corpus.
    for (size_t i = 0; i < std::min(m_CapturableMobils.size(), CapturableStates.size()); ++i)
        if (const CSceneMobil* mobil = m_CapturableMobils[i].Get(); mobil && !mobil->Item->GetCorpora().empty())
            ShowState(mobil->Item->GetCorpora()[0]->GetVisCst(), CapturableStates[i], EmblemBitmap.Get());
}
