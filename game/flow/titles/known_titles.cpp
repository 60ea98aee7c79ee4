/*
 * Keeps the list of known titles, DrovaTitles, in step with the titles folder and the installed
 * packs, and answers questions about it. A title comes from a file in the folder or from the
 * descriptor inside a pack, and the set flag HasPackAuthor protects a title from a rescan of the
 * folder. After titles are added, the list is sorted and the start page filled anew; a pack's
 * titles are first linked to their bases. Mounting a pack removes the title that the same file
 * gave before, then installs the pack and adds its title or content.
 */
#include "game/flow/titles/known_titles.h"

#include "game/application/content/start_up.h"
#include "game/application/title_core.h"
#include "game/flow/titles/load.h"
#include "game/map/catalog/catalog.h"
#include "game/menu_pages/platform/start_page.h"

#include <algorithm>

using FTitle = CGameDrovaSphere::FTitle;

// Updates the start page, whose scene shows titles and stations. `removed` is the title that has just gone, or null.
static void TellStartPage(CGameDrovaSphere& app, const CGameDrovaTitle* removed)
{
    if (app.Menus && removed) app.Menus->Part<CStartPage>().OnTitleRemoved(removed);
    if (app.Menus && !removed) app.Menus->Part<CStartPage>().RefillScene();
}

void SortTitles(CGameDrovaSphere& app)
{
    // Titles that compare as equal keep their former order.
    std::ranges::stable_sort(app.DrovaTitles,
                             [](const FTitle& a, const FTitle& b) { return CGameDrovaTitle::CompareTitles(*a, *b); });
    TellStartPage(app, nullptr);
}

// Reads the titles of the titles folder anew. Titles from packs stay.
void CGameDrovaSphere::ScanDiskForDrovaTitles()
{
    // Without this, each scan would list the titles of the folder once more.
    std::erase_if(DrovaTitles, [](const FTitle& title) { return !title->HasPackAuthor; });
    if (DrovaTitlesFolder) {
        DrovaTitlesFolder->Browse(true);
        for (CSystemFid* const file : DrovaTitlesFolder->GetAllChildFidByClassId(ClassIdOf<CGameDrovaTitle>))
            if (const auto title = LoadNodRefFromFid<CGameDrovaTitle>(*file)) DrovaTitles.push_back(title);
    }
    SortTitles(*this);
}

// Packs.

static CSystemFid* FindDescriptor(const CPlugFilePack& pack)
{
    CSystemFids* const root = IsTitlePack(pack) ? pack.GetRootFolder() : nullptr;
    CSystemFid* const file = root ? root->GetFidByPath(u"DrovaSphereTitle.xml") : nullptr;
    // The second name is tried only if there is a root folder without the first file. Without a
    // root, `file` is null and is returned.
    return file || !root ? file : root->GetFidByPath(u"contents.xml");
}

// Returns the title of a pack, or null if the pack has none.
static FTitle ReadTitle(const CGameDrovaSphere& app, CPlugFilePack& pack)
{
    CSystemFid* const file = FindDescriptor(pack);
    SDrovaTitleDesc desc;
    CFastString error;
    if (!file || !ReadTitleDescXml(*file, &desc, &error)) return {};
    const CPlugFilePack::SHeader& header = pack.Header;
    const FTitle title = new CGameDrovaTitle;
    title->SetupFromDesc(
        desc,
        { .Fid = &pack.Fid->GetMaster(),
          .Author = { header.AuthorLogin, header.AuthorNickName, header.AuthorZone, header.AuthorExtraInfo },
          .Checksum = pack.Checksum,
          .IsWithoutContent = (header.Flags & CPlugFilePack::kIsTitleStub) != 0 },
        file->Folder, app.DrovaTitles);
    return title;
}

// Sets up titles anew if the title that they are based on is new. Returns false if there were no such titles. The
// loaded title stays as it is.
static bool RenewTitlesWithNewBases(CGameDrovaSphere& app)
{
    bool isAnyNew = false;
    for (FTitle& title : app.DrovaTitles) {
        const CMwId baseId = title->Descriptor.BaseId;
        const auto base = std::ranges::find(app.DrovaTitles, baseId, [](const FTitle& each) { return each->Id; });
        const bool hasBase = baseId.IsAssigned() && base != app.DrovaTitles.end() && *base != title;
        // Skips titles from the folder, titles whose base is unknown or is the title itself, and
        // titles that already hold the listed base object.
        if (!title->HasPackAuthor || !hasBase || title->BaseTitle == *base || title == app.LoadedDrovaTitle) continue;
        const FTitle based = new CGameDrovaTitle;
        based->SetupFromDesc(title->Descriptor, title->Pack, title->TitleFolder.Get(), app.DrovaTitles);
        // The new object takes the old one's place, so titles based on the old one now differ from
        // the list and are renewed, too. The list keeps its size, so the loop may go on.
        title = based;
        isAnyNew = true;
    }
    return isAnyNew;
}

// Repeats RenewTitlesWithNewBases, because a renewed title can be the base of others. The limit stops titles that are
// based on each other in a circle.
static void RenewTitles(CGameDrovaSphere& app)
{
    // Example: the list is C, B, A, where C is based on B, and B on A, which is new. The first
    // pass renews B, the second C, and the third finds nothing and ends the loop.
    for (size_t depth = 0; depth < app.DrovaTitles.size() && RenewTitlesWithNewBases(app); ++depth) {
    }
}

