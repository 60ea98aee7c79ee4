#pragma once

#include <span>

class CGameCtnApp;
class CGameCtnArticle;
class CGameCtnChapter;
class CSystemFid;

// Fills the catalogue with a chapter for each collection that the application was given. If the application was given
// none, takes the collections in the data folder, unless `UseListedCollectionsOnly` is set. A chapter gets articles for
// the blocks and items in the collection's folders, and for the user's own.
void BuildCatalog(CGameCtnApp& app);
void FillChapterArticles(CGameCtnApp& app, CGameCtnChapter& chapter); // reads the chapter's folders again
// Adds the blocks and items among `files`.
void AddCollectors(const CGameCtnApp& app, std::span<CSystemFid* const> files);
// Sets the page of the inventory on which the article stands. If an item or macroblock lies below the user's folder for
// its collection, the page is the path from that folder to the folder of the file.
void SetPageByFolder(CGameCtnArticle& article);
// Releases all models of the user if one of their files has changed, so that they are read again for the next map.
// Players can export their models anew while the game is running. Does nothing while a map is in use, because the map
// holds its models.
void ReleaseModelsIfChangedOnDisk(const CGameCtnApp& app);
// Adds the chapter of a collection that a title brings, or fills it again. Returns null if `collection` is no
// collection.
CGameCtnChapter* AddOrRefreshCollectionChapter(CGameCtnApp& app, CSystemFid* collection);
