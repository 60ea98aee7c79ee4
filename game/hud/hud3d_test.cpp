/*
 * Checks the labels in a scene step by step: where one marker lands, how its box is laid out, how
 * gauges are cut, how shapes become quads, and finally a whole HUD with a camera. The marker and
 * layout tests pass plain values and need no scene. The later tests build a scene and read back
 * the vertices, trees or counts that an update has left there. Expected numbers are small enough
 * to work out by hand from the view and the settings.
 */
#include "game/hud/hud3d.h"

#include "plug/file/bitmap.h"
#include "plug/file/bitmap_atlas.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "tests/controls.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

namespace {

// Makes a view from the origin along the z axis.
SHud3dView MakeView(u32 nowMs = 0)
{
    // The fields that are not named here keep their defaults.
    SHud3dView view = { .NowMs = nowMs };
    // With a field of view of 90 degrees and a ratio of 1, a point at height y and depth z lands
    // at a height of y / z, where 1 is the edge of the screen. The expected anchors below rest on
    // this.
    view.Projection.SetProjection(GmFrustum().SetPerspectiveFovY(90, 1, 0.1f, 1000), true);
    return view;
}

} // namespace

TEST(Hud3dMarker, FadesWithTheDistance)
{
    // Opacity is full at 400, half at 450 and zero at 500, which fits a straight fall over the
    // last 100 units.
    SHud3dSettings settings;
    for (const auto& [distance, opacity] : { std::pair(400, 1.f), { 450, 0.5f }, { 500, 0.f }, { 510, 0.f } }) {
        SHud3dMarker marker;
        marker.Position = { 0, 0, float(distance) };
        const auto place = marker.Place(MakeView(), settings);
        // Place may return nothing or an opacity of zero for a marker that has faded out; both
        // count as 0 here.
        EXPECT_NEAR(place ? place->Opacity : 0, opacity, 1e-5f) << distance;
    }
}

TEST(Hud3dMarker, StaysOnTheScreenWhenItIsPinned)
{
    SHud3dSettings settings;
    // Without this, the label would stand above its object, and the anchors would not follow from
    // the positions alone.
    settings.WorldCartoucheAltitude = 0;
    // A marker on the screen may lie slightly beyond the edge: 10.5 / 10 = 1.05 is still placed,
    // but 11.5 / 10 = 1.15 is not, nor is a point behind the camera. A pinned marker is held at
    // 0.95 instead, both for 50 / 10 = 5 and for a point behind the camera.
    const struct {
        EHud3dVisibility Visibility;
        GmVec3 Position;
        std::optional<GmVec2> Anchor;
    } cases[] = {
        { EHud3dVisibility::OnScreen, { 0, 10.5f, 10 }, GmVec2{ 0, 1.05f } },
        { EHud3dVisibility::OnScreen, { 0, 11.5f, 10 }, {} },
        { EHud3dVisibility::OnScreen, { 0, 1, -10 }, {} },
        { EHud3dVisibility::Pinned, { 0, 1, -10 }, GmVec2{ 0, -0.95f } },
        { EHud3dVisibility::Pinned, { 0, 50, 10 }, GmVec2{ 0, 0.95f } },
        { EHud3dVisibility::Hidden, { 0, 0, 10 }, {} },
    };
    for (const auto& [visibility, position, anchor] : cases) {
        SHud3dMarker marker;
        marker.Position = position;
        marker.Visibility = visibility;
        const auto place = marker.Place(MakeView(), settings);
        // A mismatch ends the test here, so below this line the place and the expected anchor are
        // either both there or both missing.
        ASSERT_EQ(place.has_value(), anchor.has_value()) << position.y;
        if (!place) continue;
        EXPECT_NEAR(place->Anchor.x, anchor->x, 1e-4f);
        // Only the distance from the middle is compared, not whether the anchor is in the upper or
        // the lower half.
        EXPECT_NEAR(std::fabs(place->Anchor.y), std::fabs(anchor->y), 1e-4f);
    }
}

TEST(Hud3dLayout, KeepsTheWholeBoxOnTheScreen)
{
    const SHud3dSettings settings;
    const SHud3dLayout::SParts parts = { .HasName = true, .HasAvatar = true, .NameWidth = 0.3f, .GaugeCount = 2 };
    // Half the width of the view in units of half its height, so the box has to stay within 0.99 *
    // 0.5 = 0.495 to the sides and within 0.99 up and down. The last digits of 0.99001 leave room
    // for rounding.
    constexpr float kHalfWidth = 0.5f;
    for (const GmVec2 anchor : { GmVec2{ 1, 1 }, { -1, -1 }, { 0, 0 }, { 0.95f, -3 } }) {
        const SHud3dLayout layout(settings, parts, anchor, kHalfWidth);
        EXPECT_LE(std::fabs(layout.Center.x) + layout.Size.x / 2, 0.99001f * kHalfWidth);
        EXPECT_LE(std::fabs(layout.Center.y) + layout.Size.y / 2, 0.99001f);
        EXPECT_LT(layout.NameStart.x, layout.AvatarCenter.x);
    }
}

