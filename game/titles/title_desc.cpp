/*
 * Turns the XML descriptor of a title into an SDrovaTitleDesc and back. One list of fields,
 * ArchiveTitleDesc, serves both directions: it walks the elements through CDescElement, whose
 * reading flag passes from each element to its children. Reading chooses the layout by the name of
 * the root element. Writing uses the present layout only and works on the document that the file
 * already holds, so elements that the list does not name survive. The lists of files and folders
 * are handled apart from the fields.
 */
#include "game/titles/title_desc.h"

#include "core/text/foreign_text.h"
#include "core/text/format.h"
#include "system/fid.h"
#include "system/paths.h"
#include "system/xml_values.h"

#include <algorithm>

namespace {
// the name of the first element; old packs have kPackRoot
constexpr char kTitleRoot[] = "drovasphere_title", kPackRoot[] = "drovaspherepack";

// Reads a path. This program writes valid UTF-8; other programs wrote a character in each byte.
CFastStringInt ReadPath(const TiXmlElement* element, const char* attribute, u32 flags)
{
    // A missing element, a missing attribute and an empty one all give an empty path.
    const char* const text = element ? element->Attribute(attribute) : nullptr;
    return text && *text ? PathSanitize(FromUtf8OrLatin1(text), flags | kPathSeparators) : CFastStringInt();
}

// An element whose children hold fields. The same calls read or write these fields, so that one list of fields serves
// for both. Reading a missing child clears its field.
class CDescElement {
public:
    CDescElement(TiXmlElement* element, bool isReading) : m_Element(element), m_IsReading(isReading) {}
    // While writing, Child creates what is missing, so a group tested with this is skipped only
    // while reading.
    explicit operator bool() const { return m_Element; }

    CDescElement Child(const char* name) const
    {
        TiXmlElement* child = m_Element ? m_Element->FirstChildElement(name) : nullptr;
        // Writing needs an element to hang the child on. The root is given, and each child made
        // here is linked, so that m_Element is not null in that direction. The parent owns the new
        // child.
        if (!child && !m_IsReading) child = m_Element->LinkEndChild(new TiXmlElement(name))->ToElement();
        return { child, m_IsReading };
    }

    void Text(const char* name, CFastString* value) const
    {
        const CDescElement child = Child(name);
        if (m_IsReading)
            *value = XmlReadElementText(child.m_Element);
        else {
            // Clear removes the former text and other children but leaves the attributes. Without
            // it, each writing would append one more text.
            child.m_Element->Clear();
            child.m_Element->LinkEndChild(new TiXmlText(*value));
        }
    }
    void Text(const char* name, CFastStringInt* value) const
    {
        // Goes by way of UTF-8 in both directions. While reading, this first value is overwritten
        // by the call below.
        CFastString text = ToUtf8(*value);
        Text(name, &text);
        if (m_IsReading) *value = FromUtf8(text);
    }
    void Id(const char* name, CMwId* id) const
    {
        CFastString text = id->GetText(true);
        Text(name, &text);
        if (m_IsReading) id->SetText(text);
    }
    void Number(const char* name, s32* value) const
    {
        CFastString text = Format("%d", *value);
        Text(name, &text);
        // atoi skips leading blanks, so ` 3 ` gives 3. A missing or empty child gives 0, not the
        // default of the field: `medals` missing from a present `solo` gives 0, but without `solo`
        // the field stays -1.
        if (m_IsReading) *value = atoi(text.c_str());
    }

