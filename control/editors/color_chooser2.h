#pragma once

#include "control/editors/color_chooser.h"

// A strip of hues beside a rectangle of saturations and values, which work as one.
class CControlColorChooser2 : public CControlFrame {
    MW_CLASS(CControlColorChooser2, CControlFrame)

    ~CControlColorChooser2() override;
    void OnCreate() override;
    void OnArchiveRead() override;

    const GmColor& GetColor() const { return Color; }
    // Only shows the colour: Listener is not called, and GetColor still returns the colour that the user chose last.
    void SetColor(const GmColor& shownColor);
    void SetHueSliderColor(const GmColor& color);

    CControlColorChooser::CListener Listener; // is called when the user chooses a colour

private:
    CMwNodRef<CControlColorChooser> AddChooser(const char* name, const GmVec3& position);
    void OnHueChanged(GmColor color, bool isSameDrag);
    void OnSquareChanged(GmColor color, bool isSameDrag);
    void ListenToChoosers();
    void StopListening();

    GmColor Color;
    CMwNodRef<CControlColorChooser> ColorChooserHue, ColorChooserSV;
};
