/*
 * Holds one constant table that tells editors how to name, colour and edit each kind of block, and
 * finds a row by class id. The rows are sorted by ClassId, which the binary search in
 * GetMediaBlockKind relies on. Checks at compile time guard this order and the presence of a frame
 * name, so a misplaced or incomplete row stops the build. A class without a row gets a neutral
 * fallback, which spares callers a null check.
 */
#include "game/clips/block_kinds.h"

#include <algorithm>

// clang-format off
static constexpr u32 kNone = SMediaBlockKind::kNone;
// For kinds without a panel of their own. HasKeys is false and EditionMode is 0 here, by the
// defaults of SMediaBlockPanel.
static constexpr SMediaBlockPanel kNoPanel = { "" };
// The values follow the order of the members of SMediaBlockKind, and omitted ones at the end of a
// row take their defaults. The ghost row therefore spells out kNone, because IsHidden comes after
// it. The last class id may be a base class shared by several kinds: all rows with
// CGameCtnMediaBlockCamera count as one group, so a track with a camera path also takes a custom
// camera. Both blur kinds share CGameCtnMediaBlockFxBlur in the same way. A new row goes where its
// ClassId sorts, not where its name would.
static constexpr SMediaBlockKind kKinds[] = {
    { ClassIdOf<CGameCtnMediaBlock3dStereo>, u"|MediaTrack|3dStereo", { 1, 0, 1 }, { "FrameBlock3dStereo", true, 18 }, ClassIdOf<CGameCtnMediaBlock3dStereo> },
    { ClassIdOf<CGameCtnMediaBlockTriangles>, u"|MediaTrack|BaseBlock", { 0, 0.5f, 0 }, kNoPanel },
    { ClassIdOf<CGameCtnMediaBlockTriangles2D>, u"|MediaTrack|Triangles2D", { 0, 0.5f, 0 }, { "FrameBlockEditorTriangles", true, 20, ClassIdOf<CGameCtnMediaBlockEditorTriangles> } },
    { ClassIdOf<CGameCtnMediaBlockTriangles3D>, u"|MediaTrack|Triangles3D", { 0, 0.5f, 0 }, { "FrameBlockEditorTriangles", true, 20, ClassIdOf<CGameCtnMediaBlockEditorTriangles> } },
    { ClassIdOf<CGameCtnMediaBlockUi>, u"|MediaTrack|Interface", { 1, 1, 1 }, { "FrameBlockUiSimpleEvtsDisplay" }, ClassIdOf<CGameCtnMediaBlockUi>, true },
    { ClassIdOf<CGameCtnMediaBlockFxColors>, u"|MediaTrack|Fx Colors", { 1, 0, 1 }, { "FrameBlockFxColors", true, 10 }, ClassIdOf<CGameCtnMediaBlockFxColors> },
    { ClassIdOf<CGameCtnMediaBlockFxBlurDepth>, u"|MediaTrack|Fx Blur depth", { 0.7f, 1, 0 }, { "FrameBlockFxBlurDepth", true, 11 }, ClassIdOf<CGameCtnMediaBlockFxBlur> },
    { ClassIdOf<CGameCtnMediaBlockFxBlurMotion>, u"|MediaTrack|Fx Motion blur", { 1, 1, 0 }, kNoPanel, ClassIdOf<CGameCtnMediaBlockFxBlur> },
    { ClassIdOf<CGameCtnMediaBlockFxBloom>, u"|MediaTrack|Fx bloom", { 1, 1, 0 }, { "FrameBlockFxBloom", true, 19 }, ClassIdOf<CGameCtnMediaBlockFxBloom> },
    { ClassIdOf<CGameCtnMediaBlockCameraGame>, u"|MediaTrack|Camera race", { 1, 1, 1 }, { "FrameBlockCameraGame", false, 3 }, ClassIdOf<CGameCtnMediaBlockCamera> },
    { ClassIdOf<CGameCtnMediaBlockTime>, u"|MediaBlock|Time", { 0.5f, 0.5f, 0.5f }, { "FrameBlockTime", true, 7 }, ClassIdOf<CGameCtnMediaBlockTime> },
    { ClassIdOf<CGameCtnMediaBlockCameraSimple>, u"|MediaTrack|BaseBlock", { 1, 0, 0 }, kNoPanel, ClassIdOf<CGameCtnMediaBlockCamera>, true },
    { ClassIdOf<CGameCtnMediaBlockCameraOrbital>, u"|MediaTrack|Camera orbital", { 1, 0, 0 }, kNoPanel, ClassIdOf<CGameCtnMediaBlockCamera> },
    { ClassIdOf<CGameCtnMediaBlockCameraPath>, u"|MediaTrack|Camera path", { 0, 1, 1 }, { "FrameBlockCameraPath", true, 2 }, ClassIdOf<CGameCtnMediaBlockCamera> },
    { ClassIdOf<CGameCtnMediaBlockCameraCustom>, u"|MediaTrack|Camera custom", { 1, 0, 0 }, { "FrameBlockCameraCustom", true, 1 }, ClassIdOf<CGameCtnMediaBlockCamera> },
    { ClassIdOf<CGameCtnMediaBlockCameraEffectShake>, u"|MediaTrack|Camera effect shake", { 1, 1, 0 }, { "FrameBlockCameraFxShake", true, 4 } },
    { ClassIdOf<CGameCtnMediaBlockImage>, u"|MediaTrack|Image", { 0, 0.5f, 0 }, { "FrameBlockImage", true, 13 } },
    { ClassIdOf<CGameCtnMediaBlockMusicEffect>, u"|MediaTrack|Music volume", { 0.5f, 0.5f, 0 }, { "FrameBlockMusicEffect", true, 16 }, ClassIdOf<CGameCtnMediaBlockMusicEffect> },
    { ClassIdOf<CGameCtnMediaBlockSound>, u"|MediaTrack|Sound", { 1, 1, 0 }, { "FrameBlockSound", true, 12 } },
    { ClassIdOf<CGameCtnMediaBlockText>, u"|MediaTrack|Text", { 0, 1, 0 }, { "FrameBlockText", true, 6 } },
    { ClassIdOf<CGameCtnMediaBlockTrails>, u"|MediaTrack|Trails", { 1, 1, 1 }, kNoPanel, ClassIdOf<CGameCtnMediaBlockTrails> },
    { ClassIdOf<CGameCtnMediaBlockTransitionFade>, u"|MediaTrack|Transition fade", { 0, 0, 0.5f }, { "FrameBlockTransitionFade", true, 8 } },
    { ClassIdOf<CGameCtnMediaBlockGhost>, u"|MediaTrack|Ghost", { 1, 1, 1 }, { "FrameBlockGhost" }, kNone, true },
    { ClassIdOf<CGameCtnMediaBlockDOF>, u"|MediaTrack|Depth of field", { 1, 0, 1 }, { "FrameBlockDOF", true, 21 }, ClassIdOf<CGameCtnMediaBlockDOF> },
    { ClassIdOf<CGameCtnMediaBlockToneMapping>, u"|MediaTrack|ToneMapping", { 1, 0, 1 }, { "FrameBlockToneMapping", true, 22 }, ClassIdOf<CGameCtnMediaBlockToneMapping> },
    { ClassIdOf<CGameCtnMediaBlockBloomHdr>, u"|MediaTrack|BloomHdr", { 1, 0, 1 }, { "FrameBlockBloomHdr", true, 23 }, ClassIdOf<CGameCtnMediaBlockBloomHdr> },
    { ClassIdOf<CGameCtnMediaBlockTimeSpeed>, u"|MediaBlock|TimeSpeed", { 1, 0.5f, 0.5f }, { "FrameBlockTimeSpeed", true, 24 }, ClassIdOf<CGameCtnMediaBlockTimeSpeed> },
    { ClassIdOf<CGameCtnMediaBlockDrovalink>, u"|MediaTrack|Drovalink", { 1, 1, 1 }, { "FrameBlockDrovalink", false, 25 } },
    { ClassIdOf<CGameCtnMediaBlockVehicleLight>, u"|MediaTrack|VehicleLight", { 1, 1, 1 }, kNoPanel },
    { ClassIdOf<CGameCtnMediaBlockFxCameraMap>, u"|MediaTrack|FxCameraMap", { 1, 0, 1 }, { "FrameBlockFxCameraMap", true } },
    { ClassIdOf<CGameCtnMediaBlockShoot>, u"|MediaBlock|Editing cut", { 0.75f, 0.75f, 0.75f }, kNoPanel, ClassIdOf<CGameCtnMediaBlockShoot> },
    { ClassIdOf<CGameCtnMediaBlockSkel>, u"|MediaTrack|Skeleton", { 1, 0, 0 }, kNoPanel },
    { ClassIdOf<CGameCtnMediaBlockCameraEffectScript>, u"|MediaTrack|Camera effect script", { 1, 0.5f, 1 }, { "FrameBlockCameraFxScript", true, 5 } },
    { ClassIdOf<CGameCtnMediaBlockDirtyLens>, u"|MediaTrack|Fx DirtyLens", { 1, 0, 1 }, { "FrameBlockDirtyLens", true, 27 }, ClassIdOf<CGameCtnMediaBlockDirtyLens> },
    { ClassIdOf<CGameCtnMediaBlockCameraEffectInertialTracking>, u"|MediaTrack|CamFx inertial tracking", { 1, 0.5f, 1 }, { "FrameBlockCamFxTracking", true } },
    { ClassIdOf<CGameCtnMediaBlockBulletFx_Deprecated>, u"|MediaBlock|BulletFx", { 0.5f, 0.5f, 0.5f }, kNoPanel, ClassIdOf<CGameCtnMediaBlockBulletFx_Deprecated>, true },
    { ClassIdOf<CGameCtnMediaBlockCharVis_Deprecated>, u"|MediaBlock|CharVis", { 0.5f, 0.5f, 0.5f }, kNoPanel, ClassIdOf<CGameCtnMediaBlockCharVis_Deprecated>, true },
    { ClassIdOf<CGameCtnMediaBlockColoringCapturable>, u"|MediaTrack|Coloring Pole", { 1, 1, 1 }, { "FrameBlockColoringCapturable", true, 28 } },
    { ClassIdOf<CGameCtnMediaBlockFxCameraBlend>, u"|MediaTrack|FxCameraBlend", { 1, 0, 1 }, { "FrameBlockFxCameraBlend", true, 30 }, ClassIdOf<CGameCtnMediaBlockFxCameraBlend> },
    { ClassIdOf<CGameCtnMediaBlockColoringBase>, u"|MediaTrack|Coloring Base", { 1, 1, 1 }, { "FrameBlockColoringBase", true, 29 } },
};
// clang-format on
static_assert(std::ranges::is_sorted(kKinds, {}, &SMediaBlockKind::ClassId));
// Frame is null by default, so this catches a row that leaves out its panel. Such a row has to
// pass kNoPanel instead.
static_assert(std::ranges::all_of(kKinds, [](const SMediaBlockKind& kind) { return kind.Panel.Frame; }));

// The span covers a static table and stays valid for the whole run. It includes the abstract class
// CGameCtnMediaBlockTriangles, so callers that create a block of each kind must be ready to get no
// object for that row.
std::span<const SMediaBlockKind> GetMediaBlockKinds() { return kKinds; }

const SMediaBlockKind& GetMediaBlockKind(u32 classId)
{
    // Static, because the function returns a reference to it. Its ClassId is kNone and not the id
    // that was asked for, by which a caller can tell the fallback from a real row.
    static constexpr SMediaBlockKind kOther = { kNone, u"|MediaTrack|BaseBlock", { 1, 1, 1 }, kNoPanel };
    const auto* const found = std::ranges::lower_bound(kKinds, classId, {}, &SMediaBlockKind::ClassId);
    // lower_bound gives the first row whose id is not less than classId, which need not be a
    // match. With the ids 10, 20 and 30, a search for 15 stops at 20 and a search for 40 at the
    // end, and both return kOther.
    return found != std::end(kKinds) && found->ClassId == classId ? *found : kOther;
}
