/*
 * Runs tracks in a small scene and checks the values that they write. A test fills in a track,
 * lets Mobil.Play() make a player for it and moves time on with Scene.Frame(), in milliseconds.
 * Where no other period is set, players go round once a second, so that 400 ms give the value 0.4.
 * The returned player must be held, because its end also ends the effect of the track. Some tests
 * take away the driven node, the material or the player and run one more frame. The last test
 * plays nothing: it follows the names of a team through saving and loading.
 */
#include "curve/color.h"
#include "function/light.h"
#include "function/path_mesh.h"
#include "function/tree.h"
#include "motion/test_scene.h"
#include "motion/tracks/func.h"
#include "motion/tracks/light.h"
#include "motion/tracks/mobil_pitchin.h"
#include "motion/tracks/mobil_rotate.h"
#include "motion/tracks/mobil_scale.h"
#include "motion/tracks/shader.h"
#include "motion/tracks/team.h"
#include "motion/tracks/tree.h"
#include "plug/geometry/visuals/visual_quads.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/nearly.h"

namespace {

// Writes its input straight into a shader member, so that tests can read the time value there.
// Inputs lie between 0 and 1, so that -1 can only mean that Restore() has run.
struct CDimming : CFuncShader {
    void Apply(float x, CPlugShader& shader, CFuncStateRef&) override { shader.VisibleMaxDistAtFov90 = x; }
    void Restore(CPlugShader& shader, CFuncStateRef&) override { shader.VisibleMaxDistAtFov90 = -1; }
};

// Scene must stay before Mobil, which is built with it and must be destroyed first.
struct MotionTracks : testing::Test {
    CTestScene Scene;
    CTestMobil Mobil{ Scene };
};

} // namespace

TEST_F(MotionTracks, RotateObjectsAboutACentreOrTheirOwnAxes)
{
    for (const bool isOwn : { false, true }) {
        Mobil.SetLocation({ {}, { 1, 0, 3 } });
        auto* const track = new CMotionTrackMobilRotate;
        // The axis has length 2 on purpose: the expected result is still a plain rotation.
        track->Axe = { 0, 2, 0 };
        track->RotationCenter = { 1, 0, 0 };
        track->IsLeftMult = isOwn;
        const auto player = Mobil.Play(track);
        Scene.Frame(900);
        // 900 + 350 = 1250 ms, one full turn and a quarter, so this also covers the wrap at the
        // end of a period.
        Scene.Frame(350);
        EXPECT_NEARLY(Mobil.GetLocation().GetAxisZ(), GmVec3({ 1, 0, 0 }));
        // About the centre (1, 0, 0), the offset (0, 0, 3) turns into (3, 0, 0), which gives (4,
        // 0, 0). About its own axes, the mobil stays where it was.
        EXPECT_NEARLY(Mobil.GetLocation().Transl, (isOwn ? GmVec3{ 1, 0, 3 } : GmVec3{ 4, 0, 0 }));
    }
}

TEST_F(MotionTracks, ScaleTheSolidUntilTheyStop)
{
    Mobil.GetTree()->Location.Transl = { 0, 1, 0 };
    auto* const track = new CMotionTrackMobilScale;
    track->ScaleValue = 4;
    const auto player = Mobil.Play(track);
    Scene.Frame(250);
    Scene.Frame(250);
    // The point (1, 0, 0) is moved by the tree's offset to (1, 1, 0) and then scaled by 3, so the
    // scale covers the offset too.
    EXPECT_EQ(GmVec3({ 1, 0, 0 }).MultIso4(Mobil.GetTree()->GetLocationToAncestor()), GmVec3({ 3, 3, 0 }));
    player->Stop();
    EXPECT_FALSE(Mobil.GetTree()->Flags.UseLocation);
}

