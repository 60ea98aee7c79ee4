#pragma once

#include "core/nod.h"
#include "core/text/text.h"

#include <optional>

class CXmlTree;

// What a document from the web is, by the name of its root element.
enum class EDrovaNetKind : u32 { Unknown, Page, DrovaCode, Redirect };
EDrovaNetKind DrovaNetResourceKindFromName(std::string_view rootName);

// A document from the web, under the name or address by which it was asked for. It can serve later requests until its
// ExpiryTime, or until the server has a newer one.
class CGameDrovaNetResource : public CMwNod {
    MW_CLASS(CGameDrovaNetResource, CMwNod)

    explicit CGameDrovaNetResource(CFastStringInt key = {}, CFastString url = {});

    struct SContent {
        CFastString Url;
        // Parameters that the address gets, such as "login=", each followed by data about the player. An empty one is
        // left out, and so is SessionParam if others could read it on the way.
        CFastString LoginParam, SessionParam, NickNameParam, LanguageParam;
        EDrovaNetKind Kind = EDrovaNetKind::Unknown;
        u64 FileTime = 0; // when the document was last changed, as a file time
        std::shared_ptr<CXmlTree> Document;
        u32 ExpiryTime = 0;            // until when the document counts as fresh, in ms of EMwClock::Computer
        CFastString OtherHostUrl = {}; // where the document came from, if a redirect led to another host
    };

    // A snapshot keeps the old content while new content is fetched. As long as there is one, TakeSnapshot does
    // nothing.
    void TakeSnapshot();
    void RestoreSnapshot();
    void DropSnapshot() { m_Snapshot.reset(); }
    bool HasSnapshot() const { return m_Snapshot.has_value(); }

    CFastStringInt Key, Home;
    SContent Content;

    // What the master server tells about the document: whether the player may open it, and its price.
    struct SCostPart {
        CFastString Purpose;
        u32 Amount;
    };
    u32 Cost = 0;
    std::vector<SCostPart> CostDetails;
    bool AccessAllowed = true, ViaMasterServer = false;
    bool InstallAllowed = false; // the next run of this DrovaCode may install files
    u32 InfoValidUntil = 0xFFFFFFFF;
    bool CheckUpToDate = true; // asks the server for a newer version, even while the document counts as fresh

private:
    std::optional<SContent> m_Snapshot;
};
