/*
 * Ties the game's own images to the advertising elements that may replace them, and runs the
 * commands behind that. The saved list Files is the source. IndexFiles derives m_ReplaceableImages
 * from it, and has to run after each change of the list. RegisterElement fills in an image's
 * element when the image is first used, for example when a requested pack comes through
 * OnFidResolved. Init installs the hook and starts both commands. Destroy undoes this, and the
 * destructor calls it because hook and commands refer to this object.
 */
#include "game/online/advertising/advertising.h"

#include "core/chunk_rows.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/cmd_fiber.h"
#include "core/commands/frame_moments.h"
#include "hms/item.h"
#include "system/config/config.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameAdvertising) = {
    .ClassId = 0x0303D000,
    .Factory = MwNew<CGameAdvertising>,
    .Members = {
        FIELD(Mode),
        FIELD(ImpressionHelpers_Enable),
        FIELD(DisableOcclusion),
        FIELD(EditionDummies),
        NODE(Files, CMwNod, .Access = kRead | kAdd | kRemove, ADD(AddFile), SUB(RemoveFile)),
        NODE(EditonDummyImage, CMwNod),
        VALUE(CFastString, Identifier, .Access = kRead, GET(GetReportServer)),
        VALUE(CFastString, PublicKey, .Access = kRead, GET(GetReportPath)),
        FIELD(Radial_Config),
        FIELD_AS(Impression_Time, m_Limits.Time),
        FIELD_AS(Impression_Size, m_Limits.Size),
        FIELD_AS(Impression_CosAngle, m_Limits.Cosine),
        FIELD(DefaultAdvertisingSuffix),
        METHOD(Init, "Viewport", "Login", "ZonePath", "MasterServer"),
        ACTION(Destroy),
        ACTION(Flush),
        ACTION(ImpressionHelpers_Update),
        VALUE(CFastString, ZoneName, GET(GetZoneName), SET(SetZoneName)),
        FIELD_AS(ZoneAuthor, m_Zone.Author),
        FIELD_AS(ZoneHost, m_Zone.Host),
        FIELD(Nation),
        FIELD_AS(Login, m_Zone.Login),
        NODE(ZoneElements, CGameAdvertisingElement, .Access = kRead),
        NODE(ImpressionHelpers_Mobil, CHmsItem, .Access = kRead),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(CFastString(), CFastString())},
        {0x001, kSaved, RUNS(DoList(archive, it.Files))},
        {0x002, kReadOnly, RUNS(DoUnusedNods(archive, ReadField<u32>(archive)))},
        {0x003, kSaved, STORES(it.Mode)},
        {0x004, kSaved, STORES(it.Radial_Config)},
        {0x005, kSavedExceptR, STORES(it.EditonDummyImage)},
    },
};
// clang-format on

CGameAdvertising::~CGameAdvertising() { Destroy(); }

// kForced overrides the player's own choice, and kConfigurable respects it. With
// Advertising_DisabledByUser set, a value of 1 gives false, but 2 gives true. Without a
// configuration, or with a value above 2, advertising is off.
bool CGameAdvertising::IsAllowed()
{
    enum : u32 { kDisabled, kConfigurable, kForced };
    const CSystemConfig* const config = CSystemConfig::s_Instance;
    if (!config) return false;
    return config->Advertising_Enabled == kForced ||
           (config->Advertising_Enabled == kConfigurable && !config->Advertising_DisabledByUser);
}

void CGameAdvertising::Init(CHmsViewport* viewport, const CFastString& login, const CFastStringInt& zonePath,
                            CNetMasterServer* masterServer)
{
    // Makes a second Init possible: the former commands are stopped before their references are
    // overwritten. On the first call it returns at once.
    Destroy();
    m_Viewport = viewport;
    m_MasterServer = masterServer;
    m_Zone.Login = login;
    Nation = ToUtf8(zonePath);
    if (CSystemPackManager* const packs = CSystemPackManager::s_Instance)
        packs->ContentHook = [this](CSystemPackDesc& desc, CMwNod* owner, CSystemFid* found) {
            return OnFidResolved(desc, owner, found);
        };
    // From here on IsInitialised returns true, because it tests this reference.
    m_UpdateCmd = new CMwCmdFastCall(MwBind<&CGameAdvertising::PeriodicUpdate>(*this));
    m_StartUpCmd = new CMwCmdFiber(MwBind<&CGameAdvertising::MainLoop>(*this));
    const auto start = [](CMwCmd& command) {
        command.SelectBuffer(kMomentReceive);
        command.Start();
    };
    start(*m_UpdateCmd);
    start(*m_StartUpCmd);
}

// May be called repeatedly. It ends the commands, the service and the callbacks, but keeps
// ZoneElements and the index of images.
void CGameAdvertising::Destroy()
{
    if (!IsInitialised()) return;
    // The member is emptied before Stop runs, so IsInitialised is already false by then. The
    // temporary keeps the command alive until the call returns.
    std::exchange(m_UpdateCmd, {})->Stop();
    std::exchange(m_StartUpCmd, {})->AbortRun();
    // Comes after AbortRun, because the fiber is what creates the service.
    m_Service = nullptr;
    if (m_Viewport) m_Viewport->BeforeDrawingEachTree = nullptr;
    if (CSystemPackManager* const packs = CSystemPackManager::s_Instance) packs->ContentHook = nullptr;
}

// The game's own images, which advertisements replace.

