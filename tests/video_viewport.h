#pragma once

#include "hms/view/video_output.h"
#include "plug/file/bitmap.h"
#include "tests/recording_viewport.h"

// A viewport that also counts the pictures and sounds that it should write into videos.
struct CVideoViewport : CRecordingViewport, CVideoOutput {
    bool StartVideo(const SVideo& video) override
    {
        Video = video;
        return HasCodec;
    }
    void AddNextDrawnFrame() override { ++FrameCount; }
    void AddVideoSound(CPlugFileSnd&) override { ++SoundCount; }
    void EndVideo() override { ++EndCount; }
    CMwNodRef<CPlugBitmap> GetLastSavedPicture() override { return Picture; }

    SVideo Video;
    bool HasCodec = true;
    CMwNodRef<CPlugBitmap> Picture;
    u32 FrameCount = 0, SoundCount = 0, EndCount = 0;
};
