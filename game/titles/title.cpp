/*
 * Holds the data of a title, which comes either from the versioned chunks of an archive or from a
 * descriptor. For a descriptor the work has two steps: SetupFromDesc stores the texts, the pack,
 * the folder and the base title, and ResolveDescFiles later searches for the files that the
 * descriptor names and takes those of the base title where it finds none. The second step relies
 * on what the first has stored. The rest makes texts for display and an order for lists of titles.
 */
#include "game/titles/title.h"

#include "core/chunk_rows.h"
#include "core/members/member_tags.h"
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "game/map/lists/campaign.h"
#include "game/user_folders.h"
#include "plug/sound/file_snd.h"
#include "system/paths.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameDrovaTitle) = {
    .ClassId = 0x03001000,
    .Factory = MwNew<CGameDrovaTitle>,
    .Members = {
        VALUE(CFastString, TitleId, .Access = kRead, .Tags = kReadOnlyForScripts, GET(GetTitleId)),
        VALUE(CFastString, BaseTitleId, .Access = kRead, .Tags = kReadOnlyForScripts, GET(GetBaseTitleId)),
        FIELD(Name, .Tags = kReadOnlyForScripts | kUserText),
        FIELD(Desc, .Tags = kReadOnlyForScripts | kUserTextLines),
        FIELD(Url, .Tags = kReadOnlyForScripts),
        NODE(LogosFid, CMwNod),
        FIELD(CollectionGroup, .Tags = kReadOnlyForScripts),
        FIELD(SortIndex),
        NODE(SkinnedBoxCase, CGameSkinnedNod),
        NODE(SkinnedLogosStyle, CGameSkinnedNod),
        NODE(TitleCoreFid, CMwNod),
        VALUE(bool, InternalAllowBOExperimental, GET(GetAllowsExperimental), SET(SetAllowsExperimental)),
        VALUE(bool, InternalAllowLegacyNonScriptModes, GET(GetAllowsLegacyModes), SET(SetAllowsLegacyModes)),
        NODE(CollectionFids, CMwNod, .Access = kReadWrite | kAdd | kRemove | kWriteMovesNode),
        FIELD_AS(VehicleIdentId, VehicleIdent.Id),
        FIELD_AS(VehicleIdentAuthor, VehicleIdent.Author),
        FIELD_AS(VehicleIdentCollection, VehicleIdent.Collection),
        NODE(MusicFids, CMwNod, .Access = kReadWrite | kAdd | kRemove | kWriteMovesNode),
        NODE(EditorSimpleChallengeFids, CMwNod, .Access = kReadWrite | kAdd | kRemove | kWriteMovesNode),
        NODE(ModFid, CMwNod),
        FIELD(MenuMainDrovalinkUrl),
        NODE(MenuBgFid, CMwNod),
        NODE(MenuBgFolder, CSystemFids),
        NODE(MenuBgReplayFid, CMwNod),
        NODE(MenuHeaderFid, CMwNod),
        NODE(MenuMusicFid, CMwNod),
        NODE(MenuStyleFid, CMwNod),
        NODE(MenuSkyGradFid, CMwNod),
        NODE(SkinnedStyleSheet, CGameSkinnedNod),
        NODE(SoloCampaignFid, CMwNod),
        NODE(SoloModeFid, CMwNod),
        NODE(SoloPlaylistFid, CMwNod),
        FIELD(SoloCampaignMedals),
        NODE(NetModeFid, CMwNod),
        NODE(NetPlaylistFid, CMwNod),
        NODE(SplitScreenModeFid, CMwNod),
        NODE(SplitScreenPlaylistFid, CMwNod),
        NODE(EditorMapTypeFid, CMwNod),
        NODE(AnimEditor_DefaultChallengeFid, CMwNod),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& title, CClassicArchive& archive) {
            // The number given here is the version that is written. On reading, CheckChunkVersion
            // replaces it by that of the file, and the conditions below skip what older files
            // lack. The other versioned chunks work the same way.
            u32 version = 4;
            if (!CheckChunkVersion(archive, &version)) return;
            DoFields(archive, title.Name, title.Desc, title.Url);
            // Files before version 2 have two more references here. They are read into temporaries
            // and dropped, because the fields after them would otherwise be read from the wrong
            // place.
            if (version < 2) DoFields(archive, FileRef(), FileRef());
            DoField(archive, title.LogosFid);
            if (version >= 3) DoField(archive, title.SortIndex);
            if (version >= 4) DoField(archive, title.CollectionGroup);
        }},
        {0x001, kSaved, RUNS(it.ArchiveMenu(archive))},
        {0x002, kSaved, [](Self& title, CClassicArchive& archive) {
            u32 version = 3;
            if (!CheckChunkVersion(archive, &version)) return;
            DoField(archive, title.TitleCoreFid);
            // Version 2 stores a single bool, so Flags becomes 0 or 1. Version 3 stores the whole
            // value, and before version 2 Flags stays as it is.
            if (version == 2) title.Flags = ReadField<bool>(archive);
            if (version >= 3) DoField(archive, title.Flags);
        }},
        {0x003, kSaved, [](Self& title, CClassicArchive& archive) {
            u32 version = 2;
            if (!CheckChunkVersion(archive, &version)) return;
            DoList(archive, title.CollectionFids);
            if (version >= 2) DoField(archive, title.ModFid);
        }},
        {0x004, kSaved, [](Self& title, CClassicArchive& archive) {
            u32 version = 3;
            if (!CheckChunkVersion(archive, &version)) return;
            // The first form of this chunk stores the campaign through ArchiveNod instead of as a
            // file reference, so each version needs its own call.
            if (version < 2)
                title.SoloCampaignFid.ArchiveNod(archive);
            else
                DoField(archive, title.SoloCampaignFid);
            if (version >= 3) DoField(archive, title.SoloPlaylistFid);
        }},
        {0x005, kSaved, [](Self& title, CClassicArchive& archive) {
            u32 version = 2;
            if (!CheckChunkVersion(archive, &version)) return;
            // The nod and the two references of the old form are read and dropped, and
            // SkinnedBoxCase keeps its value.
            if (version < 2)
                DoFields(archive, OldNod(), FileRef(), FileRef());
            else
                DoField(archive, title.SkinnedBoxCase);
        }},
        {0x006, kSaved, STORES(it.VehicleIdent)},
        {0x007, kReadOnly, VERSIONED(0, DoField(archive, it.MenuMainDrovalinkUrl))},
        {0x008, kSaved, [](Self& title, CClassicArchive& archive) {
            u32 version = 2;
            if (!CheckChunkVersion(archive, &version)) return;
            // Old files hold one reference instead of a list. It is appended to the list as it is.
            if (version < 2)
                title.EditorSimpleChallengeFids.push_back(ReadField<FileRef>(archive));
            else
                DoList(archive, title.EditorSimpleChallengeFids);
            DoField(archive, title.AnimEditor_DefaultChallengeFid);
            if (version >= 1) DoField(archive, title.EditorMapTypeFid);
        }},
        {0x009, kReadOnly, [](Self& title, CClassicArchive& archive) {
            // This chunk is only read, so it needs no branch for writing. It sets Flags too, and
            // so replaces what chunk 0x002 may have read before it. The texts after it are
            // dropped: one, and three more from version 2 on.
            u32 version = 2;
            if (!CheckChunkVersion(archive, &version)) return;
            title.Flags = ReadField<bool>(archive);
            DoFields(archive, CFastString());
            if (version >= 2) DoFields(archive, std::array<CFastString, 3>());
        }},
        {0x00A, kSaved, VERSIONED(0, DoList(archive, it.MusicFids))},
        {0x00B, kSaved, VERSIONED(0, DoFields(archive, it.SoloCampaignFid, it.SoloPlaylistFid, it.SoloModeFid,
                                              it.SoloCampaignMedals))},
        {0x00C, kSaved, VERSIONED(0, DoFields(archive, it.SplitScreenPlaylistFid, it.SplitScreenModeFid,
                                              it.NetPlaylistFid, it.NetModeFid))},
    },
};
// clang-format on

