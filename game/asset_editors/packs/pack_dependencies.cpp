/*
 * Finds the user's files and the packs that a given set of files depends on. ComputeDependencies
 * works through a list that grows as it goes: it opens the pack around each file, has
 * CollectNeeded name what the file refers to, and appends new finds from the user's folder, so
 * that their own needs are followed too. CollectNeeded sends pages and scripts to CNeedsOfText,
 * and other files to CollectFilesOfModel, with CollectNeedsOfMap on top for maps and replays. They
 * share one flag, which starts as true and is cleared by whichever step misses something.
 */
#include "game/asset_editors/packs/pack_dependencies.h"

#include "control/text/relative_url.h"
#include "core/class_registry.h"
#include "core/text/xml_tree.h"
#include "game/application/content/map_items.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/load.h"
#include "game/drovalink/script_handler.h"
#include "game/map/document/challenge.h"
#include "game/map/object_files.h"
#include "game/replays/replay_record.h"
#include "game/script_text.h"
#include "net/master/server.h"
#include "plug/file/file_text_script.h"
#include "script/engine.h"
#include "script/parser/parse_tree.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/packs/author_files.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"

#include <algorithm>
#include <unordered_set>

using FFiles = std::vector<CMwNodRef<CSystemFid>>;

namespace {

// Collects the files that a script or a page names in its text.
class CNeedsOfText {
public:
    CNeedsOfText(CSystemFid& file, bool* areAllThere) : m_File(file), m_AreAllThere(areAllThere) {}

    void AddScript(const CFastString& text);
    void AddPage();

    // Not filtered: a file may occur twice here or lie outside the user's folder.
    // ComputeDependencies drops such entries.
    FFiles Files;

private:
    void AddAddresses(std::string_view text);
    void AddElement(const TiXmlElement& element, const CFastString& folder);

    CSystemFid& m_File;
    // Belongs to the caller and is shared with other collectors, so it may be cleared here but not
    // set to true.
    bool* const m_AreAllThere;
};

// Adds the files whose addresses `text` contains: media and other pages. A script may put an address together from
// parts, so a part without a dot does not count as a missing file.
void CNeedsOfText::AddAddresses(std::string_view text)
{
    constexpr std::string_view kScheme = "file://";
    const CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    for (size_t place; packs && (place = text.find(kScheme)) != text.npos; text.remove_prefix(kScheme.size())) {
        text.remove_prefix(place);
        const std::string_view url = text.substr(0, text.find_first_of("\"'<>]\r\n"));
        if (CSystemFid* const file = packs->FileUrlToFid(url))
            Files.emplace_back(file);
        else if (url.rfind('.') != url.npos)
            *m_AreAllThere = false;
    }
}

void CNeedsOfText::AddScript(const CFastString& text)
{
    AddAddresses(text);
    const CScriptEngine* const engine = CScriptEngine::Get();
    if (!engine) return;
    // Uses the settings for scripts of pages, which have their own names for some classes. With these settings, all
    // scripts can be read.
    SScriptCompilationParams params = CGameDrovalinkScriptHandler().GetCompileSettings();
    // A library of the engine has no file to be found, so a name counts as missing only if the
    // engine does not know it either.
    params.FindText = [=, this](const CFastStringInt& name, SScriptSource* source) {
        const bool isFound = FindScriptText(name, source);
        if (!isFound && !engine->GetLibrary(ToUtf8(name))) *m_AreAllThere = false;
        return isFound;
    };
    for (const SScriptDependency& each : engine->GetScriptDependencies(text, &m_File, params))
        if (each.File) Files.emplace_back(each.File);
    // Adds each script file that a text in the script names between quotes. Such a text may be a whole page, whose
    // script includes script files, too. Names in comments do not count.
    SScriptCompilationLog log;
    const std::unique_ptr<CScriptParseTree> tree = ParseScriptText(text, params.ClassAliases, {}, log);
    for (const SScriptNode& node : tree->Nodes) {
        if (node.Kind == EScriptNode::Section) AddScript(CFastString(node.Name));
        // The backslash separates as well, so that an escaped quote leaves no backslash on a name:
        // `\"B.txt\"` gives `B.txt`. Each piece is tried as a script name. Most text is no such
        // name, so a piece without a script leaves the flag alone.
        if (node.Kind == EScriptNode::Text && node.Text)
            for (const CFastString& name : Split(ToUtf8(*node.Text), "\"\\", true))
                if (SScriptSource source; FindScriptText(FromUtf8(name), &source)) Files.emplace_back(source.File);
    }
}

void CNeedsOfText::AddElement(const TiXmlElement& element, const CFastString& folder)
{
    // AddAddresses recognizes full addresses only, so a relative one must be resolved first.
    for (const TiXmlAttribute* each = element.FirstAttribute(); each; each = each->Next()) {
        CFastString url = each->Value();
        ResolveRelativeUrl(folder, &url);
        AddAddresses(url);
    }
    const CFastString text = XmlReadElementText(&element);
    // AddScript looks for addresses too, so a script loses nothing by taking the other branch.
    element.ValueStr() == "script" ? AddScript(text) : AddAddresses(text);
    for (const TiXmlElement* each = element.FirstChildElement(); each; each = each->NextSiblingElement())
        AddElement(*each, folder);
}

void CNeedsOfText::AddPage()
{
    const std::unique_ptr<CClassicBuffer> content = m_File.OpenForReading();
    CXmlTree page;
    CFastStringInt path;
    if (!content || !page.LoadFromBuffer(*content) || !page.RootElement()) return;
    m_File.GetRelativePath(*CSystemEngine::s_Instance->GetUserFolder(), &path);
    std::ranges::replace(path, u'\\', u'/');
    AddElement(*page.RootElement(), GetUrlFolder("file://" + ToUtf8(path)));
}

} // namespace

