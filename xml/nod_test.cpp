/*
 * Checks the mirror through member paths such as "UIChilds[0].Name", the way tools reach it, and
 * compares what the nods say with the printed TinyXML tree. The helpers make a mirror from a text,
 * print it, and read or replace members. Nods of headers are built by hand on top of a tree, with
 * a temporary installation that supplies the files they refer to.
 */
#include "xml/nod.h"

#include "core/class_registry.h"
#include "core/members/member_path.h"
#include "core/text/xml_tree.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "xml/header_nod.h"

#include <gtest/gtest.h>

#include <array>

namespace {

// The document nod takes ownership of the tree, so nothing here deletes it.
CMwNodRef<CXmlNod> Mirror(std::string_view text)
{
    auto* const tree = new CXmlTree;
    EXPECT_TRUE(tree->LoadFromMemory(text));
    return CreateXmlNodFromTiXml(tree);
}

// Without indents and line breaks, the result holds no blank texts of its own and can be parsed
// again for comparison.
std::string Print(const CXmlNod& nod)
{
    TiXmlPrinter printer;
    printer.SetIndent("");
    printer.SetLineBreak("");
    nod.Xml->Accept(&printer);
    return printer.Str();
}

std::string Text(CMwNod& nod, const char* member)
{
    std::u16string text;
    EXPECT_EQ(nod.GetMemberText(member, &text), kParamDone) << member;
    return ToUtf8(text);
}

// Puts an object in place of a shown one, as a tool does.
int Set(CMwNod& nod, const char* member, const CMwNod* value)
{
    SMwMemberPath path;
    path.SetFromText(nod, member);
    return nod.ParamSetByPath(path, value);
}

} // namespace

TEST(XmlMirror, ShowsAndChangesADocument)
{
    const CMwNodRef<CXmlNod> document =
        Mirror("<?xml version='1.0' standalone='yes'?><a x='1' y='2'><!--c--><b/><d>t</d><![CDATA[u]]></a>");
    EXPECT_EQ(Text(*document, "UIChilds[0].Standalone"), "yes");
    // Children[0] is the declaration. Of the four children of `a`, the comment is hidden, so `b`,
    // `d` and the CDATA section are UIChilds[0] to UIChilds[2].
    CXmlNod& element = *document->Children[1];
    EXPECT_EQ(element.Children.size(), 4u);
    EXPECT_EQ(Text(element, "UIChilds[0].Name"), "b") << "comments are not shown";

    // The cases build on each other and must stay in this order: attribute 0 becomes "z" first,
    // which is why attribute 1 cannot take that name later.
    const struct {
        const char *Member, *Value;
        bool IsTaken;
    } cases[] = {
        { "Name", "e", true },
        { "Name", "a b", false },
        { "Name", "", false },
        { "Name", "1a", false },
        { "Attributes[0].Name", "z", true },
        { "Attributes[0].Name", "a b", false },
        { "Attributes[0].Name", "y", false }, // refused, because another attribute already has this name
        { "Attributes[1].Name", "z", false },
        { "Attributes[1].Value", "<\"'", true },
        { "UIChilds[1].UIChilds[0].Text", "<&", true },
        { "UIChilds[2].Text", "]]>", false },
        { "UIChilds[2].Text", "<", true },
    };
    for (const auto& [member, value, isTaken] : cases) {
        SCOPED_TRACE(std::string(member) + " " + value);
        // A refused change must leave the old value, so it is read before the attempt.
        const std::string old = Text(element, member);
        element.SetMemberText(member, FromUtf8(value));
        EXPECT_EQ(Text(element, member), isTaken ? value : old);
    }
    CXmlNod& comment = *element.Children[0];
    for (const char* text : { "a--b", "a-" }) comment.SetMemberText("Comment", FromUtf8(text));
    EXPECT_EQ(Text(comment, "Comment"), "c");
    const std::string text = Print(*document);
    // The value of `y` contains a double quote, so TinyXML puts it in single quotes. The '<' is
    // escaped in the plain text but not in the CDATA section.
    EXPECT_EQ(text, "<?xml version=\"1.0\" standalone=\"yes\" ?><e z=\"1\" y='&lt;&quot;&apos;'><!--c--><b />"
                    "<d>&lt;&amp;</d><![CDATA[<]]></e>");
    EXPECT_EQ(Print(*Mirror(text)), text);
}

TEST(XmlMirror, HeldNodesOutliveTheirDocument)
{
    CMwNodRef<CXmlNod> document = Mirror("<a x='1'><b/></a>");
    const CMwNodRef<CXmlNod> element = document->Children[0];
    // Drops the last reference to the document and so deletes the tree, while `element` keeps its
    // own nod and those below it alive.
    document = nullptr;
    EXPECT_EQ(Text(*element, "Name"), "");
    EXPECT_EQ(Text(*element, "Attributes[0].Value"), "");
    // A write must also do nothing now, even through a child of the held nod.
    element->SetMemberText("UIChilds[0].Name", u"c");
    EXPECT_EQ(Text(*element, "UIChilds[0].Name"), "");
}

