#pragma once

#include "core/buffer.h"
#include "core/text/text.h"
#include "game/map/catalog/article.h"

class CGameCtnArticleNodeDirectory;

// A node of the tree that a page of the editor's inventory shows: a directory, or a leaf with an article. Directories
// own the nodes below them.
class CGameCtnArticleNode : public CMwNod {
    MW_CLASS(CGameCtnArticleNode, CMwNod)

    bool IsDirectory() const { return IsKindOf(ClassIdOf<CGameCtnArticleNodeDirectory>); }
    CGameCtnArticleNodeDirectory* GetParent() const { return m_Parent; } // null for the root

    CFastString Name;
    CMwNodLink<CGameCtnArticle> Article; // the article of a leaf, or one that describes a directory

private:
    friend CGameCtnArticleNodeDirectory;
    void SetName(const CFastString& name);

    CGameCtnArticleNodeDirectory* m_Parent = nullptr;
};

class CGameCtnArticleNodeArticle : public CGameCtnArticleNode {
    MW_CLASS(CGameCtnArticleNodeArticle, CGameCtnArticleNode)
};

class CGameCtnArticleNodeDirectory : public CGameCtnArticleNode {
    MW_CLASS(CGameCtnArticleNodeDirectory, CGameCtnArticleNode)

    ~CGameCtnArticleNodeDirectory() override;

    static constexpr u32 kNone = 0xFFFFFFFF;
    CGameCtnArticleNodeArticle& AddArticle(CGameCtnArticle& article);
    bool RemoveChild(const CGameCtnArticleNode* node); // returns false if `node` is no child of this directory
    // GetChild, GetChildDirectory and GetChildArticle return null if there is no such child at `index`, which counts
    // directories and articles together.
    CGameCtnArticleNode* GetChild(u32 index) const;
    CGameCtnArticleNodeDirectory* GetChildDirectory(u32 index) const;
    CGameCtnArticleNodeArticle* GetChildArticle(u32 index) const;
    // Returns the index of the first child that is called `name`, or kNone. That child may also be a leaf.
    u32 FindChildDirectory(std::string_view name) const;
    u32 GetOrAddDirectory(const CFastString& name, bool* isNew = nullptr);
    // Returns the directory that is called `name`, even if a leaf has the same name. A new directory gets the icon of
    // `first`, its first article.
    CGameCtnArticleNodeDirectory& EnsureDirectory(const CFastString& name, const CGameCtnArticle& first);
    // Searches this directory and all directories below it. The author in `ident` does not count.
    CGameCtnArticleNodeArticle* FindArticle(const SGameCtnIdentifier& ident) const;
    void CreateNewDirectory(); // its name is "Unnamed_0", or has the next free number

    CFastBuffer<CMwNodRef<CGameCtnArticleNode>> ChildNodes;

private:
    template <class T> T& Add(CMwNodRef<T> node, CFastString name);
    CGameCtnArticle& MakeOwnArticle(u32 indexInParent);

    CMwNodRef<CGameCtnArticle> m_OwnArticle;
};