// Collects the files that a map or a replay needs. A map names the objects that stand on it, instead of referring to
// their files.
static FFiles CollectNeedsOfMap(const CGameCtnApp& app, CSystemFid& file, bool* areAllThere)
{
    // Must exist before the file is loaded, and stays in use until the function returns.
    const CAuthorFiles files = UseFilesOfMapAuthor(file);
    const CMwNodRef<CMwNod> content = CSystemArchiveNod::LoadNodFromFid(file);
    const auto* const replay = dynamic_cast<const CGameCtnReplayRecord*>(content.Get());
    const auto* const map = replay ? replay->GetChallenge() : dynamic_cast<const CGameCtnChallenge*>(content.Get());
    CGameCtnChallenge::SDependencies needs;
    if (map) {
        const CInstalledMapItems items(app, *map);
        needs = map->CollectDependencies();
        const auto isOfOthers = [&](const auto& each) { return items.FindContent(*each); };
        if (std::ranges::any_of(needs.Files, isOfOthers) || !map->CollectMissingModels().empty()) *areAllThere = false;
    }
    // Comes before the loop below, which sorts the packs of the map and those of the replay alike.
    // A replay without a map still gets here.
    if (replay) replay->CollectFileRefs(needs.Packs);
    const CSystemPackManager& packs = *CSystemPackManager::s_Instance;
    // A pack outside the cache folder becomes a needed file like any other. Of the rest, a pack
    // with a URL is left out without clearing the flag.
    for (const auto& pack : needs.Packs)
        if (pack->GetFid() && !packs.IsInCacheFolder(*pack))
            needs.Files.emplace_back(pack->GetFid());
        else if (pack->Url.empty())
            *areAllThere = false;
    // A member of a local object is not moved by a plain return, so the list would be copied
    // without std::move.
    return std::move(needs.Files);
}

static FFiles CollectNeeded(const CGameCtnApp& app, CSystemFid& file, bool* areAllThere)
{
    if (const bool isPage = StringIntEndsWithNoCase(file.FileName, ".xml");
        isPage || IsClassIdKindOf(file.GetContentClassId(), ClassIdOf<CPlugFileTextScript>)) {
        CNeedsOfText needs(file, areAllThere);
        const auto script = isPage ? nullptr : LoadNodRefFromFid<CPlugFileTextScript>(file);
        if (isPage) needs.AddPage();
        if (script) needs.AddScript(script->Text);
        return std::move(needs.Files);
    }
    std::vector<CFastStringInt> missing;
    FFiles files = CollectFilesOfModel(file, &missing);
    if (!missing.empty()) *areAllThere = false;
    const u32 classId = file.GetContentClassId();
    if (IsClassIdKindOf(classId, ClassIdOf<CGameCtnChallenge>) ||
        IsClassIdKindOf(classId, ClassIdOf<CGameCtnReplayRecord>))
        std::ranges::copy(CollectNeedsOfMap(app, file, areAllThere), std::back_inserter(files));
    return files;
}

// Returns the pack that contains `file`, or `file` itself if it is a pack. Returns null if there is no pack.
static CMwNodRef<CPlugFilePack> OpenPackOf(CSystemFid& file)
{
    CSystemFid& onDisk = file.GetFidOnDisk();
    if (!IsClassIdKindOf(onDisk.GetContentClassId(), ClassIdOf<CPlugFilePack>)) return {};
    const CMwNodRef<CPlugFilePack> pack = new CPlugFilePack;
    return pack->LoadFromFid(onDisk) ? pack : nullptr;
}

// The parameters are held by value because the coroutine goes on in later frames, when references
// to the caller's objects could dangle.
CMwRoutineOf<SPackDependencies> ComputeDependencies(CMwNodRef<CGameCtnApp> app, FFiles files,
                                                    CMwNodRef<CSystemFid> formerVersion)
{
    constexpr size_t kFilesPerFrame = 200;
    const CMwNodRef<CSystemFids> user = CSystemEngine::s_Instance->GetUserFolder();
    SPackDependencies needed;
    // `known` has the files that were listed or found missing, `packs` the files on the disk that
    // were already tried, whether they are packs or not. Thus many files from one pack open it
    // once.
    std::unordered_set<const CSystemFid*> known, packs;
    for (const auto& file : files) known.insert(&file->GetMaster());
    const size_t askedCount = files.size();
    // Counts by index, since the list grows inside the loop and iterators would become invalid.
    // The first pause comes at index 199, the next at 399.
    for (size_t i = 0; i < files.size(); ++i) {
        if (i % kFilesPerFrame == kFilesPerFrame - 1) co_await NextFrame();
        const CMwNodRef<CSystemFid> file = files[i];
        if (packs.insert(&file->GetFidOnDisk()).second)
            if (const auto pack = OpenPackOf(*file))
                &file->GetFidOnDisk() == formerVersion.Get() ? needed.Packs.Merge(pack->IncludedPacks.Records)
                                                             : needed.Packs.AddPack(*pack);
        for (const auto& other : CollectNeeded(*app, *file, &needed.AreAllThere)) {
            CSystemFid& master = other->GetMaster();
            // The insertion stands last, so that only files in the user's folder are marked as
            // known. Files from elsewhere are passed over and do not clear the flag.
            if (!master.Folder || !user->IsAncestorOrSelfOf(*master.Folder) || !known.insert(&master).second) continue;
            if (master.Exists())
                files.emplace_back(&master);
            else
                needed.AreAllThere = false;
        }
    }
    // The files that were asked about still lead the list. With 3 of them and 2 finds, the entries
    // 3 and 4 are returned.
    needed.Files.assign(files.begin() + s64(askedCount), files.end());
    co_return needed;
}