TEST_F(MotionTracks, RunFunctionsUntilTheirTreeOrLightIsGone)
{
    CPlugTree& door = Mobil.AddTree("Door");
    auto* const slide = new CMotionTrackTree;
    slide->TreeId = door.Name;
    slide->FuncTree = new CFuncTreeTranslate;
    CMwNodRef<GxLight> light = new GxLight;
    auto* const blink = new CMotionLight;
    blink->FuncLight = new CFuncLightIntensity;
    blink->SetLight(light.Get());
    // The list lives until the end of the test and keeps both players, and so their tracks,
    // running.
    [[maybe_unused]] const auto players = { Mobil.Play(slide), Mobil.Play(blink) };
    Scene.Frame(400);
    EXPECT_EQ(door.Location.Transl.x, 0.4f);
    EXPECT_LT(light->Intensity, 1);

    // Both tracks only watch what they drive. The end of the door and of the light must therefore
    // stop them through OnDrivenNodEnds(). The reference `door` is dead from here on.
    Mobil.GetTree()->DeleteChild(&door);
    light = nullptr;
    EXPECT_FALSE(slide->GetTree() || slide->IsActive() || blink->IsActive());
    // One more frame shows that the stopped tracks no longer touch the nodes that are gone.
    Scene.Frame(100);
}

TEST_F(MotionTracks, RestoreTheShaderWhenMaterialOrPlayerIsGone)
{
    // Held here, so that the shader outlives the material and its value can still be read.
    const CMwNodRef<CPlugShader> shader = new CPlugShaderApply;
    for (const bool materialGoesFirst : { false, true }) {
        CMwNodRef<CPlugMaterial> material = new CPlugMaterial(shader.Get());
        auto* const track = new CMotionShader;
        track->SetMaterial(material.Get());
        track->SetFunction(new CDimming);
        CMwNodRef<CMotionPlayer> player = Mobil.Play(track);
        Scene.Frame(500);
        EXPECT_EQ(shader->VisibleMaxDistAtFov90, 0.5f);
        if (materialGoesFirst)
            material = nullptr;
        else
            player = nullptr;
        // The frame comes after the release, so that a track which still ran would overwrite the
        // restored -1.
        Scene.Frame(100);
        EXPECT_EQ(shader->VisibleMaxDistAtFov90, -1);
    }
}

TEST_F(MotionTracks, MoveAShaderByItsOwnFunctionWhileARendererDrawsIt)
{
    const CMwNodRef<CPlugShader> shader = new CPlugShaderApply;
    // A shader without a function has nothing to animate, so no motion is returned.
    EXPECT_FALSE(CMotionShader::Animate(*shader));
    shader->FuncShader = new CDimming;
    shader->FuncShader->SetPeriod(2);
    Scene.Core->StartSimulation(true);
    CMwNodRef<CMotionShader> motion = CMotionShader::Animate(*shader);
    // The function is already applied when Animate() returns, before any frame has passed.
    EXPECT_NEAR(shader->VisibleMaxDistAtFov90, 0, 1e-3f);
    // With a period of 2 s, 900 ms add 0.45: the values are 0.45, 0.9 and 1.35, which wraps to
    // 0.35. The fourth frame runs while the game is paused and changes nothing.
    for (const float expected : { 0.45f, 0.9f, 0.35f, 0.35f }) {
        Scene.Frame(900);
        EXPECT_NEAR(shader->VisibleMaxDistAtFov90, expected, 1e-3f);
        Scene.Core->SetGamePaused(expected == 0.35f);
    }

    shader->SetFuncShader(nullptr); // as a tool does it
    Scene.Frame(100);
    // The game is still paused here. Losing the function restores the shader all the same, and a
    // new function is taken up in the next frame.
    EXPECT_EQ(shader->VisibleMaxDistAtFov90, -1);
    shader->SetFuncShader(new CDimming);
    Scene.Frame(100);
    EXPECT_GE(shader->VisibleMaxDistAtFov90, 0);
    motion = nullptr;
    EXPECT_EQ(shader->VisibleMaxDistAtFov90, -1);
}

