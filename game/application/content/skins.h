#pragma once

class CGameCtnApp;
class CGameCtnArticle;
class CGameCtnChapter;
class CSystemFid;
class CSystemPackDesc;

// Finds the skins of all articles and the music of all chapters. A skin belongs to the articles that name its folder,
// or one above it. Each chapter has a skin folder of its own. Environments that can be edited also have music for
// races, the editor and replays, by the time of day.
void ScanSkinsAndMusics(CGameCtnApp& app);

// Looks for the skins of one article again, because its folder may have changed.
void RefreshSkins(CGameCtnApp& app, CGameCtnArticle& article);
// Returns true if the skin's file is gone, and no address is known to get the file from.
bool IsSkinUnobtainable(const CSystemPackDesc& skin);

// Adds a new skin file, with its content if that is known, to those articles of `chapter` that can wear the skin, or of
// all chapters if `chapter` is null. Returns false if `file` is only the locator (the ".loc" file with the web address)
// of a file that is here, because that file is used instead.
bool InstallSkinFile(CGameCtnApp& app, CSystemFid& file, CSystemPackDesc* desc = nullptr,
                     CGameCtnChapter* chapter = nullptr);
