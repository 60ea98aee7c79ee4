#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "system/crypto/digest.h"
#include "system/fid_parameters.h"
#include "system/header_chunks.h"

class CSystemFile;

inline constexpr u32 kNoResourceIndex = 0xFFFFFFFF;

// Gives access to the bytes of a file that is not on the disk under its own path, such as a file in a container.
class CSystemLoader {
public:
    virtual ~CSystemLoader() = default;
    virtual u64 GetSize() const = 0;
    virtual std::unique_ptr<CClassicBuffer> Open() const = 0; // null when the bytes are damaged
    // the container or other file with the bytes; null if it is not known
    virtual CSystemFid* GetFidWithBytes() const = 0;

    SSha256 Checksum = {}; // checksum of the bytes, set by ComputeFidChecksum
    // The file's former loader, which belongs to another container. The file gets it back when the present loader is
    // removed.
    std::unique_ptr<CSystemLoader> Covered;
};

// Stands for one file, whether or not it exists, and knows the object that was loaded from it. While anything but its
// folder holds this file id, CSystemFids::Browse leaves it in the folder, even if the file is gone.
class CSystemFid : public CMwNod {
    MW_CLASS(CSystemFid, CMwNod)

    explicit CSystemFid(CFastStringInt fileName = {});
    ~CSystemFid() override;

    void SetFileName(CFastStringInt name);
    CFastStringInt GetFullFileName(bool withDriveName = false) const; // "\home\ada\Box.kvz" or ":user:\Box.kvz"
    bool GetRelativePath(const CSystemFids& root, CFastStringInt* path) const; // false for a file outside `root`

    // If one file is loaded under different parameters, each of the loaded objects has its own CSystemFid: the master,
    // or one of its aliases.
    CSystemFid& GetMaster() { return Master ? *Master : *this; }
    const CSystemFid& GetMaster() const { return Master ? *Master : *this; }

    // Sets what gives access to the bytes, or null for a file on the disk. Objects that were loaded before no longer
    // belong to the file.
    void SetLoader(std::unique_ptr<CSystemLoader> loader);
    void CoverLoader(std::unique_ptr<CSystemLoader> loader); // the former loader comes back when `loader` is removed
    void RemoveLoader(const CSystemLoader* loader);          // does nothing if it is already gone
    CSystemLoader* GetLoader() const { return GetMaster().m_Loader.get(); }
    bool HasBytesElsewhere() const { return GetLoader() != nullptr; }
    CSystemFid& GetFidOnDisk(); // the master, or the file on the disk that its bytes come from

    bool Exists() const;
    u64 GetSize() const;
    SResult CanWrite(); // also creates the folder, and makes the user's read-only files writable
    bool DeleteOnDisk(bool evenReadOnly);
    std::unique_ptr<CClassicBuffer> OpenForReading() const; // null when it cannot be read
    std::unique_ptr<CSystemFile> OpenForWriting() const;    // opens the file with CHostFile::Replaces
    // Opens the file, writes and closes it. If any of this fails, the file keeps its old content, unless opening had to
    // empty it: see CHostFile::Replaces.
    [[nodiscard]] SResult WriteContent(std::span<const u8> content, std::span<const u8> more = {});
    [[nodiscard]] SResult WriteContent(std::string_view text);
    bool CopyContentTo(CSystemFid& target) const;

    // What the file tells without loading it.
    u32 GetContentClassId(); // 0xFFFFFFFF for an unknown kind of file
    // Returns one of the chunks before the body, or null if the file has none of that id.
    std::unique_ptr<CClassicBufferMemory> OpenHeaderChunk(u32 chunkId);

    // Makes `nod` the object of this file id, and of no other. Neither the file id nor the object keeps the other
    // alive.
    void AttachNod(CMwNod& nod);
    void UnlinkNod();
    // Returns the loaded object of this file that a load with `parameters` would give again, or null if there is none.
    CMwNod* GetNod(const CSystemFidParameters& parameters);
    CSystemFid& GetOrCreateUnusedFid(); // returns a file id of this file that has no object: the master, or an alias
    bool HasLoadedNod() const;          // whether this file id or an alias of it has an object

    // Notes that an object lacks a part of what the file holds, such as data of a newer program, or blocks that are
    // missing on this machine. Such an object is never saved over the file, because that part would be lost. This is
    // also true after the object was saved as another file.
    void MarkIncomplete(CMwNod& nod);
    bool HoldsMoreThan(const CMwNod& nod) const;
    void ForgetIncomplete() { GetMaster().m_IncompleteNods.clear(); } // call this after the file got other content

    bool IsHeld() const; // whether anything but the folder holds this file id, or an alias of it

    CFastStringInt FileName;
    CSystemFids* Folder = nullptr; // the folder that lists this file
    CMwNod* Nod = nullptr;
    CMwNodRef<CSystemFid> Master;
    CFastBuffer<CSystemFid*> Aliases;
    CSystemFidParameters Parameters{ true }; // the parameters that the object depends on
    u32 ResourceIndex = kNoResourceIndex;    // number of one of the engine's own files, see GetMediaFid
    bool Text = false, Compressed = true;    // how the object is saved if the caller does not choose

private:
    struct SHeader;
    const SHeader& GetHeader();

    std::shared_ptr<const void> m_NodBudgetPart;      // the part of a container's memory budget that the object uses
    std::vector<CMwNodLink<CMwNod>> m_IncompleteNods; // the master has this list for all its aliases
    std::unique_ptr<SHeader> m_Header;
    std::unique_ptr<CSystemLoader> m_Loader;
};

// The class of all files in the tree.
class CSystemFidFile : public CSystemFid {
    MW_CLASS(CSystemFidFile, CSystemFid)

    using CSystemFid::CSystemFid;

    bool CopyToFileRelative(const CFastStringInt& path); // `path` is relative to the folder of this file

private:
    u32 GetSizeInKiB() const; // returns the size in KiB, in spite of the name
    bool GetIsReadOnly() const;
    CFastStringInt GetFullName() const { return HasBytesElsewhere() ? u"<virtual>" : GetFullFileName(); }
    CFastStringInt GetFileNameWithoutExtension() const;
};

// A file that only exists in memory. Only tests make one.
class CSystemFidMemory : public CSystemFid {
    MW_CLASS(CSystemFidMemory, CSystemFid)
};