TEST_F(MotionTracks, FollowAMaterialToAnotherShader)
{
    const CMwNodRef<CPlugMaterial> material = new CPlugMaterial(new CPlugShaderApply);
    auto* const track = new CMotionShader;
    track->SetMaterial(material.Get());
    track->SetFunction(new CDimming);
    const auto player = Mobil.Play(track);
    // Both rounds take 4 * 200 = 800 ms, less than a period, so the value never wraps to 0 and the
    // checks for more than 0 hold.
    for (int i = 0; i < 2; ++i) {
        Scene.Frame(200);
        EXPECT_GT(material->GetShader()->VisibleMaxDistAtFov90, 0);
        // In the second round nothing holds the old shader, so that it is destroyed at once.
        const CMwNodRef<CPlugShader> old = i ? nullptr : material->GetShader();
        material->AddShader(new CPlugShaderApply);
        Scene.Frame(200);
        EXPECT_GT(material->GetShader()->VisibleMaxDistAtFov90, 0);
        // In the first round the old shader is still held and must have been restored when the
        // track moved on to the new one.
        EXPECT_TRUE(!old || old->VisibleMaxDistAtFov90 == -1);
    }
}

TEST_F(MotionTracks, DriveAMemberThroughSavedPaths)
{
    struct CLamp : CTestMobil {
        using CTestMobil::CTestMobil;
        // Makes the light the node in which the track looks up its target path.
        CMwNod& GetNod() override { return Light; }
        GxLight Light;
    } lamp(Scene);
    CMotionFunc saved;
    saved.SetFunc(new CFuncColor);
    // SetFromText() returns 0 when the whole path was found.
    ASSERT_EQ(saved.InputPathInFunc.SetFromText(CFuncColor::ClassInfo, "Blend"), 0);
    ASSERT_EQ(saved.OutputPathInFunc.SetFromText(CFuncColor::ClassInfo, "OutColor.g"), 0);
    for (const auto& [target, members] :
         { std::pair("Intensity", "Intensity=0.25"), std::pair("ShadowRGB", "ShadowRGB.r=1") }) {
        ASSERT_EQ(saved.TargetPathInOwner.SetFromText(lamp.Light, target), 0);
        // A new track is loaded in each round, so that the paths used are those that went through
        // the archive, not those set above.
        auto* const loaded = new CMotionFunc;
        ASSERT_TRUE(Load(*loaded, Save(saved)));
        const auto player = lamp.Play(loaded);
        // After 250 ms, Blend is 0.25, and so is the green part that is written to Intensity.
        Scene.Frame(250);
        // ShadowRGB stays as it is, because a plain number cannot be written into a colour.
        ExpectMembers(lamp.Light, members);
    }
}

TEST_F(MotionTracks, MakeObjectsFloatOnTheSea)
{
    auto* const hull = new CPlugVisualQuads;
    hull->SetVertexCount(8); // only the first four vertices get positions of their own; the others stay at the origin
    // Bit 0 of i chooses the side and bit 1 the end, which gives the corners of a rectangle from
    // (-1, -3) to (1, 3).
    for (u32 i = 0; i < 4; ++i) hull->GetVertexArray()[i].Pos = { i & 1 ? 1.f : -1.f, 0, i & 2 ? 3.f : -3.f };
    Mobil.AddTree("Assiette").Visual = hull;
    auto* const track = new CMotionTrackMobilPitchin;
    track->Flottaison = 1;
    track->OffsetHauteur = 0.5f;
    const auto player = Mobil.Play(track);

    Scene.SeaSlopesAndHeight = { 0.1f, 2, 0.2f };
    Scene.Frame(600); // after such a long frame, the mobil is moved to its place at once
    // The height is the sea's 2 plus the offset of 0.5. The slopes do not show yet.
    EXPECT_NEARLY(Mobil.GetLocation(), GmIso4({ {}, { 0, 2.5f, 0 } }));
    Scene.SeaSlopesAndHeight.y = 10;
    Scene.Frame(50);
    // The mobil rises slowly: 50 ms lift it by 0.05 from 2.5, although the sea is now at 10. The
    // tilt also grows in small steps.
    EXPECT_FLOAT_EQ(Mobil.GetLocation().Transl.y, 2.55f);
    EXPECT_NEAR(Mobil.GetLocation().GetAxisZ().y, 0.05f, 1e-3f);
    Scene.SeaSlopesAndHeight.y = -10;
    for (u32 i = 0; i < 20; ++i) Scene.Frame(50);
    // Sinking is not held back like rising: within one second the mobil is down at -10 + 0.5.
    EXPECT_NEAR(Mobil.GetLocation().Transl.y, -9.5f, 1e-4f);
    // A surface that rises by 0.1 along x and 0.2 along z has its normal along (-0.1, 1, -0.2).
    GmVec3 normal{ -0.1f, 1, -0.2f };
    normal.Normalize();
    EXPECT_LT(Distance(Mobil.GetLocation().GetAxisY(), normal), 0.01f);
}

