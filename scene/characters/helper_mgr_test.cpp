/*
 * Checks the text that two debug helpers print, without drawing glyphs. SPages gives a helper a
 * scene and a font that records the characters it is asked for, and its Draw returns what one call
 * has printed. ExpectInOrder then looks for the expected parts from front to back. Each test first
 * draws with no character and then with one, so it covers both the bare header and the full list.
 */
#include "hms/view/camera.h"
#include "plug/character/char_phy_model.h"
#include "plug/font/font.h"
#include "plug/geometry/tree.h"
#include "scene/characters/animation/helper_mgr_anim.h"
#include "scene/characters/animation/mgr_anim.h"
#include "scene/characters/helper_mgr_char_phy.h"
#include "scene/scene3d.h"
#include "scene/scene_phy.h"
#include "tests/animated_character.h"

namespace {

// A font that draws nothing, but remembers the text that it should draw.
class CRecordingFont : public CPlugFont {
public:
    // Empties the record as it returns it, so each draw is judged by its own text alone.
    CFastString TakeText() { return std::exchange(m_Text, {}); }

protected:
    // The text code asks for a glyph per character, which makes this the place to catch the text.
    // The cast to char keeps plain ASCII intact, which is all the tests look for.
    std::optional<SGlyph> FindGlyph(char16_t character) const override
    {
        m_Text += char(character);
        return {};
    }

private:
    // Mutable because FindGlyph is const but has to add to it.
    mutable CFastString m_Text;
};

struct SPages {
    // The members below are initialized before this body runs, so Scene already exists. The helper
    // is held by a counted reference, so a test can pass a new one and leave its release to
    // SPages.
    explicit SPages(CSceneHelperMgr* helper) : Helper(helper) { Scene->OnCreate(); }
    CFastString Draw()
    {
        SSceneHelperDrawSet set = Drawer.TakeDrawSet();
        // The set holds only a plain pointer to this tree, so the reference must last until the
        // helper has drawn. A new tree per call starts without old texts.
        const CMwNodRef<CPlugTree> texts = new CPlugTree;
        set.Font = Font.Get();
        set.TextTree = texts.Get();
        // One set serves as both overlay and scene set, so text sent to either reaches the
        // recording font.
        Helper->Draw(*Scene, set, set);
        return Font->TakeText();
    }

    const CMwNodRef<CSceneHelperMgr> Helper;
    const CMwNodRef<CScene3d> Scene = new CScene3d;
    const CMwNodRef<CRecordingFont> Font = new CRecordingFont;
    CSceneHelperDrawer Drawer{ 2 };
};

// Other text may stand between the parts. As the search goes on behind the last match, a name can
// be listed twice, as Attractor is: once for the state and once for the inputs.
void ExpectInOrder(const CFastString& text, std::initializer_list<const char*> parts)
{
    size_t at = 0;
    for (const char* part : parts) {
        const size_t found = text.find(part, at);
        // A failure ends only this function; the test that called it goes on.
        ASSERT_NE(found, CFastString::npos) << part << " in " << text;
        at = found + std::string_view(part).size();
    }
}

} // namespace

