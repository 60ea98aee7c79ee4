#pragma once

#include "control/frame.h"
#include "game/drovalink/elements/control.h"

// Holds other elements. A frame makes them from the children of its node, in their order, and hands its format on to
// them.
class CGameDrovalinkFrame : public CGameDrovalinkControl {
    MW_CLASS(CGameDrovalinkFrame, CGameDrovalinkControl)

    enum class EControlType : u32 { Audio, Entry, FileEntry, Frame, Label, Quad, Video }; // scripts use these names

    // `pageDepth` is the z position of the frame on the whole page, plus the `PosZ` of the page. It is needed because
    // the limits for z hold for the page as a whole.
    CGameDrovalinkFrame(CGameDrovalinkPage& page, const TiXmlElement* node, const SDrovalinkFormat& format,
                        CGameDrovalinkFrame* parent, float pageDepth);
    ~CGameDrovalinkFrame() override;
    void DetachFromPage() override;
    // Finds nothing, because scripts refer to an element by its index in the page, and not by a path through its
    // frames: see CGameDrovalinkPage::FindChildPath.
    bool FindChildPath(const CMwNod&, SMwMemberPath*) override { return false; }

    // In the page's `Elements`, the elements inside the frame stand between the frame and this index.
    u32 GetEndElementIndex() const { return m_EndElementIndex; }
    CControlFrame& GetFrame() const { return static_cast<CControlFrame&>(*Control); }
    // Returns null if nothing below the frame has this id.
    CGameDrovalinkControl* GetFirstChild(const CFastString& controlId) const;
    void UnloadChild(CGameDrovalinkControl& child);

    // CPageReading calls these functions while it reads the elements inside the frame.
    void ReadChild(const TiXmlElement& node);
    void EndReading();

    CFastBuffer<CMwNodRef<CGameDrovalinkControl>> Controls;

private:
    CMwNodRef<CGameDrovalinkControl> MakeChild(const TiXmlElement& node, float pageDepth);
    GmVec3 ReadChildPosition(const TiXmlElement& node) const;
    EControlType GetControlType() const { return EControlType::Frame; }

    SDrovalinkFormat m_Format;
    const float m_PageDepth;
    const u32 m_FramesAround; // how many frames lie around this one
    u32 m_EndElementIndex = 0;
};

template <>
inline constexpr SMwEnum EnumOf<CGameDrovalinkFrame::EControlType> = {
    "EControlType", { "Audio", "Entry", "FileEntry", "Frame", "Label", "Quad", "Video" }
};

// The outermost control of a page. When a link is clicked, the code goes up from it to this control to find the page.
class CDrovalinkPageFrame : public CControlFrame {
public:
    explicit CDrovalinkPageFrame(CGameDrovalinkPage& page);

    const CMwNodLink<CGameDrovalinkPage> Page;
};
