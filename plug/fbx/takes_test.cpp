#include "plug/fbx/takes.h"

#include "tests/nearly.h"
#include "tests/write_fbx.h"

// Times count in seconds here. 1073741824 has the bits of the slope 2, and 589767463 those of two weights of 0.9.
TEST(FbxCurve, InterpolatesAndExtrapolatesAsTheFileSays)
{
    const auto keys = [](const std::string& flags, const std::string& data = "0,0,0,0") {
        return "KeyTime: *3 {\n a: 0,1,2\n}\nKeyValueFloat: *3 {\n a: 0,1,5\n}\nKeyAttrRefCount: *1 {\n a: 3\n}\n"
               "KeyAttrFlags: *1 {\n a: " +
               flags + "\n}\nKeyAttrDataFloat: *4 {\n a: " + data + "\n}\n";
    };
    const auto after = [&](const std::string& type, const std::string& count = "-1") {
        return keys("4") + "Post-Extrapolation: {\n Type: " + type + "\n Repetition: " + count + "\n}\n";
    };
    const struct {
        std::string Curve;
        double Time, Value;
    } cases[] = {
        { keys("4"), 1.25, 2 },
        { keys("4"), -3, 0 },
        { keys("2"), 1.9, 1 },
        { keys("258"), 1.1, 5 },                            // from each key on, the curve has the value of the next key
        { keys("1032", "1073741824,0,0,0"), 0.5, 0.75 },    // slope 2 at the first key, 0 at the second
        { keys("264"), 0.5, 0.5 + (1 - 2.5) / 8 },          // automatic tangents
        { keys("520"), 0.5, 0.5 + (1 - 2.5) / 8 },          // neither tension nor continuity nor bias
        { keys("520", "1065353216,0,0,0"), 0.25, 0.15625 }, // tension 1: flat at each key
        { keys("520", "1065353216,0,0,0"), 1.5, 3 },
        { keys("520", "0,3212836864,0,0"), 1.25, 2 }, // continuity -1: straight lines
        { keys("520", "0,0,1065353216,0"), 1.5,
          3 + (1 - 4) / 8. },                  // bias 1: passes each key in the direction of arrival
        { keys("16648"), 0.5, 0.5 - 2.5 / 8 }, // automatic tangents without overshoot: flat at both ends
        { keys("50332680", "0,0,589767463,0"), 0.409375, 0.15625 }, // flat near the keys, steep between them
        { after("C"), 2.5, 5 },
        { after("K"), 2.5, 7 },
        { after("R"), 2.5, 0.5 },
        { after("M"), 2.5, 3 },
        { after("A"), 4.5, 10.5 },
        { after("A", "1"), 4.5, 10 },
        { "Key: 0,0,U,s,2,0,n,1,1,C,n,2,5,L", 0.5, 0.75 },
        { "Key: 0,0,U,s,2,0,n,1,1,C,n,2,5,L", 1.5, 5 },
        { "Default: 3", 1, -1 },
    };
    for (const auto& [curve, time, value] : cases) {
        const std::string file = "FBXHeaderExtension: {\n FBXVersion: 7400\n}\nCurve: {\n" + curve + "\n}\n";
        const CFbxDocument document(file);
        EXPECT_NEAR(CFbxCurve(document, *document.Root.Find("Curve"), 1).Eval(time, -1), value, 1e-3) << curve;
    }
}

TEST(FbxPlayer, LayersAddUpOrReplaceEachOther)
{
    const struct {
        FFbxTestProperties Layer;
        float X, Degrees;
    } cases[] = {
        { {}, 14, 100 },
        { { { "Weight", { 50 } } }, 12, 70 },
        { { { "Weight", { 50 } }, { "BlendMode", { 1 } } }, 7, 50 },
    };
    for (const auto& [layer, x, degrees] : cases) {
        const SFbxTestTake take{ "Wave",
                                 0,
                                 1,
                                 { { "Arm", 'T', 'X', { { 0, 10 } } }, { "Arm", 'R', 'Z', { { 0, 40 } } } },
                                 { { "Arm", 'T', 'X', { { 0, 4 } } }, { "Arm", 'R', 'Z', { { 0, 60 } } } },
                                 layer };
        const std::string file = WriteFbx(MakeFbxScene({ { .Name = "Arm" } }, 7400, { take }), {});
        const CFbxDocument document(file);
        const CFbxScene scene(document);
        const CFbxTakes takes(scene);
        CFbxPlayer player(takes, takes.Find("Wave"), scene.GetNodes(), std::array{ 1u });
        player.SetTime(0);
        EXPECT_NEARLY(player.GetGlobal(1).ToIso4(), (GmIso4{ GmMat3().RotateZ(degrees * kPi / 180), { x, 0, 0 } }));
    }
}
