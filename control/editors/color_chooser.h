#pragma once

#include "control/frame.h"

class CMwCmdFastCall;
class CPlugVisualQuads2D;

// Picks a colour with the pointer: the hue along a strip, or the saturation and the value in a rectangle.
class CControlColorChooser : public CControlFrame {
    MW_CLASS(CControlColorChooser, CControlFrame)

    enum class EStyleType : u32 { HueSlider, SLSquare };
    enum class EPart { All, Gradient, Cursor };
    // Gets the new colour, and whether the same drag has changed it before.
    using CListener = SMwBoundMethod<void, GmColor, bool>;

    CControlColorChooser();
    ~CControlColorChooser() override;
    void OnCreate() override;
    void OnArchiveRead() override;
    void Draw() override;
    void Clean() override;
    GmBoxAligned ComputeBox(bool excludeBackground = false) override;

    // Sets the colour. The cursor shows the hue on a strip, and the saturation and the value in a rectangle; the
    // gradient shows the rest. With EPart::Cursor or EPart::Gradient, only what that part shows is taken from `color`.
    void SetColor(const GmColor& color, EPart part = EPart::All);
    void Report(bool isSameDrag); // calls HueListener or SquareListener with the colour, as StyleType says

    void OnFocusLost() override;
    void OnRemovedFromScene() override;
    bool OnInputEvent(const SInputValue& event) override;
    void OnAction() override {}

    void SetStyleType(EStyleType type);
    CListener HueListener, SquareListener;

private:
    void SetChooserShader(CPlugShader* shader);
    void SetChooserSize(const GmVec2& size);
    void Rebuild();
    CPlugShader* GetOwnShader();
    void UpdateGradientImage();
    void BuildGradient(CPlugTree& drawTree);
    void BuildCursor(CPlugTree& drawTree);
    void SetCursorRatio(GmVec2 ratio);
    void PlaceCursor();
    void ShowColorInCursor();
    void EndDrag();
    void DragStep();

    EStyleType StyleType = EStyleType::HueSlider;
    GmVec2 ColorChooserSize{ 0.5f, 0.05f };
    GmColor Color;
    float Hue = 0; // the hue that was last set or chosen, because a grey colour has none
    CMwNodRef<CPlugShader> ColorChooserShader;
    CMwNodRef<CPlugShader> m_OwnShader; // a copy: choosers that share a shader file need gradients of their own
    CMwNodRef<CPlugTree> m_GradientTree, m_CursorTree;
    CMwNodRef<CPlugVisualQuads2D> m_Cursor;
    GmVec2 m_CursorPosition{ 0.25f, 0 };
    bool m_IsDragging = false;
    CMwNodRef<CMwCmdFastCall> m_DragCommand;
};
template <> inline constexpr SMwEnum EnumOf<CControlColorChooser::EStyleType> = { "", { "HueSlider", "SLSquare" } };
