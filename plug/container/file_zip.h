#pragma once

#include "plug/container/file_fid_container.h"

// A zip archive, such as a skin, light maps or an update.
class CPlugFileZip : public CPlugFileFidContainer {
    MW_CLASS(CPlugFileZip, CPlugFileFidContainer)

    // Writes the files of an archive to the disk. If CZipReader refuses the archive, or if a file in it is damaged,
    // returns false and writes none.
    static bool ExtractBufferToFolder(CClassicBuffer& buffer, CSystemFids& folder);

private:
    bool OpenContainer(std::unique_ptr<CClassicBuffer> stream, CFastStringInt name) override;
    bool WriteContainer(CClassicBuffer& file, std::span<const u8> archive) override;
};