TEST(Hud3dLayout, SplitsGaugesIntoSegments)
{
    // A step of 0.25 gives 1 / 0.25 = 4 segments. Steps of 0.1 and 0.05 would give 10 and 20, but
    // such a gauge stays in one piece, as does one whose step is the whole gauge.
    for (const auto& [step, count] : { std::pair(0.25f, 4u), { 0.5f, 2u }, { 0.1f, 1u }, { 0.05f, 1u }, { 1.f, 1u } })
        EXPECT_EQ(SplitHud3dGauge(0, step).size(), count) << step;
    // The filling ends inside the second segment, which is cut there: full up to 0.5, full from
    // 0.5 to 0.6, then empty.
    const auto bars = SplitHud3dGauge(0.6f, 0.5f);
    ASSERT_EQ(bars.size(), 3u);
    EXPECT_TRUE(bars[0].IsFull && bars[1].IsFull && !bars[2].IsFull);
    EXPECT_FLOAT_EQ(bars[1].End, 0.6f);
}

TEST(Hud3dShapes, BecomeQuadsAndLinesInTheScene)
{
    const auto scene = NewScene<CScene3d>();
    CHud3dShapes shapes(*scene);
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    bitmap->InitAsGenerated(4, 2, EPlugImgFormat::Bgra, 4);
    bitmap->Atlas = new CPlugBitmapAtlas;
    // The sprite covers columns 1 and 2 of a bitmap 4 wide, so its u runs from 1 / 4 = 0.25 to 3 /
    // 4 = 0.75, and its v over the full height.
    bitmap->Atlas->Sprites.push_back({ .Id = CMwId("Arrow"), .X = 1, .Width = 2, .Height = 2 });
    shapes.SetPictures(bitmap.Get());
    // Only the first sprite gives a quad: the second is beyond the greatest distance of 100, and
    // the third is switched off. With the segment, that makes two quads of four corners each.
    shapes.Sprites = { { .Position = { 0, 0, 90 }, .Size = 4 },
                       { .Position = { 0, 0, 101 } },
                       { .Position = { 0, 0, 1 }, .IsEnabled = false } };
    shapes.Segments = { { .From = { 0, 0, 10 }, .To = { 0, 0, 20 }, .Width = 2, .Picture = CMwId("Arrow") } };
    shapes.Polylines = { { { { 0, 0, 0 }, { 1, 0, 0 }, { 1, 1, 0 } } } };
    const CMwNodRef<CPlugVisualIndexedTriangles> quads = new CPlugVisualIndexedTriangles;
    quads->AddTexCoordLayer();
    shapes.AddQuads(*quads, {}, 100);

    const auto corners = quads->GetVertexArray();
    ASSERT_EQ(corners.size(), 8u);
    // A size of 4 puts the corners 2 away from the centre. At 90 of 100 units, half the opacity is
    // left.
    EXPECT_EQ(corners[0].Pos, (GmVec3{ 2, -2, 90 }));
    EXPECT_FLOAT_EQ(corners[0].Color.w, 0.5f);
    // The second quad is the segment: corner 4 is at its far end and corner 6 at its near end,
    // each half the width of 2 away from the line.
    EXPECT_EQ(corners[4].Pos, (GmVec3{ 0, -1, 20 }));
    EXPECT_EQ(corners[6].Pos, (GmVec3{ 0, 1, 10 }));
    const auto uvs = quads->FindVertexData<GmVec2>(EPlugVertexUsage::TexCoord0);
    // The sprite names no picture, so it shows the whole bitmap up to (1, 1).
    EXPECT_EQ(uvs[2], (GmVec2{ 1, 1 }));
    EXPECT_EQ(uvs[4], (GmVec2{ 0.25f, 0 }));
    EXPECT_EQ(uvs[6], (GmVec2{ 0.75f, 1 }));
    // AddQuads has only filled the visual that was passed to it. Update is what puts mobils into
    // the scene, the quads before the lines, so the index `before` is that of the quads.
    const size_t before = scene->Mobils.size();
    shapes.Update({}, 100);
    ASSERT_EQ(scene->Mobils.size(), before + 2) << "quads and lines";
    EXPECT_TRUE(scene->Mobils[before]->GetTree()->Visual->GetFlags().UseVertexColor) << "distant quads are translucent";
}