    void File(const char* name, CFastStringInt* path) const { Path(name, "name", path, 0); }
    void Folder(const char* name, CFastStringInt* path) const { Path(name, "folder", path, kPathFolder); }
    void Url(const char* name, CFastString* url) const
    {
        TiXmlElement* const child = Child(name).m_Element;
        if (!m_IsReading) return child->SetAttribute("url", url->c_str());
        const char* const text = child ? child->Attribute("url") : nullptr;
        *url = text ? text : "";
        // Only addresses that are read are normalized; writing stores the address as it stands in
        // the descriptor.
        NormalizeUrlString(*url);
    }

private:
    void Path(const char* name, const char* attribute, CFastStringInt* path, u32 flags) const
    {
        TiXmlElement* const child = Child(name).m_Element;
        if (m_IsReading)
            *path = ReadPath(child, attribute, flags);
        else
            child->SetAttribute(attribute, ToUtf8(*path).c_str());
    }

    TiXmlElement* m_Element;
    bool m_IsReading;
};

// While reading, `desc` has to hold the defaults already, because a missing group leaves its
// fields untouched. While writing, `desc` is only read.
void ArchiveTitleDesc(const CDescElement& root, SDrovaTitleDesc& desc, bool isOldPack)
{
    root.Id("id", &desc.Id);
    root.Text("name", &desc.Name);
    root.Text("desc", &desc.Desc);
    root.Text("url", &desc.Url);
    root.Id("base", &desc.BaseId);
    root.Number("gameplay_features", &desc.GameplayFeatures);
    // Old packs keep these fields directly in the root element and have no groups. The fields that
    // are not listed here keep their defaults.
    if (isOldPack) {
        root.File("cover", &desc.Cover);
        root.File("background_image", &desc.BackgroundImage);
        root.File("background_replay", &desc.BackgroundReplay);
        root.File("menu_header", &desc.MenuHeader);
        root.File("menu_music", &desc.MenuMusic);
        root.Url("drovalink", &desc.DrovalinkUrl);
        root.File("menu_style", &desc.MenuStyle);
        return;
    }
    if (const CDescElement packaging = root.Child("packaging")) {
        packaging.File("image", &desc.Cover);
        packaging.File("logos", &desc.Logos);
        packaging.Text("collection", &desc.Collection);
        packaging.Number("sortindex", &desc.SortIndex);
    }
    if (const CDescElement menu = root.Child("menu")) {
        menu.File("background_image", &desc.BackgroundImage);
        menu.File("background_replay", &desc.BackgroundReplay);
        menu.File("header", &desc.MenuHeader);
        menu.File("music", &desc.MenuMusic);
        menu.Url("drovalink", &desc.DrovalinkUrl);
        // The style stands in the root, beside `menu`, but is read only if there is a `menu`.
        // Writing has just created `menu`, so a written style is found again.
        root.File("menu_style", &desc.MenuStyle);
    }
    if (const CDescElement solo = root.Child("solo")) {
        solo.File("mode", &desc.SoloMode);
        solo.File("playlist", &desc.SoloPlaylist);
        solo.Folder("campaign", &desc.SoloCampaignFolder);
        solo.Number("medals", &desc.Medals);
    }
    if (const CDescElement network = root.Child("network")) {
        network.File("mode", &desc.NetMode);
        network.File("playlist", &desc.NetPlaylist);
    }
    if (const CDescElement splitScreen = root.Child("splitscreen")) {
        splitScreen.File("mode", &desc.SplitScreenMode);
        splitScreen.File("playlist", &desc.SplitScreenPlaylist);
    }
    if (const CDescElement editor = root.Child("editor")) editor.File("maptype", &desc.MapType);
    root.Folder("music", &desc.MusicFolder);
    root.File("mod", &desc.Mod);
}

std::vector<STitlePackItem> ReadItems(const TiXmlElement* list, const char* name, u32 pathFlags)
{
    std::vector<STitlePackItem> items;
    // Without a list there are no items. Children with another name are passed over, here and in
    // the step to the next sibling.
    const TiXmlElement* item = list ? list->FirstChildElement(name) : nullptr;
    for (; item; item = item->NextSiblingElement(name))
        items.push_back({ ReadPath(item, "name", pathFlags), XmlReadAttributeBool(item, "public", false),
                          XmlReadAttributeBool(item, "internal", false) });
    return items;
}
} // namespace

