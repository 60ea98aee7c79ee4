/*
 * Loads, saves and merges the looks of the 3D menu scene: a list of named box styles and one mood.
 * XML carries both, while the archive chunk holds the mood alone. Loading from a file first runs
 * the base class and then completes the mood with a sky picture from the same folder. Merging
 * works in memory and lays one style over another.
 */
#include "game/menus/drovalink3d_style.h"

#include "core/chunk_rows.h"
#include "system/fids.h"
#include "system/file_kinds.h"

#include <algorithm>

// The id has to equal ClassId below, because it ties files with this ending to the class.
static const CSystemFileKindRegistration s_StyleKind(".Drovalink3dStyle.xml", 0x03181000);

MW_CLASS_TABLE(CGameDrovalink3dStyle) = {
    .ClassId = 0x03181000,
    .Factory = MwNew<CGameDrovalink3dStyle>,
    .Members = {
        NODE(Mood, CGameDrovalink3dMood),
    },
    .Chunks = {
        {0x000, kSaved, VERSIONED(0, archive.DoNodRef(&it.Mood))},
    },
};

void CGameDrovalink3dStyle::MergeStyle(const CGameDrovalink3dStyle& overridingStyle)
{
    // Both styles then share one mood object, so a later change to it shows in both.
    if (overridingStyle.Mood) Mood = overridingStyle.Mood;
    for (const SBoxStyle& box : overridingStyle.BoxStyles) {
        const auto found = std::ranges::find(BoxStyles, box.Name, &SBoxStyle::Name);
        // A box is replaced whole, not field by field: an overriding "Board" that leaves Gloss at
        // its default 0.7 also replaces a Gloss of 0.3. The cast gives both branches the type
        // void, which push_back returns.
        found == BoxStyles.end() ? BoxStyles.push_back(box) : void(*found = box);
    }
}

bool CGameDrovalink3dStyle::LoadFromFid(CSystemFid& fid)
{
    if (!CGameXmlNod::LoadFromFid(fid)) return false;
    CSystemFids* const folder = fid.GetMaster().Folder;
    // A picture that the mood already has is kept. A style without a mood still counts as loaded.
    if (!Mood || Mood->FidImageSkyGradientV || !folder) return true;
    // The .exr file wins if both exist, since the second name is only tried while the picture is
    // null.
    for (const char16_t* name : { u"MenuSkyGradientV.exr", u"MenuSkyGradientV.tga" })
        if (!Mood->FidImageSkyGradientV) Mood->FidImageSkyGradientV = folder->GetFidByPath(name);
    return true;
}

void CGameDrovalink3dStyle::ReadXml(const TiXmlElement& element)
{
    if (const TiXmlElement* boxes = element.FirstChildElement("BoxStyles")) {
        // Clearing keeps a second read from appending duplicates. Without a BoxStyles element the
        // present list stays.
        BoxStyles.clear();
        XmlForEachChild(*boxes, "BoxStyle", [&](const TiXmlElement& child) {
            SBoxStyle& box = BoxStyles.emplace_back();
            XmlGetAttributeId(child, "Name", &box.Name);
            XmlGetAttributeId(child, "ModelName", &box.ModelName);
            XmlGetAttributeVec3(child, "Color", &box.Color);
            // This is read after "Color" into the same field, so it wins if both are given.
            XmlGetAttributeColor(child, "ColorRgb", &box.Color);
            XmlGetAttributeFloat(child, "Gloss", &box.Gloss);
            XmlGetAttributeFloat(child, "Thickness", &box.Thickness);
        });
    }
    if (const TiXmlElement* mood = element.FirstChildElement("Mood")) {
        Mood = new CGameDrovalink3dMood;
        Mood->ReadXml(*mood);
    }
}

void CGameDrovalink3dStyle::WriteXml(TiXmlElement& element) const
{
    // The pointer is null only for an empty list, and then the loop never uses it.
    TiXmlElement* const boxes = BoxStyles.empty() ? nullptr : &XmlAddChild(element, "BoxStyles");
    for (const SBoxStyle& box : BoxStyles) {
        TiXmlElement& child = XmlAddChild(*boxes, "BoxStyle");
        XmlSetAttributeId(child, "Name", box.Name);
        XmlSetAttributeId(child, "ModelName", box.ModelName);
        XmlSetAttributeFloats(child, "Color", { &box.Color.x, 3 }, 3);
        XmlSetAttributeFloats(child, "Gloss", { &box.Gloss, 1 }, 3);
        XmlSetAttributeFloats(child, "Thickness", { &box.Thickness, 1 }, 3);
    }
    if (Mood) Mood->WriteXml(XmlAddChild(element, "Mood"));
}
