/*
 * Describes how shoot parameters are stored in an archive, and creates them with default values.
 * Picture settings are new on each call, while the video settings of a profile are created on
 * first use and then shared with it.
 */
#include "game/media_tracker/shoot_params.h"

#include "core/chunk_rows.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/profile.h"

// clang-format off
#define COMMON_FIELDS it.VideoFps, it.SizeX, it.SizeY, it.Hq, it.HqSampleCountPerAxe, it.HqMB, it.HqSoftShadows, \
    it.HqAmbientOcc, it.IsAudioStream

// COMMON_FIELDS is the layout of both chunks, so changing it makes files already saved unreadable.
// Chunk 0x000 holds stereo as a bool, read as LeftRight if true; 0x001 holds the enum itself, so
// RedCyan survives.
MW_CLASS_TABLE(CGameCtnMediaShootParams) = {
    .ClassId = 0x03060000,
    .Factory = MwNew<CGameCtnMediaShootParams>,
    .Members = {
        FIELD(VideoFps),
        FIELD(Duration),
        FIELD(SizeX),
        FIELD(SizeY),
        FIELD(Hq),
        FIELD(HqSampleCountPerAxe),
        FIELD(HqMB),
        FIELD(HqSoftShadows),
        FIELD(HqAmbientOcc),
        FIELD(Stereo3d),
        FIELD(IsAudioStream),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(
            DoFields(archive, COMMON_FIELDS);
            it.Stereo3d = ReadField<bool>(archive) ? EStereo::LeftRight : EStereo::None;
            DoFields(archive, OldReals<2>()))},
        {0x001, kSaved, STORES(COMMON_FIELDS, it.Stereo3d)},
    },
};
// clang-format on

CMwNodRef<CGameCtnMediaShootParams> CGameCtnMediaShootParams::NewForPictures()
{
    const CMwNodRef<CGameCtnMediaShootParams> params = new CGameCtnMediaShootParams;
    params->SizeX = 1024, params->SizeY = 768;
    params->HqSampleCountPerAxe = 3;
    params->HqMB = false;
    params->HqCarReflects = params->ReflectSubSample = true;
    params->FileFormat = EFormat::Png;
    return params;
}

CMwNodRef<CGameCtnMediaShootParams> CGameCtnMediaShootParams::GetVideoParamsOfProfile(CGamePlayerProfile* profile)
{
    if (!profile) return new CGameCtnMediaShootParams;
    // A reference, so that new parameters are also stored in the profile, where later changes by
    // the dialog reach them.
    auto& params = profile->GetGameSettings().ShootParamsVideo;
    if (!params) params = new CGameCtnMediaShootParams;
    return params;
}
