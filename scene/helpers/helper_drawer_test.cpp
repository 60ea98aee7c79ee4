/*
 * Checks the drawer of helper shapes, the panels, graphs and texts that are drawn through it, and
 * the switch that makes a scene show a helper. The tests of drawing take a draw set, add something
 * to it and read back the vertices, the layout or the last text. A viewport that records its calls
 * takes the place of a renderer. The lifetimes matter here: a drawer registers an overlay while it
 * lives, and it can outlive the viewport that it draws over.
 */
#include "hms/mgr_vis_dyna.h"
#include "hms/view/vision_engine.h"
#include "plug/geometry/solid2_model.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "scene/helpers/debug_text.h"
#include "scene/objects/mobil.h"
#include "scene/scene3d.h"
#include "tests/fixtures.h"
#include "tests/recording_viewport.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

TEST(HelperDrawer, PanelsStandInAGrid)
{
    CSceneHelperDrawer drawer(2);
    CSceneDebugPanel panel(drawer.TakeDrawSet());
    // On the screen +x is to the left, so X1 = 1.6 is the left edge of the picture. The panel is
    // 0.6 wide and 0.3 high.
    panel.Layout({ 0, 0 });
    EXPECT_FLOAT_EQ(panel.X0, 1);
    EXPECT_FLOAT_EQ(panel.X1, 1.6f);
    EXPECT_FLOAT_EQ(panel.Y0, 0.55f);
    EXPECT_FLOAT_EQ(panel.Y1, 0.85f);
}

TEST(HelperDrawer, DrawsOverTheViewportOfARenderer)
{
    struct CDisplay : CRecordingViewport {
        void OnMovingModelAdded(CPlugSolid2Model& model) override { Models.push_back(&model); }
        std::vector<CMwNodRef<CPlugSolid2Model>> Models;
    };
    CMwEngineMain engines;
    const CMwNodLink<CDisplay> display = new CDisplay;
    engines.RegisterEngine(std::make_unique<CVisionEngine>()).Viewports = { display.Get() };
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    CHmsMgrVisDyna& movingModels = scene->GetDefaultZone()->GetMgrVisDyna();
    {
        // The inner scope ends the life of the drawer, which has to take its overlay out of the
        // viewport.
        const CSceneHelperDrawer drawer(2);
        EXPECT_EQ(display->GetLayerSet().Overlays.size(), 1u);
    }
    EXPECT_TRUE(display->GetLayerSet().Overlays.empty());
    movingModels.AddModel(*new CPlugSolid2Model);
    EXPECT_EQ(display->Models.size(), 1u);

    // This drawer is destroyed after the shutdown, so its destructor has to cope with a viewport
    // that is gone.
    const CSceneHelperDrawer stillOpen(2);
    engines.Shutdown();
    EXPECT_FALSE(display || GetVisionViewport(0));
    movingModels.AddModel(*new CPlugSolid2Model);
}

TEST(HelperDrawer, GraphsShowTheLastSamples)
{
    const CMwNodRef<CScene3d> scene = new CScene3d;
    scene->OnCreate();
    CSceneHelperDrawer drawer(*scene);
    SSceneDebugGraphSamples samples;
    for (u32 i = 0; i < 150; ++i) {
        const SSceneHelperDrawSet& set = drawer.TakeDrawSet();
        CSceneDebugPanel panel(set);
        // Sample i has the value i, so the last 100 samples are 50 to 149, and Max = 149 puts the
        // newest at the top of the panel.
        panel.AddSampleAndDraw(samples, i == 120 ? NAN : float(i), {}, { .Max = 149 });
        drawer.Flush();
        if (i != 149) continue;
        const std::span<const SPlugVisual3DVertex> vertices = set.Lines1->GetVertexArray();
        const SPlugVisual3DVertex& newest = vertices.back();
        EXPECT_FLOAT_EQ(newest.Pos.y, panel.Y1);
        // 98 lines join 99 samples, because one of the last 100 is NaN and left out.
        const size_t first = vertices.size() - 2 * 98;
        // The oldest sample still shown has the value 50. It stands at X1, the left edge.
        EXPECT_FLOAT_EQ(vertices[first].Pos.y, panel.MapToPanel(0, 50 / 149.f).y);
        EXPECT_FLOAT_EQ(vertices[first].Pos.x, panel.X1);
    }
}

TEST(HelperDrawer, PrintsValues)
{
    CSceneHelperDrawer drawer(2);
    CSceneDebugTextCursor cursor({ 0, 0.9f }, drawer.TakeDrawSet());
    cursor.PrintBool("On", false);
    EXPECT_EQ(cursor.LastText, u"On=$f00False");
    cursor.PrintBool("On", true);
    EXPECT_EQ(cursor.LastText, u"On=$0f0True");
    cursor.PrintId(nullptr, {});
    EXPECT_EQ(cursor.LastText, u"<unassigned>");
    cursor.PrintVec3("At", { 1, 2, 3 }, 2);
    EXPECT_EQ(cursor.LastText, u"At=[2.000000,4.000000,6.000000]");
    // Each of the four prints moves the cursor down by one text height: 0.9 - 0.12 = 0.78.
    EXPECT_FLOAT_EQ(cursor.Position.y, 0.9f - 4 * 0.03f);
}

TEST(SceneHelpers, AreThereWhileTheirSwitchIsOn)
{
    const CMwNodRef<CScene3d> scene = new CScene3d;
    scene->OnCreate();
    const auto isThere = [&scene] {
        // The scene makes and removes its helpers in Update, so a changed switch has no visible
        // effect before this call.
        scene->Update(0, 0);
        const bool isDrawn = !scene->Mobils.empty();
        return std::pair(MemberValue(*scene, "HelperMgr_Particle") != nullptr, isDrawn);
    };
    scene->DeleteManager(ClassIdOf<CSceneMgrParticle>);
    EXPECT_EQ(isThere(), std::pair(false, false));
    scene->SetMemberText("Helpers_Particle", u"True");
    // The scene has no particle manager: only the mobil of the helper drawer is there, no CSceneHelperMgrParticle.
    EXPECT_EQ(isThere(), std::pair(false, true));
    scene->CreateManager(ClassIdOf<CSceneMgrParticle>);
    EXPECT_EQ(isThere(), std::pair(true, true));
    scene->SetMemberText("Helpers_Particle", u"False");
    EXPECT_EQ(isThere(), std::pair(false, false));
}
