/*
 * Checks that the tree's name survives saving and loading, and that a bitmap sets the aspect ratio
 * of the view.
 */
#include "hms/view/precalc_render.h"

#include "tests/fixtures.h"

#include <gtest/gtest.h>

TEST(HmsPrecalcRender, TakesTheAspectRatioOfItsBitmap)
{
    CHmsPrecalcRender render, loaded;
    EXPECT_EQ(Member<CFastString>(render, "TreeIdDepthGen"), "Unassigned");
    render.SetMemberText("TreeIdDepthGen", u"Floor");
    ASSERT_TRUE(Load(loaded, Save(render)));
    EXPECT_EQ(loaded.TreeIdDepthGen, CMwId("Floor"));

    const CMwNodRef<CPlugBitmap> depth = new CPlugBitmap;
    depth->SetImage(new CPlugFileImg);
    depth->Image->SetPixels({ .Format = EPlugImgFormat::Bgra, .NbComp = 1, .Width = 2, .Height = 1 }, { 0, 0 });
    render.SetBitmaps({}, depth);
    // `loaded` has no bitmaps and keeps its height, which serves as the measure: 2 x 1 pixels make
    // the view twice as wide.
    EXPECT_FLOAT_EQ(render.Frustum.XMax, 2 * loaded.Frustum.YMax);
}
