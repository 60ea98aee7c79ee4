#pragma once

#include "game/clips/blocks/bloom_hdr.h"
#include "game/clips/blocks/camera_blend.h"
#include "game/clips/blocks/coloring.h"
#include "game/clips/blocks/depth_of_field.h"
#include "game/clips/blocks/fade.h"
#include "game/clips/blocks/fx_bloom.h"
#include "game/clips/blocks/fx_blur.h"
#include "game/clips/blocks/fx_colors.h"
#include "game/clips/blocks/music_effect.h"
#include "game/clips/blocks/screen_block.h"
#include "game/clips/blocks/sound.h"
#include "game/clips/blocks/stereo.h"
#include "game/clips/blocks/time.h"
#include "game/clips/blocks/tone_mapping.h"
#include "game/clips/cameras/camera_custom.h"
#include "game/clips/cameras/camera_path.h"
#include "game/clips/cameras/effect_script.h"
#include "game/clips/cameras/effect_shake.h"
#include "game/media_tracker/editor.h"

// Values of keys that the user edits. Each kind of block that is edited in this way has a record, and the screen shows
// the members of these records. The record of the selected block is loaded when the selection or the time changes. If a
// key is selected, it gets the record when a member is written, because the same click may select another key. It also
// gets the record in each frame, because flying a camera changes the record, too.
class CEditedValues : public CMwNod {
    MW_PART(CEditedValues, CGameCtnZizuzUzeveda)

    explicit CEditedValues(CGameCtnZizuzUzeveda& editor) : Editor(editor) {}
    // Load, LoadKey and StoreKey do nothing for blocks that have no record here.
    void Load(CGameCtnMediaBlock& block, float time);
    void LoadKey(CGameCtnMediaBlock& block, u32 key);
    // Returns whether the key has changed.
    bool StoreKey(CGameCtnMediaBlock& block, u32 key) const;

    CGameCtnZizuzUzeveda& Editor;
    SMediaCustomKey CamCustom;
    SMediaPathKey CamPath;
    SMediaShakeKey Shake;
    SMediaScriptKey Script;
    CControlEffectSimi::SValue Text, Image;
    SMediaTimeKey Time;
    SMediaTimeSpeedKey TimeSpeed;
    SMediaFadeKey Fade;
    SMediaColorsKey Colors;
    SMediaBlurKey Blur;
    SMediaBloomKey Bloom;
    SMediaSoundKey Sound;
    SMediaVolumesKey Volumes;
    SMediaStereoKey Stereo;
    SMediaFocusKey Focus;
    SMediaToneKey Tone;
    SMediaBloomHdrKey BloomHdr;
    SMediaDirtyLensKey Dirt;
    SMediaCapturePoleColoringKey CapturePoleColoring;
    SMediaMapBaseColoringKey MapBaseColoring;
    SMediaCameraBlendKey CameraBlend;
};
