#pragma once

#include "core/nod.h"

// How the editor of cut scenes makes a video, or a picture.
class CGameCtnMediaShootParams : public CMwNod {
    MW_CLASS(CGameCtnMediaShootParams, CMwNod)

    enum class EStereo : u32 { None, RedCyan, LeftRight };
    enum class EFormat : u32 { Bmp, Png, Jpg, Exr, Video };

    CGameCtnMediaShootParams() = default;
    static CMwNodRef<CGameCtnMediaShootParams> NewForPictures();
    static CMwNodRef<CGameCtnMediaShootParams> GetOfProfile(CGamePlayerProfile* profile); // for videos; null: new ones

    bool IsAccumulated() const { return FileFormat != EFormat::Video && Duration > 0; } // a picture of all that time
    u32 GetFps() const { return VideoFps > 0 ? VideoFps : 1; }

    u32 VideoFps = 60;
    float Duration = 0; // in seconds; 0: up to the end, or one moment
    u32 SizeX = 1920, SizeY = 1080;
    bool Hq = true;
    u32 HqSampleCountPerAxe = 1;
    bool HqMB = true; // blur of motion
    bool HqSoftShadows = false, HqAmbientOcc = false;
    EStereo Stereo3d = EStereo::None;
    bool IsAudioStream = false;

    // Not stored:
    u32 DofSampleCount = 5;
    bool Sharpen = false, HqDof = false;
    bool HqCarReflects = false, ReflectSubSample = false, ReflectRayCast = false;
    EFormat FileFormat = EFormat::Video;
    u32 TileCountX = 1, TileCountY = 1;
    bool TileSplit = true; // into files of their own
};
template <> inline constexpr SMwEnum EnumOf<CGameCtnMediaShootParams::EFormat> = { "", { "BMP", "PNG", "JPG", "EXR" } };
template <>
inline constexpr SMwEnum EnumOf<CGameCtnMediaShootParams::EStereo> = { "", { "None", "Red-Cyan", "Left-Right" } };
