/*
 * Tests the panel for texture coordinates through the modeller, with simulated pointer, keys and
 * commands. The fixture opens the panel on one face of a cube, and Place turns a texture
 * coordinate into the screen position to point at, which holds only for the default view. The
 * coordinates are then read straight from the mesh. The last two tests do without the fixture,
 * because they need material files on a disk to step through.
 */
#include "input/keys.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "scene/scene2d.h"
#include "system/archive_nod.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/members.h"
#include "tests/modeller.h"
#include "tests/nearly.h"

namespace {

// The size of the image matters, because snapping counts its texels. The fixture uses 256 by 128,
// so that a mix-up of width and height would show.
CMwNodRef<CPlugMaterial> NewTexturedMaterial(u32 width, u32 height)
{
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    bitmap->SetGeneratedImage({ 1, 1, 1, 1 }, width, height);
    CPlugShaderApply* const shader = new CPlugShaderApply;
    shader->AddBitmapApply(bitmap, {}, 0)->Name = CMwId("TDiffuse");
    return new CPlugMaterial(shader);
}

// A cube on whose first face the user edits texture coordinates.
struct TexCoords : testing::Test {
    // The order counts: the faces need their material and one of them must be selected before the
    // command opens the panel on it.
    TexCoords()
    {
        BuildCube(Stage.Mesh());
        for (SCrystalFace* face : Stage.Mesh().Faces) CPlugCrystal::SetFaceMaterial(*face, Material.Get());
        Stage.Run({ "ComponentModeFace" });
        Stage.Select(Stage.Mesh().Faces, { 0 });
        Stage.Run({ "EditTexCoords_Start" });
    }
    // Looks the face up anew on each call, so the result is also right after an undo or redo.
    GmVec2& Uv(u32 slot) { return Stage.Mesh().Faces.GetById(0)->UvLayers[0].Uv[slot]; }
    // Returns where on the screen the panel shows `uv` before its view is moved. On the screen, x grows to the left.
    static GmVec2 Place(GmVec2 uv)
    {
        // Repeats the overlay rectangle from Init and the default view of -0.05 to 1.05, and must
        // change with them. For u = 0: 0.95 + 0.05 / 1.1 * -0.6 = 0.923.
        const auto map = [](float x, float from, float to) { return from + (x + 0.05f) / 1.1f * (to - from); };
        return { map(uv.x, 0.95f, 0.35f), map(uv.y, 0.15f, 0.95f) };
    }
    void Drag(GmVec2 from, GmVec2 to, bool isCancelled = false, SInputName press = "_MouseButLeft")
    {
        Stage.Point(Place(from));
        Stage.Press(press);
        Stage.Point(Place(from));
        Stage.Point(Place(to));
        // Sent while the button is still down. The release that follows must not bring the
        // cancelled change back.
        if (isCancelled) Stage.Model->OnInputEvent({ Input("_TextChar"), SInputKey("ESCAPE") << 16 });
        // A double click is also released as the left button, so `press` does not matter here.
        Stage.Press("_MouseButLeft", false);
        Stage.Frame();
    }

    SModellerStage Stage;
    const CMwNodRef<CPlugMaterial> Material = NewTexturedMaterial(256, 128);
};

} // namespace

TEST_F(TexCoords, SnapToTexelsWhileDragged)
{
    const struct {
        u32 Step;
        GmVec2 Uv;
    } cases[] = { { 4, { 0.298828125f, 0.69140625f } }, { 0, { 0.3f, 0.7f } }, { 300, { 0.3f, 0.7f } } };
    // Step 4 snaps v to 22 / 32 + 0.5 / 128 = 0.69140625. Step 0 turns the grid off, and 300 is
    // more than either side of the image, which leaves no cell to snap to.
    for (const auto& [step, uv] : cases) {
        Uv(0) = {};
        WriteMember<u32>(*Stage.Model->GameEditorTexCoords, "GridPixelStep", step);
        // The line that resets Uv(0) goes past the panel, so the shape to click must be brought
        // back to (0, 0).
        Stage.Model->GameEditorTexCoords->UpdateSelectables();
        Drag({ 0, 0 }, { 0.3f, 0.7f });
        EXPECT_NEARLY(Uv(0), uv);
        EXPECT_EQ(Uv(1), (GmVec2{ 1, 0 })) << "not selected";
    }
    // The step is still 300, so these drags do not snap and the exact target can be expected.
    Drag(Uv(0), { 0.9f, 0.2f }, true);
    EXPECT_NEARLY(Uv(0), (GmVec2{ 0.3f, 0.7f })) << "cancelled";
    Drag(Uv(0), { 0.9f, 0.2f }, false, "_MouseDoubleClick");
    EXPECT_NEARLY(Uv(0), (GmVec2{ 0.9f, 0.2f })) << "soon after the last one";
}

