#pragma once

#include "core/archive.h"
#include "system/packs/pack_desc.h"

#include <functional>

// A picture or another object that is named by an address. Its file may still be on its way. Without an address, this
// just holds the object.
class CSystemData : public CMwNod {
    MW_CLASS(CSystemData, CMwNod)

    // a new address also releases `Data`, the object of the old one
    void SetUrl(const CFastString& url, std::string_view extension = {});
    bool NeedsDownload() const { return PackDesc && !PackDesc->IsReady(); }
    bool IsDownloading() const { return NeedsDownload() && IsDownloadingHook && IsDownloadingHook(*PackDesc); }
    CSystemPackDesc* SetValid(bool isValid);

    // GetFid and GetData ask for the download while NeedsDownload() is true, but GetData only if there is no `Data`
    // yet. See CSystemPackManager::RequestFid.
    CSystemFid* GetFid(CMwNod* listener, CSystemFid* fallback, u32 classId);
    // Returns `Data`. If there is none yet, loads it from `fidToLoad`. Wherever that file refers to `fidToReplace`, it
    // gets the file from the address instead, if this is here. If `fidToReplace` is `fidToLoad` itself, loads the file
    // from the address, or `fidToLoad` if that is not here.
    CMwNod* GetData(CSystemFid& fidToReplace, CSystemFid& fidToLoad, u32 classId);

    // ArchiveUrl and ArchiveUrlOrData read or write the address, within a chunk of another class. ArchiveUrlOrData adds
    // `Data` if there is no address.
    void ArchiveUrl(CClassicArchive& archive);
    void ArchiveUrlOrData(CClassicArchive& archive);

    static inline std::function<void(CSystemPackDesc&, u32 downloadArg)> DataDownloadHook;
    // Tells whether a download of the file has begun and not ended yet. A paused download counts, too.
    static inline std::function<bool(const CSystemPackDesc&)> IsDownloadingHook;
    static inline u32 s_DefaultDownloadArg = 1000;

    CFastString Url;
    CMwNodRef<CSystemPackDesc> PackDesc;
    CMwNodRef<CMwNod> Data;
    u32 DownloadArg = s_DefaultDownloadArg;

private:
    void SetUrlMember(const CFastString& url) { SetUrl(url); }
    void SetData(CMwNod* data) { Data = data; }
};
