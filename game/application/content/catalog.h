#pragma once

#include <span>

class CGameCtnApp;
class CGameCtnArticle;
class CGameCtnChallenge;
class CGameCtnChapter;
class CSystemFid;

// Fills the catalogue with a chapter for each collection that the application was given, or else for each in the data
// folder. A chapter gets articles for the blocks and items in the collection's folders, and for the user's own.
void BuildCatalog(CGameCtnApp& app);
void FillChapterArticles(CGameCtnApp& app, CGameCtnChapter& chapter);     // reads the chapter's folders again
void AddCollectors(CGameCtnApp& app, std::span<CSystemFid* const> files); // adds the blocks and items among `files`
// sets the page of the inventory on which the article stands; for items and macroblocks, it is named after their folder
void SetPageByFolder(CGameCtnArticle& article);
// Releases all models of the user if one of their files has changed, so that they are read again for the `next` map.
// Players can export their models anew while the game is running.
void ReleaseFormerModels(const CGameCtnApp& app, const CGameCtnChallenge& next);
// Adds the chapter of a collection that a title brings, or fills it again. Returns null if `collection` is no
// collection.
CGameCtnChapter* AddOrRefreshCollectionChapter(CGameCtnApp& app, CSystemFid* collection);