// Returns false and gives the reason in `error`. Each failure comes before the first field is
// read, so `desc` then holds the defaults, and `items` is left as it was.
bool ReadTitleDescXml(const CSystemFid& fid, SDrovaTitleDesc* desc, CFastString* error, STitlePackItems* items)
{
    *desc = {};
    error->clear();
    const auto fail = [&](const char* reason) {
        *error = reason;
        return false;
    };
    if (!EqualsNoCase(fid.FileName, u"DrovaSphereTitle.xml") && !EqualsNoCase(fid.FileName, u"contents.xml"))
        return fail("Wrong file name.");
    const std::unique_ptr<CClassicBuffer> file = fid.OpenForReading();
    if (!file) return fail("Couldn't open file.");
    CXmlTree document;
    if (!document.LoadFromBuffer(*file)) return fail(document.ErrorDesc());
    TiXmlElement* root = document.FirstChildElement(kTitleRoot);
    // Must be settled before `root` is replaced by the root of an old pack.
    const bool isOldPack = !root;
    if (isOldPack) root = document.FirstChildElement(kPackRoot);
    if (!root) return fail("unknown xml root element");
    ArchiveTitleDesc({ root, true }, *desc, isOldPack);
    if (items)
        *items = { ReadItems(root->FirstChildElement("files"), "file", 0),
                   ReadItems(root->FirstChildElement("folders"), "folder", kPathFolder) };
    return true;
}

SResult WriteTitleDescXml(CSystemFid& fid, const SDrovaTitleDesc& desc, FTitlePackFiles files)
{
    CXmlTree document;
    std::string former;
    if (const std::unique_ptr<CClassicBuffer> old = fid.OpenForReading()) {
        // The former text is kept until the end, where it is compared with the new one.
        former.resize(old->GetSize());
        if (!old->ReadAll(former.data(), u32(former.size()))) return { u"The file cannot be read" };
        // does not overwrite a file with a mistake, because its author can correct it
        if (!former.empty() && !document.LoadFromMemory(former)) return { u"The present file has a mistake" };
    }
    TiXmlElement* root = document.RootElement();
    if (!root) root = document.LinkEndChild(new TiXmlElement(kTitleRoot))->ToElement();
    // A root with another name, such as that of an old pack, is renamed, so that the file is read
    // in the present layout from now on.
    root->SetValue(kTitleRoot);
    root->SetAttribute("version", 2);
    // The shared list of fields takes pointers that it could write through, so it gets a copy of
    // the constant descriptor.
    SDrovaTitleDesc written = desc;
    ArchiveTitleDesc({ root, false }, written, false);
    TiXmlElement* list = root->FirstChildElement("files");
    // Without a value the list stays. An empty value empties a list that is there, but does not
    // add an empty element to a file that has none.
    if (files && (list || !files->empty())) {
        if (!list) list = root->LinkEndChild(new TiXmlElement("files"))->ToElement();
        list->Clear();
        for (const STitlePackItem& file : *files) {
            TiXmlElement* const item = list->LinkEndChild(new TiXmlElement("file"))->ToElement();
            item->SetAttribute("name", ToUtf8(file.Path).c_str());
            item->SetAttribute("public", file.IsSeenWithoutPack ? "true" : "false");
            item->SetAttribute("internal", file.IsInternal ? "true" : "false");
        }
    }
    CClassicBufferMemory text;
    // Compares as unsigned bytes. Where char is signed, the byte C3 would be -61 on one side and
    // 195 on the other, and a text with an `é` would never seem unchanged.
    const auto isSame = [](char a, u8 b) { return u8(a) == b; };
    if (document.SaveToBuffer(text) && std::ranges::equal(former, text.Bytes, isSame))
        return {}; // an unchanged file is not written, because its date tells when its author has last changed it
    return XmlSaveFid(document, fid);
}
