#include "core/class_registry.h"
#include "core/compress.h"
#include "core/log.h"
#include "core/text/format.h"
#include "game/clips/blocks/fx_colors.h"
#include "game/clips/blocks/triangles.h"
#include "game/clips/clip_group.h"
#include "game/clips/track.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/document/challenge.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/profile/profile.h"
#include "game/replays/race_ghost.h"
#include "plug/anim/anim_file.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/model/model_mesh.h"
#include "system/config/config.h"
#include "system/packs/pack_manager.h"
#include "system/packs/used_files.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/members.h"
#include "tests/sources.h"

#include <gtest/gtest.h>

#include <map>

// Adds elements that `s_WritesSampleElements` cannot add, because they must fit each other or may not be null. A ghost
// gets a duration, because its events are not stored without one.
static void AddElements(CMwNod& nod)
{
    const auto add = [&]<class T>(void (*elements)(T&)) {
        if (auto* const it = dynamic_cast<T*>(&nod)) elements(*it);
    };
    add(+[](CGameCtnChallenge& it) { it.AnchoredObjects.emplace_back(new CGameCtnAnchoredObject); });
    add(+[](CGamePlayerProfile& it) { it.Get<CGamePlayerProfileChunk_VehiclesSettings>(); });
    add(+[](CGamePlayerProfileChunk_GameSettings& it) {
        it.Mouse = { true, false, 1, 2, false, 3, 4 };
        it.Crosshair = { { false, 1 }, 2, 3, 4, u"a" };
        it.Allies.Hue = 5;
    });
    add(+[](CGameCtnGhost& it) { it.Events.Duration = 1, it.Events.Version.clear(); });
    add(+[](CGameCtnMediaClipGroup& it) { AddElements(*it.Clips.emplace_back(new CGameCtnMediaClip)); });
    add(+[](CGameCtnMediaClip& it) { AddElements(*it.Tracks.emplace_back(new CGameCtnMediaTrack)); });
    add(+[](CGameCtnMediaTrack& it) { it.Blocks.emplace_back(new CGameCtnMediaBlockFxColors); });
    add(+[](CGameCtnMediaBlockTriangles& it) { it.VertexColors.resize(1), it.OnCreate(); });
    add(+[](CPlugModelMesh& it) { it.PolyGroups.push_back({ .CornerCount = 3 }); });
    add(+[](CPlugAnimFile& it) { it.PoseGrids.emplace_back().JointGroup = 0; });
    add(+[](CPlugVisual& it) { it.SetVertexCount(1), it.AddTexCoordLayer(), it.SetSkinInfluenceCount(1); });
}

static std::vector<u8> StoreNew(const CMwClassInfo& info, bool isForEditors)
{
    const CMwNodRef<CMwNod> nod(info.Factory());
    if (info.ClassId == ClassIdOf<CHmsLightMap> || info.ClassId == ClassIdOf<CGameCtnChallenge> ||
        info.IsKindOf(ClassIdOf<CGameCtnBlockInfo>))
        // gives a new object what loaded objects of its class always have, such as the mood of a light map
        nod->OnArchiveRead();
    nod->OnCreate();
    AddElements(*nod);
    // A new CSystemConfig has the language of this computer, which must not matter here.
    if (info.ClassId == ClassIdOf<CSystemConfig>) static_cast<CSystemConfig&>(*nod).Language = "en";
    return isForEditors ? SaveFile(*nod, 0) : Save(*nod);
}

// Stores an object with one element in each list, so that new fields of the elements are noticed, too. If the class of
// the object refuses such elements, only the lists that AddElements fills have elements.
static std::vector<u8> StoreWithElements(const CMwClassInfo& info, bool isForEditors)
{
    const CLogCapture quiet;
    CClassicArchive::s_WritesSampleElements = true;
    std::vector<u8> bytes;
    try {
        bytes = StoreNew(info, isForEditors);
    } catch (const CClassicBufferException&) {
    }
    CClassicArchive::s_WritesSampleElements = false;
    return bytes.empty() ? StoreNew(info, isForEditors) : bytes;
}

// Returns the size and the checksum of a new object: first of its whole file, then of its chunks alone, without those
// for editors.
static CFastString DescribeForm(const CMwClassInfo& info)
{
    CFastString form;
    for (const bool isForEditors : { true, false }) {
        const std::vector<u8> bytes = StoreWithElements(info, isForEditors);
        const bool isLikeOthers =
            bytes == StoreWithElements(info, isForEditors); // false if new objects contain something random
        form += Format(" %u %08X", u32(bytes.size()), isLikeOthers ? ComputeCrc32(bytes) : 0);
    }
    return form.substr(1);
}

