/*
 * Maps the class ID of a block to its frame on screen, its edition mode, whether it has keys and,
 * for some kinds, the class of its own editor. The table is constant and is the only state here.
 * One function hands out a view of the whole table, the other searches that same table for a
 * single kind, so a new row reaches both without further changes. A row that leaves out the last
 * value gets 0 for it, which means that the kind names no editor class.
 */
#include "game/media_tracker/block_frames.h"

#include <algorithm>

// clang-format off
static constexpr SBlockFrame kFrames[] = {
    { ClassIdOf<CGameCtnMediaBlockText>, "FrameBlockText", true, 6 },
    { ClassIdOf<CGameCtnMediaBlockImage>, "FrameBlockImage", true, 13 },
    { ClassIdOf<CGameCtnMediaBlockCameraCustom>, "FrameBlockCameraCustom", true, 1 },
    { ClassIdOf<CGameCtnMediaBlockCameraPath>, "FrameBlockCameraPath", true, 2 },
    { ClassIdOf<CGameCtnMediaBlockTime>, "FrameBlockTime", true, 7 },
    { ClassIdOf<CGameCtnMediaBlockCameraGame>, "FrameBlockCameraGame", false, 3 },
    { ClassIdOf<CGameCtnMediaBlockFxColors>, "FrameBlockFxColors", true, 10 },
    { ClassIdOf<CGameCtnMediaBlockFxBlurDepth>, "FrameBlockFxBlurDepth", true, 11 },
    { ClassIdOf<CGameCtnMediaBlockFxBloom>, "FrameBlockFxBloom", true, 19 },
    { ClassIdOf<CGameCtnMediaBlockFxCameraMap>, "FrameBlockFxCameraMap", true, 0 },
    { ClassIdOf<CGameCtnMediaBlockSound>, "FrameBlockSound", true, 12 },
    { ClassIdOf<CGameCtnMediaBlockTransitionFade>, "FrameBlockTransitionFade", true, 8 },
    { ClassIdOf<CGameCtnMediaBlockCameraEffectShake>, "FrameBlockCameraFxShake", true, 4 },
    { ClassIdOf<CGameCtnMediaBlockMusicEffect>, "FrameBlockMusicEffect", true, 16 },
    { ClassIdOf<CGameCtnMediaBlockGhost>, "FrameBlockGhost", false, 0 },
    { ClassIdOf<CGameCtnMediaBlockUi>, "FrameBlockUiSimpleEvtsDisplay", false, 0 },
    { ClassIdOf<CGameCtnMediaBlock3dStereo>, "FrameBlock3dStereo", true, 18 },
    { ClassIdOf<CGameCtnMediaBlockDOF>, "FrameBlockDOF", true, 21 },
    { ClassIdOf<CGameCtnMediaBlockToneMapping>, "FrameBlockToneMapping", true, 22 },
    { ClassIdOf<CGameCtnMediaBlockBloomHdr>, "FrameBlockBloomHdr", true, 23 },
    { ClassIdOf<CGameCtnMediaBlockTimeSpeed>, "FrameBlockTimeSpeed", true, 24 },
    { ClassIdOf<CGameCtnMediaBlockTriangles2D>, "FrameBlockEditorTriangles", true, 20, ClassIdOf<CGameCtnMediaBlockEditorTriangles> },
    { ClassIdOf<CGameCtnMediaBlockTriangles3D>, "FrameBlockEditorTriangles", true, 20, ClassIdOf<CGameCtnMediaBlockEditorTriangles> },
    { ClassIdOf<CGameCtnMediaBlockDrovalink>, "FrameBlockDrovalink", false, 25 },
    { ClassIdOf<CGameCtnMediaBlockCameraEffectScript>, "FrameBlockCameraFxScript", true, 5 },
    { ClassIdOf<CGameCtnMediaBlockDirtyLens>, "FrameBlockDirtyLens", true, 27 },
    { ClassIdOf<CGameCtnMediaBlockCameraEffectInertialTracking>, "FrameBlockCamFxTracking", true, 0 },
    { ClassIdOf<CGameCtnMediaBlockColoringCapturable>, "FrameBlockColoringCapturable", true, 28 },
    { ClassIdOf<CGameCtnMediaBlockColoringBase>, "FrameBlockColoringBase", true, 29 },
    { ClassIdOf<CGameCtnMediaBlockFxCameraBlend>, "FrameBlockFxCameraBlend", true, 30 },
};
// clang-format on

std::span<const SBlockFrame> GetBlockFrames() { return kFrames; }

// Compares IDs for equality, so a class derived from a listed one is not found through its base
// and needs a row of its own. The 2D and 3D triangles, for example, have separate rows, though
// both give mode 20 and the same editor class.
const SBlockFrame& FindBlockFrame(u32 classId)
{
    // Static, because the function returns a reference and a plain local would be gone by then.
    // Its ClassId of 0 marks it as empty. EditionMode is no use for that, as the row of the ghost
    // block has mode 0 too.
    static constexpr SBlockFrame kNone;
    // The search stops at the first match, so a second row with the same ID would never be reached
    // from here.
    const auto* const found = std::ranges::find(kFrames, classId, &SBlockFrame::ClassId);
    return found == std::end(kFrames) ? kNone : *found;
}
