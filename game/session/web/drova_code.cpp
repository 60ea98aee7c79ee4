/*
 * Turns an XML document with the root drovacode into a list of actions, and carries out none of
 * them. ParseDrovaCode walks the children of the root, wraps each in a CActionReader, and finds
 * the function in kActions that fills the action; a pack of maps goes through ReadMapPack instead.
 * A fault does not interrupt a read function: it is noted in the reader's Status, which the caller
 * tests afterwards. The first faulty element ends the walk and gives its status to the whole code,
 * but actions read before it stay in the list.
 */
#include "game/session/web/drova_code.h"

#include "core/text/encode.h"
#include "core/text/foreign_text.h"
#include "core/text/format.h"
#include "core/text/xml_tree.h"
#include "game/online/custom_files.h"
#include "net/master/account_rules.h"
#include "net/socket/address.h"
#include "platform/text.h"
#include "system/crypto/digest.h"
#include "system/engine.h"
#include "system/paths.h"

#include <algorithm>

namespace {

using enum SDrovaCode::EStatus;

// Reads the parts of an action. `Status` keeps the first fault.
class CActionReader {
public:
    // Keeps references to the element and the folder, so a reader must not outlive the document.
    CActionReader(const TiXmlElement& element, CSystemFids& downloadFolder, bool canChooseMapFolder)
        : m_Element(element), m_DownloadFolder(downloadFolder), m_CanChooseMapFolder(canChooseMapFolder)
    {
    }

    bool Has(const char* name) const { return m_Element.FirstChildElement(name); }
    CFastString Text(const char* name) const { return XmlReadElementText(m_Element.FirstChildElement(name)); }
    CFastStringInt WideText(const char* name) const { return FromUtf8OrLatin1(Text(name)); }
    // Does not stop the caller. After a failure the read functions go on with empty or refused
    // values, so a step with a lasting effect, such as creating a file entry, has to test Status
    // first.
    void Require(bool isGood, SDrovaCode::EStatus status = Incomplete)
    {
        if (Status == Good && !isGood) Status = status;
    }
    // Only the presence of the element is required: an empty one passes. Callers that need content
    // test the result themselves, as RequiredLogin does.
    CFastString RequiredText(const char* name)
    {
        Require(Has(name));
        return Text(name);
    }
    CFastStringInt RequiredName(const char* name = "name") { return FromUtf8OrLatin1(RequiredText(name)); }
    CFastString RequiredLogin()
    {
        const CFastString login = NormalizeLogin(RequiredText("login"), false);
        Require(!login.empty());
        return login;
    }
    CFastString PlaceUrl(const char* name)
    {
        const CFastString text = Text(name);
        const SUrl url = UrlSplit(text);
        Require(!url.Host.empty() && !url.Path.empty(), BadOfficialServer);
        return text;
    }

    void ReadWebFile(SDrovaCodeAction& action, std::string_view ending = {}, std::string_view otherEnding = {})
    {
        action.Url = RequiredText("url");
        action.File = FindWebFile(action.Url, ending, otherEnding);
    }
    // With needsUrl false, a map may come without an address, and File then stays null. The light
    // map is optional in either case, but a bad address for it spoils the whole action.
    void ReadMap(SDrovaCodeAction& action, std::string_view ending, bool needsUrl = true)
    {
        action.Name = RequiredName();
        if (needsUrl || Has("url")) ReadWebFile(action, ending, ".Challenge.Kvz");
        if (!Has("lightmap_url")) return;
        action.LightMapUrl = Text("lightmap_url");
        action.LightMapFile = FindWebFile(action.LightMapUrl, ".LightMap.zip", {});
    }
    // Reads the path of a file, which has to lie below one of `folders` and to have one of `endings`. An empty list
    // allows any folder, or any ending that a download may have.
    CFastStringInt ReadFilePath(std::initializer_list<std::u16string_view> folders,
                                std::initializer_list<std::string_view> endings)
    {
        const CFastStringInt path = PathSanitize(RequiredName("file"), kPathSeparators);
        // A path shorter than the folder is simply unequal, because substr clamps the length. The
        // backslash at the end of each folder matters: "Skins\" must match six characters, so
        // "SkinsOld\a.zip" does not pass.
        const auto isFolder = [&](std::u16string_view folder) {
            return EqualsNoCase(std::u16string_view(path).substr(0, folder.size()), folder);
        };
        const auto isEnd = [&](std::string_view ending) { return StringIntEndsWithNoCase(path, ending); };
        Require(IsDownload(path) && LeadsDown(path) &&
                    (folders.size() == 0 || std::ranges::any_of(folders, isFolder)) &&
                    (endings.size() == 0 || std::ranges::any_of(endings, isEnd)),
                BadFileName);
        return path;
    }
    void ReadUserFile(SDrovaCodeAction& action, std::initializer_list<std::u16string_view> folders,
                      std::initializer_list<std::string_view> endings = {})
    {
        action.Name = RequiredName();
        const CFastStringInt path = ReadFilePath(folders, endings);
        action.Url = RequiredText("url");
        RequireWebUrl(action.Url);
        // Comes last and only without a fault, so that a refused path or address creates no entry
        // in the user folder.
        if (Status == Good) action.File = CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(path);
    }

