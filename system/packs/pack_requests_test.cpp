/*
 * Tests how requests for shared files move from a fallback to the content that replaces it. The
 * fixture sets up an installation with a user folder and turns the pack manager's callbacks into
 * words in one string, so comparing text checks both their order and their number. Content arrives
 * when a test writes a file and hands it to a desc with SetFid; marking it valid is a separate
 * step. The manager's stored requests notice either change only in UpdateRequests, which the tests
 * therefore call by hand. The last tests take the same path through CSystemData.
 */
#include "core/log.h"
#include "core/ref_buffer.h"
#include "core/text/format.h"
#include "system/archive_nod.h"
#include "system/nod_handles.h"
#include "system/packs/data.h"
#include "system/packs/fid_listener.h"
#include "system/packs/pack_manager.h"
#include "tests/installation.h"
#include "tests/write_zip.h"

#include <gtest/gtest.h>

namespace {

constexpr u32 kText = ClassIdOf<CPlugFileText>, kAny = 0xFFFFFFFF;

// Both bases are needed: the manager watches the listener as a nod and reaches OnFidReplaced by a
// dynamic_cast from it. Each call adds "old>new " to Told.
struct CListener : CMwNod, CSystemFidListener {
    void OnFidReplaced(CSystemFid& old, CSystemFid& fid) override
    {
        Told += ToUtf8(old.FileName + u'>' + fid.FileName + u' ');
    }
    std::string Told;
};

// The order of the members matters. Events comes first and so is destroyed last, because the
// callbacks write to it; Listener is destroyed first, while Files still exists.
class PackRequests : public testing::Test {
public:
    PackRequests()
    {
        Files->OnRegistered();
        Manager = CSystemPackManager::s_Instance;
        Manager->OnContentMissing = [&](CSystemPackDesc&) { Events += "missing "; };
        Manager->OnPackDescUnused = [&](CSystemPackDesc&) { Events += "unused "; };
        Manager->SetCacheFolder(&Files->GetUserFolder()->GetOrCreateFolderByPath(u"Cache"), 1000);
    }

    CSystemFid* Write(const std::string& name, const std::string& content = "")
    {
        Files.Disk.Write("user/" + name, content);
        return Files->GetUserFolder()->GetFidByPath(Widen(name));
    }

    std::string Events;
    CInstallation Files;
    CSystemPackManager* Manager;
    // This initializer runs before the constructor's body, so Write has to work before
    // OnRegistered and must not use Manager.
    CSystemFid* Fallback = Write("default.txt");
    CMwNodRef<CListener> Listener = new CListener;
};

} // namespace

TEST_F(PackRequests, AListenerHearsOfContentThatArrives)
{
    CSystemPackDesc& desc = *Manager->GetPackDescForUrl("http://x/skin.zip");
    EXPECT_EQ(Manager->RequestFid(&desc, "*First;;Second", kText, Fallback, Listener.Get()), Fallback);
    Manager->UpdateRequests(false);
    EXPECT_EQ(Events + Listener->Told, "missing ");
    EXPECT_FALSE(Manager->RemovePackDesc(desc));

    desc.SetFid(Write("skin.zip", ZipOf({ { "First.dds", "" }, { "Second.txt", "b" }, { "Sub/c", "" } })));
    // The first update announces the unvalidated file, and the second must stay silent because the
    // request is marked as retried.
    for (int i = 0; i < 2; ++i) Manager->UpdateRequests(false);
    EXPECT_EQ(Listener->Told, "default.txt>Second.txt ");
    EXPECT_TRUE(Manager->HasPendingRequest(desc)) << "until it is found valid";
    desc.IsValid = true;
    Manager->UpdateRequests(false);
    EXPECT_FALSE(Manager->HasPendingRequest(desc));
    EXPECT_EQ(Manager->ResolveFolderInPack(&desc, "Sub", nullptr)->DirName, u"Sub");
    EXPECT_EQ(Manager->ResolveFolderInPack(&desc, "..", nullptr), nullptr);

    CSystemFid& inside = *Manager->RequestFid(&desc, "Second", kText);
    // The loaded object keeps the archive in use, so the first sweep leaves it alone. Once the
    // reference is cleared, the next sweep releases the archive and reports it as unused, and the
    // desc of the contained file loses its Fid.
    CMwNodRef<CMwNod> loaded = CSystemArchiveNod::LoadNodFromFid(inside);
    CSystemPackDesc& contained = Manager->GetPackDescForFid(inside);
    EXPECT_EQ(contained.Checksum, CSystemPackDesc::kInContainer);
    Manager->UpdateRequests(true);
    EXPECT_FALSE(Manager->RemovePackDesc(desc));
    EXPECT_EQ(Events, "missing ");
    loaded = nullptr;
    Manager->UpdateRequests(true);
    EXPECT_EQ(Events, "missing unused ");
    EXPECT_EQ(contained.GetFid(), nullptr);
    EXPECT_TRUE(Manager->RemovePackDesc(desc));
}

