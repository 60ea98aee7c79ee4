#pragma once

#include "core/commands/routine.h"
#include "game/online/advertising/known_nods.h"
#include "game/online/advertising/surface.h"
#include "game/online/advertising/tavok.h"
#include "hms/view/viewport.h"
#include "system/fid_nod_ref.h"

class CGameNetServerInfo;
class CMwCmdFastCall;
class CMwCmdFiber;
class CSystemPackDesc;

// Some images of the game are advertising surfaces. This class knows where they stand in the scene, lets them show what
// fits the place, and measures how they are seen. The player's settings may forbid all of that.
class CGameAdvertising : public CGameNod {
    MW_CLASS(CGameAdvertising, CGameNod)

    ~CGameAdvertising() override;
    void OnArchiveRead() override { IndexFiles(); }

    // To be called once the player is known. An ad server is asked only if the program's settings have its key.
    void Init(CHmsViewport* viewport, const CFastString& login, const CFastStringInt& zonePath,
              CNetMasterServer* masterServer);
    void Destroy();
    std::function<const CGameNetServerInfo*()> FindServer; // returns the server that the player is on, or null
    bool IsInitialised() const { return bool(m_UpdateCmd); }
    static bool IsAllowed();

    // The place where advertising is shown. Environments and vehicles have advertising of their own. If Name (for
    // vehicles: VehicleName) is empty, or PlaceNameSuffix is "none", no advertising is chosen or counted.
    struct SPlace {
        CFastString Name = {}, Author = {}, VehicleName = {}, VehicleAuthor = {};
        CFastString ServerHostName = {}, PlayerLogin = {}, PlaceNameSuffix = {};
    };
    void SetZone(const SPlace& place);
    void RegisterTree(CPlugTree& root); // finds the advertising images in a tree of the scene or of a menu
    void RegisterDynamicAdvertLabels(CControlContainer& frame);
    void UpdatePacks();
    void Flush(); // reports at once which advertisements were seen
    // Returns a pack for each advertising image that belongs to a folder of skins, such as "Vehicles\CarCommon\".
    std::vector<CSystemPackDesc*> GetSkinPackDescs(std::u16string_view skinFolder);

    // Deciphers the ad server's answer `body` with `key`, and applies the settings in it. The settings for reports, and
    // the list of ads, go into `service`. Stops at the first damaged value.
    void ApplyStartUpAnswer(std::string_view body, std::span<const u8, 16> key,
                            CGameAdvertisingTavok::SSettings* service);

    enum class EMode : u32 { Environement, Vehicle };

private:
    struct SReplaceableImage { // the parts of a file name such as "Vehicles+CarCommon+RaceAd2x1A.dds"
        CFastString Folder, Name, Extension;
        CMwNodLink<CGameAdvertisingElement> Element = {}; // the file's entry in ZoneElements; null: none
    };
    struct SInstance {
        u32 Id = 0;
        CMwNodRef<CGameAdvertisingElement> Element = {};
        // UseRenderBefore was off before the advertisement was shown, so that ForgetScene turns it off again
        bool HasSetUseRenderBefore = false;
    };

    CMwRoutine MainLoop();
    void PeriodicUpdate();
    void CollectImpressions();
    void OnRenderTree(const CHmsViewport::STraversal& view);
    CSystemFid* OnFidResolved(const CSystemPackDesc& desc, CMwNod* owner, CSystemFid* found);

    void IndexFiles();
    // returns the game's own image that `shown` is or replaces; null if `shown` is no advertisement
    CSystemFid* FindReplaceableImage(CSystemFid& shown) const;
    CGameAdvertisingElement& RegisterElement(CSystemFid& replaceableImage, CSystemFid& shown, CMwNod* owner);
    void ForgetScene();
    void TellZone();
    void ImpressionHelpers_Update();

    void AddFile(CMwNod* nod);
    void RemoveFile(u32 index);
    const CFastString& GetZoneName() const { return m_Zone.ZoneName; }
    void SetZoneName(const CFastString& name);
    CFastString GetReportServer() const { return m_Service ? m_Service->ReportServer : CFastString(); }
    CFastString GetReportPath() const { return m_Service ? m_Service->ReportPath : CFastString(); }

    EMode Mode = EMode::Environement;
    bool ImpressionHelpers_Enable = false, EditionDummies = false;
    bool DisableOcclusion = false; // no code reads it
    CFastBuffer<FidNodRef<CMwNod>> Files;
    FidNodRef<CMwNod> EditonDummyImage;
    CFastString Radial_Config, DefaultAdvertisingSuffix, Nation;
    SImpressionLimits m_Limits;
    SAdZone m_Zone;
    CFastBuffer<CMwNodRef<CGameAdvertisingElement>> ZoneElements;

    std::unordered_map<const CSystemFid*, SReplaceableImage> m_ReplaceableImages;
    CNodValues<CPlugTree, SInstance> m_Instances;
    CNodValues<CPlugVisual, SAdSurface> m_Surfaces;
    u32 m_NextInstanceId = 1;

    std::unique_ptr<CGameAdvertisingTavok> m_Service; // created at the end of MainLoop if advertising is allowed
    CMwNodRef<CMwCmdFastCall> m_UpdateCmd;
    CMwNodRef<CMwCmdFiber> m_StartUpCmd;
    CMwNodLink<CHmsViewport> m_Viewport;
    CMwNodLink<CNetMasterServer> m_MasterServer;

    struct SHelper { // a measured surface, and where it is in the zone
        SAdSurface::SFace Face;
        GmIso4 Location;
        bool IsSeenLongEnough;
    };
    std::vector<SHelper> m_Helpers; // measured surfaces that ImpressionHelpers_Update will draw
    CMwNodLink<CHmsZone> m_HelperZone;
    CMwNodRef<CHmsItem> ImpressionHelpers_Mobil;
};
template <>
inline constexpr SMwEnum EnumOf<CGameAdvertising::EMode> = { "CGameAdvertising::EMode::",
                                                             { "Environement", "Vehicle" } };
