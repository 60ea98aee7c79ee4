/*
 * Tests the strip and the rectangle of a chooser pair in a scene, by painting their gradients,
 * loading an old chunk and dragging with a simulated pointer. The fixture puts the pair under the
 * root and runs two frames before each test. Drags are made by writing a position into the
 * picker's result and then sending a button event or running a frame. What the pair reports is
 * collected in Heard or read with GetColor.
 */
#include "control/editors/color_chooser2.h"

#include "control/lookup.h"
#include "input/desc.h"
#include "input/engine.h"
#include "input/port.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_gen.h"
#include "plug/geometry/visuals/visual_2d.h"
#include "plug/shading/shader_apply.h"
#include "tests/controls.h"
#include "tests/fixtures.h"

namespace {

struct ColorChoosers : ControlScene {
    // The member initialisers below run before this body, so Shader and Pair already exist here.
    ColorChoosers()
    {
        const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
        bitmap->SetGeneratedImage({ 1, 1, 1, 1 }, 4, 4);
        Shader->AddBitmapApply(bitmap, CPlugBitmapApply::Modulate, 0);
        Root->AddControl(*Pair);
        Frame(), Frame();
    }
    static void SetNod(CMwNod& nod, const char* member, CMwNod* value)
    {
        SMwMemberPath path;
        ASSERT_EQ(path.SetFromText(nod, member), 0);
        ASSERT_EQ(nod.ParamSetByPath(path, value), kParamDone);
    }
    // Reads row 0 of the image in the first child tree of the chooser. The mask drops the top
    // byte, so that results compare as 0xRRGGBB.
    static u32 GetPixel(CControlColorChooser& chooser, u32 x)
    {
        const CPlugShader& shader = *chooser.GetTree()->GetChilds()[0]->GetShader();
        return shader.BitmapApply[0]->Bitmap->Image->GetPixel(x, 0) & 0xFFFFFF;
    }
    void OnColor(GmColor color, bool isSameDrag) { Heard.push_back({ color, isSameDrag }); }

    std::vector<std::pair<GmColor, bool>> Heard;
    const CMwNodRef<CPlugShaderApply> Shader = new CPlugShaderApply;
    const CMwNodRef<CControlColorChooser2> Pair = CreateControl<CControlColorChooser2>();
    // Hue and Square refer to controls inside Pair, so they must be declared after it.
    CControlColorChooser& Hue = *FindNamed<CControlColorChooser>(Pair.Get(), "ColorChooserHue");
    CControlColorChooser& Square = *FindNamed<CControlColorChooser>(Pair.Get(), "ColorChooserSV");
};

} // namespace

TEST_F(ColorChoosers, ChoosersThatShareAShaderPaintSeparateImages)
{
    const auto other = CreateControl<CControlColorChooser>();
    Root->AddControl(*other);
    // Both choosers get the same shader, so if they painted into one shared image, the colour of
    // one would show up in the pixels of the other.
    for (CControlColorChooser* chooser : { &Hue, other.Get() }) SetNod(*chooser, "ColorChooserShader", Shader.Get());
    Pair->SetHueSliderColor({ 1, 0, 0 });
    other->SetColor({ 0.17f, 0.898f, 0.898f });
    Frame();
    // The hue runs once round the circle over 256 pixels: 85 / 255 is a third, which is green, 170
    // / 255 is two thirds, which is blue, and 255 is red again.
    const std::pair<u32, u32> pixels[] = { { 0, 0xFF0000 }, { 85, 0x00FF00 }, { 170, 0x0000FF }, { 255, 0xFF0000 } };
    for (const auto& [x, color] : pixels) EXPECT_EQ(GetPixel(Hue, x), color) << x;
    // Pixel 0 has the hue red with the saturation and value of the colour set above: the largest
    // channel is 0.898 * 255 = 228.99, cut to 0xE4, and the smallest is 0.17 * 255 = 43.35, cut to
    // 0x2B.
    EXPECT_EQ(GetPixel(*other, 0), 0xE42B2Bu);
}

