#include "game/image_overlay.h"

#include "scene/objects/mobil.h"
#include "scene/scene2d.h"
#include "scene/sector.h"
#include "tests/recording_viewport.h"

#include <gtest/gtest.h>

TEST(ImageOverlay, ShowsOnePictureAtATime)
{
    CRecordingViewport viewport;
    const CMwNodRef<CMwNod> first(new CMwNod), second(new CMwNod);
    std::vector<CMwNod*> shown;
    SImageOverlay::s_CreateImageMobil = [&](CMwNod& image, CScene2d& scene, float) {
        shown.push_back(&image);
        const CMwNodRef<CSceneMobil> mobil(new CSceneMobil);
        scene.AddObject(*mobil);
        return mobil;
    };
    const auto layers = [&] { return viewport.GetLayerSet().Overlays.size(); };
    {
        SImageOverlay overlay;
        overlay.Show(first.Get(), nullptr);
        EXPECT_FALSE(overlay.IsActive()) << "nothing to show it on";
        overlay.Show(first.Get(), &viewport);
        overlay.Show(second.Get(), &viewport);
        EXPECT_EQ(shown, std::vector<CMwNod*>{ first.Get() });
        EXPECT_EQ(layers(), 1u);
        overlay.Hide();
        overlay.Hide();
        EXPECT_EQ(layers(), 0u);
        EXPECT_EQ(first->GetRefCount(), 1u);
        overlay.Show(second.Get(), &viewport);
        EXPECT_EQ(layers(), 1u);
    }
    EXPECT_EQ(layers(), 0u);
    SImageOverlay::s_CreateImageMobil = {};
}
