/*
 * Describes online events and news to the class system, where an event's dates appear as formatted
 * text that can only be read, and finds the image for a news icon.
 */
#include "game/online/online_event.h"

#include "game/scores/logo.h"
#include "system/packs/data.h"

MW_CLASS_TABLE(CGameNetOnlineEvent) = {
    .ClassId = 0x03020000,
    .Factory = MwNew<CGameNetOnlineEvent>,
    .Members = {
        ID_FIELD(Id, .Access = kRead),
        FIELD(Priority),
        VALUE(CFastString, StartDate, .Access = kRead, GET(GetStartDate)),
        VALUE(CFastString, EndDate, .Access = kRead, GET(GetEndDate)),
        FIELD(Path),
        FIELD(SenderName),
        FIELD(Title),
        FIELD(Content),
        FIELD(DrovaCodeText),
        FIELD(DrovaCode),
    },
};

MW_CLASS_TABLE(CGameNetOnlineNews) = {
    .ClassId = 0x03022000,
    .Factory = MwNew<CGameNetOnlineNews>,
};

// The image is looked up on each call, so a null result can change later.
CPlugFileImg* CGameNetOnlineNews::GetIconImage() const { return GetLogoImage(Icon.Get()); }
