/*
 * Offers the values being edited as named members of the editor and moves them between blocks and
 * the records of CEditedValues. The macros build the members: reading one converts the field for
 * showing, and setting one converts the value back, stores it in the record and calls the editor's
 * StoreValues. kRecords links each supported class of block with its record, and Load, LoadKey and
 * StoreKey go through that table. A block of another class is left alone. A new kind of value
 * therefore needs members in the first table and a row in the second.
 */
#include "game/media_tracker/edited_values.h"

#include "game/clips/blocks/image.h"
#include "game/clips/blocks/text.h"

#include <algorithm>

namespace {

// Conversions between a field of a record and the member that shows it: `Read` for showing, `Write` for storing.
struct SPlain {
    template <class T> static T Read(const T& field) { return field; }
    template <class T> static T Write(const T& value) { return value; }
};
struct SAngle { // shown in degrees
    static float Read(float radians) { return radians * 180 / kPi; }
    // The inverse of Read: 90 degrees are stored as about 1.571 and shown as 90 again, apart from
    // rounding.
    static float Write(float degrees) { return degrees * kPi / 180; }
};
struct SPathAngle : SAngle {
    // Found and called by Finish. The orientation of the camera path has to follow its angles
    // before the values are stored.
    static void After(CEditedValues& values) { values.CamPath.UpdateOrientation(); }
};
// Limits both directions to 1 to 175 degrees. Entering 200 stores 175, and a stored 0 is shown as
// 1 but isn't changed by that.
struct SFov {
    static float Read(float degrees) { return ClampReal(degrees, 1, 175); }
    static float Write(float degrees) { return Read(degrees); }
};
// Only storing has a lower limit: 0.05 becomes 0.2. Read comes from SPlain, so a smaller distance
// from a loaded block is shown as it is.
struct SNearZ : SPlain {
    static float Write(float distance) { return std::max(distance, 0.2f); }
};
// Limits what is stored, so 1.5 becomes 1 and -0.2 becomes 0.
struct SUnit : SPlain {
    static float Write(float value) { return ClampReal(value, 0, 1); }
};
// A weight of zero, or closer to it than 0.00001, is stored as 1. Others stay as they are,
// including negative ones such as -0.5.
struct SWeight : SPlain {
    static float Write(float value) { return std::fabs(value) < 0.00001f ? 1 : value; }
};
// The record holds 16 bits but the member shows 32, so indices up to 65535 come back unchanged.
struct SEmblem {
    static u32 Read(u16 index) { return index; }
    static u16 Write(u32 index) { return u16(index); }
};

// Runs after a member has been set. A conversion without After skips that step at compile time.
// After must come before StoreValues, so that what it updates is stored too.
template <class Conversion> void Finish(CEditedValues& values)
{
    if constexpr (requires { Conversion::After(values); }) Conversion::After(values);
    values.Editor.StoreValues();
}
// The type of a member is what Read returns, which may differ from the type of the field: SEmblem
// shows a u16 as u32.
template <class Conversion, class Field> using CShown = decltype(Conversion::Read(std::declval<const Field&>()));

} // namespace

// clang-format off
#define SHOWN(field, Conversion) CShown<Conversion, decltype(std::declval<Self&>().field)>
// Builds one row of the table. The setter reads `value` as the shown type, so it must point to
// exactly that type, which ParamKind declares beside it. Further arguments are placed in the
// middle of the initializer and must therefore end with a comma, as in `.Min = 0, .Max = 100,`.
#define EDITED(name, field, Conversion, ...) \
    { .Owner = &ClassInfo, .Name = #name, .Type = ParamKind<SHOWN(field, Conversion)>, .Enum = EnumOrNull<SHOWN(field, Conversion)>, __VA_ARGS__ \
      .Get = { [](CMwNod& nod, SMwParamValue& out) { out.Store(Conversion::Read(static_cast<Self&>(nod).field)); }, \
               ParamKind<SHOWN(field, Conversion)> }, \
      .Set = { [](CMwNod& nod, const void* value) { \
                   auto& it = static_cast<Self&>(nod); \
                   it.field = Conversion::Write(*static_cast<const SHOWN(field, Conversion)*>(value)); \
                   Finish<Conversion>(it); \
               }, ParamKind<SHOWN(field, Conversion)> } }
