#pragma once

#include "core/nod_link.h"
#include "system/crypto/digest.h"
#include "system/fids.h"
#include "system/packed_date_time.h"

class CSystemFidContainer;

// A file that players share: known by its content, wherever it lies, and by where it can be had.
class CSystemPackDesc : public CMwNod {
    MW_CLASS(CSystemPackDesc, CMwNod)

    CSystemPackDesc(const SSha256& checksum, std::u16string_view name, CSystemFid* fid, const SPackedDateTime* lastUse);

    void SetFid(CSystemFid* fid);
    CSystemFid* GetFid() const { return m_Fid.Get(); } // null when the file is not here
    bool IsReady() const { return m_Fid && IsValid; }
    void SetName(CFastStringInt name);
    void SetChecksum(const SSha256& checksum);
    const SSha256& TakeChecksum(); // that others know it by. Of a file in an archive nobody has it before he asks
    bool WasReplaced() const;      // its file, since the checksum was taken
    void RecomputeChecksum();
    bool CanTakeUrl() const; // not where files are never downloaded to
    bool SetUrl(CFastString url);
    bool TakeLocator(CSystemFid& locator, const CFastString& url); // where it tells something
    bool WriteLocator(const CFastString& url); // beside the file, or where it belongs
    void ClearLocator();
    void MarkUsed();
    bool IsInUse(); // content that is found loaded counts as used now

    // The files of an archive, which is installed for it, or else the file itself. Neither without a usable file.
    struct SContent {
        CSystemFids* Folder = nullptr;
        CSystemFid* PlainFid = nullptr;
    };
    SContent GetContainerFolder();

    // In place of a content's checksum: it is known by its address alone, or it lies in an archive.
    static constexpr SSha256 kByUrl = { 1 }, kInContainer = { 2 };
    bool IsKnownByPlace() const // there it counts, whatever its content is
    {
        return Checksum == kByUrl || Checksum == kInContainer || (m_Fid && m_Fid->IsInContainer());
    }
    static CFastString ChecksumToText(const SSha256& checksum); // with "0x"

    SPackedDateTime LastUse;
    CFastStringInt Name; // below the standard folders; changed by SetName
    CFastString Url;
    bool IsUrlOfNeighbour = false;    // the user has typed it, or who is in his network: it may lie there
    bool IsUrlOfContent = false;      // it came with the checksum, and serves for nothing newer
    SSha256 Checksum = {};            // zeros: not known
    bool IsChecksumNamed = false;     // by a file that was read: whoever made it has had the very content
    CMwNodRef<CSystemFids> Folder;    // where the file is or belongs
    CMwNodRef<CSystemFid> LocatorFid; // told the address
    u32 Kind = 0;                     // what for: the places in CSystemConfig::ETransfer, from 1; 0: unknown
    bool IsLocked = false;            // must not be removed
    bool IsPreferred = false;
    bool AutoUpdate = false;   // to be fetched again when it changes
    bool IsRemoteOnly = false; // fetched on demand alone
    bool IsValid = true, NeedsValidation = true;
    bool Option1 = true; // the content may still come; not after its archive proved unusable
    bool Option2 = true; // the application is told when the content is missed

private:
    friend CSystemPackManager;

    CSystemFidContainer* GetContainer() const;
    void NoteChange();
    CFastString GetChecksumText() const { return ChecksumToText(Checksum); }
    CFastStringInt GetFileName() const { return m_Fid ? m_Fid->GetFullFileName() : CFastStringInt(); }
    CFastStringInt GetLocatorFileName() const { return LocatorFid ? LocatorFid->GetFullFileName() : CFastStringInt(); }
    CFastString GetSizeText() const;

    void OnFidEnds(CMwNod*); // the content may come back

    CSystemPackManager* m_Manager = nullptr; // that lists it
    u32 m_Number = 0;                        // of those that it has ever listed
    u64 m_FileTime = 0;                      // when the file of the checksum was written
    CMwNodWatch<CSystemFid> m_Fid{ MwBind<&CSystemPackDesc::OnFidEnds, CMwNod*>(*this) };
    CMwNodRef<CMwNod> m_Container;
};

SSha256 ChecksumFromText(std::string_view text);   // zeros when it is none
SSha256 ComputeFidChecksum(const CSystemFid& fid); // zeros when it cannot be read
SSha256 ComputeNodChecksum(CMwNod& nod);           // of what a file would hold; zeros when it cannot be saved

// A light map belongs to what its name tells; its bytes differ from machine to machine.
bool IsLightMapName(std::u16string_view name);
