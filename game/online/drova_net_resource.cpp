/*
 * Finds the kind of a web document from its root element, and lets a resource return to the
 * content it had before a fetch.
 */
#include "game/online/drova_net_resource.h"

#include "core/text/xml_tree.h"

MW_CLASS_TABLE(CGameDrovaNetResource) = {
    .ClassId = 0x03089000,
    .Members = { FIELD_AS(Url, Content.Url) },
};

EDrovaNetKind DrovaNetResourceKindFromName(std::string_view rootName)
{
    constexpr std::pair<const char*, EDrovaNetKind> kKinds[] = {
        { "drovalink", EDrovaNetKind::Page },
        { "drovanet", EDrovaNetKind::Page },
        { "drovacode", EDrovaNetKind::DrovaCode },
        { "redirect", EDrovaNetKind::Redirect },
    };
    // Case does not matter: "DrovaLink" is a Page too.
    for (const auto& [name, kind] : kKinds)
        if (EqualsNoCase(rootName, name)) return kind;
    return EDrovaNetKind::Unknown;
}

CGameDrovaNetResource::CGameDrovaNetResource(CFastStringInt key, CFastString url) : Key(std::move(key))
{
    Content.Url = std::move(url);
}

void CGameDrovaNetResource::TakeSnapshot()
{
    if (!m_Snapshot) m_Snapshot = Content;
}

void CGameDrovaNetResource::RestoreSnapshot()
{
    if (!m_Snapshot) return;
    // Empties the snapshot as well, so a second call does nothing and TakeSnapshot works again.
    // Cost and AccessAllowed are not part of it and stay.
    Content = *std::exchange(m_Snapshot, std::nullopt);
    // the master server must be asked again, because its last answer was about the content that is replaced here
    InfoValidUntil = 0;
}
