#pragma once

#include "control/base.h"

class CPlugBitmap;
class CPlugFileGen;

// Shows how members of objects change with time: a strip that gets a new column each period.
class CControlDisplayGraph : public CControlBase {
    MW_CLASS(CControlDisplayGraph, CControlBase)

    enum EStyle : u32 { kPoint, kLine, kBarUp, kBarDown };

    CControlDisplayGraph();
    ~CControlDisplayGraph() override;
    // `rowDensity` and `columnDensity` count the rows and columns for 2 units of length. The graph's numbers of rows
    // and columns are rounded up to powers of two, and are at most 4096.
    static CMwNodRef<CControlDisplayGraph> CreateGraph(float width, float height, float rowDensity,
                                                       float columnDensity);

    // Adds a curve for a member of `nod`. The bottom of the graph stands for `min`, the top for `max`. If the member
    // has a range, `min` and `max` are parts of this range, from 0 to 1. When `nod` is gone, the curve stays at the
    // bottom.
    EMwParamResult AddAutoVal(CMwNod* nod, const CFastString& member, u32 style, const GmColor& color, float min,
                              float max);
    void AddConstant(float level, const GmColor& color); // `level` goes from 0, the bottom, to 1, the top

    void Draw() override;
    void Clean() override;
    void UpdateFromBoundValue() override;

    u32 GetHeightInPixels() const { return m_RowCount; }
    u32 GetWidthInPixels() const { return m_ColumnCount; }
    // the graph on its side: each column of the graph is a row of the image
    const CPlugFileGen* GetImage() const { return m_Image.Get(); }

    GmVec4 BgColor{ 0, 0, 0, 0.2f };
    u32 Period = 1; // in milliseconds; 1: a column in each frame, 0: the graph stands still
    bool PointFiltering = false;

private:
    struct SCurve {
        u32 Style, Color;
        CMwNodLink<CMwNod> Nod;
        SMwMemberPath Path;
        float Min, Max;
        u32 PreviousRow, Row;
    };
    struct SConstant {
        float Level;
        u32 Color;
    };
    void Build(CPlugTree& drawTree);
    u32 Sample(const SCurve& curve) const;
    void AddColumns(u64 count);
    void WriteColumn();
    void StartImageAtOldestColumn();

    u32 m_RowCount = 256, m_ColumnCount = 256;
    u32 m_Column = 0, m_NextColumnTime = 0;
    std::vector<SCurve> m_Curves;
    std::vector<SConstant> m_Constants;
    CMwNodRef<CPlugTree> m_Tree;
    CMwNodRef<CPlugBitmap> m_Bitmap;
    CMwNodRef<CPlugFileGen> m_Image;
};