TEST_F(MotionTracks, RockObjectsWithoutAWaterLineInSimpleMode)
{
    auto* const track = new CMotionTrackMobilPitchin;
    track->PeriodDelta = kPi / 2;
    // This tree has no visual and so no hull to float on. The first mode then leaves the mobil
    // alone, while the simple mode rocks it without one.
    Mobil.AddTree("Assiette");
    const auto player = Mobil.Play(track);
    Scene.Frame(100);
    EXPECT_EQ(Mobil.GetLocation(), GmIso4());
    track->SetPitchinMode(EMotionPitchinMode::Simple);
    Scene.Frame(150);
    EXPECT_NEARLY(GmMat3(Mobil.GetLocation()), GmMat3().RotateX(10 * kPi / 180));
}

TEST_F(MotionTracks, SavedTeamActionsKeepMatesAndDestinations)
{
    CMotionTeamManager team;
    CPlugTree& skipper = Mobil.AddTree("Skipper");
    team.AddMateName("Absent");
    team.AddTeamTree(&skipper);
    // Adding the same tree again must not list its name twice. The last check depends on this.
    team.AddTeamTree(&skipper);
    CFuncPathMesh deck;
    for (const char* name : { "Bow", "Helm" }) deck.Locations.emplace_back(new CFuncPathMeshLocation)->Name = name;
    team.SetFuncPathMesh(&deck);
    team.AddAction();
    // The action and its mate must exist before the paths below can be resolved through them.
    team.Actions[0]->AddTeamMate();
    for (const char* choice : { "TeamMateName", "Destination", "AnimAtDest" }) {
        SMwMemberPath path;
        ASSERT_EQ(path.SetFromText(team, std::string("Actions[0].TeamMates[0].") + choice), 0);
        // Index 1 is the last name of both mates and destinations, so 2 must be refused and leave
        // the choice at 1. There are no animations, so both are refused and the choice stays at
        // kNoName.
        for (const u32 place : { 1, 2 }) team.ParamSetByPath(path, &place);
    }

    CMotionTeamManager loaded;
    ASSERT_TRUE(Load(loaded, Save(team)));
    CMotionTeamActionInfo& info = *loaded.Actions.at(0)->TeamMates.at(0);
    EXPECT_EQ(info.GetIdName() + info.Destination.Name + info.Anim.Name, "SkipperHelmNone");
    ExpectMembers(info, "TeamMateName=1 Destination=1 AnimAtDest=4294967295");
    loaded.SetOwner(&Mobil);
    // The index counts trees, not names: the skipper is tree 0 but name 1, as "Absent" has no
    // tree.
    loaded.RemoveTeamTree(0);
    EXPECT_EQ(loaded.GetNames().Mates, (CFastArray<CFastString>{ "Absent" }));
}
