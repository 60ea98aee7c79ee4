#pragma once

#include "core/nod.h"
#include "core/text/text.h"

#include <optional>

class CXmlTree;

// What a document from the web is, by the name of its root element.
enum class EDrovaNetKind : u32 { Unknown, Page, DrovaCode, Redirect };
EDrovaNetKind DrovaNetResourceKindFromName(std::string_view rootName);

// A document from the web, under the name or address that the player asked for. It stays, and is fetched anew when its
// time is over.
class CGameDrovaNetResource : public CMwNod {
    MW_CLASS(CGameDrovaNetResource, CMwNod)

    explicit CGameDrovaNetResource(CFastStringInt key = {}, CFastString url = {});

    struct SContent {
        CFastString Url;
        CFastString LoginParam, SessionParam, NickNameParam, LanguageParam; // what its server wants to know
        EDrovaNetKind Kind = EDrovaNetKind::Unknown;
        u64 FileTime = 0; // as files count it
        std::shared_ptr<CXmlTree> Document;
        u32 ExpiryTime = 0;           // engine time until which it counts as fresh, in ms
        bool IsFromOtherHost = false; // than its address says
    };

    // While new content is fetched, a snapshot keeps the old one. A second snapshot does not replace the first.
    void TakeSnapshot();
    void RestoreSnapshot();
    void DropSnapshot() { m_Snapshot.reset(); }
    bool HasSnapshot() const { return m_Snapshot.has_value(); }

    CFastStringInt Key, Home;
    SContent Content;

    // What the master server tells about the document.
    struct SCost {
        CFastString Text;
        u32 Amount;
    };
    u32 Cost = 0;
    std::vector<SCost> CostDetails;
    bool AccessAllowed = true, ViaMasterServer = false;
    bool InstallAllowed = false; // for the next run of a DrovaCode
    u32 InfoValidUntil = 0xFFFFFFFF;
    bool CheckUpToDate = true; // also while it is fresh

private:
    std::optional<SContent> m_Snapshot;
};