void CGameDrovaTitle::ArchiveMenu(CClassicArchive& archive)
{
    // The order of the lines below is the layout of the chunk, so they must not be moved, and a
    // new field needs a higher version. A file of version 7, for example, holds MenuBgFid,
    // MenuMusicFid, SkinnedStyleSheet, MenuBgFolder, MenuBgReplayFid through ArchiveNod, and
    // MenuHeaderFid.
    u32 version = 13;
    if (!CheckChunkVersion(archive, &version)) return;
    // Receives the folder that only version 3 has at this place. It is released on return and does
    // not become MenuBgFolder.
    CMwNodRef<CSystemFids> formerFolder;
    DoField(archive, MenuBgFid);
    if (version == 2 || version == 3) DoFields(archive, FileRef());
    if (version >= 3) DoField(archive, MenuMusicFid);
    if (version == 3) {
        DoFields(archive, OldNod());
        archive.DoFids(&formerFolder);
    }
    if (version >= 4) DoField(archive, SkinnedStyleSheet);
    if (version >= 5) archive.DoFids(&MenuBgFolder);
    if (version == 6 || version == 7) MenuBgReplayFid.ArchiveNod(archive);
    if (version >= 8) DoField(archive, MenuBgReplayFid);
    if (version >= 7) DoField(archive, MenuHeaderFid);
    if (version >= 9) DoField(archive, MenuMainDrovalinkUrl);
    // Versions 10 and 11 have four numbers here, which are read and dropped. In version 11 they
    // stand before SkinnedLogosStyle, so this has to come first.
    if (version == 10 || version == 11) DoFields(archive, std::array<u32, 4>());
    if (version >= 11) DoField(archive, SkinnedLogosStyle);
    if (version >= 12) DoField(archive, MenuStyleFid);
    if (version >= 13) DoField(archive, MenuSkyGradFid);
}