// A point must be a few pixels large, not a few units: the panel is only two units wide.
TEST_F(TexCoords, TheSizeOfPointsIsInPixels)
{
    auto* const panel = Member<CMwNodRef<CScene2d>>(*Stage.Model->GameEditorTexCoords, "Overlay").Get();
    // Looks at the scene of the model as well as that of the panel, since both may draw points.
    // NodAs gives null for other visuals.
    for (const CScene* const scene : std::initializer_list<const CScene*>{ Stage.Scene.Get(), panel })
        for (const auto& mobil : scene->Mobils)
            for (const CPlugTree* const tree : mobil->GetTree()->GetHierarchy())
                if (auto* const points = NodAs<CPlugVisualSprite>(tree->Visual.Get()))
                    EXPECT_TRUE(points->GetSpriteParam().GetFlags().RadiusInScreen);
}

TEST_F(TexCoords, WholeSessionIsOneUndoStepOfTheModeller)
{
    const GmVec2 before = Uv(0);
    Drag({ 0, 0 }, { 0.3f, 0.7f });
    const GmVec2 dragged = Uv(0);
    EXPECT_FALSE(dragged == before);
    // Slot 2 now holds what slot 0 held, so one value tells whether both the drag and the rotation
    // are in effect.
    Stage.Run({ "EditTexCoords_RotateUvsCw" });
    EXPECT_EQ(Uv(2), dragged);
    Stage.Run({ "EditTexCoords_Undo" });
    EXPECT_EQ(Uv(0), dragged);
    // Within the session, the drag and the rotation are separate steps, so it takes two undos to
    // get back to the start.
    Stage.Run({ "EditTexCoords_Undo" });
    EXPECT_EQ(Uv(0), before);
    Stage.Run({ "EditTexCoords_Redo", "EditTexCoords_Redo", "EditTexCoords_Stop" });
    EXPECT_EQ(Uv(2), dragged);
    // After the session has ended, one undo of the modeller takes back both steps, and one redo
    // restores them.
    Stage.Run({ "Undo" });
    EXPECT_EQ(Uv(0), before);
    Stage.Run({ "Redo" });
    EXPECT_EQ(Uv(2), dragged);
    // The modeller must take its objects out of the scene when it goes.
    Stage.Model = nullptr;
    EXPECT_TRUE(Stage.Scene->Mobils.empty());
}

TEST_F(TexCoords, StoppingTheEditorCancelsADrag)
{
    const GmVec2 before = Uv(0);
    Stage.Point(Place({ 0, 0 }));
    Stage.Press("_MouseButLeft");
    Stage.Point(Place({ 0, 0 }));
    Stage.Point(Place({ 0.3f, 0.7f }));
    // Proves that the drag had an effect. Otherwise the last check would hold even if nothing were
    // restored.
    EXPECT_FALSE(Uv(0) == before);
    Stage.Run({ "EditTexCoords_Stop" });
    EXPECT_EQ(Uv(0), before);
}

TEST_F(TexCoords, TheViewNeverShrinksToNothing)
{
    CGameEditorTexCoords& editor = *Stage.Model->GameEditorTexCoords;
    const auto getSize = [&] {
        return Member<GmVec2>(editor, "DrawTcRectMax") - Member<GmVec2>(editor, "DrawTcRectMin");
    };
    Stage.Point(Place({ 0.5f, 0.5f }));
    Stage.User.Hold("_LMenu");
    // Far more steps than the limits allow. From 1.1, about 32 steps of 0.75 reach the lower
    // limit, and about 82 of 1.25 lead from there to the upper one. Later steps must leave the
    // view alone and still count as handled.
    for (const float wheel : { 1.f, -1.f })
        for (int i = 0; i < 200; ++i) {
            EXPECT_TRUE(editor.OnInputEvent(RealInput(Input("_MouseZ"), wheel)));
            ASSERT_GE(getSize().x, 0.0001f);
            ASSERT_LE(getSize().x, 10000);
        }
    // Place fits only the default view, so it has to be restored before the drag below.
    editor.ResetView();
    EXPECT_NEARLY(getSize(), (GmVec2{ 1.1f, 1.1f }));

    // With Alt, a drag moves the view.
    Stage.Press("_MouseButLeft");
    // The press alone does not start the pan. Update does, once it finds both inputs held.
    editor.Update();
    EXPECT_TRUE(editor.IsBusy());
    Stage.Point(Place({ 0.6f, 0.5f }));
    editor.Update();
    // The texture follows the pointer by 0.1 to a larger u, so the left end of the view drops from
    // -0.05 to -0.15.
    EXPECT_NEARLY(Member<GmVec2>(editor, "DrawTcRectMin"), (GmVec2{ -0.15f, -0.05f }));
    Stage.Press("_MouseButLeft", false);
    editor.Update();
    EXPECT_FALSE(editor.IsBusy());
}

