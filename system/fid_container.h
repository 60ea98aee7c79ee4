#pragma once

#include "system/fids.h"
#include "system/zip/zip_reader.h"

#include <functional>

// Returns the first `size` bytes of a file, or all if it has fewer. Of a file in an archive, no more than these are
// unpacked.
std::vector<u8> ReadStart(const CSystemFid& file, u32 size);

// Shows an archive in the file tree. While it is installed, its entries are files of a folder. They can be read and
// loaded like any other file, but not written.
class CSystemFidContainer {
public:
    CSystemFidContainer() = default;
    CSystemFidContainer(const CSystemFidContainer&) = delete;
    virtual ~CSystemFidContainer() { UninstallAndDeleteFids(); }

    // Adds the entries to `folder`, or to the data drive if that is null. With `inSubFolder`, they go into a sub-folder
    // named after the archive. Files that are already there, on the disk or from another container, stay what they are,
    // except for those that `mayHide` accepts. These come back when this container is uninstalled. Returns false if it
    // is already installed, or if no archive was opened.
    bool Install(CSystemFids* folder, bool inSubFolder, const std::function<bool(const CSystemFid&)>& mayHide = {});
    // Removes the files of this container from the tree. Objects that were loaded from them live on without a file.
    // Where a file has hidden another one, that one comes back. Any other file stays, as a missing one, if other code
    // holds it.
    void UninstallAndDeleteFids();

    CSystemFids* GetRootFolder() const { return m_Root.Get(); } // null unless the container is installed
    std::vector<CSystemFid*> ListFids() const;                  // the files that it has installed
    const std::vector<CMwNodRef<CSystemFid>>& GetHiddenFids() const { return m_Hidden; }
    bool HasInstalledFid(const CSystemFid& fid) const;
    bool IsContentInUse() const; // whether a file of the container is loaded or held

    virtual CSystemFid* GetContainerFid() const = 0; // the file that the archive was opened from; null if there is none

protected:
    // Returns false, and keeps the former archive, if this one cannot be read.
    bool OpenArchive(std::unique_ptr<CClassicBuffer> stream, CFastStringInt name);

private:
    std::shared_ptr<CZipReader> m_Archive;
    CFastStringInt m_Name;
    CMwNodRef<CSystemFids> m_TargetFolder, m_Root; // the folder given to Install, and the one that holds the entries
    struct SInstalled {
        CMwNodRef<CSystemFid> Fid;
        const CSystemLoader* Loader;
    };
    std::vector<SInstalled> m_Fids;
    // The files that this container hides. Those on the disk are taken out of their folders meanwhile.
    std::vector<CMwNodRef<CSystemFid>> m_Hidden;
};