TEST_F(ColorChoosers, OldFilesStoreOneSizeForWidthAndHeight)
{
    ASSERT_TRUE(Load(Square, "00 E0 01 07  00 00 40 3F  01 DE CA FA"));
    EXPECT_EQ(Member<GmVec2>(Square, "ColorChooserSize"), (GmVec2{ 0.75f, 0.75f }));
}

TEST_F(ColorChoosers, ReportEachStepOfADragOnce)
{
    // Without this style the rectangle would report to its HueListener, which the pair does not
    // bind, and Heard would stay empty.
    Square.SetStyleType(CControlColorChooser::EStyleType::SLSquare);
    Pair->Listener = MwBind<&ColorChoosers::OnColor, GmColor, bool>(static_cast<ColorChoosers&>(*this));
    Pair->SetColor({ 1, 0, 0 });
    EXPECT_TRUE(Heard.empty());
    // Puts the pointer at a ratio along the strip, which is 0.5 wide and centred on its origin.
    // The ratio grows towards negative x: 0 lies at x = 0.25, 1/3 at about 0.083 and 1 at -0.25.
    const auto point = [&](float ratio) {
        Point(&Hue);
        CSceneEngine::FindPickerManager()->Picker->Result.PickPosZ =
            GmVec3{ (0.5f - ratio) * 0.5f, 0, 0 }.MultIso4(Hue.GetLocation());
    };
    point(1 / 3.f);
    Hue.OnInputEvent({ Input("_MouseButLeft"), 1 });
    // The press itself is the first step of the drag, so it reports at once, with false for
    // isSameDrag. A third of the strip is green.
    ASSERT_EQ(Heard.size(), 1u);
    EXPECT_NEAR(Heard[0].first.g, 1, 1e-5);
    EXPECT_NEAR(Heard[0].first.r, 0, 1e-5);
    EXPECT_FALSE(Heard[0].second);
    point(2 / 3.f);
    // No input event is sent for the move: the frame alone has to make the next step, at two
    // thirds, which is blue.
    Frame();
    ASSERT_EQ(Heard.size(), 2u);
    EXPECT_NEAR(Heard[1].first.b, 1, 1e-5);
    EXPECT_TRUE(Heard[1].second);
    Hue.IsReadOnly = true;
    Frame(), Frame();
    EXPECT_EQ(Heard.size(), 2u) << "nobody drags a read-only one";
}

// White has no hue, so the chooser must remember the last one.
TEST_F(ColorChoosers, SquareKeepsItsHueWhenTheColorIsWhite)
{
    // With this port, no button is held: the clicks below end before the chooser gets them.
    Engines.RegisterEngine(std::make_unique<CInputEngine>()).Port = new CInputPortNull;
    Square.SetStyleType(CControlColorChooser::EStyleType::SLSquare);
    Square.SetColor({ 0, 0, 1 });
    const auto drag = [&](float saturation) {
        Point(&Square);
        // x works as on the strip, with the saturation as the ratio. y = 0.025 is half the default
        // height of 0.05, the edge where the value is 1.
        CSceneEngine::FindPickerManager()->Picker->Result.PickPosZ =
            GmVec3{ (0.5f - saturation) * 0.5f, 0.025f, 0 }.MultIso4(Square.GetLocation());
        Square.OnInputEvent({ Input("_MouseButLeft"), 1 });
        Square.OnInputEvent({ Input("_MouseButLeft"), 0 });
        // Pair has no Listener in this test, but OnSquareChanged stores the colour all the same.
        return Pair->GetColor();
    };
    // The first drag goes to saturation 0, which gives white. The second goes to saturation 1 and
    // must give the blue set above; a hue worked out from white would have lost it.
    const GmColor white = drag(0), blue = drag(1);
    EXPECT_NEAR(white.r, 1, 1e-4);
    EXPECT_NEAR(blue.r, 0, 1e-4);
    EXPECT_NEAR(blue.b, 1, 1e-4);
}
