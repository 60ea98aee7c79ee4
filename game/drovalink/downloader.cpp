/*
 * Fetches a document through the host in a routine that a command resumes in each frame until it
 * has ended. `Start` drops an earlier download first, and `FindPageElement` then finds the page in
 * what has arrived.
 */
#include "game/drovalink/downloader.h"

#include "core/commands/frame_moments.h"
#include "core/nod_link.h"
#include "core/text/xml_tree.h"
#include "game/drovalink/page_params.h"
#include "game/online/drova_net_resource.h"
#include "net/http/client.h"

MW_CLASS_TABLE(CGameDrovalinkDownloader) = {
    .ClassId = 0x0313D000,
    .Members = { FIELD(Drovalink, .Access = kRead) },
};

static ENetHttpContext GetHttpContext(u32 pageContext)
{
    using enum ENetHttpContext;
    // The position is the number of the page context: 3 gives Tablet, and 7 or more gives None.
    constexpr ENetHttpContext kContexts[] = { Browser, Menu, Menu, Tablet, InGame, Menu, Menu };
    return pageContext < std::size(kContexts) ? kContexts[pageContext] : None;
}

CGameDrovalinkDownloader::CGameDrovalinkDownloader(SGameDrovalinkHost& host, u32 pageContext)
    : m_Host(host), m_PageContext(pageContext),
      m_UpdateCommand(new CMwCmdFastCall(MwBind<&CGameDrovalinkDownloader::Update>(*this)))
{
    m_UpdateCommand->SelectBuffer(kMomentUpdate);
}

CGameDrovalinkDownloader::~CGameDrovalinkDownloader() { Abort(); }

void CGameDrovalinkDownloader::Start(const SPageAddress& address, bool hasDialogs)
{
    Abort();
    Drovalink = address.Url;
    m_Routine = Fetch(address.OpenerWebHost, hasDialogs);
    m_UpdateCommand->Start();
    // Resumes the routine at once, so an answer that is ready need not wait for the next frame.
    Update();
}

void CGameDrovalinkDownloader::Abort()
{
    m_UpdateCommand->Stop();
    // Dropping the routine ends its wait, so a late answer cannot fill `m_Resource` again.
    m_Routine = {};
    Drovalink.clear();
    m_Resource = nullptr;
    m_IsDone = false;
}

CMwRoutine CGameDrovalinkDownloader::Fetch(std::optional<CFastString> openerWebHost, bool hasDialogs)
{
    // A page that a script has opened, or one shown in the game or for a title, may only show
    // itself.
    const bool isOfStranger = openerWebHost || m_PageContext == kPageInGame || m_PageContext == kPageOfTitle;
    m_Resource = (co_await m_Host.GetDrovaNetResource({ .Url = Drovalink,
                                                        .Context = GetHttpContext(m_PageContext),
                                                        .HasDialogs = hasDialogs,
                                                        .MayOnlyShowPage = isOfStranger,
                                                        .OpenerWebHost = openerWebHost }))
                     .Resource;
    // Also set when nothing came, so a finished download with a null resource has failed.
    m_IsDone = true;
}

void CGameDrovalinkDownloader::Update()
{
    // What the routine resumes may release the last reference to this object, which is still
    // needed in the next line.
    const auto held = Hold(this);
    if (!m_Routine.Resume()) m_UpdateCommand->Stop();
}

CMwNodRef<CGameDrovaNetResource> CGameDrovalinkDownloader::GetResource() const { return m_Resource; }

const TiXmlElement* FindPageElement(const CGameDrovaNetResource& resource)
{
    const CXmlTree* const document = resource.Content.Document.get();
    if (!document) return nullptr;
    // If a document has both elements, `drovalink` wins.
    const TiXmlElement* const page = document->FirstChildElement("drovalink");
    return page ? page : document->FirstChildElement("drovanet");
}