TEST(HelperMgrCharPhy, ListsCharacterStateAndInputsInOrder)
{
    SPages pages(new CSceneHelperMgrCharPhy);
    // Draw follows the pointer to this manager without a test, so it must exist before the first
    // draw.
    pages.Scene->ScenePhy->CreateManager(ClassIdOf<CSceneMgrCharPhy>);
    CSceneMgrCharPhy& manager = *pages.Scene->ScenePhy->MgrCharPhy;
    // While the period of the scene is 0, Draw stops after the header. Updating first makes the
    // missing record the reason why the first text is short.
    pages.Scene->Update(1000, 0.025f);
    const CFastString none = pages.Draw();
    ExpectInOrder(none, { "Preset=None", "ServerBuildversion=" });
    EXPECT_EQ(none.find("Char Mem"), CFastString::npos);

    // The first record has index 0, which is also the initial CharPhyIndex, so the helper shows
    // this one.
    SCharPhyRecord& record = *manager.CreateRecord();
    // Set by hand so that the remaining times are known: Turbo has 3500 - 1000 = 2500 ms left and
    // prints 2.5, while SpeedUp ended at 500.
    manager.SimTime = 1000;
    record.State.Turbo = 3500;
    record.State.SpeedUp = 500;
    record.State.State = u32(ECharPhyState::Swim);
    record.GroundMaterialId = 2;
    const CFastString text = pages.Draw();
    ExpectInOrder(text, { "Char Mem",
                          "CharPhy Size",
                          "Time=1000",
                          "State",
                          "Model=",
                          "State=Swim",
                          "WorldVel.y",
                          "WorldVel.xz",
                          "WorldVel.Length",
                          "AirControlVel.xz",
                          "JumpChain",
                          "Rushing",
                          "Attractor",
                          "AttractorRestLen",
                          "Underground",
                          "Pos.x",
                          "Pos.y",
                          "Pos.z",
                          "Stamina",
                          "WalkSpeed",
                          "CrouchCoef",
                          "GroundMaterialId=Grass",
                          "  SpeedCoef",
                          "  Blast",
                          "Turbo:2.5",
                          "TurboVal",
                          "SpeedUpCoef",
                          "StaminaLevel",
                          "DiscontinuityCount",
                          "StateStartTime",
                          "Inputs",
                          "Yaw",
                          "Pitch",
                          "Walk",
                          "Strafe",
                          "Jump",
                          "Run",
                          "Crouch",
                          "Fly",
                          "Attractor",
                          "Slide",
                          "Gliding",
                          "BackFlip",
                          "FrontFlip",
                          "Dash",
                          "NoPlayerCollision",
                          "ImmersionDepth" });
    EXPECT_EQ(text.find("SpeedUp:"), CFastString::npos); // SpeedUp has ended, so it is not listed

    // There are seven pages, so seven steps lead back to the first: (0 + 7) % 7 = 0.
    for (u32 i = 0; i < 7; ++i) pages.Helper->SetMemberText("NextPreset", u"");
    EXPECT_EQ(Member<u32>(*pages.Helper, "Preset"), 0u);
    // This also turns off Helpers2d, so Draw returns before it prints even the header.
    pages.Helper->SetMemberText("DisableAll", u"");
    EXPECT_EQ(pages.Draw(), "");
}

TEST(HelperMgrAnim, ListsInputsAndPlayedClipsOfACharacter)
{
    SPages pages(new CSceneHelperMgrAnim);
    auto* const manager = static_cast<CSceneMgrAnim*>(pages.Scene->CreateManager(ClassIdOf<CSceneMgrAnim>));
    // The sizes of the parts are listed even without a character, but the inputs are not.
    const CFastString none = pages.Draw();
    ExpectInOrder(none, { "AnimChar instance size",
                          "cClipJointExtraction=", "cClipExtraction=", "cPoseGridExtraction=", "cPoseGridJointBlend=",
                          "cIK2=", "cLookIK=", "cRayCast=", "cLod0Skel=", "cLod1Skel=", "cLod2Skel=" });
    EXPECT_EQ(none.find("LinearVel"), CFastString::npos);

    // The smallest file that can play something: one clip and a graph with a single state. Their
    // names return in the expected text as the layer, the state and the clip.
    const CMwNodRef<CPlugAnimFile> file = new CPlugAnimFile;
    AddRestClip(*file, "Idle", 2, true);
    AddGraph(*file, { MakeClipState("Stand", "Idle") }).Name = CMwId("Base");
    std::array<GmIso4, 42> joints;
    manager->CreateAnimChar(*CSceneGlobalMgrAnim::Get().GetSkelBinding(*file, *file->Skels[0]), nullptr, joints, {});
    // Starting with the last row of the header makes the search begin behind it. AimYaw and
    // AimPitch are expected three times, and each match must come after the one before.
    ExpectInOrder(pages.Draw(), { "cLod2Skel=",
                                  "Input",
                                  "LinearVel(kmh)",
                                  "LinearVelLen(kmh)",
                                  "AngularVel",
                                  "Action1",
                                  "Action1StartTime",
                                  "Action2",
                                  "Action2StartTime",
                                  "AimYaw",
                                  "AimPitch",
                                  "Aiming",
                                  "Looking",
                                  "LowerJaw",
                                  "ClingYaw",
                                  "State",
                                  "AimYaw",
                                  "AimPitch",
                                  "AimingCoef",
                                  "AimLook",
                                  "AimYaw   =",
                                  "AimPitch =",
                                  "AimCoef  =",
                                  "   Layer = \"Base\"",
                                  "      State Cur = \"Stand\", Weight = 1",
                                  "         NodeClip : Clip = \"Idle\"",
                                  "   PoseGrid Count = 0" });
}