    // Each child gets a reader with a Status of its own. The caller has to pass its faults on to
    // the outer reader, or they are lost.
    std::vector<CActionReader> List(const char* name) const
    {
        std::vector<CActionReader> readers;
        for (auto* each = m_Element.FirstChildElement(name); each; each = each->NextSiblingElement(name))
            readers.emplace_back(*each, m_DownloadFolder, m_CanChooseMapFolder);
        return readers;
    }
    bool CanChooseMapFolder() const { return m_CanChooseMapFolder; }

    SDrovaCode::EStatus Status = Good;

private:
    static bool IsDownload(const CFastStringInt& path)
    {
        return !PathGetLastExtension(path).empty() &&
               std::ranges::any_of(g_DownloadExtensions, [&](const CFastString& extension) {
                   return StringIntEndsWithNoCase(path, extension);
               });
    }
    void RequireWebUrl(const CFastString& text)
    {
        const SUrl url = UrlSplit(text);
        Require(EqualsNoCase(url.SchemeWithSlashes, "file://") || (!url.Host.empty() && !url.Path.empty()), BadUrl);
    }
    CSystemFid* FindWebFile(const CFastString& text, std::string_view ending, std::string_view otherEnding);

    const TiXmlElement& m_Element;
    CSystemFids& m_DownloadFolder;
    const bool m_CanChooseMapFolder;
};

// Finds the file for an address: the host and the path become its name. In a name of more than 200 characters, a digest
// replaces all between the first ones and the ending, because operating systems take 255 at most.
CSystemFid* CActionReader::FindWebFile(const CFastString& text, std::string_view ending, std::string_view otherEnding)
{
    constexpr size_t kLongest = 200, kKept = 100;
    RequireWebUrl(text);
    const SUrl url = UrlSplit(text);
    // The scheme is no part of the name, so addresses that differ only in the scheme share one
    // file.
    CFastStringInt name = Widen(UrlEncode(FromUtf8OrLatin1(url.Host + url.Path)));
    // Adds the ending only if the name has neither of the two. With ".Map.Kvz" and
    // ".Challenge.Kvz", a name ending in "get" becomes "get.Map.Kvz", while one that ends in
    // ".Challenge.Kvz" stays as it is.
    if (!ending.empty() && !StringIntEndsWithNoCase(name, ending) &&
        (otherEnding.empty() || !StringIntEndsWithNoCase(name, otherEnding)))
        name += Widen(ending);
    if (name.size() > kLongest) {
        // The last extension alone would cut an ending such as ".Map.Kvz" short, so a known ending
        // that fits the name takes its place.
        CFastStringInt end = PathGetLastExtension(name);
        for (const std::string_view each : { ending, otherEnding })
            if (!each.empty() && StringIntEndsWithNoCase(name, each)) end = Widen(each);
        const SSha256 digest = ComputeSha256(url.Host + url.Path);
        // A name of 250 characters that ends in ".Map.Kvz" becomes 100 + 1 + 32 + 8 = 141
        // characters. Since the end is cut to 100 as well, the result has 233 at most. The digest
        // covers the full host and path, and so keeps apart long addresses that begin alike.
        name = name.substr(0, kKept) + u'~' + Widen(BytesToHex({ reinterpret_cast<const char*>(digest.data()), 16 })) +
               end.substr(0, kKept);
    }
    Require(IsDownload(name), BadFileName);
    return Status == Good ? m_DownloadFolder.GetOrCreateFidByPath(name) : nullptr;
}

using FActions = std::vector<SDrovaCodeAction>;

// How an element of a document becomes one action. Packs of maps become several: see ReadMapPack.
struct SActionRow {
    const char* Name;
    SDrovaCodeAction::EKind Kind;
    // Gets an action whose Kind is already set from the row, and may change it, as ReadJoinServer
    // does.
    void (*Read)(CActionReader& reader, SDrovaCodeAction& action);
    // Sets HasInstallActions for the whole code, which RunDrovaCode checks against the permission
    // to install.
    bool IsInstalling = false;
};

void ReadReplay(CActionReader& reader, SDrovaCodeAction& action)
{
    action.Name = reader.RequiredName();
    reader.ReadWebFile(action, ".Replay.Kvz");
}

void ReadInstallMap(CActionReader& reader, SDrovaCodeAction& action)
{
    reader.ReadMap(action, ".Map.Kvz");
    // Without the right to choose, a location is ignored rather than refused, and Folder stays
    // empty.
    if (reader.CanChooseMapFolder())
        action.Folder = PathSanitize(reader.WideText("location"), kPathFolder | kPathSeparators);
}

void ReadPlayMap(CActionReader& reader, SDrovaCodeAction& action)
{
    reader.Require(reader.Has("url") || reader.Has("uid"));
    action.Uid = reader.Text("uid");
    // An empty uid counts as present in the first check, so it ends as BadUid and not as
    // Incomplete.
    reader.Require(!reader.Has("uid") || !action.Uid.empty(), BadUid);
    reader.ReadMap(action, "Map.Kvz", false);
    for (CActionReader& server : reader.List("official_server")) {
        action.OfficialServer = { server.WideText("name"),       server.PlaceUrl("upload_url"),
                                  server.PlaceUrl("ladder_url"), server.PlaceUrl("start_url"),
                                  server.PlaceUrl("stop_url"),   server.Text("ad_suffix") };
        server.Require(!action.OfficialServer.Name.empty(), BadOfficialServer);
        // The nested reader's faults reach the action only through this line, and all of them
        // become BadOfficialServer. The loop ends after the first server; further ones are not
        // read.
        reader.Require(server.Status == Good, BadOfficialServer);
        break;
    }
}

void ReadJoinServer(CActionReader& reader, SDrovaCodeAction& action)
{
    // A login takes precedence: if there is one, the ip is neither read nor checked.
    if (reader.Has("login"))
        action.Login = reader.RequiredLogin();
    else {
        action.Ip = reader.RequiredText("ip");
        reader.Require(IsDottedAddressText(action.Ip));
    }
    action.Password = reader.Text("password");
    u32 type = 0;
    ParseNatural(reader.Text("connection_type"), &type);
    // Types 2 and 3 replace the Kind from the table; with other numbers it remains JoinServer.
    if (type == 2) action.Kind = SDrovaCodeAction::JoinAsSpectator;
    if (type == 3) action.Kind = SDrovaCodeAction::JoinAsReferee;
}

void ReadEMail(CActionReader& reader, SDrovaCodeAction& action)
{
    action.EMail = reader.RequiredText("email");
    reader.Require(IsValidEmailAddress(action.EMail), BadEMail);
}

void ReadGetSkin(CActionReader& reader, SDrovaCodeAction& action)
{
    // Checks the path and the address as for an installation, but allows any folder. The action
    // then carries the path in FileName instead of a file entry, so File is cleared again.
    reader.ReadUserFile(action, {});
    action.FileName = reader.ReadFilePath({}, {});
    action.File = nullptr;
}

constexpr auto kReadLogin = [](CActionReader& reader, SDrovaCodeAction& action) {
    action.Login = reader.RequiredLogin();
};

// Names are compared without regard to case. A new kind of action needs a row here, with the last
// member true if it installs something.
constexpr SActionRow kActions[] = {
    { "show_message", SDrovaCodeAction::ShowMessage,
      [](auto& reader, auto& action) { action.Message = reader.RequiredName("message"); } },
    { "goto", SDrovaCodeAction::Goto, [](auto& reader, auto& action) { action.Link = reader.RequiredName("link"); } },
    { "install_map", SDrovaCodeAction::InstallMap, ReadInstallMap, true },
    { "install_replay", SDrovaCodeAction::InstallReplay, ReadReplay, true },
    { "install_skin", SDrovaCodeAction::InstallSkin,
      [](auto& reader, auto& action) {
          reader.ReadUserFile(action, { u"Skins\\", u"Media\\" });
      },
      true },
    { "get_skin", SDrovaCodeAction::GetSkin, ReadGetSkin },
    { "play_map", SDrovaCodeAction::PlayMap, ReadPlayMap },
    { "play_replay", SDrovaCodeAction::PlayReplay, ReadReplay },
    { "view_replay", SDrovaCodeAction::ViewReplay, ReadReplay },
    { "join_server", SDrovaCodeAction::JoinServer, ReadJoinServer },
    { "add_buddy", SDrovaCodeAction::AddBuddy, kReadLogin },
    { "invite_buddy", SDrovaCodeAction::InviteBuddy, ReadEMail },
    { "add_favourite", SDrovaCodeAction::AddFavourite, kReadLogin },
    { "add_favorite", SDrovaCodeAction::AddFavourite, kReadLogin },
    { "install_pack", SDrovaCodeAction::InstallPack,
      [](auto& reader, auto& action) {
          reader.ReadUserFile(action, { u"Packs\\" }, { ".pak", ".Pack.Kvz" });
      },
      true },
    { "install_macroblock", SDrovaCodeAction::InstallMacroblock,
      [](auto& reader, auto& action) { reader.ReadUserFile(action, { u"Blocks\\" }, { ".Macroblock.Kvz" }); }, true },
    { "install_script", SDrovaCodeAction::InstallScript,
      [](auto& reader, auto& action) { reader.ReadUserFile(action, { u"Scripts\\" }, { ".Script.txt" }); }, true },
};

// Reads a pack of maps, and adds one action for each map.
void ReadMapPack(CActionReader& reader, FActions& actions)
{
    // All maps of the pack share this folder, made from the name of the pack. A location in a
    // single map has no effect.
    const CFastStringInt folder =
        u"Maps\\Downloaded\\" + PathSanitize(reader.RequiredName(), kPathFolder | kPathSeparators);
    std::vector<CActionReader> maps = reader.List("map");
    reader.Require(!maps.empty());
    for (CActionReader& map : maps) {
        // Stops after a fault in the pack itself or in the map before. If the third of five maps
        // is faulty, the first two remain in the list and the last two are not read.
        if (reader.Status != Good) return;
        SDrovaCodeAction action = { .Kind = SDrovaCodeAction::InstallMap };
        map.ReadMap(action, ".Map.Kvz");
        action.Folder = folder;
        // Hands the map's own status on, so that the code reports the actual fault, such as
        // BadUrl.
        reader.Require(map.Status == Good, map.Status);
        if (map.Status == Good) actions.push_back(std::move(action));
    }
}

} // namespace

