#include "game/clips/block_kinds.h"

#include <algorithm>

// clang-format off
static constexpr u32 kNone = SMediaBlockKind::kNone;
static constexpr SMediaBlockKind kKinds[] = {
    { ClassIdOf<CGameCtnMediaBlock3dStereo>, u"|MediaTrack|3dStereo", { 1, 0, 1 }, ClassIdOf<CGameCtnMediaBlock3dStereo> },
    { ClassIdOf<CGameCtnMediaBlockTriangles>, u"|MediaTrack|BaseBlock", { 0, 0.5f, 0 } },
    { ClassIdOf<CGameCtnMediaBlockTriangles2D>, u"|MediaTrack|Triangles2D", { 0, 0.5f, 0 } },
    { ClassIdOf<CGameCtnMediaBlockTriangles3D>, u"|MediaTrack|Triangles3D", { 0, 0.5f, 0 } },
    { ClassIdOf<CGameCtnMediaBlockUi>, u"|MediaTrack|Interface", { 1, 1, 1 }, ClassIdOf<CGameCtnMediaBlockUi>, true },
    { ClassIdOf<CGameCtnMediaBlockFxColors>, u"|MediaTrack|Fx Colors", { 1, 0, 1 }, ClassIdOf<CGameCtnMediaBlockFxColors> },
    { ClassIdOf<CGameCtnMediaBlockFxBlurDepth>, u"|MediaTrack|Fx Blur depth", { 0.7f, 1, 0 }, ClassIdOf<CGameCtnMediaBlockFxBlur> },
    { ClassIdOf<CGameCtnMediaBlockFxBlurMotion>, u"|MediaTrack|Fx Motion blur", { 1, 1, 0 }, ClassIdOf<CGameCtnMediaBlockFxBlur> },
    { ClassIdOf<CGameCtnMediaBlockFxBloom>, u"|MediaTrack|Fx bloom", { 1, 1, 0 }, ClassIdOf<CGameCtnMediaBlockFxBloom> },
    { ClassIdOf<CGameCtnMediaBlockCameraGame>, u"|MediaTrack|Camera race", { 1, 1, 1 }, ClassIdOf<CGameCtnMediaBlockCamera> },
    { ClassIdOf<CGameCtnMediaBlockTime>, u"|MediaBlock|Time", { 0.5f, 0.5f, 0.5f }, ClassIdOf<CGameCtnMediaBlockTime> },
    { ClassIdOf<CGameCtnMediaBlockCameraSimple>, u"|MediaTrack|BaseBlock", { 1, 0, 0 }, ClassIdOf<CGameCtnMediaBlockCamera>, true },
    { ClassIdOf<CGameCtnMediaBlockCameraOrbital>, u"|MediaTrack|Camera orbital", { 1, 0, 0 }, ClassIdOf<CGameCtnMediaBlockCamera> },
    { ClassIdOf<CGameCtnMediaBlockCameraPath>, u"|MediaTrack|Camera path", { 0, 1, 1 }, ClassIdOf<CGameCtnMediaBlockCamera> },
    { ClassIdOf<CGameCtnMediaBlockCameraCustom>, u"|MediaTrack|Camera custom", { 1, 0, 0 }, ClassIdOf<CGameCtnMediaBlockCamera> },
    { ClassIdOf<CGameCtnMediaBlockCameraEffectShake>, u"|MediaTrack|Camera effect shake", { 1, 1, 0 } },
    { ClassIdOf<CGameCtnMediaBlockImage>, u"|MediaTrack|Image", { 0, 0.5f, 0 } },
    { ClassIdOf<CGameCtnMediaBlockMusicEffect>, u"|MediaTrack|Music volume", { 0.5f, 0.5f, 0 }, ClassIdOf<CGameCtnMediaBlockMusicEffect> },
    { ClassIdOf<CGameCtnMediaBlockSound>, u"|MediaTrack|Sound", { 1, 1, 0 } },
    { ClassIdOf<CGameCtnMediaBlockText>, u"|MediaTrack|Text", { 0, 1, 0 } },
    { ClassIdOf<CGameCtnMediaBlockTrails>, u"|MediaTrack|Trails", { 1, 1, 1 }, ClassIdOf<CGameCtnMediaBlockTrails> },
    { ClassIdOf<CGameCtnMediaBlockTransitionFade>, u"|MediaTrack|Transition fade", { 0, 0, 0.5f } },
    { ClassIdOf<CGameCtnMediaBlockGhost>, u"|MediaTrack|Ghost", { 1, 1, 1 }, kNone, true },
    { ClassIdOf<CGameCtnMediaBlockDOF>, u"|MediaTrack|Depth of field", { 1, 0, 1 }, ClassIdOf<CGameCtnMediaBlockDOF> },
    { ClassIdOf<CGameCtnMediaBlockToneMapping>, u"|MediaTrack|ToneMapping", { 1, 0, 1 }, ClassIdOf<CGameCtnMediaBlockToneMapping> },
    { ClassIdOf<CGameCtnMediaBlockBloomHdr>, u"|MediaTrack|BloomHdr", { 1, 0, 1 }, ClassIdOf<CGameCtnMediaBlockBloomHdr> },
    { ClassIdOf<CGameCtnMediaBlockTimeSpeed>, u"|MediaBlock|TimeSpeed", { 1, 0.5f, 0.5f }, ClassIdOf<CGameCtnMediaBlockTimeSpeed> },
    { ClassIdOf<CGameCtnMediaBlockDrovalink>, u"|MediaTrack|Drovalink", { 1, 1, 1 } },
    { ClassIdOf<CGameCtnMediaBlockVehicleLight>, u"|MediaTrack|VehicleLight", { 1, 1, 1 } },
    { ClassIdOf<CGameCtnMediaBlockFxCameraMap>, u"|MediaTrack|FxCameraMap", { 1, 0, 1 } },
    { ClassIdOf<CGameCtnMediaBlockShoot>, u"|MediaBlock|Editing cut", { 0.75f, 0.75f, 0.75f }, ClassIdOf<CGameCtnMediaBlockShoot> },
    { ClassIdOf<CGameCtnMediaBlockSkel>, u"|MediaTrack|Skeleton", { 1, 0, 0 } },
    { ClassIdOf<CGameCtnMediaBlockCameraEffectScript>, u"|MediaTrack|Camera effect script", { 1, 0.5f, 1 } },
    { ClassIdOf<CGameCtnMediaBlockDirtyLens>, u"|MediaTrack|Fx DirtyLens", { 1, 0, 1 }, ClassIdOf<CGameCtnMediaBlockDirtyLens> },
    { ClassIdOf<CGameCtnMediaBlockCameraEffectInertialTracking>, u"|MediaTrack|CamFx inertial tracking", { 1, 0.5f, 1 } },
    { ClassIdOf<CGameCtnMediaBlockBulletFx_Deprecated>, u"|MediaBlock|BulletFx", { 0.5f, 0.5f, 0.5f }, ClassIdOf<CGameCtnMediaBlockBulletFx_Deprecated>, true },
    { ClassIdOf<CGameCtnMediaBlockCharVis_Deprecated>, u"|MediaBlock|CharVis", { 0.5f, 0.5f, 0.5f }, ClassIdOf<CGameCtnMediaBlockCharVis_Deprecated>, true },
    { ClassIdOf<CGameCtnMediaBlockColoringCapturable>, u"|MediaTrack|Coloring Pole", { 1, 1, 1 } },
    { ClassIdOf<CGameCtnMediaBlockFxCameraBlend>, u"|MediaTrack|FxCameraBlend", { 1, 0, 1 }, ClassIdOf<CGameCtnMediaBlockFxCameraBlend> },
    { ClassIdOf<CGameCtnMediaBlockColoringBase>, u"|MediaTrack|Coloring Base", { 1, 1, 1 } },
};
// clang-format on
static_assert(std::ranges::is_sorted(kKinds, {}, &SMediaBlockKind::ClassId));

std::span<const SMediaBlockKind> GetMediaBlockKinds() { return kKinds; }

const SMediaBlockKind& GetMediaBlockKind(u32 classId)
{
    static constexpr SMediaBlockKind kOther = { kNone, u"|MediaTrack|BaseBlock", { 1, 1, 1 } };
    const auto* const found = std::ranges::lower_bound(kKinds, classId, {}, &SMediaBlockKind::ClassId);
    return found != std::end(kKinds) && found->ClassId == classId ? *found : kOther;
}