void CGameAdvertising::AddFile(CMwNod* nod)
{
    // A file is listed once at most. An object without a file is ignored, since the index is keyed
    // by files.
    const bool isListed =
        nod && std::ranges::any_of(Files, [=](const auto& file) { return file.Fid.Get() == nod->Fid; });
    if (nod && nod->Fid && !isListed) Files.emplace_back().Set(nod);
    IndexFiles();
}

void CGameAdvertising::RemoveFile(u32 index)
{
    if (index < Files.size()) Files.erase(Files.begin() + index);
    IndexFiles();
}

// Rebuilds the index from nothing. This also drops the links to elements, so the next
// RegisterElement for an image makes a new element.
void CGameAdvertising::IndexFiles()
{
    m_ReplaceableImages.clear();
    for (const FidNodRef<CMwNod>& file : Files) {
        if (!file.Fid) continue;
        // Works on a copy, so the file keeps its name. "Vehicles+CarCommon+RaceAd2x1A.dds" becomes
        // a path with the folder "Vehicles\CarCommon\", the name "RaceAd2x1A" and the extension
        // ".dds".
        CFastStringInt path = file.Fid->FileName;
        for (char16_t& c : path)
            if (c == u'+' || c == u'#') c = u'\\';
        const SPathParts parts = PathSplit(PathCanonical(path));
        m_ReplaceableImages[&file.Fid->GetMaster()] = { ToAscii(parts.Folder), ToAscii(parts.Name),
                                                        ToAscii(parts.Extensions) };
    }
}

CSystemFid* CGameAdvertising::FindReplaceableImage(CSystemFid& shown) const
{
    if (m_ReplaceableImages.contains(&shown)) return &shown;
    const CFastString name =
        GetReplacedImageName(shown); // `shown` may be an ad that was downloaded for one of the images
    if (name.empty()) return nullptr;
    // Goes through Files and not through the map, so that the first listed image wins if two
    // folders have an image of the same name.
    for (const FidNodRef<CMwNod>& file : Files) {
        const auto found = file.Fid ? m_ReplaceableImages.find(&file.Fid->GetMaster()) : m_ReplaceableImages.end();
        if (found != m_ReplaceableImages.end() && EqualsNoCase(found->second.Name, name)) return &file.Fid->GetMaster();
    }
    return nullptr;
}

// Each image has one element, which gathers all owners. `shown` matters only when the element is
// created; later calls just add their owner.
CGameAdvertisingElement& CGameAdvertising::RegisterElement(CSystemFid& replaceableImage, CSystemFid& shown,
                                                           CMwNod* owner)
{
    SReplaceableImage& image = m_ReplaceableImages[&replaceableImage];
    CSystemFid* const dummy = EditionDummies ? EditonDummyImage.Fid.Get() : nullptr;
    const bool isNew = !image.Element;
    if (isNew) {
        ZoneElements.emplace_back(
            new CGameAdvertisingElement(image.Name, dummy ? *dummy : replaceableImage, shown, m_Limits));
        image.Element = ZoneElements.back().Get();
    }
    image.Element->AddOwner(owner);
    // Follows AddOwner, so that the new element already has an owner when it is told to show its
    // base file, the dummy.
    if (isNew && dummy) image.Element->DisplayOrig();
    return *image.Element;
}

std::vector<CSystemPackDesc*> CGameAdvertising::GetSkinPackDescs(std::u16string_view skinFolder)
{
    constexpr std::pair<const char*, const char*> kPacks[] = { { "RaceAd2x1A", "Advert1.zip" },
                                                               { "RaceAd2x1B", "Advert2.zip" },
                                                               { "RaceAd2x1C", "Advert3.zip" } };
    std::vector<CSystemPackDesc*> descs;
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    if (!packs || skinFolder.empty()) return descs;
    for (const FidNodRef<CMwNod>& file : Files) {
        if (!file.Fid) continue;
        const SReplaceableImage& image = m_ReplaceableImages[&file.Fid->GetMaster()];
        if (!EqualsNoCase(image.Folder, ToAscii(skinFolder))) continue;
        // In "Vehicles\CarCommon\", the image RaceAd2x1A leads to
        // "Skins\Vehicles\CarCommon\Advert1.zip". An image Foo.dds, which is not in the table,
        // leads to "Dynamic Foo.dds" in the same folder.
        const auto* const pack =
            std::ranges::find_if(kPacks, [&](const auto& each) { return image.Name == each.first; });
        const CFastString name = pack != std::end(kPacks) ? pack->second : "Dynamic " + image.Name + image.Extension;
        const CFastStringInt path = u"Skins\\" + Widen(image.Folder + name);
        // When somebody requests one of the packs in `descs`, CSystemPackManager asks OnFidResolved for its file.
        CSystemPackDesc* desc = packs->FindByFid(file.Fid.Get());
        // A description that already belongs to the file is reused and renamed, so repeated calls
        // do not ask for another one.
        if (!desc) desc = &packs->FindOrCreatePackDesc(CSystemPackDesc::kAdImage, path, file.Fid.Get());
        desc->SetName(path);
        descs.push_back(desc);
    }
    return descs;
}

CSystemFid* CGameAdvertising::OnFidResolved(const CSystemPackDesc& desc, CMwNod* owner, CSystemFid* found)
{
    CSystemFid* const file = desc.GetFid() ? &desc.GetFid()->GetMaster() : nullptr;
    // A pack that was not found stays null, and a file outside the index keeps `found`. Otherwise
    // the element decides. It is created with the same file as base and as shown file, so it
    // starts with the game's own image.
    return found && m_ReplaceableImages.contains(file) ? RegisterElement(*file, *file, owner).GetShownFile() : found;
}