TEST_F(PackRequests, AreCancelledWhenTheirListenerIsDestroyed)
{
    CSystemPackDesc& desc = *Manager->GetPackDescForUrl("http://x/skin.zip");
    for (const char* name : { "A", "B" }) Manager->RequestFid(&desc, name, kText, Fallback, Listener.Get());
    // Destroying the listener drops both requests, but "unused" is expected once, after the second
    // drop.
    Listener = nullptr;
    EXPECT_FALSE(Manager->HasPendingRequest(desc));
    EXPECT_EQ(Events, "missing missing unused ");
}

TEST_F(PackRequests, RecognizeContentThatWillNeverArrive)
{
    const CLogCapture quiet;
    // A lone file matches "." or a '*' name if a class is given, but not the plain name "c". Of
    // the files not here yet, only f.dds is ruled out, by the class its name tells.
    const struct {
        const char* Name;
        bool IsHere;
        const char* Names;
        u32 ClassId;
        bool IsFound, IsMissing;
    } cases[] = {
        { "a.txt", true, ".", kText, true, false },      { "b.txt", true, "*Other", kText, true, false },
        { "c.txt", true, "c", kText, false, true },      { "d.txt", true, ".", kAny, false, true },
        { "e.txt", false, ".", kText, false, false },    { "f.dds", false, ".", kText, false, true },
        { "g.zip", false, "Name", kText, false, false }, { "damaged.zip", true, "Name", kText, false, true },
    };
    for (const auto& [name, isHere, names, classId, isFound, isMissing] : cases) {
        CSystemPackDesc& desc = Manager->FindOrCreatePackDesc({}, Widen(name), isHere ? Write(name) : nullptr);
        const auto resolved = Manager->ResolveFidFromNames(&desc, names, classId);
        EXPECT_EQ(resolved.Fid != nullptr, isFound) << name;
        EXPECT_EQ(resolved.WillNotCome, isMissing) << name;
    }
}

TEST_F(PackRequests, FileNumbersAreHandlesNotMemoryAddresses)
{
    const auto resolve = [&](const std::string& names) {
        return Manager->ResolveFidFromNames(nullptr, names, kAny).Fid;
    };
    EXPECT_EQ(resolve("@0x1234"), nullptr);
    EXPECT_EQ(resolve(Format("@%p", static_cast<void*>(Fallback))), nullptr);
    // This handle is valid, but its object is a listener and no Fid, so the cast rejects it.
    EXPECT_EQ(resolve(Format("@0x%X", GetNodHandle(*Listener))), nullptr);
    EXPECT_EQ(resolve("@0x1234;:user:\\default.txt"), Fallback);
    const std::string name = Format("@0x%X", GetNodHandle(*Fallback));
    EXPECT_EQ(resolve(name), Fallback);
    // The name was built beforehand, because Fallback must not be used after its removal.
    Fallback->Folder->RemoveFid(*Fallback);
    EXPECT_EQ(resolve(name), nullptr);
}