// Shared by texts and images. Of these fields only the depth is limited when stored, to 0 to 1.
#define PLACED(name, record) \
    EDITED(name##PosX, record.Pos.x, SPlain), EDITED(name##PosY, record.Pos.y, SPlain), EDITED(name##Rot, record.Rot, SAngle), \
    EDITED(name##ScaleX, record.Scale.x, SPlain), EDITED(name##ScaleY, record.Scale.y, SPlain), \
    EDITED(name##Depth, record.Depth, SUnit), EDITED(name##Opacity, record.Opacity, SPlain)
// The axis stands between prefix and suffix: CamPos and CamPath give CamPosXCamPath. The suffix
// may be empty, so that DofTargetPos gives DofTargetPosX.
#define VECTOR(prefix, suffix, field) \
    EDITED(prefix##X##suffix, field.x, SPlain), EDITED(prefix##Y##suffix, field.y, SPlain), EDITED(prefix##Z##suffix, field.z, SPlain)
// `AngleOf` is the conversion for the three angles. Camera paths need SPathAngle, which also
// updates their orientation, while custom cameras use plain SAngle.
#define CAMERA(suffix, record, AngleOf) \
    VECTOR(CamPos, suffix, record.Value.Pos), \
    EDITED(CamPitch##suffix, record.Value.Pitch, AngleOf), EDITED(CamYaw##suffix, record.Value.Yaw, AngleOf), \
    EDITED(CamRoll##suffix, record.Value.Roll, AngleOf), EDITED(CamFov##suffix, record.Value.Fov, SFov), \
    EDITED(CamNearZ##suffix, record.Value.NearZ, SNearZ), VECTOR(CamTargetPos, suffix, record.Value.TargetPos), \
    EDITED(CamIsAnchorVisible##suffix, record.IsAnchorVisible, SPlain), \
    EDITED(CamUseAnchorOrientation##suffix, record.UseAnchorOrientation, SPlain)
// Used twice, with an empty suffix for Colors and with F for FarColors, which gives FxColorsHue
// and FxColorsHueF. The limits of -1 and 1 only describe the member: the setter stores the value
// as given.
#define COLORS(suffix, record) \
    EDITED(FxColorsInverseRGB##suffix, record.InverseRGB, SPlain), EDITED(FxColorsHue##suffix, record.Hue, SPlain), \
    EDITED(FxColorsSaturation##suffix, record.Saturation, SPlain, .Min = -1, .Max = 1,), \
    EDITED(FxColorsBrightness##suffix, record.Brightness, SPlain, .Min = -1, .Max = 1,), \
    EDITED(FxColorsContrast##suffix, record.Contrast, SPlain, .Min = -1, .Max = 1,), EDITED(FxColorsModulateR##suffix, record.Modulate.r, SPlain), \
    EDITED(FxColorsModulateG##suffix, record.Modulate.g, SPlain), EDITED(FxColorsModulateB##suffix, record.Modulate.b, SPlain)

// The lambda leads from the editor to its CEditedValues, the object on which the getters and
// setters work.
MW_PART_TABLE(CEditedValues, [](CGameCtnZizuzUzeveda& editor) { return editor.Values.get(); }) = { 0x100, {
    PLACED(Text, Text),
    PLACED(Image, Image),
    EDITED(CamInterpCamCustom, CamCustom.Interp, SPlain),
    CAMERA(CamCustom, CamCustom, SAngle),
    VECTOR(CamLeftTangent, CamCustom, CamCustom.LeftTangent.Pos),
    VECTOR(CamRightTangent, CamCustom, CamCustom.RightTangent.Pos),
    CAMERA(CamPath, CamPath, SPathAngle),
    EDITED(CamWeightCamPath, CamPath.Weight, SWeight),
    EDITED(CamFxShakeIntensity, Shake.Intensity, SPlain),
    EDITED(CamFxShakeSpeed, Shake.Speed, SPlain),
    EDITED(CamFxScriptA, Script.A, SPlain),
    EDITED(CamFxScriptB, Script.B, SPlain),
    EDITED(CamFxScriptC, Script.C, SPlain),
    EDITED(TimeValue, Time.TimeValue, SPlain),
    EDITED(TimeTangent, Time.TimeTangent, SPlain),
    EDITED(TimeSpeedValue, TimeSpeed.Speed, SPlain),
    EDITED(FxColorsFxIntensity, Colors.Intensity, SPlain),
    COLORS(, Colors.Colors),
    EDITED(FxColorsIntensityF, Colors.FarIntensity, SPlain),
    COLORS(F, Colors.FarColors),
    EDITED(FxColorsZ_Near, Colors.FarStartZ, SPlain),
    EDITED(FxColorsZ_Far, Colors.FarStopZ, SPlain),
    EDITED(FxBlurDepthLensSize, Blur.LensSize, SPlain),
    EDITED(FxBlurDepthForceZ, Blur.ForceZ, SPlain),
    EDITED(FxBlurDepthFocusZ, Blur.FocusZ, SPlain),
    EDITED(FxBloomFxIntensity, Bloom.Intensity, SPlain),
    EDITED(FxBloomSensitivity, Bloom.Sensitivity, SPlain),
    EDITED(SoundVolume, Sound.Volume, SPlain),
    EDITED(SoundPan, Sound.Pan, SPlain),
    EDITED(SoundPos, Sound.Position, SPlain),
    EDITED(MusicVolume, Volumes.MusicVolume, SPlain),
    EDITED(GlobalSoundVolume, Volumes.GlobalSoundVolume, SPlain),
    EDITED(TransFadeOpacity, Fade.Opacity, SPlain),
    EDITED(StereoSepUpToMax, Stereo.Separation, SPlain),
    EDITED(StereoScreenDist, Stereo.ScreenDist, SPlain, .Min = 0, .Max = 100,),
    EDITED(DofFocusZ, Focus.FocusZ, SPlain, .Min = 0, .Max = 100,),
    EDITED(DofLensSize, Focus.LensSize, SPlain),
    VECTOR(DofTargetPos, , Focus.TargetPos),
    EDITED(ToneMapExposure, Tone.Exposure, SPlain),
    EDITED(ToneMapMaxHDR, Tone.MaxHDR, SPlain),
    EDITED(ToneMapLightTrailScale, Tone.LightTrailScale, SPlain),
    EDITED(ToneMapFilmCurve, Tone.FilmCurve, SPlain),
    EDITED(BloomHdrBloomIntensity, BloomHdr.Intensity, SPlain),
    EDITED(BloomHdrStreaksIntensity, BloomHdr.StreaksIntensity, SPlain),
    EDITED(BloomHdrStreaksAttenuation, BloomHdr.StreaksAttenuation, SPlain),
    EDITED(DirtyLensIntensity, Dirt.Intensity, SPlain),
    EDITED(ColoringCapturableHue, CapturePoleColoring.State.Hue, SPlain),
    EDITED(ColoringCapturableGauge, CapturePoleColoring.State.Intensity, SPlain),
    EDITED(ColoringCapturableEmblemIndex, CapturePoleColoring.State.EmblemIndex, SEmblem),
    EDITED(ColoringCapturableEmblemBlink, CapturePoleColoring.State.Mirror, SPlain),
    EDITED(ColoringBaseHue, MapBaseColoring.State.Hue, SPlain),
    EDITED(ColoringBaseIntensity, MapBaseColoring.State.Intensity, SPlain),
    EDITED(FxCameraBlendCaptureWeight, CameraBlend.Intensity, SPlain),
} };
// clang-format on

namespace {

// Functions for one class of block. They cast the block without a test, so they may only be called
// with a block of the class in ClassId, which FindRecord ensures.
struct SRecordKind {
    u32 ClassId;
    void (*Load)(CEditedValues& values, CGameCtnMediaBlock& block, float time);
    void (*LoadKey)(CEditedValues& values, CGameCtnMediaBlock& block, u32 key);
    bool (*StoreKey)(const CEditedValues& values, CGameCtnMediaBlock& block, u32 key);
};

// For blocks whose keys have the same type as the record, so that a key can be copied as a whole.
template <class Block, auto Record>
constexpr SRecordKind kKeyed = {
    ClassIdOf<Block>,
    [](CEditedValues& values, CGameCtnMediaBlock& block, float time) {
        values.*Record = static_cast<Block&>(block).GetKeyAt(time);
    },
    [](CEditedValues& values, CGameCtnMediaBlock& block, u32 key) {
        values.*Record = static_cast<Block&>(block).Keys.Keys[key];
    },
    [](const CEditedValues& values, CGameCtnMediaBlock& block, u32 index) {
        auto& key = static_cast<Block&>(block).Keys.Keys[index];
        auto value = values.*Record;
        // The record may have been loaded for a time between keys, but storing must not move the
        // key. If the key is at 2 and the record says 2.4, the copy gets 2. The comparison then
        // depends on the other values alone.
        value.Time = key.Time;
        if (value == key) return false;
        key = value;
        // Reached only after a real change. An equal value has returned false above and leaves the
        // block untouched.
        block.OnKeysChanged();
        return true;
    },
};

// For texts and images, whose keys belong to the block's effect. Only the key's Value is compared
// and replaced, so there is no time to preserve as in kKeyed.
template <class Block, auto Record>
constexpr SRecordKind kOnScreen = {
    ClassIdOf<Block>,
    [](CEditedValues& values, CGameCtnMediaBlock& block, float time) {
        // Sample also reports the span of keys it used, which isn't needed here.
        SKeySpan span;
        values.*Record = static_cast<Block&>(block).GetEffect().Sample(time, &span);
    },
    [](CEditedValues& values, CGameCtnMediaBlock& block, u32 key) {
        values.*Record = static_cast<Block&>(block).GetEffect().Keys.Keys[key].Value;
    },
    [](const CEditedValues& values, CGameCtnMediaBlock& block, u32 index) {
        auto& value = static_cast<Block&>(block).GetEffect().Keys.Keys[index].Value;
        if (value == values.*Record) return false;
        value = values.*Record;
        return true;
    },
};

using V = CEditedValues;
// The member pointer in each row must name the record that fits the block's keys. The search takes
// the first row with the class, so each class should appear once.
constexpr SRecordKind kRecords[] = {
    kKeyed<CGameCtnMediaBlockCameraCustom, &V::CamCustom>,
    kKeyed<CGameCtnMediaBlockCameraPath, &V::CamPath>,
    kKeyed<CGameCtnMediaBlockCameraEffectShake, &V::Shake>,
    kKeyed<CGameCtnMediaBlockCameraEffectScript, &V::Script>,
    kOnScreen<CGameCtnMediaBlockText, &V::Text>,
    kOnScreen<CGameCtnMediaBlockImage, &V::Image>,
    kKeyed<CGameCtnMediaBlockTime, &V::Time>,
    kKeyed<CGameCtnMediaBlockTimeSpeed, &V::TimeSpeed>,
    kKeyed<CGameCtnMediaBlockTransitionFade, &V::Fade>,
    kKeyed<CGameCtnMediaBlockFxColors, &V::Colors>,
    kKeyed<CGameCtnMediaBlockFxBlurDepth, &V::Blur>,
    kKeyed<CGameCtnMediaBlockFxBloom, &V::Bloom>,
    kKeyed<CGameCtnMediaBlockSound, &V::Sound>,
    kKeyed<CGameCtnMediaBlockMusicEffect, &V::Volumes>,
    kKeyed<CGameCtnMediaBlock3dStereo, &V::Stereo>,
    kKeyed<CGameCtnMediaBlockDOF, &V::Focus>,
    kKeyed<CGameCtnMediaBlockToneMapping, &V::Tone>,
    kKeyed<CGameCtnMediaBlockBloomHdr, &V::BloomHdr>,
    kKeyed<CGameCtnMediaBlockDirtyLens, &V::Dirt>,
    kKeyed<CGameCtnMediaBlockColoringCapturable, &V::CapturePoleColoring>,
    kKeyed<CGameCtnMediaBlockColoringBase, &V::MapBaseColoring>,
    kKeyed<CGameCtnMediaBlockFxCameraBlend, &V::CameraBlend>,
};

// Compares the exact class, so a class derived from one in the table isn't found unless it has its
// own row. Returns null if there is none.
const SRecordKind* FindRecord(const CGameCtnMediaBlock& block)
{
    const auto* const found = std::ranges::find(kRecords, block.GetClassId(), &SRecordKind::ClassId);
    return found == std::end(kRecords) ? nullptr : found;
}

} // namespace

// Takes the values at any time, also between two keys, whereas LoadKey takes those of one key.
void CEditedValues::Load(CGameCtnMediaBlock& block, float time)
{
    if (const SRecordKind* const record = FindRecord(block)) record->Load(*this, block, time);
}

// `key` must be the index of an existing key, as in StoreKey.
void CEditedValues::LoadKey(CGameCtnMediaBlock& block, u32 key)
{
    if (const SRecordKind* const record = FindRecord(block)) record->LoadKey(*this, block, key);
}

// Returns true only if the key has changed. A block without a record and a key that already has
// these values both give false.
bool CEditedValues::StoreKey(CGameCtnMediaBlock& block, u32 key) const
{
    const SRecordKind* const record = FindRecord(block);
    return record && record->StoreKey(*this, block, key);
}
