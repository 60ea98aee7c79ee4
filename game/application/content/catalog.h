#pragma once

#include <span>

class CGameCtnApp;
class CGameCtnArticle;
class CGameCtnChallenge;
class CGameCtnChapter;
class CSystemFid;

// The catalogue: a chapter for each collection that the application was given, or else for each that the data has, with
// an article for every block and item in its folders.
void BuildCatalog(CGameCtnApp& app);
void FillChapterArticles(CGameCtnApp& app, CGameCtnChapter& chapter);     // anew
void AddCollectors(CGameCtnApp& app, std::span<CSystemFid* const> files); // those among them that have come
void SetPageByFolder(CGameCtnArticle& article);                           // of the user's own blocks
// Players export theirs anew beside the running game: all are read again before the next map when the file of any has
// changed.
void ReleaseFormerModels(const CGameCtnApp& app, const CGameCtnChallenge& next);
// For titles, which bring collections of their own. Null when the file is none.
CGameCtnChapter* AddOrRefreshCollectionChapter(CGameCtnApp& app, CSystemFid* collection);