void AddTitlesFromPacks(CGameDrovaSphere& app)
{
    for (const CGamePacks::FPack& pack : app.Packs.Get())
        if (FTitle title = ReadTitle(app, *pack)) app.DrovaTitles.push_back(std::move(title));
    // Comes after all packs are read, because a base may be in a later pack than the title that
    // needs it.
    RenewTitles(app);
    SortTitles(app);
}

bool AddTitleFromPack(CGameDrovaSphere& app, CPlugFilePack& pack)
{
    const FTitle title = ReadTitle(app, pack);
    if (!title) return false;
    const auto isSame = [&](const FTitle& known) { return known->Id == title->Id; };
    const auto isReal = [&](const FTitle& known) { return isSame(known) && !known->Pack.IsWithoutContent; };
    // A pack that only shows a title, without its content, does not replace the real title.
    if (title->Pack.IsWithoutContent && std::ranges::any_of(app.DrovaTitles, isReal)) return false;
    // Runs only once the new title is accepted, so a refused pack leaves the list as it was.
    std::erase_if(app.DrovaTitles, isSame);
    app.DrovaTitles.push_back(title);
    RenewTitles(app);
    SortTitles(app);
    return true;
}

static void RemoveTitleOfPack(CGameDrovaSphere& app, const CSystemFid& file)
{
    const auto place =
        std::ranges::find(app.DrovaTitles, &file, [](const FTitle& title) { return title->Pack.Fid.Get(); });
    if (place == app.DrovaTitles.end()) return;
    // Holds the title after it has left the list, as the comparisons and the start page still need
    // it.
    const FTitle title = *place;
    // Must come before UnloadTitle, which may mount a waiting pack and so change the list, making
    // `place` invalid.
    app.DrovaTitles.erase(place);
    if (app.LoadedDrovaTitle == title) UnloadTitle(app);
    if (app.TestedTitle == title) app.TestedTitle = {};
    TellStartPage(app, title.Get());
}

bool CGameDrovaSphere::MountPack(CSystemFid& file)
{
    // Reading comes first, so an unreadable file changes neither the list nor the installed packs.
    const CGamePacks::FPack read = CGamePacks::Read(file);
    if (!read) return false;
    const bool isRunning = LoadedDrovaTitle && LoadedDrovaTitle->Pack.Fid.Get() == &file.GetMaster();
    if (isRunning && Packs.IsInstalled(file)) {
        // The pack of the loaded title is not replaced while in use. UnloadTitle mounts the
        // remembered file later.
        NewPackOfTitle = &file.GetMaster();
        return true;
    }
    // AddTitleFromPack replaces only a title with the same id. If the file now holds another id,
    // the old title would stay without this.
    RemoveTitleOfPack(*this, file.GetMaster());
    CPlugFilePack* const pack = Packs.Install(file, read);
    if (pack && IsTitlePack(*pack))
        AddTitleFromPack(*this, *pack);
    else if (pack) {
        // Goes before the marking, which runs through the articles of the catalogue and has to
        // meet the new ones.
        AddContent(*this, pack->ListFids());
        MarkOfficialArticles(*this);
    }
    return true;
}

// Playable titles, and their collections.

static bool IsThere(const CGameDrovaTitle::FileRef& file) { return file.Nod || (file.Fid && file.Fid->Exists()); }

bool IsTitlePlayable(const CGameDrovaSphere& app, const CGameDrovaTitle* title)
{
    const CGameDrovaTitle* const loaded = app.LoadedDrovaTitle.Get();
    if (!title) title = loaded;
    if (!title) return false;
    if (!title->TitleCoreFid) return !title->MenuMainDrovalinkUrl.empty();
    // For the loaded title, what counts is that its core was really loaded, not just that the file
    // exists.
    const bool hasCore = title == loaded ? bool(app.LoadedCore) : IsThere(title->TitleCoreFid);
    // The check for empty is needed because all_of is true for an empty list.
    return hasCore && !title->CollectionFids.empty() && std::ranges::all_of(title->CollectionFids, IsThere);
}

CMwId GetCollectionId(const CGameDrovaSphere& app, const CGameDrovaTitle::FileRef& collection)
{
    CSystemFid* const file = collection.Fid.Get();
    const CGameCtnChapter* const chapter = file ? app.GlobalCatalog->FindChapterByCollectionFid(file) : nullptr;
    // The file itself is read only if the catalogue has no chapter for it.
    return chapter ? chapter->CollectionId : CGameCtnChapter::ReadCollectionIdFromFid(file);
}

FTitle FindTitleOfCollection(const CGameDrovaSphere& app, CMwId collection)
{
    const auto hasIt = [&](const CGameDrovaTitle::FileRef& file) {
        return IsThere(file) && GetCollectionId(app, file) == collection;
    };
    // If several titles have the environment, the first in the sorted list wins.
    const auto title = std::ranges::find_if(
        app.DrovaTitles, [&](const FTitle& each) { return std::ranges::any_of(each->CollectionFids, hasIt); });
    return title == app.DrovaTitles.end() ? FTitle() : *title;
}
