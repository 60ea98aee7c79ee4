/*
 * Joins two choosers so that a drag in either one ends in OnSquareChanged, which stores the colour
 * and passes it to Listener. A drag in the rectangle gets there directly. A drag on the strip goes
 * through OnHueChanged, which gives the rectangle the new hue and lets it report the combined
 * colour. Colours set from code go down to the choosers and leave the stored colour alone.
 */
#include "control/editors/color_chooser2.h"

#include "control/lookup.h"

MW_CLASS_TABLE(CControlColorChooser2) = {
    .ClassId = 0x0701F000,
    .Factory = MwNew<CControlColorChooser2>,
    .Members = {
        FIELD(Color),
        NODE(ColorChooserHue, CControlColorChooser, .Access = kRead),
        NODE(ColorChooserSV, CControlColorChooser, .Access = kRead),
    },
};

// The listeners are bound to this object, while the choosers are counted references that others
// can keep alive for longer.
CControlColorChooser2::~CControlColorChooser2() { StopListening(); }

void CControlColorChooser2::StopListening()
{
    if (ColorChooserHue) ColorChooserHue->HueListener = {};
    if (ColorChooserSV) ColorChooserSV->SquareListener = {};
}

CMwNodRef<CControlColorChooser> CControlColorChooser2::AddChooser(const char* name, const GmVec3& position)
{
    const auto chooser = CreateControl<CControlColorChooser>();
    chooser->Id = CMwId(name);
    AddControl(*chooser, position);
    return chooser;
}

void CControlColorChooser2::OnCreate()
{
    CControlFrame::OnCreate();
    ColorChooserHue = AddChooser("ColorChooserHue", {});
    ColorChooserSV = AddChooser("ColorChooserSV", { -0.2f, 0, 0 });
    ListenToChoosers();
}

void CControlColorChooser2::OnArchiveRead()
{
    CControlFrame::OnArchiveRead();
    // Must come before the lookups: a chooser that is replaced below would otherwise keep a
    // listener bound to this object.
    StopListening();
    // If the lookup finds nothing, the member keeps the chooser it had, and ListenToChoosers binds
    // that one again.
    if (auto* hue = FindNamed<CControlColorChooser>(this, "ColorChooserHue", false)) ColorChooserHue = hue;
    if (auto* square = FindNamed<CControlColorChooser>(this, "ColorChooserSV", false)) ColorChooserSV = square;
    ListenToChoosers();
}

void CControlColorChooser2::ListenToChoosers()
{
    if (ColorChooserHue)
        ColorChooserHue->HueListener = MwBind<&CControlColorChooser2::OnHueChanged, GmColor, bool>(*this);
    if (ColorChooserSV)
        ColorChooserSV->SquareListener = MwBind<&CControlColorChooser2::OnSquareChanged, GmColor, bool>(*this);
}

void CControlColorChooser2::SetColor(const GmColor& shownColor)
{
    // On a strip the cursor stands for the hue, so the saturation and value with which the strip
    // is painted stay as they are.
    if (ColorChooserHue) ColorChooserHue->SetColor(shownColor, CControlColorChooser::EPart::Cursor);
    if (ColorChooserSV) ColorChooserSV->SetColor(shownColor);
}

void CControlColorChooser2::SetHueSliderColor(const GmColor& color)
{
    if (ColorChooserHue) ColorChooserHue->SetColor(color);
}

void CControlColorChooser2::OnHueChanged(GmColor color, bool isSameDrag)
{
    if (!ColorChooserSV) return;
    // In a rectangle the gradient stands for the hue, so the saturation and value chosen there are
    // kept. Report then picks the listener by StyleType: OnSquareChanged is reached only if the
    // rectangle has the style SLSquare, and a new chooser starts as HueSlider.
    ColorChooserSV->SetColor(color, CControlColorChooser::EPart::Gradient);
    ColorChooserSV->Report(isSameDrag);
}

void CControlColorChooser2::OnSquareChanged(GmColor color, bool isSameDrag)
{
    // Stored first, so that GetColor already returns the new colour inside Listener.
    Color = color;
    if (Listener.Function) Listener(color, isSameDrag);
}
