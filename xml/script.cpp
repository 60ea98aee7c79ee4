/*
 * Turns XML text into nodes that scripts can read. Create has a document parse the text into a
 * temporary tree and copy each element from it, and then keeps the document in `Documents`.
 * Searches by name go through a list from its start and count the entries they pass as script
 * work. Ids double as keys in member paths: the manager writes the step to the document, and the
 * document adds the step to the node.
 */
#include "xml/script.h"

#include "core/members/member_path.h"
#include "core/text/format.h"
#include "core/text/xml_tree.h"
#include "script/machine/work.h"

#include <algorithm>

// `Attributes` has no entry here. The four GetAttribute methods look attributes up by name
// instead.
MW_CLASS_TABLE(CXmlScriptNode) = {
    .ClassId = 0x14011000,
    .MemberTags = kForScripts,
    .Members = {
        FIELD(Name, .Access = kRead),
        FIELD(TextContents, .Access = kRead),
        NODE(Children, CXmlScriptNode, .Access = kRead),
        METHOD(GetAttributeText, "Result", "Name", "DefaultValue"),
        METHOD(GetAttributeInteger, "Result", "Name", "DefaultValue"),
        METHOD(GetAttributeReal, "Result", "Name", "DefaultValue"),
        METHOD(GetAttributeBoolean, "Result", "Name", "DefaultValue"),
        METHOD(GetFirstChild, "Node", "Name"),
    },
};

MW_CLASS_TABLE(CXmlScriptDocument) = {
    .ClassId = 0x14010000,
    .MemberTags = kForScripts,
    .Members = {
        FIELD(TextContents, .Access = kRead),
        NODE(Root, CXmlScriptNode, .Access = kRead),
        NODE(Nodes, CXmlScriptNode, .Access = kRead),
        METHOD(GetFirstChild, "Node", "Name"),
    },
};

MW_CLASS_TABLE(CXmlScriptManager) = {
    .ClassId = 0x1400F000,
    .MemberTags = kForScripts,
    .Members = {
        METHOD(Create, "Document", "Contents"),
        METHOD(Destroy, "Document"),
        NODE(Documents, CXmlScriptDocument, .Access = kRead),
    },
};

CXmlScriptNode* CXmlScriptNode::GetFirstChild(const CFastString& name) const
{
    const CFastStringInt wanted = FromUtf8(name);
    const auto found = std::ranges::find_if(Children, [&](const auto& child) { return child->Name == wanted; });
    // Counts the children passed before the match: 0 if the first one matches, 2 for the third,
    // and the number of children if none does.
    CountScriptWork(u64(found - Children.begin()));
    return found == Children.end() ? nullptr : found->Get();
}

const CFastStringInt* CXmlScriptNode::FindAttribute(const CFastStringInt& name) const
{
    const auto found = std::ranges::find(Attributes, name, &SAttribute::Name);
    CountScriptWork(u64(found - Attributes.begin()));
    return found == Attributes.end() ? nullptr : &found->Value;
}

CFastStringInt CXmlScriptNode::GetAttributeText(const CFastStringInt& name, const CFastStringInt& defaultValue) const
{
    const CFastStringInt* const value = FindAttribute(name);
    return value ? *value : defaultValue;
}

s32 CXmlScriptNode::GetAttributeInteger(const CFastStringInt& name, s32 defaultValue) const
{
    const CFastStringInt* const value = FindAttribute(name);
    s32 number = 0;
    // The default stands in both for a missing attribute and for a text that is no integer.
    return value && ParseInteger(ToUtf8(*value), &number) ? number : defaultValue;
}

float CXmlScriptNode::GetAttributeReal(const CFastStringInt& name, float defaultValue) const
{
    const CFastStringInt* const value = FindAttribute(name);
    float number = 0;
    return value && ParseReal(ToUtf8(*value), &number) ? number : defaultValue;
}

bool CXmlScriptNode::GetAttributeBoolean(const CFastStringInt& name, bool defaultValue) const
{
    const CFastStringInt* const value = FindAttribute(name);
    // Here the default is only for a missing attribute. One that is present but empty still goes
    // to XmlParseBool.
    return value ? XmlParseBool(ToUtf8(*value)) : defaultValue;
}

static CMwNodRef<CXmlScriptNode> CopyElement(const TiXmlElement& element, u32 number)
{
    CMwNodRef<CXmlScriptNode> node(new CXmlScriptNode);
    node->Id = CMwId::FromNumber(number);
    node->Name = FromUtf8(element.ValueStr());
    node->TextContents = XmlReadElementTextInt(&element);
    for (const TiXmlAttribute* each = element.FirstAttribute(); each; each = each->Next())
        node->Attributes.push_back({ FromUtf8(each->Name()), FromUtf8(each->ValueStr()) });
    return node;
}

