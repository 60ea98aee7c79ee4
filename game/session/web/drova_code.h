#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "core/text/text.h"
#include "platform/web.h"

class TiXmlDocument;

// Something that a code from the web asks the game to do. Members that this kind of action does not need stay empty.
struct SDrovaCodeAction {
    enum EKind : u32 {
        ShowMessage = 1,
        InstallMap,
        InstallReplay,
        InstallSkin,
        PlayMap,
        PlayReplay,
        ViewReplay,
        GetSkin,
        JoinServer,
        JoinAsSpectator,
        JoinAsReferee,
        AddBuddy,
        InviteBuddy,
        Goto,
        AddFavourite,
        InstallPack = 17,
        InstallMacroblock = 19,
        InstallScript,
    };
    EKind Kind;
    CFastStringInt Name, Message, Link;
    CFastStringInt FileName;                  // for GetSkin: the path of the skin
    CMwNodRef<CSystemFid> File, LightMapFile; // where the files from `Url` and `LightMapUrl` are saved
    CFastString Url, LightMapUrl;
    SWebRestrictions Restrictions = {}; // the limits for Url and LightMapUrl
    CFastString Uid, Login, Password, EMail, Ip;
    CFastStringInt Folder;
    struct SOfficialServer {
        CFastStringInt Name;
        CFastString UploadUrl, LadderUrl, StartUrl, StopUrl, AdSuffix;
    } OfficialServer;
};

struct SDrovaCode {
    std::vector<SDrovaCodeAction> Actions;
    bool HasSeveralMaps = false, HasInstallActions = false;
    bool NoConfirmation = false; // no message at the end that all is done

    enum EStatus : s32 {
        Good = 0,
        Incomplete = -10000,
        BadUrl = -10001,
        BadFileName = -10002,
        BadOfficialServer = -10003,
        BadUid = -10004,
        BadEMail = -10005,
    };
    s32 Status = Good;
};

// Files for which the code names no path go below `downloadFolder`. If `canChooseMapFolder` is true, the code may
// choose where single maps are installed. Only the page that follows the log-in has this right.
SDrovaCode ParseDrovaCode(const TiXmlDocument& document, CSystemFids& downloadFolder, bool canChooseMapFolder);
