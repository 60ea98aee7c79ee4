#pragma once

#include "core/nod.h"

// How a video or a picture is made.
class CGameCtnMediaShootParams : public CMwNod {
    MW_CLASS(CGameCtnMediaShootParams, CMwNod)

    enum class EStereo : u32 { None, RedCyan, LeftRight };
    enum class EFormat : u32 { Bmp, Png, Jpg, Exr, Video };

    CGameCtnMediaShootParams() = default;
    static CMwNodRef<CGameCtnMediaShootParams> NewForPictures();
    // Returns new parameters if `profile` is null.
    static CMwNodRef<CGameCtnMediaShootParams> GetVideoParamsOfProfile(CGamePlayerProfile* profile);

    // Returns true for a picture with a duration. ShootClip takes in all of this time, like a long exposure.
    // ShootPicture ignores the duration, and shows a single moment.
    bool IsPictureWithDuration() const { return FileFormat != EFormat::Video && Duration > 0; }
    u32 GetFps() const { return VideoFps > 0 ? VideoFps : 1; }

    u32 VideoFps = 60;
    float Duration = 0; // in seconds; 0: a whole video, or a picture of one moment
    u32 SizeX = 1920, SizeY = 1080;
    bool Hq = true;
    u32 HqSampleCountPerAxe = 1;
    bool HqMB = true; // motion blur
    bool HqSoftShadows = false, HqAmbientOcc = false;
    EStereo Stereo3d = EStereo::None;
    bool IsAudioStream = false;

    // Settings that are not stored in files. Duration is not stored, either.
    u32 DofSampleCount = 5;
    bool Sharpen = false, HqDof = false;
    bool HqCarReflects = false, ReflectSubSample = false, ReflectRayCast = false;
    EFormat FileFormat = EFormat::Video;
    u32 TileCountX = 1, TileCountY = 1;
    bool TileSplit = true; // each tile gets its own file
};
template <> inline constexpr SMwEnum EnumOf<CGameCtnMediaShootParams::EFormat> = { "", { "BMP", "PNG", "JPG", "EXR" } };
template <>
inline constexpr SMwEnum EnumOf<CGameCtnMediaShootParams::EStereo> = { "", { "None", "Red-Cyan", "Left-Right" } };
