/*
 * Keeps a tree whose directories own their children through counted references, while each child
 * points back to its directory through m_Parent. New nodes enter through Add, which sets name,
 * parent and list entry together; RemoveChild and the destructor clear the parent again. Lookups
 * go by position, by name or by article identifier, and the typed getters decide between directory
 * and leaf with IsDirectory. A directory can also carry an article of its own, made after it has
 * been added because that article shows its position.
 */
#include "game/map_editor/interface/article_tree.h"

#include "core/text/format.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameCtnArticleNode) = {
    .ClassId = 0x030F6000,
    .Members = {
        FIELD(Name, SET(SetName)),
    },
};

MW_CLASS_TABLE(CGameCtnArticleNodeArticle) = {
    .ClassId = 0x03117000,
    .Members = {
        NODE(Article, CGameCtnArticle),
    },
};

// ChildNodes is read-only here, since a direct change to the list would leave m_Parent out of
// step.
MW_CLASS_TABLE(CGameCtnArticleNodeDirectory) = {
    .ClassId = 0x03116000,
    .Members = {
        NODE(ChildNodes, CGameCtnArticleNode, .Access = kRead),
        ACTION(CreateNewDirectory),
    },
};
// clang-format on

// Renames only directories, because a leaf is called like its article.
void CGameCtnArticleNode::SetName(const CFastString& name)
{
    if (IsDirectory()) Name = name;
}

CGameCtnArticleNodeDirectory::~CGameCtnArticleNodeDirectory()
{
    for (const auto& child : ChildNodes) child->m_Parent = nullptr; // other code may still hold the child
}

// Sets Name directly because SetName ignores leaves. The node must not be in another directory, as
// it isn't removed from there. The returned reference stays valid as long as something, at first
// ChildNodes, holds the node.
template <class T> T& CGameCtnArticleNodeDirectory::Add(CMwNodRef<T> node, CFastString name)
{
    node->Name = std::move(name);
    node->m_Parent = this;
    ChildNodes.push_back(node.Get());
    return *node;
}

CGameCtnArticleNodeArticle& CGameCtnArticleNodeDirectory::AddArticle(CGameCtnArticle& article)
{
    CGameCtnArticleNodeArticle& leaf =
        Add(CMwNodRef<CGameCtnArticleNodeArticle>(new CGameCtnArticleNodeArticle), article.Ident.Id.GetText());
    leaf.Article = &article;
    return leaf;
}

bool CGameCtnArticleNodeDirectory::RemoveChild(const CGameCtnArticleNode* node)
{
    const auto found = std::ranges::find(ChildNodes, node, &CMwNodRef<CGameCtnArticleNode>::Get);
    // The parent is cleared before the erase, which may drop the last reference to the node. Later
    // children move down by one index.
    if (!node || found == ChildNodes.end()) return false;
    (*found)->m_Parent = nullptr;
    ChildNodes.erase(found);
    return true;
}

CGameCtnArticleNode* CGameCtnArticleNodeDirectory::GetChild(u32 index) const
{
    return index < ChildNodes.size() ? ChildNodes[index].Get() : nullptr;
}

CGameCtnArticleNodeDirectory* CGameCtnArticleNodeDirectory::GetChildDirectory(u32 index) const
{
    CGameCtnArticleNode* const child = GetChild(index);
    return child && child->IsDirectory() ? static_cast<CGameCtnArticleNodeDirectory*>(child) : nullptr;
}

CGameCtnArticleNodeArticle* CGameCtnArticleNodeDirectory::GetChildArticle(u32 index) const
{
    CGameCtnArticleNode* const child = GetChild(index);
    return child && !child->IsDirectory() ? static_cast<CGameCtnArticleNodeArticle*>(child) : nullptr;
}

u32 CGameCtnArticleNodeDirectory::FindChildDirectory(std::string_view name) const
{
    const auto found = std::ranges::find_if(ChildNodes, [=](const auto& child) { return child->Name == name; });
    return found == ChildNodes.end() ? kNone : u32(found - ChildNodes.begin());
}

u32 CGameCtnArticleNodeDirectory::GetOrAddDirectory(const CFastString& name, bool* isNew)
{
    const u32 index = FindChildDirectory(name);
    if (isNew) *isNew = index == kNone;
    if (index != kNone) return index;
    Add(CMwNodRef<CGameCtnArticleNodeDirectory>(new CGameCtnArticleNodeDirectory), name);
    return u32(ChildNodes.size()) - 1;
}

// Searches depth first, in child order, and returns the first leaf whose Id and Collection both
// match. A directory's own article is never compared, and leaves without an article are skipped.
CGameCtnArticleNodeArticle* CGameCtnArticleNodeDirectory::FindArticle(const SGameCtnIdentifier& ident) const
{
    for (u32 i = 0; i < ChildNodes.size(); ++i) {
        if (const CGameCtnArticleNodeDirectory* const directory = GetChildDirectory(i)) {
            if (CGameCtnArticleNodeArticle* const found = directory->FindArticle(ident)) return found;
            continue;
        }
        const CGameCtnArticle* const article = ChildNodes[i]->Article.Get();
        if (article && article->Ident.Id == ident.Id && article->Ident.Collection == ident.Collection)
            return GetChildArticle(i);
    }
    return nullptr;
}

// Gives the directory an article of its own, which shows the number of the directory among its neighbours:
// `indexInParent` + 1.
CGameCtnArticle& CGameCtnArticleNodeDirectory::MakeOwnArticle(u32 indexInParent)
{
    m_OwnArticle = new CGameCtnArticle;
    m_OwnArticle->ShortcutString = Grouped(indexInParent + 1);
    Article = m_OwnArticle.Get();
    return *m_OwnArticle;
}

CGameCtnArticleNodeDirectory& CGameCtnArticleNodeDirectory::EnsureDirectory(const CFastString& name,
                                                                            const CGameCtnArticle& first)
{
    for (u32 i = 0; i < ChildNodes.size(); ++i)
        if (CGameCtnArticleNodeDirectory* const known = GetChildDirectory(i); known && known->Name == name)
            return *known;
    // Taken before Add, so it equals the new child's position: with three children it is 3, and
    // the directory shows 4. A known directory returns earlier and keeps its icon, whatever
    // `first` is.
    const u32 index = u32(ChildNodes.size());
    CGameCtnArticleNodeDirectory& directory =
        Add(CMwNodRef<CGameCtnArticleNodeDirectory>(new CGameCtnArticleNodeDirectory), name);
    CGameCtnArticle& article = directory.MakeOwnArticle(index);
    article.Name = FromUtf8(name);
    article.BitmapIcon = first.BitmapIcon;
    article.IconId = first.IconId;
    return directory;
}

void CGameCtnArticleNodeDirectory::CreateNewDirectory()
{
    bool isNew = false;
    u32 index = 0;
    // Tries Unnamed_0, Unnamed_1 and so on until a name is free; if only Unnamed_0 exists, the
    // second pass adds Unnamed_1. The loop ends only after an addition, so `index` is that of a
    // new directory and GetChildDirectory can't return null below.
    for (u32 number = 0; !isNew; ++number) index = GetOrAddDirectory("Unnamed_" + std::to_string(number), &isNew);
    GetChildDirectory(index)->MakeOwnArticle(index);
}
