#include "game/asset_editors/packs/pack_dependencies.h"

#include "core/class_registry.h"
#include "game/map/document/challenge.h"
#include "game/map/object_files.h"
#include "game/script_text.h"
#include "plug/file/file_text_script.h"
#include "script/engine.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/packs/pack_desc.h"

#include <algorithm>
#include <unordered_set>

using FFiles = std::vector<CMwNodRef<CSystemFid>>;

// Other texts that a script or a page is made of.
static FFiles CollectIncludes(CSystemFid& file, bool* areAllThere)
{
    FFiles files;
    const CScriptEngine* const engine = CScriptEngine::Get();
    const auto script = engine ? LoadNodRefFromFid<CPlugFileText>(file) : nullptr;
    if (!script) return files;
    SScriptCompilationParams params;
    params.FindText = [=](const CFastStringInt& name, SScriptSource* source) {
        const bool isFound = FindScriptText(name, source);
        if (!isFound && !engine->GetLibrary(ToUtf8(name))) *areAllThere = false;
        return isFound;
    };
    for (const SScriptDependency& each : engine->GetScriptDependencies(script->Text, &file, params))
        if (each.File) files.emplace_back(each.File);
    // Pages have scripts of their own, and are often a text in another script: there quotes follow a backslash.
    for (const CFastString& name : Split(script->Text, "\"\\", true))
        if (SScriptSource source; FindScriptText(FromUtf8(name), &source)) files.emplace_back(source.File);
    return files;
}

// What stands on a map is named, not referred to.
static FFiles CollectNeedsOfMap(CSystemFid& file)
{
    FFiles files;
    const auto map = LoadNodRefFromFid<CGameCtnChallenge>(file);
    if (!map) return files;
    CGameCtnChallenge::SDependencies needs = map->CollectDependencies();
    files = std::move(needs.Files);
    for (const auto& pack : needs.Packs)
        if (pack->GetFid()) files.emplace_back(pack->GetFid());
    return files;
}

static FFiles CollectNeeded(CSystemFid& file, bool* areAllThere)
{
    if (IsClassIdKindOf(file.GetContentClassId(), ClassIdOf<CPlugFileText>)) return CollectIncludes(file, areAllThere);
    std::vector<CFastStringInt> missing;
    FFiles files = CollectFilesOfModel(file, &missing);
    if (!missing.empty()) *areAllThere = false;
    if (IsClassIdKindOf(file.GetContentClassId(), ClassIdOf<CGameCtnChallenge>))
        std::ranges::copy(CollectNeedsOfMap(file), std::back_inserter(files));
    return files;
}

// The file itself may be one.
static CMwNodRef<CPlugFilePack> OpenPackOf(CSystemFid& file)
{
    CSystemFid& onDisk = file.GetFidOnDisk();
    if (!IsClassIdKindOf(onDisk.GetContentClassId(), ClassIdOf<CPlugFilePack>)) return {};
    const CMwNodRef<CPlugFilePack> pack = new CPlugFilePack;
    return pack->LoadFromFid(onDisk) ? pack : nullptr;
}

CMwRoutineOf<SPackDependencies> ComputeDependencies(FFiles files)
{
    constexpr size_t kFilesPerFrame = 200;
    const CMwNodRef<CSystemFids> user = CSystemEngine::s_Instance->GetUserFolder();
    SPackDependencies needed;
    std::unordered_set<const CSystemFid*> known, packs;
    for (const auto& file : files) known.insert(&file->GetMaster());
    const size_t askedCount = files.size();
    for (size_t i = 0; i < files.size(); ++i) {
        if (i % kFilesPerFrame == kFilesPerFrame - 1) co_await NextFrame();
        const CMwNodRef<CSystemFid> file = files[i];
        if (packs.insert(&file->GetFidOnDisk()).second)
            if (const auto pack = OpenPackOf(*file)) needed.Packs.AddPack(*pack);
        for (const auto& other : CollectNeeded(*file, &needed.AreAllThere)) {
            CSystemFid& master = other->GetMaster();
            if (master.Folder && user->IsAncestorOrSelfOf(*master.Folder) && known.insert(&master).second)
                files.emplace_back(&master);
        }
    }
    needed.Files.assign(files.begin() + s64(askedCount), files.end());
    co_return needed;
}
