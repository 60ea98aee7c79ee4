#include "core/log.h"
#include "plug/container/file_pack.h"
#include "plug/container/file_zip.h"

// Reads arbitrary bytes as a zip and as a pack, and installs the files in them. Checks that no file lies outside the
// target folder, that each one is as large as it states, and that uninstalling removes them all.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    const CLogCapture quiet;
    const CMwNodRef<CPlugFileFidContainer> containers[] = { new CPlugFileZip, new CPlugFilePack };
    for (const auto& container : containers) {
        const CMwNodRef<CSystemFids> drive(new CSystemFidsDrive(":fuzz:", u"Z:")); // a drive that is not on the disk
        CClassicBufferMemory file({ data, data + size });
        if (!container->ReadFromBuffer(file) || !container->Install(drive.Get(), false)) continue;
        for (CSystemFid* fid : container->ListFids()) {
            const CFastStringInt path = fid->GetFullFileName(true);
            if (!path.starts_with(u":fuzz:\\") || (path + u'\\').find(u"\\..\\") != path.npos) std::abort();
            const std::unique_ptr<CClassicBuffer> content = fid->OpenForReading();
            if (content && content->GetSize() != fid->GetSize()) std::abort();
        }
        container->UninstallAndDeleteFids();
        if (!drive->Leaves.empty() || !drive->Trees.empty()) std::abort();
    }
    return 0;
}
