/*
 * Shows and hides pictures on a recording viewport, and counts its overlays and the references to
 * each picture. A Show without a viewport or during another picture changes nothing, a second Hide
 * has no further effect, and the destructor hides the last picture.
 */
#include "game/image_overlay.h"

#include "tests/recording_viewport.h"

#include <gtest/gtest.h>

TEST(ImageOverlay, ShowsOnePictureAtATime)
{
    CRecordingViewport viewport;
    const CMwNodRef<CPlugBitmap> first = new CPlugBitmap, second = new CPlugBitmap;
    const auto layers = [&] { return viewport.GetLayerSet().Overlays.size(); };
    {
        SImageOverlay overlay;
        overlay.Show(first.Get(), nullptr);
        EXPECT_FALSE(overlay.IsActive()) << "nothing to show it on";
        overlay.Show(first.Get(), &viewport);
        overlay.Show(second.Get(), &viewport);
        EXPECT_GT(first->GetRefCount(), 1u);
        EXPECT_EQ(second->GetRefCount(), 1u);
        EXPECT_EQ(layers(), 1u);
        overlay.Hide();
        overlay.Hide();
        EXPECT_EQ(layers(), 0u);
        EXPECT_EQ(first->GetRefCount(), 1u);
        overlay.Show(second.Get(), &viewport);
        EXPECT_EQ(layers(), 1u);
    }
    EXPECT_EQ(layers(), 0u);
}
