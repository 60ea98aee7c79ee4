/*
 * Translates a server's details between a CGameCtnNetServerInfo and the short-named XML elements
 * exchanged with the master server. WriteXml reports this machine: a few elements in every case
 * and, through WriteServerXml, the rest for a host that plays online. ReadXml fills an object from
 * an entry that the master server sends. The two directions do not share their names: "sn" carries
 * ServerName on the way out, but goes to SetSnText on the way in.
 */
#include "core/text/format.h"
#include "core/text/xml_tree.h"
#include "game/online/ctn_server_info.h"
#include "net/socket/address.h"
#include "xml/fields.h"

#include <algorithm>

namespace {

// Adds children to an element, in the form that the master server reads.
struct SXmlWriter {
    void Text(const char* name, const CFastString& text) const
    {
        // The parent takes ownership of the child, so nothing is deleted here. An empty text still
        // gives an element, only without a text node.
        TiXmlElement* const child = new TiXmlElement(name);
        if (!text.empty()) child->LinkEndChild(new TiXmlText(text));
        Parent.LinkEndChild(child);
    }
    // Adds a text that people have written, such as the name of a server or of a map. Leaves out characters that could
    // spoil the whole message.
    void Text(const char* name, std::u16string_view text) const
    {
        CFastStringInt clean = FilterText(text);
        // XML 1.0 allows neither U+FFFE nor U+FFFF. The UTF-8 text then selects the other
        // overload, so this one does not call itself.
        std::erase_if(clean, [](char16_t c) { return c >= 0xFFFE; });
        Text(name, ToUtf8(clean));
    }
    void Number(const char* name, u32 number) const { Text(name, std::to_string(number)); }
    void Real(const char* name, float number) const { Text(name, Format("%.2f", number)); }

    TiXmlElement& Parent;
};

} // namespace

// A semicolon separates the names, so one inside a name becomes a comma: "A;B" and "C" give
// "A,B;C".
static CFastStringInt JoinNames(const std::vector<CGameCtnNetServerInfo::SListedMap>& maps)
{
    CFastStringInt names;
    for (const auto& map : maps) {
        CFastStringInt name = map.Name;
        std::ranges::replace(name, u';', u',');
        names += (names.empty() ? u"" : u";") + name;
    }
    return names;
}

void CGameCtnNetServerInfo::WriteXml(TiXmlElement& host, bool isPlayingOnline)
{
    const SXmlWriter xml{ host };
    const bool isServer = isPlayingOnline && IsServer();
    xml.Text("ip", isServer ? SockAddrToString(Address, false) : "0.0.0.0");
    xml.Number("port", isServer ? Address.Port : 0);
    xml.Number("ih", isServer);
    xml.Number("io", isPlayingOnline);
    if (isServer) {
        // WriteServerXml is const and sends MapList and PackMask as they stand, so these updates
        // must come before it.
        BuildMapList();
        if (Maps) Maps->UpdatePackMask(*this);
        WriteServerXml(host);
    } else
        xml.Text("sl", isPlayingOnline ? FromUtf8(ServerHostName) : CFastStringInt());
    xml.Number("ir", Maps && Maps->HasPlayground());
}

void CGameCtnNetServerInfo::WriteServerXml(TiXmlElement& host) const
{
    const SXmlWriter xml{ host };
    xml.Number("ipp", IsPrivate());
    xml.Number("ips", IsPrivateForSpectator());
    xml.Number("if", IsFull());
    xml.Number("sd", 0);
    xml.Number("ref", RefereesCount);
    xml.Text("sn", ServerName);
    xml.Text("sm", Comment);
    // The upper half goes first, each half padded to 16 digits: { 5, 0 } gives 31 zeros and a 5.
    xml.Text("pm", Format("%016lx%016lx", PackMask[1], PackMask[0]));
    // Widened to select the overload that filters the text.
    xml.Text("ei", FromUtf8(PackMaskName));
    xml.Number("rt", GetRtValue());
    xml.Text("scn", GetScnText());
    xml.Text("scv", ModeVersion);
    xml.Number("sct", IsTeamMode);
    xml.Real("plm", PlayersLevelMin);
    xml.Real("pla", PlayersLevelAvg);
    xml.Real("plx", PlayersLevelMax);
    xml.Number("pc", Places.WithoutHost(GetPlayerCount()));
    xml.Number("mpc", Places.WithoutHost(GetMaxPlayerCount()));
    xml.Number("sc", GetSpectatorCount());
    xml.Number("msc", GetMaxSpectatorCount());
    xml.Number("lm", u32(LadderMode));
    xml.Real("llh", PublishedLadderLimitMax);
    xml.Real("lll", PublishedLadderLimitMin);
    xml.Number("hd", HideServer);
    xml.Number("mapc", NbChallenges);
    xml.Text("mapl", JoinNames(MapList));
}

// The fields are already overwritten when this returns false, so the object does not keep its
// earlier state.
bool CGameCtnNetServerInfo::ReadXml(const TiXmlElement& host)
{
    constexpr size_t kMaxLogin = 95;
    constexpr u32 kHintCount = 7;
    const CXmlShortNameChildFields fields(host);
    const auto count = [&](const char* name) { return std::min(fields.Number(name), 255u); };
    ReadHost(fields);
    Login = fields.Text("lo").substr(0, kMaxLogin);
    PlayerName = fields.TextInt("b");
    Description = fields.TextInt("c");
    SetServerName(fields.TextInt("i"));
    ServerLevel = fields.Number("f");
    // A missing "n" counts as 1, so only a 0 that was sent means NoLadder.
    LadderMode = fields.Number("n", 1) != 0 ? ELadderMode::Forced : ELadderMode::NoLadder;
    PlayersLevelAvg = fields.Real("lp");
    IsBuddy_HackForServerInfoUsedAsPlayer = fields.Flag("u");
    IsFavourite = fields.Flag("d");
    IsMarkedInLists = fields.Flag("e");
    LadderServerLimitMax = fields.Real("ll");
    LadderServerLimitMin = fields.Real("lm");
    // A hint of 7 or more leaves LadderLevelHint as it was.
    if (const u32 hint = fields.Number("lt"); hint < kHintCount) LadderLevelHint = hint;
    Places.Players = count("j");
    Places.MaxPlayers = count("k");
    Places.Spectators = count("l");
    Places.MaxSpectators = count("m");
    SetRtValue(fields.Number("rt"));
    SetSnText(fields.TextInt("sn"));
    PackMaskName = fields.Text("g");

    const bool isServer = fields.Flag("r");
    SetServerMode(isServer, fields.Flag("o"), fields.Flag("h"), false);
    if (!isServer) SetServerHostName(fields.Text("sl"));
    // Must run before the server name is filled in: with login "bob" and neither name sent, player
    // and server are both called "bob".
    if (PlayerName.empty()) PlayerName = WidenLatin1(Login);
    if (isServer && ServerName.empty()) SetServerName(PlayerName); // tools can start a server without naming it
    UpdateServerInfo();
    return IsKindValid();
}
