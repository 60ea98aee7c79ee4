#pragma once

#include "control/base.h"

class CPlugVisualQuads2D;

// A rectangle: an icon of its style, or a filled area and an outline with gradients.
class CControlQuad : public CControlBase {
    MW_CLASS(CControlQuad, CControlBase)

    enum class EGradientDir : u32 { LeftToRight, RightToLeft, TopToBottom, BottomToTop };

    CControlQuad();
    void OnCreate() override;
    void OnArchiveRead() override;
    void Draw() override;
    void Clean() override;
    void SetReadOnly(bool) override {} // quads are always read-only, or backgrounds would catch the pointer
    std::vector<CPlugTree*> GetTreesForEffects() const override { return { m_FillOrIcon.Get(), m_Outline.Get() }; }

    EGradientDir GradientDir = EGradientDir::TopToBottom;
    // Whether the outline and the fill are drawn. A quad with an icon has neither, and the style can forbid each.
    bool IsLines = false, IsFill = false;
    bool IsIconGrayed = false;
    CMwId IconId;
    GmVec4 IconVertexColors{ 1, 1, 1, 1 };

private:
    bool DrawIcon(CPlugTree& drawTree);
    void DrawFill(CPlugTree& drawTree);
    void DrawOutline(CPlugTree& drawTree);
    void Place(CPlugTree& tree, float depth);
    CMwNodRef<CPlugVisualQuads2D> MakeQuad() const; // makes a rectangle without colours
    void Show(CMwNodRef<CPlugTree>& tree, CPlugTree& drawTree, CPlugVisual& visual, CPlugMaterial* material);
    void SetIconId(CMwId id);

    static constexpr GmVec2 kNoSize{ -1, -1 };
    GmVec2 m_OldSize = kNoSize;                   // the size from old files, used while `Box` is empty
    CMwNodRef<CPlugTree> m_FillOrIcon, m_Outline; // with an icon, m_FillOrIcon holds it, and m_Outline is null
};

template <>
inline constexpr SMwEnum EnumOf<CControlQuad::EGradientDir> = {
    "", { "LeftToRight", "RightToLeft", "TopToBottom", "BottomToTop" }
};

void SetQuadIconId(CControlBase* control, CMwId id); // does nothing if `control` is null or not a quad
