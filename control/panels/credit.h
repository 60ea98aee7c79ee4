#pragma once

#include "control/frame.h"

class CMwCmdFastCall;
class CPlugFileText;
class TiXmlElement;

// Shows who made the game: a column of lines that moves up through the frame.
class CControlCredit : public CControlFrame {
    MW_CLASS(CControlCredit, CControlFrame)

    CControlCredit();
    ~CControlCredit() override;

    // Returns false, and keeps the present text, if the document is damaged.
    bool LoadFromText(const CPlugFileText& file);
    // Each XML element "block" holds some lines of the credits. `element` contains these blocks, or is the first of
    // them.
    void LoadFromXml(const TiXmlElement& element);

    void Start() { AnimEnabled = true; }
    void Stop() { AnimEnabled = false; }
    void Rewind();

    void Draw() override;
    void Clean() override;
    void OnAddedToScene() override;
    void OnRemovedFromScene() override;
    void ApplyStyleSheet(CControlStyleSheet& sheet) override;
    void ReleaseStyle() override;

    bool IsFinished = false;
    float Speed = 0.1f; // distance in a second

private:
    enum EStyle { kBlock, kTitle, kSubTitle, kText, kStyleCount };
    struct SLine {
        EStyle Style;
        CFastStringInt Text;
        EAlignVertical AlignVertical;
        EAlignHorizontal AlignHorizontal;
    };
    template <u32 style> CControlStyle* GetStyleOf() const;
    template <u32 style> void SetStyleOf(CControlStyle* value);
    bool IsConstructed() const { return bool(m_Column); }
    void BuildLabels();
    void Move();
    void PlaceColumn();

    SControlStyleRef m_Styles[kStyleCount];
    // GlobalLayout has the gap after a block as its PaddingVertical, BlocksLayout the gap after a line
    CMwNodRef<CControlLayout> GlobalLayout, BlocksLayout;
    bool AnimEnabled = false;
    float LocalTimer = 0;
    std::vector<std::vector<SLine>> m_Blocks;
    CMwNodRef<CControlFrame> m_Column;
    float m_FullDistance = 0; // how far the column moves until its last line has left
    CMwNodRef<CMwCmdFastCall> m_MoveCommand;
};
