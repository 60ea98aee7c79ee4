/*
 * Reads and writes worlds as XML: an optional style and a list of pages, each with a position, a
 * camera position and its frames. Both directions walk down from world to page to frame, and the
 * reading and writing helpers of a level use the same attribute names, so a change to one needs
 * the same change in the other. Points on a page change units and the sign of x on the way.
 */
#include "game/menus/drovalink3d_world.h"

#include "system/file_kinds.h"

static const CSystemFileKindRegistration s_VozuvKind(".Dudavuvud3uVozuv.xml", 0x0317F000);

MW_CLASS_TABLE(CGameDudavuvud3uVozuv) = {
    .ClassId = 0x0317F000,
    .Factory = MwNew<CGameDudavuvud3uVozuv>,
    .Members = {
        NODE(Style, CGameDrovalink3dStyle),
    },
};

namespace {

using SPage = CGameDudavuvud3uVozuv::SPage;
using SFrame = CGameDudavuvud3uVozuv::SFrame;

// Files give the corners and anchors of frames in hundredths, and with x in the opposite direction.
constexpr float kPageUnit = 0.01f;

void GetPagePoint(const TiXmlElement& element, const char* name, GmVec2& point)
{
    // "10 5" becomes -0.1, 0.05. If the attribute is missing, the point keeps its value, so
    // callers pass in the default.
    if (GmVec2 units; XmlGetAttributeVec2(element, name, &units)) point = { -kPageUnit * units.x, kPageUnit * units.y };
}

void SetPagePoint(TiXmlElement& element, const char* name, const GmVec2& point)
{
    // Subtracting from 0 instead of negating turns an x of 0 into plain 0, where a negation would
    // give -0.
    const float units[] = { (0 - point.x) / kPageUnit, point.y / kPageUnit };
    XmlSetAttributeFloats(element, name, units, 0);
}

void ReadFrame(const TiXmlElement& element, SFrame& frame)
{
    XmlGetAttributeId(element, "Name", &frame.Name);
    // The corners are sorted only after both are converted, because the change of sign swaps which
    // x is the smaller. Starting from the present values lets a file leave out either corner.
    GmVec2 a = frame.Min, b = frame.Max;
    GetPagePoint(element, "Minn", a);
    GetPagePoint(element, "Maxn", b);
    frame.Min = { std::min(a.x, b.x), std::min(a.y, b.y) };
    frame.Max = { std::max(a.x, b.x), std::max(a.y, b.y) };
    XmlGetAttributeId(element, "Style", &frame.Style);
    XmlGetAttributeId(element, "ControlName", &frame.ControlName);
    GetPagePoint(element, "Anchorn", frame.Anchor);
}

void WriteFrame(TiXmlElement& element, const SFrame& frame)
{
    XmlSetAttributeId(element, "Name", frame.Name);
    SetPagePoint(element, "Minn", frame.Min);
    SetPagePoint(element, "Maxn", frame.Max);
    XmlSetAttributeId(element, "Style", frame.Style);
    XmlSetAttributeId(element, "ControlName", frame.ControlName);
    SetPagePoint(element, "Anchorn", frame.Anchor);
}

void ReadPage(const TiXmlElement& element, SPage& page)
{
    XmlGetAttributeId(element, "Name", &page.Name);
    // Only the translations are read and written. A missing "CamPos" leaves the camera at its
    // default 0, 0, -5.
    XmlGetAttributeVec3(element, "Pos3d", &page.Location.Transl);
    XmlGetAttributeVec3(element, "CamPos", &page.Camera.Location.Transl);
    if (const TiXmlElement* frames = element.FirstChildElement("Frames"))
        XmlForEachChild(*frames, "Frame",
                        [&](const TiXmlElement& child) { ReadFrame(child, page.Frames.emplace_back()); });
}

void WritePage(TiXmlElement& element, const SPage& page)
{
    XmlSetAttributeId(element, "Name", page.Name);
    XmlSetAttributeFloats(element, "Pos3d", { &page.Location.Transl.x, 3 }, 1);
    XmlSetAttributeFloats(element, "CamPos", { &page.Camera.Location.Transl.x, 3 }, 1);
    // The pointer is null only if there are no frames, and then the loop does not use it.
    TiXmlElement* const frames = page.Frames.empty() ? nullptr : &XmlAddChild(element, "Frames");
    for (const SFrame& frame : page.Frames) WriteFrame(XmlAddChild(*frames, "Frame"), frame);
}

} // namespace

void CGameDudavuvud3uVozuv::ReadXml(const TiXmlElement& element)
{
    if (const TiXmlElement* style = element.FirstChildElement("Style")) {
        // A new object replaces the former style, so nothing of it is mixed with what the file
        // gives, and others that hold it see no change.
        Style = new CGameDrovalink3dStyle;
        Style->ReadXml(*style);
    }
    if (const TiXmlElement* pages = element.FirstChildElement("Pages")) {
        Pages.clear();
        // Each new page is filled before the next is added, since growing the vector can move its
        // elements.
        XmlForEachChild(*pages, "Page", [&](const TiXmlElement& child) { ReadPage(child, Pages.emplace_back()); });
    }
}

void CGameDudavuvud3uVozuv::WriteXml(TiXmlElement& element) const
{
    if (Style) Style->WriteXml(XmlAddChild(element, "Style"));
    // This element is written even without pages, so that reading it back into a world that has
    // some clears them.
    TiXmlElement& pages = XmlAddChild(element, "Pages");
    for (const SPage& page : Pages) WritePage(XmlAddChild(pages, "Page"), page);
}
