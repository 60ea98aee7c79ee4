#pragma once

#include "system/digest.h"
#include "system/fids.h"
#include "system/packed_date_time.h"

// A file that players share: known by its content, wherever it lies, and by where it can be had.
class CSystemPackDesc : public CMwNod {
    MW_CLASS(CSystemPackDesc, CMwNod)

    CSystemPackDesc() = default;
    CSystemPackDesc(const SSha256& checksum, std::u16string_view name, CSystemFid* fid, const SPackedDateTime* lastUse);
    ~CSystemPackDesc() override;
    void OnDependencyReleased(CMwNod& released) override;

    void SetFid(CSystemFid* fid);
    CSystemFid* GetFid() const { return m_Fid; } // null when the file is not here
    void SetUrl(CFastString url);                // kept as it is where files are not downloaded to
    void ClearLocator();
    void MarkUsed() { SetPackedTimeUtcNow(LastUse); }
    bool IsInUse() const;

    // In place of a content's checksum: known by its address alone.
    static constexpr SSha256 kByUrl = { 1 };
    static CFastString ChecksumToText(const SSha256& checksum); // with "0x"

    SPackedDateTime LastUse;
    CFastStringInt Name; // below the standard folders
    CFastString Url;
    SSha256 Checksum = {};            // zeros: not known
    CMwNodRef<CSystemFids> Folder;    // where the file is or belongs
    CMwNodRef<CSystemFid> LocatorFid; // told the address
    bool IsLocked = false;            // must not be removed
    bool IsPreferred = false;
    bool AutoUpdate = false; // to be fetched again when it changes
    bool IsValid = true, NeedsValidation = true;

private:
    CFastString GetChecksumText() const { return ChecksumToText(Checksum); }
    CFastStringInt GetFileName() const { return m_Fid ? m_Fid->GetFullFileName() : CFastStringInt(); }
    CFastStringInt GetLocatorFileName() const { return LocatorFid ? LocatorFid->GetFullFileName() : CFastStringInt(); }
    CFastString GetSizeText() const;

    CSystemFid* m_Fid = nullptr;
};

SSha256 ChecksumFromText(std::string_view text);   // zeros when it is none
SSha256 ComputeFidChecksum(const CSystemFid& fid); // zeros when it cannot be read
