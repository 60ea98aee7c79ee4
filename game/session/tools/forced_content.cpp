/*
 * Lets tools read and replace the mods, the music and the skins that a server imposes. Mods and
 * music share one set of overrides in the session: a setter copies it, changes its own part and
 * passes the copy to a common function, which puts it in place and informs the players. Skins are
 * kept in the global player services instead. Input is read and checked before anything is stored,
 * so a refused call leaves the earlier settings in force.
 */
#include "game/session/tools/server_methods.h"

#include "core/class_registry.h"
#include "game/application/ctn_app.h"
#include "game/map/collection_names.h"
#include "game/map/document/challenge.h"
#include "game/players/player_services.h"
#include "game/session/ctn_network.h"
#include "game/session/messages/game_form.h"
#include "game/session/rounds/forms.h"
#include "game/session/rounds/map_content.h"
#include "game/session/web/web_request.h"
#include "game/user_folders.h"
#include "plug/sound/file_snd.h"
#include "system/config/config.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"

#include <algorithm>

namespace {

using FPack = CMwNodRef<CSystemPackDesc>;

// The mods and the music that server tools give to the maps.

// The longest url, the longest name of an environment, and the most mods that a message to players can hold.
constexpr size_t kLongestUrl = 512, kLongestEnvironment = 128, kMaxMods = 16;

// Lets a pack come from an address in the owner's own network, because the owner's tools have named it.
CSystemPackDesc* ByOwner(CSystemPackDesc* pack)
{
    // Null passes through, so a lookup can be wrapped directly and its result tested afterwards.
    if (pack) pack->MayUrlBeInPrivateNetwork = true;
    return pack;
}

// Returns a copy, with default values if nothing has been set yet. Changes to it have no effect
// until SetOverrides stores it.
SGameCtnMapOverrides GetOverrides(const CGameCtnNetwork& session)
{
    return session.OwnMapOverrides ? *session.OwnMapOverrides : SGameCtnMapOverrides();
}

// Returns an empty text on success and otherwise the reason for the refusal.
CFastString SetOverrides(CGameCtnNetwork& session, SGameCtnMapOverrides overrides)
{
    if (!session.App) return "Internal server error.";
    // Puts a new object in place instead of changing the old one, so code that still shares the
    // old set does not see it change halfway.
    session.OwnMapOverrides = std::make_shared<SGameCtnMapOverrides>(std::move(overrides));
    if (!session.IsHosting) return {}; // the mods and the music count from the next hosted game on
    session.MapNeeds->OnNeedsChanged();
    SendMapOverrides(session, CGameNetForm::kToAll);
    return {};
}

CFastString ReadMod(const CFastString& environment, const CFastString& url, SGameCtnMapOverrides::SMod& mod)
{
    // An environment of 128 bytes is accepted and one of 129 is refused.
    if (environment.empty() || environment.size() > kLongestEnvironment) return "Invalid environment.";
    mod.Collection = FindCollectionIdByName(environment);
    // An environment that is not among the known names is not refused: its text becomes the id.
    if (!mod.Collection.IsAssigned()) mod.Collection = CMwId(environment);
    // A url that is too long is never looked up. It gives null like a failed lookup, and both end
    // in the same refusal below.
    mod.Pack = url.size() > kLongestUrl ? nullptr : ByOwner(CSystemPackManager::s_Instance->GetPackDescForUrl(url));
    if (!mod.Pack) return "Invalid url.";
    // The constant is stored plus one, as for the music and the skins further down. Code that
    // compares kinds has to use the same offset.
    mod.Pack->ContentKind = CSystemConfig::MapMod + 1;
    return {};
}

xmlrpc_value* SetForcedMods(CGameCtnNetwork& session, const SToolCall& call, bool areMapModsReplaced,
                            xmlrpc_value* list)
{
    // Starts from the current set so that the music stays as it is. Only the mods and their switch
    // are replaced, and an empty list removes the mods.
    SGameCtnMapOverrides overrides = GetOverrides(session);
    overrides.AreMapModsReplaced = areMapModsReplaced;
    overrides.Mods.clear();
    const bool isRead = ForEachToolElement(call, list, [&](xmlrpc_value* element) {
        CFastString environment, url;
        if (!ReadToolMembers(call, element, SToolMember{ "Env", &environment }, SToolMember{ "Url", &url })) return;
        // The entry is added before it is checked, so a refused one stays in this local copy. That
        // does no harm as long as the copy is stored only after the list has been read
        // successfully.
        const CFastString refusal = ReadMod(environment, url, overrides.Mods.emplace_back());
        if (!refusal.empty()) RpcSetFault(call, refusal);
    });
    if (!isRead) return nullptr;
    // The limit is checked once the list is complete: 16 mods are stored, and with 17 the old
    // settings remain.
    return AnswerTool(call, overrides.Mods.size() > kMaxMods ? "Too many mods."
                                                             : SetOverrides(session, std::move(overrides)));
}

xmlrpc_value* GetForcedMods(CGameCtnNetwork& session, const SToolCall& call)
{
    SGameCtnMapOverrides overrides = GetOverrides(session);
    // Works on the copy and leaves out entries that have no url to tell. It also makes sure that
    // the pack is not null when its url is read below.
    std::erase_if(overrides.Mods, [](const auto& mod) { return !mod.Pack || mod.Pack->Url.empty(); });
    const CRpcValue mods(BuildToolList(call, overrides.Mods, [&](const SGameCtnMapOverrides::SMod& mod) {
        return BuildRpcValue(call, "{s:s,s:s}", "Env", CFastString(GetCollectionName(mod.Collection)), "Url",
                             mod.Pack->Url);
    }));
    // Null here means that the list could not be built, and the caller gets null too.
    return mods ? BuildRpcValue(call, "{s:b,s:V}", "Override", overrides.AreMapModsReplaced, "Mods", mods.get())
                : nullptr;
}

// Finds music by its url or the path of a file. Players get the file, so it must be a sound, and none of the files in
// which the program keeps what it knows about its user.
CSystemPackDesc* ResolveForcedMusic(CFastString text)
{
    CSystemPackManager& packs = *CSystemPackManager::s_Instance;
    NormalizeUrlString(text);
    // Measured after normalizing, because that is the text used for the lookup.
    if (text.size() > kLongestUrl) return nullptr;
    if (HasWebOrFileScheme(text)) return ByOwner(packs.GetPackDescForUrl(text));
    // The check and the search both get this canonical path. If the check saw the raw text, it
    // could judge another file than the one that is found.
    const CFastStringInt path = PathCanonical(FromUtf8(text));
    CSystemFid* const file =
        UserFolders().CanBeNamedByOthers(path) ? UserFolders().FindFid(SSystemStdFolders::kRoots, path) : nullptr;
    // The order matters: the file may be null, and its class is asked for only if it exists. A
    // file whose class is no kind of CPlugFileSnd gives null.
    const bool isSound = file && file->Exists() && IsClassIdKindOf(file->GetContentClassId(), ClassIdOf<CPlugFileSnd>);
    return isSound ? &packs.GetPackDescForFid(*file) : nullptr;
}

CFastString SetForcedMusic(CGameCtnNetwork& session, bool isMapMusicReplaced, const CFastString& urlOrFile)
{
    SGameCtnMapOverrides overrides = GetOverrides(session);
    overrides.IsMapMusicReplaced = isMapMusicReplaced;
    // An empty text takes the forced music away, which is a valid request. The next line therefore
    // refuses a null only if a text was given.
    overrides.Music = urlOrFile.empty() ? nullptr : ResolveForcedMusic(urlOrFile);
    if (!urlOrFile.empty() && !overrides.Music) return "Invalid url or file.";
    if (overrides.Music) overrides.Music->ContentKind = CSystemConfig::MapSkin + 1;
    return SetOverrides(session, std::move(overrides));
}

xmlrpc_value* GetForcedMusic(CGameCtnNetwork& session, const SToolCall& call)
{
    const SGameCtnMapOverrides overrides = GetOverrides(session);
    const CSystemPackDesc* const music = overrides.Music.Get();
    CFastStringInt file;
    // For music without a file the path stays empty, and the tool has just the url to go by.
    if (music && music->GetFid()) UserFolders().GetFidRelativePath(*music->GetFid(), SSystemStdFolders::kRoots, &file);
    return BuildRpcValue(call, "{s:b,s:s,s:s}", "Override", overrides.IsMapMusicReplaced, "Url",
                         music ? music->Url : CFastString(), "File", file);
}

// Skins

struct SToldSkin {
    // The fields as the tool wrote them, where an empty one means not given. Orig is the skin to
    // be replaced, and the other three describe the replacement.
    CFastStringInt Orig, Name;
    CFastString Url, Checksum;
};

// Chooses the lookup by what is known. A name with a checksum finds or creates the pack by these
// two, and a name with just a web or file address uses name and address. Without a name, or with a
// name alone, only the url text is left to search by.
CSystemPackDesc* FindSkin(const SToldSkin& told, const SSha256& checksum)
{
    CSystemPackManager& packs = *CSystemPackManager::s_Instance;
    const CFastStringInt name = PathSanitize(told.Name, kPathSeparators);
    // A checksum equal to the default value counts as not given.
    const bool hasAddress = HasWebOrFileScheme(told.Url), isKnown = checksum != SSha256();
    if (name.empty() || (!isKnown && !hasAddress)) return packs.GetPackDescForUrl(told.Url);
    if (!isKnown) return &packs.GetPackDescForNameAndUrl(name, told.Url);
    CSystemPackDesc* const skin = packs.GetOrCreatePackDesc(checksum, name);
    // The result can be null here, unlike in the line above it. A url without a scheme is not
    // stored as the address of the pack.
    if (skin && hasAddress) skin->SetUrl(told.Url);
    return skin;
}

// The skins of one call, collected before they replace the current ones. Remaps hold the
// replacements for a named skin, and Others the skins for players whose skin is not named.
struct SForcedSkins {
    std::vector<SGamePlayerServices::SSkinRemap> Remaps;
    std::vector<FPack> Others;
};

CFastString AddSkin(SToldSkin told, SForcedSkins& skins)
{
    const SSha256 checksum = ChecksumFromText(told.Checksum);
    // A text that cannot be read gives the default checksum, just as no text does. Asking whether
    // the text was empty tells the two cases apart.
    if (!told.Checksum.empty() && checksum == SSha256()) return "Invalid checksum.";
    NormalizeUrlString(told.Url);
    // Without a url and a name there is no replacement, even if a checksum was given.
    const FPack skin = told.Url.empty() && told.Name.empty() ? nullptr : ByOwner(FindSkin(told, checksum));
    if (skin) {
        if (checksum != SSha256()) skin->SetChecksum(checksum);
        skin->ContentKind = CSystemConfig::VehicleSkin + 1;
    }
    // A named Orig is kept even without a skin, which means that this skin stays as it is. An
    // empty Orig counts as "*", and without a skin such an entry is dropped because it would say
    // nothing.
    if (!told.Orig.empty() && told.Orig != u"*")
        skins.Remaps.push_back({ told.Orig, skin });
    else if (skin)
        skins.Others.push_back(skin);
    return {};
}

xmlrpc_value* SetForcedSkins(CGameCtnNetwork& session, const SToolCall& call, xmlrpc_value* list)
{
    SForcedSkins skins;
    const bool isRead = ForEachToolElement(call, list, [&](xmlrpc_value* element) {
        SToldSkin told;
        if (!ReadToolMembers(call, element, SToolMember{ "Orig", &told.Orig }, SToolMember{ "Url", &told.Url },
                             SToolMember{ "Name", &told.Name }, SToolMember{ "Checksum", &told.Checksum }))
            return;
        const CFastString refusal = AddSkin(std::move(told), skins);
        if (!refusal.empty()) RpcSetFault(call, refusal);
    });
    if (!isRead) return nullptr;
    // Both lists are replaced together, so an empty array from the tool removes the forced skins
    // altogether.
    g_PlayerServices.SkinRemaps = std::move(skins.Remaps);
    g_PlayerServices.RandomForcedSkins = std::move(skins.Others);
    session.MapNeeds->OnNeedsChanged(); // makes the server fetch the skins
    return AnswerTool(call, {});
}

xmlrpc_value* GetForcedSkins(CGameCtnNetwork&, const SToolCall& call)
{
    std::vector<SGamePlayerServices::SSkinRemap> all = g_PlayerServices.SkinRemaps;
    // Joins the two lists again in the form in which tools send them. A skin that was set with an
    // empty Orig is therefore reported with "*", after the named ones.
    for (const FPack& skin : g_PlayerServices.RandomForcedSkins) all.push_back({ u"*", skin });
    return BuildToolList(call, all, [&](const SGamePlayerServices::SSkinRemap& remap) {
        const CSystemPackDesc* const skin = remap.Skin.Get();
        // An unset checksum is told as an empty text. A tool can then send the list back
        // unchanged, since the setter accepts an empty checksum.
        const bool hasChecksum = skin && skin->Checksum != SSha256();
        return BuildRpcValue(call, "{s:s,s:s,s:s,s:s}", "Orig", remap.Name, "Url", skin ? skin->Url : CFastString(),
                             "Name", skin ? skin->Name : CFastStringInt(), "Checksum",
                             hasChecksum ? CSystemPackDesc::ChecksumToText(skin->Checksum) : CFastString());
    });
}

} // namespace