static u64 GetMemoryOf(const CXmlScriptNode& node)
{
    // bytes for the references to the node from the document and its parent, and for what the heap adds to allocations
    constexpr u64 kOfReferences = 64;
    // Characters count twice because these strings hold 16-bit units. Capacity is what the strings
    // have allocated, which may be more than their length.
    u64 bytes = sizeof node + kOfReferences + 2 * (node.Name.capacity() + node.TextContents.capacity());
    for (const CXmlScriptNode::SAttribute& each : node.Attributes)
        bytes += sizeof each + 2 * (each.Name.capacity() + each.Value.capacity());
    return bytes;
}

bool CXmlScriptDocument::Parse(const CFastString& contents)
{
    // How many bytes of memory each byte of a text may take while the text is parsed. Short elements take the most.
    constexpr u64 kWhileParsed = 64;
    constexpr u64 kWorkForCharacter = 5, kWorkForNode = 100;
    // Work and memory are counted before the text is parsed, in proportion to its size: 1,000
    // bytes count as 5,000 units of work.
    CountScriptWork(kWorkForCharacter * contents.size());
    // This share is held only during the call, while `m_Memory` stays with the document. It is
    // declared before `tree`, so it is released after the tree is gone.
    CScriptMemoryUse whileParsed;
    whileParsed.Take(kWhileParsed * contents.size());
    m_Memory.Take(sizeof *this + contents.size());
    TextContents = contents;
    CXmlTree tree;
    // A text with nothing but a comment has no root element and fails here too. `Root` is still
    // unset then, so the document must not be used: GetFirstChild goes through `Root`.
    if (!tree.LoadFromMemory(contents) || !tree.RootElement()) return false;
    // The pointers lead into `tree` and are valid only as long as it lives.
    std::vector<const TiXmlElement*> elements; // the elements of `Nodes`, in the same order
    const auto add = [&](const TiXmlElement& element) {
        CountScriptWork(kWorkForNode);
        elements.push_back(&element);
        // The number is the size before the node is added, so the Id equals the index in `Nodes`.
        // FindChildPath depends on this.
        Nodes.push_back(CopyElement(element, u32(Nodes.size())));
        m_Memory.Take(GetMemoryOf(*Nodes.back()));
        return Nodes.back();
    };
    Root = add(*tree.RootElement());
    // `elements` is also the queue of this loop, which appends children while it runs. It
    // therefore uses an index and reads the size anew each time, as iterators would not survive
    // the growth. For "<a><b><d/></b><c/></a>" the order becomes a, b, c, d. Without recursion,
    // deep nesting takes no stack here.
    for (size_t i = 0; i < elements.size(); ++i)
        for (auto* child = elements[i]->FirstChildElement(); child; child = child->NextSiblingElement())
            Nodes[i]->Children.push_back(add(*child));
    return true;
}

bool CXmlScriptDocument::FindChildPath(const CMwNod& target, SMwMemberPath* path)
{
    const CMwId id = target.GetId();
    // The Id leads straight to the only possible place, without a search. The address must match
    // as well, because nodes of other documents have the same small Ids.
    if (id.Value >= Nodes.size() || Nodes[id.Value].Nod() != &target) return false;
    path->Push(*ClassInfo.FindMember("Nodes"));
    path->PushIdKey(id);
    return true;
}

CXmlScriptDocument* CXmlScriptManager::Create(const CFastString& contents)
{
    // This reference owns the document, so each early return below also frees it.
    const CMwNodRef<CXmlScriptDocument> document(new CXmlScriptDocument);
    if (!document->Parse(contents)) return nullptr;
    constexpr size_t kMaxNodes = 200'000;
    size_t nodeCount = document->Nodes.size();
    for (const CMwNodRef<CXmlScriptDocument>& each : Documents) nodeCount += each->Nodes.size();
    // The new document is included in the sum. With 150,000 elements present, one of 50,000 still
    // fits, and one of 50,001 is refused.
    if (nodeCount > kMaxNodes) return nullptr;
    document->Id = CMwId::FromNumber(m_NextNumber++);
    Documents.push_back(document);
    return document.Get();
}

void CXmlScriptManager::Destroy(CXmlScriptDocument* document)
{
    // Drops only the manager's reference: nodes that are referenced elsewhere live on, but no path
    // leads to them any more. A pointer that is not in the list removes nothing.
    std::erase_if(Documents, [=](const auto& each) { return each.Get() == document; });
}

bool CXmlScriptManager::FindChildPath(const CMwNod& target, SMwMemberPath* path)
{
    CountScriptWork(Documents.size());
    for (const CMwNodRef<CXmlScriptDocument>& document : Documents) {
        SMwMemberPath rest;
        // If the target is the document itself, `rest` stays empty and the path ends at the
        // document.
        if (document.Nod() != &target && !document->FindChildPath(target, &rest)) continue;
        path->Push(*ClassInfo.FindMember("Documents"));
        path->PushIdKey(document->Id);
        path->Entries.insert(path->Entries.end(), rest.Entries.begin(), rest.Entries.end());
        return true;
    }
    return false;
}