namespace {
// Treats a Fid without a file as not found, so that Resolve goes on to the next folder.
CSystemFid* FindFile(CSystemFids& folder, std::u16string_view name)
{
    CSystemFid* const fid = folder.GetFidByPath(name);
    return fid && fid->Exists() ? fid : nullptr;
}
// Has the same signature as FindFile, so that Resolve can take either of them. The overloads of
// ParentOf serve the same end.
CSystemFids* FindFolder(CSystemFids& folder, std::u16string_view name) { return folder.GetFolderByPath(name); }
CSystemFids* ParentOf(const CSystemFid& fid) { return fid.Folder; }
CSystemFids* ParentOf(const CSystemFids& folder) { return folder.Parent; }

// Finds the file or folder that a descriptor names. Searches the title's folder, the user's folder for this `kind` of
// files, the game's folder for this kind, and at last the user's root folder, because `name` may be a path from there.
// If `titleFolder` is null or `kind` is negative, such a path only counts if it leads directly into the title's folder,
// or into the user's folder for this kind.
template <class T>
T* Resolve(T* (*find)(CSystemFids&, std::u16string_view), std::u16string_view name, CSystemFids* titleFolder, s32 kind)
{
    const SSystemStdFolders& folders = UserFolders();
    // A negative `kind` has no folders of its own. Both pointers are then null, and the loop
    // passes over them.
    CSystemFids* const ofKind = kind >= 0 ? folders.GetFolder(SSystemStdFolders::kOfUser, kind) : nullptr;
    CSystemFids* const inData = kind >= 0 ? folders.GetFolder(SSystemStdFolders::kInData, kind) : nullptr;
    CSystemFids* const user = folders.GetFolder(SSystemStdFolders::kOfUser, SSystemStdFolders::kRoots);
    if (name.empty()) return nullptr;
    for (CSystemFids* folder : { titleFolder, ofKind, inData, user }) {
        T* const found = folder ? find(*folder, name) : nullptr;
        // Hits in the first three folders count at once; only those from the user's root have to
        // pass the further tests. A mod, for example, is searched with a null title folder, so a
        // path from the root counts if the file is directly in the user's folder for skins, but
        // not if it is in a folder below.
        if (found && (folder != user || (titleFolder && kind >= 0) || ParentOf(*found) == titleFolder ||
                      ParentOf(*found) == ofKind))
            return found;
    }
    return nullptr;
}

// Makes a copy so that SetRemap does not change the nod of the title it is taken from. Null stays
// null.
template <class T> CMwNodRef<T> CloneOf(const CMwNodRef<T>& nod) { return nod ? CloneNodViaArchive(*nod) : nullptr; }

// Enlarges the list as needed: index 1 in an empty list gives two entries, the first of them
// unset. A null `fid` clears the entry.
void SetRemap(CGameSkinnedNod& skinned, u32 index, CSystemFid* fid)
{
    if (skinned.RemapFids.size() <= index) skinned.RemapFids.resize(index + 1);
    skinned.RemapFids[index] = fid;
}
} // namespace

