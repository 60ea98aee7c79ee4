/*
 * Feeds arbitrary bytes to ArchiveHeader as the header of a skin, then applies, names and writes
 * whatever skin results, and aborts if a path or the writing breaks the rule stated below.
 */
#include "core/log.h"
#include "plug/skin/game_skin.h"
#include "system/engine.h"

#include <cstdlib>

// Whatever a description says, its files and folders lie below the data folder, and it can be written again.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    static CSystemEngine s_Engine;
    if (!s_Engine.GetDataFolder()) {
        s_Engine.CreateDrives({ u"", u"\\nowhere\\", u"", u"" });
        s_Engine.SetDataFolder(u"GameData\\");
    }
    CSystemFids& root = *s_Engine.GetDataFolder();
    // The engine outlives a run, so files and folders that earlier input created are removed;
    // otherwise the result would depend on the order of the inputs.
    root.Leaves.clear();
    root.Trees.clear();

    const CLogCapture quiet;
    CClassicBufferMemory in(std::vector<u8>(data, data + size)), out;
    CClassicArchive reader(in, CClassicArchive::Reads), writer(out, CClassicArchive::Writes);
    CMwNodRef<CPlugGameSkin> skin;
    try {
        CPlugGameSkin::ArchiveHeader(skin, reader);
    } catch (const CClassicBufferException&) {
        return 0;
    }
    for (const CMwNodRef<CMwNod>& entry : skin->CustomizableFids) {
        if (!entry) continue;
        const auto* file = dynamic_cast<const CSystemFid*>(entry.Get());
        const CFastStringInt path = file ? file->GetFullFileName() : static_cast<CSystemFids&>(*entry).GetFullDirName();
        if (!path.starts_with(root.GetFullDirName()) || path.find(u"\\..\\") != path.npos) std::abort();
    }
    const CPlugGameSkin::CScope applied(*skin, &root);
    skin->MakeSkinRelativeName(u"Skins\\Cars\\Red.zip");
    CPlugGameSkin::ArchiveHeader(skin, writer);
    // The count was read from one byte, so it cannot be too high to write.
    if (writer.HasWriteFailed) std::abort();
    return 0;
}
