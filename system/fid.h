#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "system/crypto/digest.h"
#include "system/fid_parameters.h"
#include "system/file.h"
#include "system/header_chunks.h"

inline constexpr u32 kNoMedia = 0xFFFFFFFF;

// Has the bytes of a file that is not on the disk, but in a container.
class CSystemLoader {
public:
    virtual ~CSystemLoader() = default;
    virtual u64 GetSize() const = 0;
    virtual std::unique_ptr<CClassicBuffer> Open() const = 0; // null when they are damaged
    virtual CSystemFid* GetContainerFid() const = 0;          // null once that file is not known any more

    SSha256 Checksum = {};                  // of the bytes, once somebody has asked for it: ComputeFidChecksum
    std::unique_ptr<CSystemLoader> Covered; // of the container whose file this one hides
};

// Stands for one file, whether or not it exists, and knows the object that was loaded from it. Whoever holds a
// reference keeps it in its folder, also when the file is gone.
class CSystemFid : public CMwNod {
    MW_CLASS(CSystemFid, CMwNod)

    explicit CSystemFid(CFastStringInt fileName = {});
    ~CSystemFid() override;

    void SetFileName(CFastStringInt name);
    CFastStringInt GetFullFileName(bool withDriveName = false) const; // "\home\ada\Box.kvz" or ":user:\Box.kvz"
    bool GetRelativePath(const CSystemFids& root, CFastStringInt* path) const; // false for a file elsewhere

    // Objects loaded from one file under different parameters have a file id each: the master and its aliases.
    CSystemFid& GetMaster() { return Master ? *Master : *this; }
    const CSystemFid& GetMaster() const { return Master ? *Master : *this; }

    void SetLoader(std::unique_ptr<CSystemLoader> loader);   // null: the disk. What was loaded is no longer this file's
    void CoverLoader(std::unique_ptr<CSystemLoader> loader); // the former comes back when this one is removed
    void RemoveLoader(const CSystemLoader* loader);          // perhaps covered by now, or gone
    CSystemLoader* GetLoader() const { return GetMaster().m_Loader.get(); }
    bool IsInContainer() const { return GetLoader() != nullptr; }
    CSystemFid& GetFidOnDisk(); // the master, or the outermost container that holds it

    bool Exists() const;
    u64 GetSize() const;
    bool CanWrite(); // makes the folder, and a read-only file of the user's writable
    bool DeleteOnDisk(bool evenReadOnly);
    std::unique_ptr<CClassicBuffer> OpenForReading() const; // null when it cannot be read
    std::unique_ptr<CSystemFile> OpenForWriting() const;    // the old content stays until a successful Close
    // Everything that a write needs. When it fails the file keeps its old content.
    bool WriteContent(std::span<const u8> content, std::span<const u8> more = {});
    bool WriteContent(std::string_view text);
    bool CopyContentTo(CSystemFid& target) const;

    // What the file tells without loading it.
    u32 GetContentClassId(); // 0xFFFFFFFF for an unknown kind of file
    // One of the chunks before the body, by itself; null when the file has none of that id.
    std::unique_ptr<CClassicBufferMemory> OpenHeaderChunk(u32 chunkId);

    // Neither the file id nor the object keeps the other alive.
    void AttachNod(CMwNod& nod);
    void UnlinkNod();
    CMwNod* GetNod(const CSystemFidParameters& parameters); // loaded under what amounts to these parameters
    CSystemFid& GetUnusedAlias(); // for another object of this file; the master itself when it has none
    bool HasLoadedNod() const;    // here or in an alias

    // An object that was loaded without all that the file holds: a newer program wrote it, or something is missing on
    // this machine. It never replaces the file, even when it belongs to another one by now.
    void MarkIncomplete(CMwNod& nod);
    bool HoldsMoreThan(const CMwNod& nod) const;
    void ForgetIncomplete() { GetMaster().m_IncompleteNods.clear(); } // the file has another content

    bool IsHeld() const; // by more than its folder

    CFastStringInt FileName;
    CSystemFids* Folder = nullptr; // that lists it
    CMwNod* Nod = nullptr;
    CMwNodRef<CSystemFid> Master;
    CFastBuffer<CSystemFid*> Aliases;
    CSystemFidParameters Parameters{ true }; // that the object depends on
    u32 ResourceIndex = kNoMedia;            // of the files that others name by a number
    bool Text = false, Compressed = true;    // how the object is saved when nobody says otherwise

private:
    struct SHeader;
    const SHeader& GetHeader();

    std::shared_ptr<const void> m_Taken;              // from a container's budget, for the object
    std::vector<CMwNodLink<CMwNod>> m_IncompleteNods; // of the master, for all
    std::unique_ptr<SHeader> m_Header;
    std::unique_ptr<CSystemLoader> m_Loader;
};

// A file with a name in a folder.
class CSystemFidFile : public CSystemFid {
    MW_CLASS(CSystemFidFile, CSystemFid)

    using CSystemFid::CSystemFid;

    bool CopyToFileRelative(const CFastStringInt& path); // as seen from its folder

private:
    u32 GetByteSize() const; // in KiB
    bool GetIsReadOnly() const;
    CFastStringInt GetFullName() const { return IsInContainer() ? u"<virtual>" : GetFullFileName(); }
    CFastStringInt GetShortFileName() const;
};

// Bytes in memory that pass for a file: in no folder, and read through a loader.
class CSystemFidMemory : public CSystemFid {
    MW_CLASS(CSystemFidMemory, CSystemFid)
};
