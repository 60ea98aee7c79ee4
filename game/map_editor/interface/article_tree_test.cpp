/*
 * Checks how a tree of article nodes numbers its new directories, and how it searches and removes
 * leaves that lie deeper than the root.
 */
#include "game/map_editor/interface/article_tree.h"

#include <gtest/gtest.h>

TEST(ArticleTree, NewDirectoriesGetFreeNames)
{
    const CMwNodRef<CGameCtnArticleNodeDirectory> root = new CGameCtnArticleNodeDirectory;
    root->CreateNewDirectory();
    root->CreateNewDirectory();
    ASSERT_EQ(root->ChildNodes.size(), 2u);
    for (u32 i = 0; i < 2; ++i) {
        // Names count from 0 but shortcuts from 1: the first directory is "Unnamed_0" with
        // shortcut "1".
        EXPECT_EQ(root->ChildNodes[i]->Name, "Unnamed_" + std::to_string(i));
        EXPECT_EQ(root->ChildNodes[i]->Article->ShortcutString, std::to_string(i + 1));
    }
}

TEST(ArticleTree, FindsArticlesInAnyDepth)
{
    const CMwNodRef<CGameCtnArticle> road = new CGameCtnArticle, other = new CGameCtnArticle;
    // Both articles share one identifier, so the search can find `other` once the leaf of `road`
    // is gone.
    road->Ident = other->Ident = { CMwId("Road"), CMwId("Moon"), CMwId("me") };
    const CMwNodRef<CGameCtnArticleNodeDirectory> root = new CGameCtnArticleNodeDirectory;
    CGameCtnArticleNodeDirectory& roads = *root->GetChildDirectory(root->GetOrAddDirectory("Roads"));
    CGameCtnArticleNodeDirectory& curves = *roads.GetChildDirectory(roads.GetOrAddDirectory("Curves"));
    const CGameCtnArticleNodeArticle& leaf = curves.AddArticle(*road);
    root->AddArticle(*other);
    EXPECT_EQ(root->FindArticle({ CMwId("Road"), CMwId("Moon"), {} }), &leaf) << "whoever made it";
    EXPECT_EQ(root->FindArticle({ CMwId("Road"), CMwId("Mars"), {} }), nullptr);
    // The leaf is a child of Curves, not of the root, and RemoveChild does not look deeper.
    EXPECT_FALSE(root->RemoveChild(&leaf));
    EXPECT_TRUE(curves.RemoveChild(&leaf));
    EXPECT_EQ(root->FindArticle(road->Ident)->Article.Get(), other.Get());
}
