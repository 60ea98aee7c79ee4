#pragma once

#include "core/buffer.h"
#include "core/text/text.h"
#include "game/map/catalog/article.h"

class CGameCtnArticleNodeDirectory;

// The catalogue as the editor's inventory shows it: directories, and articles in them. Directories own what is below.
class CGameCtnArticleNode : public CMwNod {
    MW_CLASS(CGameCtnArticleNode, CMwNod)

    bool IsDirectory() const { return IsKindOf(ClassIdOf<CGameCtnArticleNodeDirectory>); }
    CGameCtnArticleNodeDirectory* GetParent() const { return m_Parent; } // null for the root

    CFastString Name;
    CMwNodLink<CGameCtnArticle> Article; // that a leaf stands for, or the directory's own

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
    bool RemoveChild(const CGameCtnArticleNode* node); // false when it is not there
    CGameCtnArticleNode* GetChild(u32 index) const;    // null, like these, for one that is not there
    CGameCtnArticleNodeDirectory* GetChildDirectory(u32 index) const;
    CGameCtnArticleNodeArticle* GetChildArticle(u32 index) const;
    u32 FindChildDirectory(std::string_view name) const; // a leaf of that name, too: it takes the name
    u32 GetOrAddDirectory(const CFastString& name, bool* isNew = nullptr);
    // Of that name, whatever else has it. A new one looks like the article that is its first.
    CGameCtnArticleNodeDirectory& OpenDirectory(const CFastString& name, const CGameCtnArticle& first);
    CGameCtnArticleNodeArticle* FindArticle(const SGameCtnIdentifier& ident) const; // whoever made it
    void CreateNewDirectory();                                                      // "Unnamed_0"

    CFastBuffer<CMwNodRef<CGameCtnArticleNode>> ChildNodes;

private:
    template <class T> T& Add(CMwNodRef<T> node, CFastString name);
    CGameCtnArticle& MakeOwnArticle(u32 index);

    CMwNodRef<CGameCtnArticle> m_OwnArticle;
};