std::span<const SToolMethod> GetForcedContentMethods()
{
    // The letters before the colon give the type of the answer and those after it the parameters,
    // so "b:bs" goes with a handler that takes a bool and a text. Changing a handler's parameters
    // means changing its letters too. The table is static because the returned span only points to
    // it.
    static constexpr SToolMethod kMethods[] = {
        { 123, "SetForcedMods", "b:bA", kRpcAdmin, kAnySession, kRun<SetForcedMods>,
          "Set the mods to apply on the clients. Parameters: <i>Override</i>, if true even the maps with a mod will be "
          "overridden by the server setting; and <i>Mods</i>, an array of structures [{<i>EnvName</i>, <i>Url</i>}, "
          "...]. Requires a map restart to be taken into account. Only available to Admin." },
        { 124, "GetForcedMods", "S:", kRpcUser, kAnySession, kRun<GetForcedMods>, "Get the mods settings." },
        { 125, "SetForcedMusic", "b:bs", kRpcAdmin, kAnySession, kRun<SetForcedMusic>,
          "Set the music to play on the clients. Parameters: <i>Override</i>, if true even the maps with a custom "
          "music will be overridden by the server setting, and a <i>UrlOrFileName</i> for the music. Requires a map "
          "restart to be taken into account. Only available to Admin." },
        { 126, "GetForcedMusic", "S:", kRpcUser, kAnySession, kRun<GetForcedMusic>, "Get the music setting." },
        { 127, "SetForcedSkins", "b:A", kRpcAdmin, kAnySession, kRun<SetForcedSkins>,
          "Defines a list of remappings for player skins. It expects a list of structs <i>Orig</i>, <i>Name</i>, "
          "<i>Checksum</i>, <i>Url</i>.  Orig is the name of the skin to remap, or '*' for any other. Name, Checksum, "
          "Url define the skin to use. (They are optional, you may set value '' for any of those. All 3 null means "
          "same as Orig). Will only affect players connecting after the value is set. Only available to Admin." },
        { 128, "GetForcedSkins", "A:", kRpcUser, kAnySession, kRun<GetForcedSkins>, "Get the current forced skins." },
    };
    return kMethods;
}
