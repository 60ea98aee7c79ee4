#pragma once

#include "control/base.h"

class CPlugVisual3D;
class GmField2Base;

// Shows a field of vectors as a grid of arrows. `SetVisibleRect` chooses the part that is drawn, and `MarkDisplayDirty`
// has the arrows drawn again.
class CControlField2 : public CControlBase {
    MW_CLASS(CControlField2, CControlBase)

    enum class EControlMode : u32 { View, Edit }; // Edit asks for the focus, and shows a circle at the pointer
    enum class EDisplayMode : u32 { RotationAndScale, Scale };
    enum class ERenderMode : u32 { Triangles, Lines };
    enum class EPaintMode : u32 { None, Static, Dynamic };

    CControlField2();
    ~CControlField2() override;

    void SetField(std::shared_ptr<const GmField2Base> field);
    void SetVisibleRect(const GmRect& rect); // `rect` is in the coordinates of the field
    void SetDisplaySize(float arrowSize);
    void SetControlMode(EControlMode mode);
    void MarkDisplayDirty() { m_IsDirty = true; }

    void Clean() override;
    void UpdateHover() override {}
    bool OnInputEvent(const SInputValue& event) override;
    void OnAddedToScene() override;
    void OnRemovedFromScene() override;

    const CPlugVisual3D* GetArrows() const; // null until the arrows are drawn

private:
    struct SWindow { // The range of cell corners in view, including the last ones, MaxX and MaxY.
        u32 MinX = 0, MinY = 0, MaxX = 1, MaxY = 1;
        bool operator==(const SWindow&) const = default;
    };
    struct SOutline {
        CMwNodRef<CPlugTree> Tree;
        GmRect Rect;
    };
    void Update();
    void BuildArrows(CPlugTree& drawTree);
    void DrawArrows();
    std::vector<GmVec2> GetShape() const;
    void UpdateBrush(CPlugTree& drawTree);
    void UpdateOutline(SOutline& outline, CPlugTree& drawTree, bool isShown, const GmRect& rect, const GmVec4& color);

    template <class T> static T TypeOfMember(T CControlField2::*);
    template <auto Field> void SetAndRedraw(decltype(TypeOfMember(Field)) value)
    {
        this->*Field = value;
        ReleaseTree(m_Arrows); // the next frame builds the arrows with the new value
    }

    EControlMode ControlMode = EControlMode::View;
    EDisplayMode DisplayMode = EDisplayMode::RotationAndScale;
    ERenderMode RenderMode = ERenderMode::Lines;
    float ArrowRatio = 0.2f; // half the width of an arrow's head, as a part of the arrow's size
    float DisplaySize = 1;   // size of an arrow: 1 is the distance to the next arrow
    EPaintMode IntensityPaintMode = EPaintMode::Dynamic, DirectionPaintMode = EPaintMode::Dynamic;
    float BrushSize = 0.1f, BrushIntensity = 1, BrushDirection = 1.57f;
    GmVec2 DeltaDebug;
    float RotationModifSpeed = 10, ScaleModifSpeed = 2;
    bool IsInterpolate = true;
    bool IsIntensityInArrowSize = false; // true: the size of an arrow shows the intensity; false: the colour does
    GmColor ArrowColor{ 253 / 255.f, 203 / 255.f, 2 / 255.f };
    GmColor ArrowColorMin{ 0.25f, 0, 0.5f }, ArrowColorMax{ 1, 0, 0 };
    bool IsDisplayFieldRect = false, IsDisplayDrawRect = false;
    u32 DisplaySkipLevel = 1; // 3: only every third cell along each axis has an arrow
    bool IsAutoDisplaySkipLevel = true;

    std::shared_ptr<const GmField2Base> m_Field;
    SWindow m_Window;
    bool m_IsDirty = true;
    CMwNodRef<CPlugTree> m_Arrows, m_Brush;
    float m_DrawnBrushSize = 0;
    SOutline m_FieldOutline, m_WindowOutline;
    const CMwNodRef<CMwCmdFastCall> m_UpdateCommand;
};
template <> inline constexpr SMwEnum EnumOf<CControlField2::EControlMode> = { "", { "View", "Edit" } };
template <> inline constexpr SMwEnum EnumOf<CControlField2::EDisplayMode> = { "", { "RotationAndScale", "Scale" } };
template <> inline constexpr SMwEnum EnumOf<CControlField2::ERenderMode> = { "", { "Triangles", "Lines" } };
template <> inline constexpr SMwEnum EnumOf<CControlField2::EPaintMode> = { "", { "None", "Static", "Dynamic" } };
