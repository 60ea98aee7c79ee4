#pragma once

#include "core/buffer.h"
#include "game/author_info.h"
#include "game/identifier.h"
#include "game/nod.h"
#include "game/skinned_nod.h"
#include "game/titles/title_desc.h"
#include "system/crypto/digest.h"

class CGameCtnCampaign;

// A complete game: menus, maps, modes and music under one name. It has a file of its own, or is made from the
// descriptor in a folder. Most of what the descriptor leaves open is taken from the title on which this one is based.
class CGameDrovaTitle : public CGameNod {
    MW_CLASS(CGameDrovaTitle, CGameNod)

    using FileRef = FidNodRef<CMwNod>;
    using List = std::span<const CMwNodRef<CGameDrovaTitle>>;

    void OnArchiveRead() override { RootTitleIdText = GetTitleId(); }

    // The pack that the title came in. Empty for a title that comes from a folder or from a file of its own.
    struct SPack {
        CMwNodRef<CSystemFid> Fid = {};
        SGameCtnAuthorInfo Author = {};
        SSha256 Checksum = {};
        // the title's content is not here, because its pack is missing, or holds only a description and pictures
        bool IsWithoutContent = false;
    };
    // `known`: the titles that this one may be based on.
    void SetupFromDesc(const SDrovaTitleDesc& desc, SPack pack, CSystemFids* folder, List known);
    // finds the files that the descriptor names, except for the cover and the logos; to be called when the files of the
    // title's pack are installed
    void ResolveDescFiles();

    CFastStringInt GetAuthorName() const;
    static CFastStringInt GetTitleDisplayText(CMwId id, List known);
    // returns true if `a` stands before `b` in lists
    static bool CompareTitles(const CGameDrovaTitle& a, const CGameDrovaTitle& b);

    CFastString GetTitleId() const { return Id.GetText(true); }
    CFastString GetBaseTitleId() const { return BaseTitle ? BaseTitle->GetTitleId() : CFastString(); }
    enum EFlag : u32 { kAllowLegacyNonScriptModes = 1, kAllowBOExperimental = 2 };

    CFastStringInt Name, Desc;
    CFastString Url;
    // the id of the last title in the chain of base titles, which begins with this one; empty if the last one was made
    // from a descriptor
    CFastString RootTitleIdText;
    CFastString CollectionGroup; // the group of the title, by which CompareTitles sorts the titles of an author
    s32 SortIndex = 0;
    CMwNodRef<CGameSkinnedNod> SkinnedBoxCase, SkinnedLogosStyle, SkinnedStyleSheet;
    FileRef LogosFid;
    FileRef MenuBgFid, MenuBgReplayFid, MenuHeaderFid, MenuMusicFid, MenuStyleFid, MenuSkyGradFid;
    CMwNodRef<CSystemFids> MenuBgFolder;
    CFastString MenuMainDrovalinkUrl;
    FileRef TitleCoreFid;
    CFastBuffer<FileRef> CollectionFids;
    u32 Flags = 0;
    CFastBuffer<FileRef> MusicFids;
    FileRef ModFid;
    FileRef SoloCampaignFid, SoloPlaylistFid, SoloModeFid;
    s32 SoloCampaignMedals = -1;
    FileRef NetPlaylistFid, NetModeFid;
    FileRef SplitScreenPlaylistFid, SplitScreenModeFid;
    FileRef EditorMapTypeFid;
    CFastBuffer<FileRef> EditorSimpleChallengeFids;
    FileRef AnimEditor_DefaultChallengeFid;
    SGameCtnIdentifier VehicleIdent;

    bool HasPackAuthor = false; // the title was made from a descriptor
    SPack Pack;
    SDrovaTitleDesc Descriptor;
    CMwNodRef<CGameDrovaTitle> BaseTitle;
    CMwNodRef<CSystemFids> TitleFolder;
    CMwNodRef<CGameCtnCampaign> GeneratedCampaign; // made of a folder of maps if the title has no campaign file
    CMwNodRef<CSystemFids> GeneratedCampaignFolder;

private:
    void ArchiveMenu(CClassicArchive& archive);
    bool GetAllowsLegacyModes() const { return Flags & kAllowLegacyNonScriptModes; }
    bool GetAllowsExperimental() const { return Flags & kAllowBOExperimental; }
    void SetAllowsLegacyModes(bool allows) { SetFlag(kAllowLegacyNonScriptModes, allows); }
    void SetAllowsExperimental(bool allows) { SetFlag(kAllowBOExperimental, allows); }
    void SetFlag(u32 flag, bool isOn) { Flags = isOn ? Flags | flag : Flags & ~flag; }

    void FindOrGenerateCampaign();
};
