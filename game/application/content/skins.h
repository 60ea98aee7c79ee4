#pragma once

class CGameCtnApp;
class CGameCtnArticle;
class CGameCtnChapter;
class CSystemFid;
class CSystemPackDesc;

// Skins belong to whatever names the folder that they lie in. Chapters have one of their own, in which there is also
// their music, for races, the editor and replays, by the time of day.
void ScanSkinsAndMusics(CGameCtnApp& app);

// Those of one article: its folder may have changed since.
void RefreshSkins(CGameCtnApp& app, CGameCtnArticle& article);
bool IsSkinGone(const CSystemPackDesc& skin); // with its file; what has an address may still come

// A file that has come, with its content if that is known; for one chapter or for all. False for a locator whose file
// is here: that one counts.
bool InstallSkinFile(CGameCtnApp& app, CSystemFid& file, CSystemPackDesc* desc = nullptr,
                     CGameCtnChapter* chapter = nullptr);