SDrovaCode ParseDrovaCode(const TiXmlDocument& document, CSystemFids& downloadFolder, bool canChooseMapFolder)
{
    SDrovaCode code;
    const TiXmlElement* const root = document.FirstChildElement("drovacode");
    code.NoConfirmation = XmlReadAttributeBool(root, "noconfirmation", false);
    // Without the expected root the loop does not run, and the code ends as Incomplete.
    const TiXmlElement* element = root ? root->FirstChildElement() : nullptr;
    for (; element && code.Status == Good; element = element->NextSiblingElement()) {
        CActionReader reader(*element, downloadFolder, canChooseMapFolder);
        if (EqualsNoCase(element->ValueStr(), "install_map_pack")) {
            ReadMapPack(reader, code.Actions);
            code.HasInstallActions = true;
        } else {
            const auto* const row = std::ranges::find_if(
                kActions, [&](const SActionRow& each) { return EqualsNoCase(element->ValueStr(), each.Name); });
            // Unknown elements are skipped without a fault; a code that has nothing else ends as
            // Incomplete.
            if (row == std::end(kActions)) continue;
            SDrovaCodeAction action = { .Kind = row->Kind };
            row->Read(reader, action);
            if (reader.Status == Good) code.Actions.push_back(std::move(action));
            // Set even if the action was faulty and has been dropped.
            code.HasInstallActions |= row->IsInstalling;
        }
        code.Status = reader.Status;
    }
    // Counts actions, not elements: one pack with two maps is enough, and so is one install_map
    // beside one play_map.
    code.HasSeveralMaps =
        std::ranges::count_if(code.Actions, [](const SDrovaCodeAction& action) {
            return action.Kind == SDrovaCodeAction::InstallMap || action.Kind == SDrovaCodeAction::PlayMap;
        }) > 1;
    if (code.Actions.empty() && code.Status == Good) code.Status = Incomplete;
    return code;
}
