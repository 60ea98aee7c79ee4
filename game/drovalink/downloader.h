#pragma once

#include "core/commands/cmd.h"
#include "game/drovalink/host.h"
#include "game/page_address.h"

class TiXmlElement;

// Fetches one document over several frames. Destroying the object ends the download.
class CGameDrovalinkDownloader : public CMwNod {
    MW_CLASS(CGameDrovalinkDownloader, CMwNod)

    CGameDrovalinkDownloader(SGameDrovalinkHost& host, u32 pageContext);
    ~CGameDrovalinkDownloader() override;

    void Start(const SPageAddress& address, bool hasDialogs); // `hasDialogs`: see SGameDrovalinkWeb::SRequest
    void Abort();
    bool IsDone() const { return m_IsDone; }
    // Returns null unless a page has arrived.
    CMwNodRef<CGameDrovaNetResource> GetResource() const;

private:
    CMwRoutine Fetch(std::optional<CFastString> openerWebHost, bool hasDialogs);
    void Update();

    SGameDrovalinkHost& m_Host;
    const u32 m_PageContext;
    CFastStringInt Drovalink;
    CMwNodRef<CGameDrovaNetResource> m_Resource;
    bool m_IsDone = false;
    CMwRoutine m_Routine;
    const CMwNodRef<CMwCmdFastCall> m_UpdateCommand;
};

// Returns the page within a document, or null if there is none.
const TiXmlElement* FindPageElement(const CGameDrovaNetResource& resource);
