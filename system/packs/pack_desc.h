#pragma once

#include "core/nod_link.h"
#include "system/crypto/digest.h"
#include "system/fids.h"
#include "system/packed_date_time.h"

class CSystemFidContainer;

// Describes a file that players share, even if it is not here yet. Most files are known by the checksum of their bytes,
// wherever they lie. The exceptions are at `kAdImage` and IsLightMapName.
class CSystemPackDesc : public CMwNod {
    MW_CLASS(CSystemPackDesc, CMwNod)

    CSystemPackDesc(const SSha256& checksum, std::u16string_view name, CSystemFid* fid, const SPackedDateTime* lastUse);

    void SetFid(CSystemFid* fid);
    CSystemFid* GetFid() const { return m_Fid.Get(); } // null when the file is not here
    bool IsReady() const { return m_Fid && IsValid; }
    void SetName(CFastStringInt name);
    void SetChecksum(const SSha256& checksum);
    // Returns `Checksum`. For a file in an archive, it is computed when it is first asked for.
    const SSha256& GetOrComputeChecksum();
    bool HasFileChanged() const; // whether the file may have changed since the checksum was taken; false for light maps
    void RecomputeChecksum();
    bool CanTakeUrl() const; // false for the game's own files, and for the user's unless they have a locator
    bool SetUrl(CFastString url);
    bool SetLocator(CSystemFid& locator, const CFastString& url); // does nothing if `url` is empty
    bool WriteLocator(const CFastString& url); // writes the address into a locator, which lies beside the file
    void ClearLocator();
    void MarkUsed();
    bool IsInUse(); // also calls MarkUsed if the file's content is loaded or held

    // What GetContainerFolder finds: for an archive, the folder with its files (the archive is installed for that), and
    // for any other file, the file itself. Both fields are null if there is no usable file.
    struct SContent {
        CSystemFids* Folder = nullptr;
        CSystemFid* SingleFid = nullptr;
    };
    SContent GetContainerFolder();

    // The values of `Checksum` for an image that advertisements may replace, and for a file in an archive until
    // GetOrComputeChecksum is called.
    static constexpr SSha256 kAdImage = { 1 }, kInContainer = { 2 };
    bool IsKnownByPlace() const // returns true for files in archives, and images that advertisements may replace
    {
        return Checksum == kAdImage || Checksum == kInContainer || (m_Fid && m_Fid->HasBytesElsewhere());
    }
    static CFastString ChecksumToText(const SSha256& checksum); // with "0x"

    SPackedDateTime LastUse;
    // The file's path below the user's folder or the data folder, such as "Skins\a.zip", also while it lies in the
    // cache; or an address without its scheme. Only to be changed by SetName, which also updates the manager's index.
    CFastStringInt Name;
    CFastString Url;
    // The address comes from the user, or from the user's own network, so it may lead into that network.
    bool MayUrlBeInPrivateNetwork = false;
    bool IsUrlForChecksum = false; // `Url` is from a reference that also gives the checksum; the index does not save it
    SSha256 Checksum = {};         // all zeros if not known
    // The checksum was named by a file or a message that was read, so its author had exactly these bytes.
    bool WasReferredToByChecksum = false;
    CMwNodRef<CSystemFids> Folder;    // where the file is or belongs
    CMwNodRef<CSystemFid> LocatorFid; // the locator that has the file's address; null if none is known
    u32 ContentKind = 0;              // what the file is for: a value of CSystemConfig::ETransfer, plus 1; 0: unknown
    bool IsLocked = false;            // the file counts as in use
    bool IsPreferred = false;
    bool AutoUpdate = false;   // the search for updates looks at `Url` for a newer version
    bool IsRemoteOnly = false; // RequestFid does not return the file while the manager has RestrictRemoteOnly
    bool IsValid = true, NeedsValidation = true;
    bool WasUnreadable = false; // the file was an archive that could not be read, so nobody needs to wait for it
    bool ReportsMissing = true; // false: other code asks for the download, so requests do not call OnContentMissing

private:
    friend CSystemPackManager;

    CSystemFidContainer* GetLoadedArchive() const;
    void MarkCacheIndexOutdated();
    CFastString GetChecksumText() const { return ChecksumToText(Checksum); }
    CFastStringInt GetFileName() const { return m_Fid ? m_Fid->GetFullFileName() : CFastStringInt(); }
    CFastStringInt GetLocatorFileName() const { return LocatorFid ? LocatorFid->GetFullFileName() : CFastStringInt(); }
    CFastString GetSizeText() const;

    void OnFidEnds(CMwNod*); // the description stays in the manager's list, because the file may come back

    CSystemPackManager* m_Manager = nullptr; // the manager that lists this description
    u32 m_CreationNumber = 0;                // the description's number among all that the manager has ever listed
    u64 m_FileTime = 0;                      // the file's change time when SetFid or RecomputeChecksum last saw it
    CMwNodWatch<CSystemFid> m_Fid{ MwBind<&CSystemPackDesc::OnFidEnds, CMwNod*>(*this) };
    CMwNodRef<CMwNod> m_LoadedArchive;
};

SSha256 ChecksumFromText(std::string_view text);   // returns zeros if `text` is no checksum
SSha256 ComputeFidChecksum(const CSystemFid& fid); // zeros when it cannot be read
// The checksum of the node as it is saved without compression. Returns zeros if it cannot be saved, or refers to files
// other than the engine's own.
SSha256 ComputeNodChecksum(CMwNod& nod);

// Light maps are known by their names, because their bytes differ from machine to machine.
bool IsLightMapName(std::u16string_view name);