// The base title must be in `known` and set up before this one, because its core file, root id and
// logos are copied here, and later changes to them do not arrive.
void CGameDrovaTitle::SetupFromDesc(const SDrovaTitleDesc& desc, SPack pack, CSystemFids* folder, List known)
{
    const auto base = std::ranges::find_if(known, [&](const auto& title) {
        // A title that names itself as its base gets none, because ResolveDescFiles calls itself
        // on the base title and would never end.
        return title->Id.IsAssigned() && title->Id == desc.BaseId && title->Id != desc.Id;
    });
    BaseTitle = base == known.end() ? nullptr : *base;
    // Without an id, the name serves as one: a title named "Dunes" gets the id "Dunes".
    Id = desc.Id.IsAssigned() ? desc.Id : CMwId(ToUtf8(desc.Name));
    Name = desc.Name;
    Desc = desc.Desc;
    Url = desc.Url;
    SortIndex = desc.SortIndex;
    CollectionGroup = desc.Collection;
    Descriptor = desc;
    TitleFolder = folder;
    HasPackAuthor = true;
    Pack = std::move(pack);
    TitleCoreFid = BaseTitle ? BaseTitle->TitleCoreFid : FileRef();
    RootTitleIdText = BaseTitle ? BaseTitle->RootTitleIdText : CFastString();
    // Reads the member Pack, which is filled by now, and not the parameter, which has been moved
    // from. The features in the descriptor count only if the author's login contains "tavok";
    // otherwise Flags is 0, whatever the descriptor says.
    Flags = Pack.Author.Login.find("tavok") != CFastString::npos ? u32(desc.GameplayFeatures) : 0;

    CSystemFid* const logos = Resolve(FindFile, desc.Logos, folder, kImagesFolder);
    LogosFid = logos ? FileRef(logos) : BaseTitle ? BaseTitle->LogosFid : FileRef();
    // The box and the logo style are copied from the base title, or else from the first known
    // title. If there is neither, both members stay as they are.
    const CGameDrovaTitle* const model = BaseTitle ? BaseTitle.Get() : known.empty() ? nullptr : known[0].Get();
    if (!model) return;
    SkinnedBoxCase = CloneOf(model->SkinnedBoxCase);
    if (SkinnedBoxCase) {
        SetRemap(*SkinnedBoxCase, 0, Resolve(FindFile, desc.Cover, folder, kImagesFolder));
        // Takes only the title's own logos, which may be null, while the logo style below gets
        // LogosFid, which may come from the base title.
        SetRemap(*SkinnedBoxCase, 1, logos);
    }
    SkinnedLogosStyle = CloneOf(model->SkinnedLogosStyle);
    if (SkinnedLogosStyle) SetRemap(*SkinnedLogosStyle, 0, LogosFid.Fid.Get());
}

