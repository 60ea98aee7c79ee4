/*
 * Tests the XML documents of scripts, mostly by direct calls and at the end through a script that
 * is run. The cases cover the order of nodes, default values, paths that outlive their document,
 * refused texts and the count of used memory. Each test has a manager of its own, so Ids start at
 * 0 in each.
 */
#include "xml/script.h"

#include "core/members/member_path.h"

#include "tests/scripts.h"

#include <gtest/gtest.h>

TEST(ScriptXml, ReadsDocuments)
{
    CXmlScriptManager xml;
    // `d` stands before `c` in the text but one level deeper. The expected "abcd" thus proves the
    // order by levels; the order of the text would give "abdc".
    CXmlScriptDocument* const document =
        xml.Create("<a>x<b><d/></b>y<c i=' 12 ' r='1.5' x='x' e='' \xC3\xA9='\xC3\xA9'/></a>");
    ASSERT_TRUE(document);
    CFastStringInt names;
    for (const auto& node : document->Nodes) {
        // Each name has one letter, so the length of `names` is the index of the current node.
        EXPECT_EQ(node->Id, CMwId::FromNumber(u32(names.size())));
        names += node->Name;
    }
    EXPECT_EQ(names, u"abcd");
    EXPECT_EQ(document->Root->TextContents, u"xy");
    // The search covers the children of the root, not the root itself.
    EXPECT_EQ(document->GetFirstChild("a"), nullptr);
    const CXmlScriptNode* const c = document->GetFirstChild("c");
    ASSERT_EQ(c, document->Nodes[2].Get());
    EXPECT_EQ(document->GetFirstChild("C"), nullptr);

    EXPECT_EQ(c->GetAttributeInteger(u"i", 5), 12);
    EXPECT_EQ(c->GetAttributeInteger(u"x", 5), 5);
    EXPECT_EQ(c->GetAttributeInteger(u"none", 5), 5);
    EXPECT_EQ(c->GetAttributeReal(u"r", 5), 1.5f);
    EXPECT_EQ(c->GetAttributeReal(u"x", 5), 5);
    // An empty value counts as false, even though the default is true.
    EXPECT_FALSE(c->GetAttributeBoolean(u"e", true));
    EXPECT_TRUE(c->GetAttributeBoolean(u"none", true));
    EXPECT_EQ(c->GetAttributeText(u"é", u""), u"é");
    EXPECT_EQ(c->GetAttributeText(u"none", u"default"), u"default");
}

TEST(ScriptXml, NodePathsFailAfterTheirDocumentIsDestroyed)
{
    CXmlScriptManager xml;
    CXmlScriptDocument* const first = xml.Create("<a><b/></a>");
    // The same text again, so that both documents have nodes with the same Ids and only the
    // document's Id tells their paths apart.
    CXmlScriptDocument* const second = xml.Create("<a><b/></a>");
    SMwMemberPath path, otherPath;
    ASSERT_TRUE(xml.FindChildPath(*first->Nodes[1], &path));
    EXPECT_EQ(path.ToText(), "Documents[###0].Nodes[###1]");
    ASSERT_TRUE(xml.FindChildPath(*second, &otherPath));
    SMwParamValue value;
    EXPECT_EQ(xml.ParamGetByPath(path, &value), kParamDone);
    EXPECT_EQ(value.Ptr, first->Nodes[1].Nod());
    // Keeps the node alive beyond its document, so that it can still be searched for below.
    const CMwNodRef<CXmlScriptNode> orphan = first->Nodes[1];
    xml.Destroy(first);
    // The third document gets 2, not the 0 that has become free. Otherwise `path` would lead into
    // it.
    EXPECT_EQ(xml.Create("<a/>")->Id, CMwId::FromNumber(2));
    EXPECT_EQ(xml.ParamGetByPath(path, &value), kParamNotPossible);
    // The node's Id is 1, and the second document has a node at that index. Only the comparison of
    // addresses tells them apart.
    EXPECT_FALSE(xml.FindChildPath(*orphan, &path));
    EXPECT_EQ(xml.ParamGetByPath(otherPath, &value), kParamDone);
    EXPECT_EQ(value.Ptr, static_cast<CMwNod*>(second));
}

TEST(ScriptXml, RefusesInvalidAndOversizedDocuments)
{
    // `deep` never closes its 50,000 elements. `wide` is well-formed and has a single element, so
    // it is its 40,000 attributes that must be refused, not its syntax or its number of elements.
    std::string deep, wide = "<a";
    for (int i = 0; i < 50000; ++i) deep += "<a>";
    for (int i = 0; i < 40000; ++i) wide += " a" + std::to_string(i) + "=''";
    CXmlScriptManager xml;
    for (const std::string& text :
         { std::string(), std::string("text"), std::string("<!-- only -->"), std::string("<a>"), deep, wide + "/>" })
        EXPECT_FALSE(xml.Create(text)) << text.substr(0, 20);
    EXPECT_TRUE(xml.Documents.empty());
}

TEST(ScriptXml, DocumentsCountAgainstTheMemoryLimitOfScripts)
{
    // The counter is shared by the whole program, so the test looks at differences only.
    const u64 before = SScriptMemoryCounter::s_Used;
    {
        CFastString text = "<a>";
        for (u32 i = 0; i < 10000; ++i) text += "<b/>";
        CXmlScriptManager xml;
        const auto create = [&] { return xml.Create(text + "</a>"); };
        ASSERT_TRUE(create());
        const u64 taken = SScriptMemoryCounter::s_Used - before;
        EXPECT_GT(taken, 10000 * sizeof(CXmlScriptNode));
        // The limit is five times what one document keeps. Parsing needs memory for a while on top
        // of that, so the test relies on just two more documents.
        const u64 limit = std::exchange(SScriptMemoryCounter::s_Limit, before + 5 * taken);
        for (u32 i = 0; i < 2; ++i) EXPECT_TRUE(create());
        // The loop must end by the exception. If Create returned null at the limit, the loop would
        // end quietly and the test would fail.
        EXPECT_THROW(while (create()), SScriptFailure);
        SScriptMemoryCounter::s_Limit = limit;
    }
    // This also covers the Create that failed midway: what it had taken must be given back.
    EXPECT_EQ(SScriptMemoryCounter::s_Used, before);
}

TEST(ScriptXml, ScriptsCreateSearchAndDestroyDocuments)
{
    CXmlScriptManager xml;
    const SScriptResult result =
        RunScript("declare Doc <=> Create(\"<a><b x='1'>one</b><c><b>two</b></c></a>\"); log(Doc.Root.Name);"
                  "foreach (Node in Doc.Nodes) log(Node.Name ^ Node.TextContents);"
                  "declare B <=> Doc.GetFirstChild(\"c\").GetFirstChild(\"b\"); log(B.TextContents);"
                  "log(Doc.GetFirstChild(\"b\").GetAttributeInteger(\"x\", 5)); log(Doc.GetFirstChild(\"a\"));"
                  "Destroy(Doc); log(Documents.count); log(Create(\"<a>\") == Null);",
                  &xml, { ClassIdOf<CXmlScriptManager> });
    EXPECT_EQ(result.Error, "");
    // The first "a" is the name of the root, and the second comes from the loop, as `Nodes`
    // includes the root.
    EXPECT_EQ(result.Log, "a\na\nbone\nc\nbtwo\ntwo\n1\n(CXmlScriptNode*)Null\n0\nTrue\n");
}