TEST(XmlMirror, NodesWithoutADocumentHoldNothing)
{
    // The class ids lie 0x1000 apart, from 0x14001000 to 0x1400E000, so the loop meets each class
    // of both tables. A new class needs the next id to be covered.
    for (u32 classId = ClassIdOf<CXmlNod>; classId <= ClassIdOf<CHdrUnknown>; classId += 0x1000) {
        const CMwNodRef<CMwNod> nod(CreateNodByClassId(classId));
        ASSERT_TRUE(nod);
        // Goes through the base classes too, because CHdrText, for one, has its Text member from
        // CXmlText.
        for (const CMwClassInfo* info = &nod->GetClassInfo(); info; info = info->Base)
            for (const SMwMemberInfo& member : info->Members) {
                if (member.Type != EMwParam::String) continue;
                nod->SetMemberText(member.Name, u"text");
                EXPECT_EQ(Text(*nod, member.Name), "") << info->Name;
            }
    }
}

TEST(XmlHeader, NewDocumentsHaveCameraAndModelsElements)
{
    const CMwNodRef<CHdrDocument> header(new CHdrDocument);
    header->BuildFromTiXml(new CXmlTree);
    EXPECT_EQ(Print(*header),
              "<?xml version=\"1.0\" standalone=\"no\" ?><Header><!-- header file --><Camera /><Models /></Header>");
    // The comment counts here, since Children also holds what tools do not see.
    EXPECT_EQ(header->Children[1]->Children.size(), 3u);
    EXPECT_FALSE(header->HasError());
}

TEST(XmlHeader, RefersOnlyToFilesInTheDataFolder)
{
    CInstallation files;
    files.Disk.Write("app/GameData/Solids/a.txt");
    files.Disk.Write("app/GameData/b.txt");
    // This file exists but lies one level above the data folder, so that a path which climbs out
    // of it would find something.
    files.Disk.Write("app/secret.txt");
    CSystemFid* const first = files->GetDataFolder()->GetFidByPath(u"Solids\\a.txt");
    CSystemFid* const second = files->GetDataFolder()->GetFidByPath(u"b.txt");
    TiXmlDocument tree;
    // CreateXmlNodFromTiXml never makes a CHdrElement or a CHdrText, so they are made here.
    const auto makeElement = [&](const char* name, const char* text) {
        CMwNodRef<CHdrElement> element(new CHdrElement);
        // The element is built while it is still empty. Otherwise it would mirror the text as a
        // plain CXmlText besides the CHdrText added below.
        element->BuildFromTiXml(tree.LinkEndChild(new TiXmlElement(name)));
        const CMwNodRef<CHdrText> child(new CHdrText);
        child->BuildFromTiXml(element->Xml->LinkEndChild(new TiXmlText(text)));
        // Comes after the text is built, because AddChild makes the text look up its file at once.
        element->AddChild(child.Get());
        return element;
    };
    const CMwNodRef<CHdrElement> model = makeElement("Model", "#Solids\\a.txt \n"),
                                 other = makeElement("Other", "b.txt");
    const CMwNodRef<CXmlNod> parent(new CXmlNod);
    // A hidden comment in front makes the model Children[1] but UIChilds[0], which tests that a
    // new file reaches the right child.
    parent->AddChild(new CXmlComment);
    parent->AddChild(model.Get());

    const auto shown = [](CMwNod& nod, const char* member) {
        SMwMemberPath path;
        path.SetFromText(nod, member);
        SMwParamValue value;
        nod.ParamGetByPath(path, &value);
        return value.Ptr;
    };
    auto* const text = static_cast<CHdrText*>(model->Children[0].Get());
    EXPECT_EQ(text->GetNamedFid(), first);
    Set(*parent, "UIChilds[0]", second);
    EXPECT_EQ(Text(*text, "Text"), "b.txt");
    EXPECT_EQ(text->GetNamedFid(), second);
    EXPECT_EQ(shown(*parent, "UIChilds[0]"), model.Nod()) << "the element stands for its file";
    // Neither null nor an object that is no file may change the path.
    for (const CMwNod* wrong : std::array<const CMwNod*, 2>{ nullptr, parent.Nod() }) {
        Set(*parent, "UIChilds[0]", wrong);
        EXPECT_EQ(Text(*text, "Text"), "b.txt");
    }

    // In other elements, the file takes the place of the text itself and stays on show after a
    // change.
    EXPECT_EQ(shown(*other, "UIChilds[0]"), second);
    Set(*other, "UIChilds[0]", first);
    EXPECT_EQ(shown(*other, "UIChilds[0]"), first);
    EXPECT_EQ(Text(*other->Children[0], "Text"), "Solids\\a.txt");

    // The first two paths lead out of the data folder, "#" leaves an empty path, and the last
    // names no file.
    for (const char* name : { "..\\secret.txt", "Solids\\..\\..\\secret.txt", "#", "none.txt" }) {
        const CMwNodRef<CHdrElement> element = makeElement("Other", name);
        EXPECT_EQ(shown(*element, "UIChilds[0]"), element->Children[0].Nod()) << name << " is a text, not a file";
    }
}