// Describes the settings of a player. New objects have the same value in many of them, so that two could change places
// unnoticed. Here, numbers and texts differ, and the switches are turned over one after the other.
static CFastString DescribeSettings(const CMwClassInfo& info)
{
    const CMwNodRef<CMwNod> nod(info.Factory());
    const auto held = GiveMembersOwnValues(*nod, false);
    std::vector<u8> forms = Save(*nod);
    for (const SMwMemberInfo& member : info.Members) {
        if (member.Type != EMwParam::Bool) continue;
        WriteMember(*nod, member.Name, !Member<bool>(*nod, member.Name));
        std::ranges::copy(Save(*nod), std::back_inserter(forms));
    }
    return Format("%zu %08X", forms.size(), ComputeCrc32(forms));
}

// Describes a note in the game's cache, which tells what a file was made with.
static CFastString DescribeNote()
{
    const CInstallation files;
    files.Disk.Write("user/Cup.Map.Kvz", "a map");
    const CMwNodRef<CSystemPackManager> packs(new CSystemPackManager);
    packs->SetCacheFolder(&files->GetUserFolder()->GetOrCreateFolderByPath(u"Cache\\"), 10);
    const CUsedFilesRecorder::FContents contents = { new CSystemPackDesc(ComputeSha256("sign"), u"Sign.tga", nullptr,
                                                                         nullptr) };
    packs->NoteFilesUsedBy(*files->GetFidByPath(u":user:\\Cup.Map.Kvz"), contents);
    const fs::directory_iterator notes(files.Disk.Host / "user/Cache/FileContents");
    const std::string text = files.Disk.Read(fs::relative(notes->path(), files.Disk.Host));
    const std::vector<u8> bytes(text.begin(), text.end());
    return Format("%u %08X", u32(bytes.size()), ComputeCrc32(bytes));
}

// A new field in a chunk that files have already makes all these files unreadable. Tests that read what they have
// written themselves do not notice such a field. This test does, because it compares the forms of all classes with the
// known forms in a table.
TEST(StoredForms, EveryClassIsStoredAsInExistingFiles)
{
    const fs::path table = FindSources() / "tests/stored_forms.txt",
                   made = fs::read_symlink("/proc/self/exe").parent_path() / table.filename();
    std::map<std::string, std::string> known;
    std::ifstream lines(table);
    for (std::string name, form; lines >> name && std::getline(lines >> std::ws, form);) known[name] = form;

    std::ofstream file(made);
    const auto compare = [&](const std::string& name, const CFastString& form) {
        file << name << ' ' << form << '\n';
        EXPECT_EQ(known[name], form)
            << name << " is stored in another way. Files have the former one already, so a new "
            << "field needs a new chunk, or the end of a note: see doc/changes.md. Where it has "
            << "that, or all is new: cp " << made << ' ' << table;
        known.erase(name);
    };
    // Compares only as many names as the table counts, so that new ones can follow at the end.
    const auto compareNames = [&](const std::string& name, std::span<const char* const> names) {
        if (names.empty()) return;
        const auto describe = [&](size_t count) {
            std::string all;
            for (const char* each : names.first(count)) all.append(each).append(" ");
            return Format("%zu %08X", count, ComputeCrc32(std::vector<u8>(all.begin(), all.end())));
        };
        file << name << ' ' << describe(names.size()) << '\n';
        const std::string form = known[name];
        EXPECT_TRUE(form.empty() || form == describe(std::min(names.size(), size_t(std::stoul(form)))))
            << name << ": a name was changed, removed, or put between others. Files, menus and other computers know "
            << "members and values by their names or places: leave them, and add new ones at the end. Where nobody "
            << "has them yet: cp " << made << ' ' << table;
        known.erase(name);
    };
    const auto isOfTests = [](const CMwClassInfo* info) { return (info->ClassId & 0xF00000) == 0xF00000; };
    for (const CMwClassInfo* info : AllClasses())
        if (info->Factory && !isOfTests(info)) compare(info->Name, DescribeForm(*info));
    for (const CMwClassInfo* info : CollectCreatableClasses(CGamePlayerProfileChunk::ClassInfo))
        compare(Format("%s.Settings", info->Name), DescribeSettings(*info));
    compare("Cache/FileContents", DescribeNote());
    for (const CMwClassInfo* info : AllClasses()) {
        if (isOfTests(info)) continue;
        std::map<u32, std::initializer_list<SMwMemberInfo>> tables = { { 0, info->Members } }; // by their first numbers
        for (const SMwPartInfo* part = info->Parts; part; part = part->Next) tables[part->FirstMember] = part->Members;
        for (const auto& [first, members] : tables) {
            std::vector<const char*> names;
            for (const SMwMemberInfo& member : members) {
                names.push_back(member.Name);
                compareNames(Format("%s.%s", info->Name, member.Name), member.ValueNames());
            }
            compareNames(Format("%s.Members%03X", info->Name, first), names);
        }
    }
    for (const auto& [name, form] : known)
        ADD_FAILURE() << name << " is gone, though files may have it. If that is meant: cp " << made << ' ' << table;
}