void CGameDrovaTitle::ResolveDescFiles()
{
    // Titles that were not set up from a descriptor keep the files they have.
    if (!HasPackAuthor) return;
    if (BaseTitle) BaseTitle->ResolveDescFiles(); // the base title may not have looked for its files yet
    // Without a base title, an empty one takes its place, so that inheriting resets the members.
    // Calling this method again therefore starts afresh and does not pile up files.
    const CMwNodRef<CGameDrovaTitle> base = BaseTitle ? BaseTitle : CMwNodRef<CGameDrovaTitle>(new CGameDrovaTitle);
    const auto inherit = [&](auto... members) { ((this->*members = base.Get()->*members), ...); };
    // Sets the member to the base title's value first and replaces it only if the named file is
    // found, so an empty or wrong name falls back to the base.
    const auto find = [&](FileRef Self::*member, std::u16string_view name, CSystemFids* titleFolder, s32 kind) {
        inherit(member);
        if (CSystemFid* const fid = Resolve(FindFile, name, titleFolder, kind)) this->*member = fid;
    };
    CSystemFids* const own = TitleFolder.Get();
    inherit(&Self::CollectionFids, &Self::VehicleIdent, &Self::MenuBgFolder, &Self::SkinnedStyleSheet, &Self::MusicFids,
            &Self::EditorSimpleChallengeFids, &Self::AnimEditor_DefaultChallengeFid);
    find(&Self::MenuBgFid, Descriptor.BackgroundImage, own, kImagesFolder);
    // the title's own picture is shown instead of those in the folder of its base
    if (MenuBgFid.Fid != base->MenuBgFid.Fid) MenuBgFolder = nullptr;
    // Unlike the files set through `find`, the replay is not inherited: it is null if the
    // descriptor names none that exists. The link and the medals below also come from the
    // descriptor alone.
    MenuBgReplayFid = Resolve(FindFile, Descriptor.BackgroundReplay, own, kReplaysFolder);
    find(&Self::MenuMusicFid, Descriptor.MenuMusic, own, kMusicsFolder);
    find(&Self::MenuHeaderFid, Descriptor.MenuHeader, own, kImagesFolder);
    find(&Self::MenuStyleFid, Descriptor.MenuStyle, own, SSystemStdFolders::kNone);
    MenuMainDrovalinkUrl = Descriptor.DrovalinkUrl;
    if (CSystemFids* const musics = Resolve(FindFolder, Descriptor.MusicFolder, own, kMusicsFolder)) {
        // Reads the folder from the disk first, because the list below holds only files that are
        // already known. The tracks found are added after those of the base title.
        musics->Browse(true);
        for (CSystemFid* fid : musics->GetAllChildFidByClassId(ClassIdOf<CPlugFileSnd>)) MusicFids.push_back(fid);
    }
    // With a null title folder, the mod, the map type and the modes are not searched for below the
    // title's own folder, whereas the playlists are searched for there first.
    find(&Self::ModFid, Descriptor.Mod, nullptr, kSkinsFolder);
    find(&Self::EditorMapTypeFid, Descriptor.MapType, nullptr, kScriptsFolder);
    find(&Self::NetPlaylistFid, Descriptor.NetPlaylist, own, kMatchSettingsFolder);
    find(&Self::NetModeFid, Descriptor.NetMode, nullptr, kScriptsFolder);
    find(&Self::SplitScreenPlaylistFid, Descriptor.SplitScreenPlaylist, own, kMatchSettingsFolder);
    find(&Self::SplitScreenModeFid, Descriptor.SplitScreenMode, nullptr, kScriptsFolder);
    find(&Self::SoloPlaylistFid, Descriptor.SoloPlaylist, own, kMatchSettingsFolder);
    find(&Self::SoloModeFid, Descriptor.SoloMode, nullptr, kScriptsFolder);
    SoloCampaignMedals = Descriptor.Medals;
    FindOrGenerateCampaign();
}

