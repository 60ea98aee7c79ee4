#pragma once

#include "system/fids.h"
#include "system/zip/zip_reader.h"

#include <functional>

// Returns the first `size` bytes of a file, or all if it has fewer. If the file is in an archive, no more than these
// bytes are unpacked.
std::vector<u8> ReadStart(const CSystemFid& file, u32 size);

// Shows an archive in the file tree. While the archive is installed, its entries are files of a folder. These files can
// be read and loaded like any other file, but not written.
class CSystemFidContainer {
public:
    CSystemFidContainer() = default;
    CSystemFidContainer(const CSystemFidContainer&) = delete;
    virtual ~CSystemFidContainer() { UninstallAndDeleteFids(); }

    // Adds the entries to `folder`, or to the data drive if that is null. With `inSubFolder`, they go into a sub-folder
    // named after the archive. Files that are already there, on the disk or from another container, stay what they are.
    // Only those that `mayHide` accepts are hidden until this container is uninstalled. Returns false if the container
    // is already installed, or if no archive was opened.
    bool Install(CSystemFids* folder, bool inSubFolder, const std::function<bool(const CSystemFid&)>& mayHide = {});
    // Removes the files of this container from the tree. Objects that were loaded from them live on without a file.
    // Files that the container has hidden come back. If other code holds a file of the container, this file stays in
    // the tree as a missing one, unless a hidden file comes back in its place.
    void UninstallAndDeleteFids();

    CSystemFids* GetRootFolder() const { return m_Root.Get(); } // null unless the container is installed
    std::vector<CSystemFid*> ListFids() const;                  // the files that this container has installed
    const std::vector<CMwNodRef<CSystemFid>>& GetHiddenFids() const { return m_Hidden; }
    bool HasInstalledFid(const CSystemFid& fid) const;
    bool IsContentInUse() const; // whether a file of the container is loaded or held

    virtual CSystemFid* GetContainerFid() const = 0; // the file that the archive was opened from; null if there is none

protected:
    // Returns false, and keeps the former archive, if the new one cannot be read.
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
    // The files that this container hides. Files on the disk are taken out of their folders while they are hidden.
    std::vector<CMwNodRef<CSystemFid>> m_Hidden;
};