// Each letter of the font is as wide as it is high, and so it must look, whatever the shape of the view is.
TEST(Hud3d, NamesFillTheirPlateHoweverLongTheyAre)
{
    const auto scene = NewScene<CScene3d>();
    const CMwNodRef<CGameHud3d> hud = new CGameHud3d(*scene);
    const CMwNodRef<CSceneCamera> camera = new CSceneCamera;
    scene->AddObject(*camera);
    hud->SetFont(NewFont().Get());
    hud->Settings.ScreenCartoucheAltitude = 0; // so that no line leads from the plate to the object
    SHud3dMarker& marker = hud->AddBoxMarker({ {}, { 0, 0, 30 } }, { {}, { 1, 1, 1 } });
    // The same marker goes through all cases, so each update also has to undo the size that the
    // previous text and ratio gave to the plate.
    for (const auto& [length, ratio] : { std::pair(1u, 16 / 9.f), { 500u, 16 / 9.f }, { 1u, 0.5f }, { 1u, 3.f } }) {
        marker.Text.assign(length, u'A');
        camera->GetHmsCamera().SetRatioXY(ratio);
        hud->Update(*camera);
        GmBoxAligned plate, name;
        // The name is the child without a visual of its own. As no line is shown, the visible
        // child with a visual is the plate.
        for (const auto& tree : hud->GetOverlay().Mobils[0]->GetTree()->GetChilds())
            if (!tree->Visual)
                name = tree->BBox;
            else if (tree->Flags.IsVisible)
                plate.SetAroundPoints(tree->Visual->FindVertexData<GmVec3>(EPlugVertexUsage::Position));
        EXPECT_NEAR(name.Center.x, plate.Center.x, 1e-4f);
        EXPECT_NEAR(name.Center.y, plate.Center.y, 1e-4f);
        // Longer texts are cut, so 500 letters take no more room than this setting allows.
        const float shownLetters = std::min(float(length), hud->Settings.NameClipLengthSizeRatio);
        const float halfWidth = hud->GetOverlay().GetZone()->GetShownBox().HalfDiag.x;
        // The share of the half width, times the ratio, is the name's width in units of half the
        // screen's height. At a ratio of 0.5, one letter with a half height of 0.02 has to take
        // 0.04 of the half width.
        EXPECT_NEAR(name.HalfDiag.x / halfWidth * ratio, name.HalfDiag.y * shownLetters, 1e-4f);
    }
    camera->RemoveFromScene();
}

TEST(Hud3d, ShowsAtMost256Labels)
{
    const auto scene = NewScene<CScene3d>();
    const CMwNodRef<CGameHud3d> hud = new CGameHud3d(*scene);
    const CMwNodRef<CSceneCamera> camera = new CSceneCamera;
    const CMwNodRef<CSceneMobil> car = NewMobil();
    scene->AddObject(*camera);
    scene->AddObject(*car, { .Location = { {}, { 0, 0, 20 } } });
    // The reference is used again after other markers have been added, so adding markers must not
    // move the ones that are there.
    SHud3dMarker& player = hud->AddObjectMarker(*car);
    player.Text = u"Ann";
    for (int i = 0; i < 3; ++i) hud->AddBoxMarker({ {}, { 0, 0, 30 } }, { {}, { 1, 1, 1 } }).Text = u"Base";
    hud->Update(*camera);
    EXPECT_EQ(hud->GetShownCount(), 4u);

    SHud3dMarker& second = hud->AddBoxMarker({}, { {}, { 1, 1, 1 } });
    // This box marker now belongs to the car too. Removing the car's marker therefore removes
    // both, and the three bases are left; neither reference may be used afterwards.
    second.Mobil = car.Get();
    second.HasWhiteSquare = true;
    hud->RemoveObjectMarker(player);
    hud->Update(*camera);
    EXPECT_EQ(hud->GetShownCount(), 3u) << "what marks the object goes with it";
    // These markers have no text, but a white square is enough to count as a label. Together with
    // the bases there are 303, of which 256 are shown.
    for (int i = 0; i < 300; ++i) hud->AddBoxMarker({ {}, { 0, 0, 30 } }, { {}, { 1, 1, 1 } }).HasWhiteSquare = true;
    hud->Update(*camera);
    EXPECT_EQ(hud->GetShownCount(), 256u);
    camera->RemoveFromScene();
    car->RemoveFromScene();
}