void CGameDrovaTitle::FindOrGenerateCampaign()
{
    // Clears the results of a former call, because the returns below would otherwise leave an old
    // campaign in place.
    GeneratedCampaign = nullptr;
    GeneratedCampaignFolder = nullptr;
    SoloCampaignFid = {};
    const CFastStringInt fileName = FromUtf8(GetTitleId()) + u".Campaign.Kvz";
    // The id becomes a file name: "Dunes" gives "Dunes.Campaign.Kvz". If the result is not a
    // single name, or the descriptor names no campaign folder, the title has no campaign.
    if (Descriptor.SoloCampaignFolder.empty() || !TitleFolder || !IsSingleName(fileName)) return;
    CSystemFid* const file = TitleFolder->GetOrCreateFidByPath(fileName);
    // The reference is kept even if the file does not exist. In that case a campaign is made from
    // the folder of maps and held in GeneratedCampaign; an existing file takes precedence over it.
    SoloCampaignFid = file;
    if (!file || file->Exists()) return;
    GeneratedCampaignFolder = Resolve(FindFolder, Descriptor.SoloCampaignFolder, TitleFolder.Get(), kMapsFolder);
    GeneratedCampaign = CGameCtnCampaign::CreateFromFolder(GeneratedCampaignFolder.Get(), Descriptor.SoloMode, Id);
}

CFastStringInt CGameDrovaTitle::GetAuthorName() const
{
    // Prefers the nickname to the login.
    if (!Pack.Author.NickName.empty()) return Pack.Author.NickName;
    return Pack.Author.Login.empty() ? u"Tavok" : FromUtf8(Pack.Author.Login); // "Tavok" is the maker of the game
}

CFastStringInt CGameDrovaTitle::GetTitleDisplayText(CMwId id, List known)
{
    if (!id.IsAssigned()) return u"???";
    CFastStringInt name = FromUtf8(id.GetText()), author;
    // A known title supplies its own name and author. Otherwise both are cut from the id at its
    // last "@": "Dunes@ada" gives "Dunes" and "ada", and "a@b@c" gives "a@b" and "c". Without "@",
    // the whole id is the name and the author stays empty.
    const auto title = std::ranges::find_if(known, [&](const auto& one) { return one->Id == id; });
    if (title != known.end()) {
        name = (*title)->Name;
        author = (*title)->GetAuthorName();
    } else if (const size_t at = name.rfind(u'@'); at != name.npos) {
        // Has to come before the resize, which cuts the author off.
        author = name.substr(at + 1);
        name.resize(at);
    }
    // The arguments are numbered, so a translation may put the author before the name.
    return FormatArgs(CClassicI18n::s_Instance.Translate(u"'$<%1$>' by $<%2$>"), { name, author });
}

bool CGameDrovaTitle::CompareTitles(const CGameDrovaTitle& a, const CGameDrovaTitle& b)
{
    // Titles without a pack author come first, because false is less than true. Then the login,
    // the collection and the index decide. The index is negated so that higher ones come first: 5
    // becomes -5 and stands before 1, which becomes -1. It is widened to s64 beforehand so that
    // the minus cannot wrap.
    const auto rank = [](const CGameDrovaTitle& title) {
        return std::tuple(title.HasPackAuthor, std::string_view(title.Pack.Author.Login),
                          std::string_view(title.CollectionGroup), -s64(title.SortIndex));
    };
    // Titles with equal ranks are less in neither direction, as sorting requires. The tuples hold
    // views into both titles, which outlive the comparison.
    return rank(a) < rank(b);
}
