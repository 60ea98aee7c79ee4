#pragma once

#include "system/fids.h"
#include "system/zip/zip_reader.h"

#include <functional>

// The first bytes of a file, as far as it has them. Of one in an archive no more is unpacked.
std::vector<u8> ReadStart(const CSystemFid& file, u32 size);

// The side of an archive that the file tree sees: while it is installed, its entries are files of a folder. They can be
// read and loaded like any other, but not written.
class CSystemFidContainer {
public:
    CSystemFidContainer() = default;
    CSystemFidContainer(const CSystemFidContainer&) = delete;
    virtual ~CSystemFidContainer() { UninstallAndDeleteFids(); }

    // Below the folder, the data drive when there is none, or below a sub-folder named after the archive. Files that
    // are there already, on the disk or of another container, stay what they are, except for those that may be hidden:
    // they come back when this one goes. False when it is installed already, or nothing was read.
    bool Install(CSystemFids* folder, bool inSubFolder, const std::function<bool(const CSystemFid&)>& mayHide = {});
    // Objects that were loaded live on without their files. A file id that somebody holds stays, as a missing file.
    void UninstallAndDeleteFids();

    CSystemFids* GetRootFolder() const { return m_Root.Get(); } // null unless it is installed
    std::vector<CSystemFid*> ListFids() const;                  // that it has installed
    const std::vector<CMwNodRef<CSystemFid>>& GetHiddenFids() const { return m_Hidden; }
    bool ClaimsFid(const CSystemFid& fid) const;
    bool IsContentInUse() const; // one of its files is loaded or held

    virtual CSystemFid* GetContainerFid() const = 0; // that it was loaded from, if any

protected:
    bool OpenArchive(std::unique_ptr<CClassicBuffer> stream, CFastStringInt name); // false keeps what was read before

private:
    std::shared_ptr<CZipReader> m_Archive;
    CFastStringInt m_Name;
    CMwNodRef<CSystemFids> m_Place, m_Root; // the folder that was given, and the one that holds the entries
    struct SInstalled {
        CMwNodRef<CSystemFid> Fid;
        const CSystemLoader* Loader;
    };
    std::vector<SInstalled> m_Fids;
    std::vector<CMwNodRef<CSystemFid>> m_Hidden; // those on the disk: their folders do not list them
};
