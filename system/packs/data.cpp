#include "system/packs/data.h"

#include "core/archive_fields.h"
#include "system/archive_nod.h"
#include "system/packs/pack_manager.h"

MW_CLASS_TABLE(CSystemData) = {
    .ClassId = 0x0B018000,
    .Members = {
        FIELD(Url, SET(SetUrlMember)),
        NODE(PackDesc, CSystemPackDesc, .Access = kRead),
        NODE(Data, CMwNod, SET(SetData)),
    },
};

void CSystemData::SetUrl(const CFastString& url, std::string_view extension)
{
    if (url == Url) return;
    Url = url;
    Data = nullptr;
    CSystemPackManager* const manager = CSystemPackManager::s_Instance;
    PackDesc = manager ? manager->GetPackDescForUrl(Url, extension) : nullptr;
    // Switches off the call of OnContentMissing, because this class asks for the download itself.
    if (PackDesc && !PackDesc->Url.empty()) PackDesc->ReportsMissing = false;
}

CSystemPackDesc* CSystemData::SetValid(bool isValid)
{
    if (PackDesc) PackDesc->IsValid = isValid || !PackDesc->NeedsValidation;
    return PackDesc.Get();
}

CSystemFid* CSystemData::GetFid(CMwNod* listener, CSystemFid* fallback, u32 classId)
{
    if (classId == 0) return nullptr;
    if (DataDownloadHook && NeedsDownload() && !PackDesc->Url.empty()) DataDownloadHook(*PackDesc, DownloadArg);
    CSystemPackManager* const manager = CSystemPackManager::s_Instance;
    return PackDesc && manager ? manager->RequestFid(PackDesc.Get(), ".", classId, fallback, listener) : nullptr;
}

CMwNod* CSystemData::GetData(CSystemFid& fidToReplace, CSystemFid& fidToLoad, u32 classId)
{
    if (classId == 0) return nullptr;
    if (Data) return Data.Get();
    CSystemFid* const content = GetFid(nullptr, nullptr, classId);
    CSystemFidParameters parameters;
    // `parameters` replaces `fidToReplace` by the file from the address. Until that file is here, `parameters` names
    // PackDesc, which replaces nothing. Either way, each address gets an object of its own, although all these objects
    // are loaded from `fidToLoad`.
    if (PackDesc && &fidToReplace != &fidToLoad)
        parameters.SetParam(CSystemFidParameters::SParam_Fid(fidToReplace, content ? content : PackDesc.Nod()));
    const CSystemFidParameters::CPush pushed(parameters);
    Data = CSystemArchiveNod::LoadNodFromFid(content && &fidToReplace == &fidToLoad ? *content : fidToLoad);
    return Data.Get();
}

void CSystemData::ArchiveUrl(CClassicArchive& archive)
{
    CFastString url = Url;
    DoFields(archive, u8(), url);
    SetUrl(url);
}

void CSystemData::ArchiveUrlOrData(CClassicArchive& archive)
{
    ArchiveUrl(archive);
    if (Url.empty()) archive.DoNodRef(&Data);
}