// EditTexCoords_HackNextMaterial goes through all materials of a folder, also those that were not loaded before.
TEST(ModellerMaterials, NextMaterialVisitsAllMaterialsOfTheFolder)
{
    CInstallation files;
    for (const char16_t* name : { u"A", u"B", u"C" }) {
        const CFastStringInt path = CFastStringInt(u"Walls\\") + name + u".Material.Kvz";
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(path, *NewTexturedMaterial(4, 4), files->GetDataFolder()));
    }
    // Its name sorts between A and B, so a search that takes any file would stop here.
    files.Disk.Write("app/GameData/Walls/Aa.txt", "no material");
    // Starts over from the disk, so that B and C are not in memory when the command has to find
    // them.
    files.Restart();
    const auto material =
        LoadNodRefFromFid<CPlugMaterial>(*files->GetDataFolder()->GetFidByPath(u"Walls\\A.Material.Kvz"));
    SModellerStage stage;
    BuildCube(stage.Mesh());
    SCrystalFace& face = *stage.Mesh().Faces.GetById(0);
    CPlugCrystal::SetFaceMaterial(face, material.Get());
    stage.Run({ "ComponentModeFace" });
    stage.Select(stage.Mesh().Faces, { 0 });
    stage.Run({ "EditTexCoords_Start" });
    std::u16string seen;
    for (u32 i = 0; i < 3; ++i) {
        stage.Run({ "EditTexCoords_HackNextMaterial" });
        seen += face.Material->Fid->FileName[0];
    }
    // Three steps from A: B, C, and around the end back to A.
    EXPECT_EQ(seen, u"BCA");
}

// The keys - and + of the numeric keypad switch to the next and the previous material of the folder. The file A has two
// materials in memory, as after loads with different parameters, but counts only once.
TEST(Modeller, KeysLeadThroughTheMaterialsOfAFolder)
{
    const CInstallation files;
    CSystemFids& folder = files->GetUserFolder()->GetOrCreateFolderByPath(u"Looks\\");
    for (const char16_t* const name : { u"A.Material.Kvz", u"B.Material.Kvz", u"C.Material.Kvz" })
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(
            *folder.GetOrCreateFidByPath(name), *CMwNodRef<CPlugMaterial>(new CPlugMaterial(new CPlugShaderApply))));
    CSystemFid& first = *folder.GetFidByPath(u"A.Material.Kvz");
    const auto material = LoadNodRefFromFid<CPlugMaterial>(first);
    const CMwNodRef<CPlugMaterial> variant = new CPlugMaterial(new CPlugShaderApply);
    // A step that counted this material as one of its own would stay at A instead of reaching B.
    first.GetOrCreateUnusedFid().AttachNod(*variant);

    SModellerStage stage;
    BuildCube(stage.Mesh());
    stage.Run({ "ComponentModeFace" });
    stage.Select(stage.Mesh().Faces, { kCubeTop });
    SCrystalFace& face = *stage.Mesh().Faces.GetById(kCubeTop);
    CPlugCrystal::SetFaceMaterial(face, material.Get());
    stage.Run({ "EditTexCoords_Start" });
    std::string names;
    for (const SInputName key : { SInputName("_NumpadSubstract"), SInputName("_NumpadSubstract"),
                                  SInputName("_NumpadSubstract"), SInputName("_NumpadAdd") }) {
        stage.Tap(key);
        // Stops the test here, because the next line needs the file.
        ASSERT_TRUE(face.Material->Fid);
        names += ToUtf8(face.Material->Fid->FileName.substr(0, 1));
    }
    // Three steps forward from A give B, C and A again. The step back from A goes around the start
    // to C.
    EXPECT_EQ(names, "BCAC");
    // The face still uses C, whose file is now gone. The next step must lead on to A all the same,
    // and to its first entry, not to that of the variant.
    std::filesystem::remove(files.Disk.Host / "user/Looks/C.Material.Kvz");
    stage.Tap("_NumpadSubstract");
    EXPECT_EQ(face.Material->Fid, &first);
}
