#pragma once

#include "control/base.h"
#include "curve/func.h"

// A gauge: shows a ratio as a bar, in blocks, or as a number of units. If there are no icons to draw these with, the
// ratio animates the control's own model instead.
class CControlUiRange : public CControlBase {
    MW_CLASS(CControlUiRange, CControlBase)

    CControlUiRange() { IsReadOnly = IsStackNeeded = true; }
    void Draw() override;
    void Clean() override;
    bool AcceptsMemberBinding() const override;
    void UpdateFromBoundValue() override;

    void SetRatio(float ratio);
    void SetGradingRatio(float blockSize);

    GmColor Color{ 1, 1, 1 }, Color2{ 1, 1, 0 };
    float ColorAlpha = 1, Color2Alpha = 1;
    bool LastGradingIsGhostlike = false;

private:
    enum EBlock : u32 { kPlain, kFull, kPartial = 3, kEmpty, kGhost }; // the states of the icon that draws a segment
    struct SSegment {
        float From, To;
        EBlock Block;
        float Layer; // segments on a higher layer lie in front
        GmVec4 Color;
        bool IsInsideMargins = false;
    };

    static constexpr float kSingleBlock = -1;
    void SetCenteredBar(bool isCentered) { CenteredBar = isCentered, Draw(); }
    void SetUnitMax(u32 count) { UnitMax = count, Draw(); }
    void SetUnit1(u32 firstBarUnitCount) { Unit1 = firstBarUnitCount, Draw(); }
    void SetUnit2(u32 secondBarEnd) { Unit2 = secondBarEnd, Draw(); }
    void SetFunc(CFuncTree& func);
    void CreateTranslate(const GmVec3& start, const GmVec3& end);
    void CreateRotate(const GmVec3& axis, float angleMin, float angleMax);

    std::vector<SSegment> GetUnitSegments() const;
    std::vector<SSegment> GetBlockSegments() const;
    void DrawSegments(CPlugTree& drawTree, const CFuncEnum& icons, CMwId icon);
    void ApplyRatio(CPlugTree& tree);

    float BlockOverlapRatio = 0, BackgroundMargin = 0;
    bool HasGradesBackground = false, DrawBlockBackground = false;
    CMwId IconId;
    bool CenteredBar = false;
    float Ratio = 0;
    // If UnitMax is not 0, the gauge is UnitMax units long, and a bar shows Unit1 of them. If Unit2 is larger than
    // Unit1, a second bar in Color2 goes on from there. The second bar grows with `Ratio`, and reaches Unit2 when
    // `Ratio` is 1.
    u32 UnitMax = 0, Unit1 = 0, Unit2 = 0;
    float GradingRatio = kSingleBlock;
    float Scaling = 1;
    CMwNodRef<CPlugTree> m_SegmentTree;
    std::vector<std::pair<CMwNodRef<CPlugShader>, CFuncStateRef>> m_ShaderStates;
};
