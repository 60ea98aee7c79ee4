/*
 * Builds a frame's control and the elements inside it. The constructor makes only the frame's own
 * control and hands the node's children to the page's reading, which then calls `ReadChild` for
 * them and `EndReading` after them. `ReadChild` either changes the page or the format, or makes an
 * element and puts it both in `Controls` and in the control frame, so the two must be changed
 * together. Elements get the format as it stands when they are made, so a "format" element affects
 * only those after it.
 */
#include "game/drovalink/elements/frame.h"

#include "game/drovalink/elements/file_entry.h"
#include "game/drovalink/elements/label.h"
#include "game/drovalink/elements/media_player.h"
#include "game/drovalink/elements/player_list.h"
#include "game/drovalink/elements/quad.h"
#include "game/drovalink/page.h"

#include <algorithm>

MW_CLASS_TABLE(CGameDrovalinkFrame) = {
    .ClassId = 0x03104000,
    .MemberTags = kForScripts,
    .Members = {
        NODE(Controls, CGameDrovalinkControl, .Access = kRead),
        METHOD(GetFirstChild, "Child", "ControlId"),
        // Scripts cannot read this member. It stands here because it tells them the names of EControlType.
        VALUE(EControlType, ControlType, .Access = kHidden, GET(GetControlType)),
    },
};

CDrovalinkPageFrame::CDrovalinkPageFrame(CGameDrovalinkPage& page) : Page(&page) {}

CGameDrovalinkFrame::CGameDrovalinkFrame(CGameDrovalinkPage& page, const TiXmlElement* node,
                                         const SDrovalinkFormat& format, CGameDrovalinkFrame* parent, float pageDepth)
    : CGameDrovalinkControl(page, node, parent), m_Format(format), m_PageDepth(pageDepth),
      m_FramesAround(parent ? parent->m_FramesAround + 1 : 0)
{
    // Without a parent, this is the outermost frame, whose control must lead back to the page.
    Control = parent ? new CControlFrame : new CDrovalinkPageFrame(page);
    Control->OnCreate();
    page.GetReading().ReadLater(*this, node ? node->FirstChildElement() : nullptr);
}

CGameDrovalinkFrame::~CGameDrovalinkFrame() { CGameDrovalinkFrame::DetachFromPage(); }

void CGameDrovalinkFrame::DetachFromPage()
{
    // References held elsewhere can keep a child alive after its frame, so each child is detached
    // as well.
    for (const CMwNodRef<CGameDrovalinkControl>& child : Controls) child->DetachFromPage();
    CGameDrovalinkControl::DetachFromPage();
}

// Making the elements in the frame.

GmVec3 CGameDrovalinkFrame::ReadChildPosition(const TiXmlElement& node) const
{
    float place[3] = {};
    // "pos" wins if both attributes are there. With a unit of 0.01, a "posn" of 10 20 5 becomes
    // -0.1 0.2 -0.05.
    if (!ReadPageReals(node, "pos", place) && ReadPageReals(node, "posn", place)) {
        const float unit = Page().GetUnitOfPosnAndSizen();
        place[0] *= -unit, place[1] *= unit, place[2] *= -unit;
    }
    if (Page().GetVersion() == 0) place[0] *= 1.6f, place[1] *= 1.2f;
    return { place[0], place[1], place[2] };
}

void CGameDrovalinkFrame::ReadChild(const TiXmlElement& node)
{
    const CFastString& name = node.ValueStr();
    if (name == "script") return Page().AppendScriptElement(node);
    if (name == "library") return Page().ReadIncludableLibrary(node);
    if (name == "dico") return Page().ReadDico(node);
    if (name == "format") return ReadPageFormat(node, Page(), &m_Format);

    const SGameDrovalinkPageParams& params = Page().GetParams();
    GmVec3 position = ReadChildPosition(node);
    // The limits apply to the depth on the whole page, so the depth of this frame is added first
    // and taken off again below. In a frame at depth 2, with limits of 0 and 6, a z of 5 is cut
    // from 7 to 6 and becomes 4.
    const float pageDepth =
        std::clamp(position.z + m_PageDepth, params.PosZ + params.MinZOffset, params.PosZ + params.MaxZOffset);
    position.z = pageDepth - m_PageDepth;
    const CMwNodRef<CGameDrovalinkControl> child = MakeChild(node, pageDepth);
    if (!child) return;
    if (XmlReadAttributeBool(&node, "hidden", false)) child->Hide();
    Controls.push_back(child);
    const u32 index = GetFrame().AddControl(*child->Control, position);
    float scale = 1;
    ReadPageReal(node, "scale", &scale);
    // The scale affects the child itself, but not its position in the frame.
    GmIso4 place;
    place.SetDiagTrans({ scale, scale, scale }, position);
    GetFrame().SetChildPlace(index, place);
}

void CGameDrovalinkFrame::EndReading()
{
    // Everything inside the frame has its index by now, so the next free index marks the end.
    if (GetPage()) m_EndElementIndex = GetPage()->GetNextElementIndex();
}

CMwNodRef<CGameDrovalinkControl> CGameDrovalinkFrame::MakeChild(const TiXmlElement& node, float pageDepth)
{
    CGameDrovalinkPage& page = Page();
    const CFastString& name = node.ValueStr();
    const bool isMedia = name == "audio" || name == "video";
    constexpr const char* kNames[] = { "frame", "label", "entry", "fileentry", "quad", "playerlist" };
    // Names that make no element are turned away before a control is reserved for them.
    if (!std::ranges::count(kNames, name) && !(isMedia && page.GetParams().Host)) return nullptr;
    // Limited, because each frame moves all that it contains once more when the page is shown.
    constexpr u32 kMaxFramesAround = 50;
    // The outermost frame has a count of 0, so frames can be up to 50 levels below it. Other
    // elements are still made at that level.
    if (name == "frame" && m_FramesAround == kMaxFramesAround)
        return page.LogLimitExceeded("frames inside each other"), nullptr;
    // Covers the element's own control only. Cards and player lists reserve the controls that they
    // copy themselves.
    if (!page.ReserveControls(1)) return nullptr;
    if (name == "frame") return new CGameDrovalinkFrame(page, &node, m_Format, this, pageDepth);
    if (name == "label") return new CGameDrovalinkLabel(page, node, m_Format, this);
    if (name == "entry") return new CGameDrovalinkEntry(page, node, m_Format, this);
    if (name == "fileentry") return new CGameDrovalinkFileEntry(page, node, m_Format, this);
    if (name == "quad") return new CGameDrovalinkQuad(page, node, m_Format, this);
    if (name == "playerlist") return new CGameDrovalinkPlayerList(page, node, this);
    return new CGameDrovalinkMediaPlayer(page, node, m_Format, this);
}

// Functions for scripts.

CGameDrovalinkControl* CGameDrovalinkFrame::GetFirstChild(const CFastString& controlId) const
{
    return GetPage() ? GetPage()->FindBelow(*this, controlId) : nullptr;
}

void CGameDrovalinkFrame::UnloadChild(CGameDrovalinkControl& child)
{
    // Erasing may drop the last other reference, and `child` is still used below.
    const CMwNodRef<CGameDrovalinkControl> held = &child;
    if (std::erase(Controls, held) == 0) return;
    GetFrame().RemoveControl(*child.Control);
    child.DetachFromPage();
    if (GetPage()) GetPage()->OnElementUnloaded();
}