TEST_F(PackRequests, DataAsksForItsDownloadUntilItIsValid)
{
    CSystemData::DataDownloadHook = [&](CSystemPackDesc& desc, u32 arg) { Events += desc.Url + Format(" %u ", arg); };
    CSystemData data;
    data.SetUrl("http://x/motto", "txt");
    EXPECT_EQ(data.GetFid(nullptr, Fallback, kText), Fallback);
    EXPECT_EQ(Events, "http://x/motto 1000 ");
    // The hook is static and captures this fixture, so it must not outlive the test.
    CSystemData::DataDownloadHook = nullptr;

    data.PackDesc->SetFid(Write("motto.txt", "downloaded"));
    // Having the file is not enough: the download stays wanted until the data is marked valid.
    EXPECT_TRUE(data.NeedsDownload());
    data.SetValid(true);
    EXPECT_FALSE(data.NeedsDownload());
    ASSERT_TRUE(data.GetData(*Fallback, *Fallback, kText));
    EXPECT_EQ(data.Data->Fid, data.PackDesc->GetFid());

    CClassicBufferMemory file;
    CClassicArchive writer(file, CClassicArchive::Writes);
    data.ArchiveUrlOrData(writer);
    EXPECT_TRUE(data.Data) << "the same address keeps it";
    // The explicit size is needed because the text contains zero bytes, which would otherwise end
    // it. Five bytes precede the 14 characters of the address, which makes 19, and 0x0E is that
    // length of 14.
    EXPECT_EQ(std::string(file.Bytes.begin(), file.Bytes.end()), std::string("\0\x0E\0\0\0http://x/motto", 19));
    file.Close();
    CSystemData read;
    CClassicArchive reader(file, CClassicArchive::Reads);
    read.ArchiveUrlOrData(reader);
    EXPECT_EQ(read.PackDesc->Url, data.Url);

    data.SetMemberText("Url", u"");
    EXPECT_FALSE(data.PackDesc || data.Data || data.NeedsDownload());
}

TEST_F(PackRequests, DataReplacesTheDefaultFileInLoadedObjects)
{
    CSystemFids& user = *Files->GetUserFolder();
    {
        // The list is released at the end of this block, before the saved file is loaded below.
        const CMwNodRef<CMwRefBuffer> list = new CMwRefBuffer;
        list->Add(CSystemArchiveNod::LoadNodFromFid(*Fallback).Get());
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Sign.kvz", *list, &user));
    }
    CSystemFid& sign = *user.GetFidByPath(u"Sign.kvz");
    // A null list gives null, so a failed load fails the comparison instead of crashing.
    const auto shownBy = [](CMwNod* list) { return list ? static_cast<CMwRefBuffer*>(list)->GetAt(0)->Fid : nullptr; };
    const CMwNodRef<CMwNod> plain = CSystemArchiveNod::LoadNodFromFid(sign);

    CSystemData arrived, pending;
    arrived.SetUrl("http://x/motto", "txt");
    arrived.PackDesc->SetFid(Write("motto.txt", "downloaded"));
    arrived.SetValid(true);
    EXPECT_EQ(shownBy(arrived.GetData(*Fallback, sign, kText)), arrived.PackDesc->GetFid());

    pending.SetUrl("http://x/late", "txt");
    EXPECT_EQ(shownBy(pending.GetData(*Fallback, sign, kText)), Fallback);
    EXPECT_NE(pending.Data.Get(), plain.Get()) << "each address has an object of its own";
    // Loading without data must still give the first object with the default file, so neither
    // replacement has leaked into it.
    EXPECT_EQ(CSystemArchiveNod::LoadNodFromFid(sign).Get(), plain.Get());
    EXPECT_EQ(shownBy(plain.Get()), Fallback);
}
