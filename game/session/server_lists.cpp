/*
 * Keeps lists of logins in memory and in XML files of the user's folder, and looks up bans. Logins
 * are normalized both when they are stored and when they are sought, so different spellings of one
 * login meet in the same entry. Load reads a file into a separate list and takes it over only on
 * success. LoadDefault and SaveDefault work on the usual file and share m_Stored, the state at the
 * last load or save, from which SaveDefault works out its own changes.
 */
#include "game/session/server_lists.h"

#include "core/archive_fields.h"
#include "core/log.h"
#include "core/text/format.h"
#include "core/text/xml_tree.h"
#include "game/session/rounds/map_file.h"
#include "net/master/account_rules.h"
#include "system/engine.h"
#include "system/paths.h"

#include <algorithm>

bool CGameLoginList::Add(const CFastString& login)
{
    const CFastString known = NormalizeLogin(login, false);
    // The set decides whether the login is new, so the vector need not be searched however long
    // the list is.
    if (!m_Known.insert(known).second) return false;
    m_Logins.push_back(known);
    return true;
}

bool CGameLoginList::Remove(const CFastString& login)
{
    const CFastString known = NormalizeLogin(login, false);
    // Both containers hold the same logins, so the search below finds an entry. The last login
    // takes the place of the removed one: without b, the list a, b, c, d becomes a, d, c.
    if (m_Known.erase(known) == 0) return false;
    *std::ranges::find(m_Logins, known) = m_Logins.back();
    m_Logins.pop_back();
    return true;
}

bool CGameLoginList::Has(const CFastString& login) const { return m_Known.contains(NormalizeLogin(login, false)); }

void CGameLoginList::Clear()
{
    m_Logins.clear();
    m_Known.clear();
}

CFastString CGameLoginFile::ToXml() const
{
    const CFastString root = Kind + CFastString("list");
    CFastString xml = "<?xml version=\"1.0\" encoding=\"utf-8\" ?>\n<" + root + ">\n";
    const auto addPlayer = [&](const CFastString& login) {
        xml += "\t<player>\n\t\t<login>";
        XmlAppendEncoded(xml, login);
        xml += "</login>\n\t</player>\n";
    };
    for (const CFastString& login : Get()) addPlayer(login);
    // An empty list shows the form of an entry inside an XML comment. AddFromXml skips comments,
    // so reading the file back gives an empty list again.
    if (Get().empty()) {
        xml += "<!-- " + CFastString(Remark) + '\n';
        addPlayer({});
        xml += "-->\n";
    }
    return xml + "</" + root + '>';
}

CGameLoginFile::EResult CGameLoginFile::AddFromXml(const CFastString& text, CFastString* error)
{
    CXmlTree tree;
    const bool isDamaged = !tree.LoadFromMemory(text); // the tree then ends where the damage begins
    if (isDamaged && error) *error = tree.ErrorDesc();
    const TiXmlElement* const root = tree.FirstChildElement(Kind + CFastString("list"));
    const TiXmlElement* player = root ? root->FirstChildElement("player") : nullptr;
    for (; player; player = player->NextSiblingElement("player")) {
        const CFastString login = NormalizeLogin(XmlReadElementText(player->FirstChildElement("login")), false);
        if (!login.empty()) Add(login);
    }
    // Damage takes precedence: a text that breaks off before its root gives Damaged, not NoList.
    // Players who stand before the damage have been added by then.
    return isDamaged ? Damaged : root ? Read : NoList;
}

CSystemFid* CGameLoginFile::FindFile(const CFastStringInt& name) const
{
    CSystemFids* const user = CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetUserFolder() : nullptr;
    if (!user) return nullptr;
    const CFastStringInt path = PathSanitize(name, kPathSeparators | kPathDrive | kPathClimbs | kPathLong);
    CFastStringInt place;
    // A name that does not lie in the user's folder is taken as one below Config, so
    // "blacklist.txt" becomes "Config\blacklist.txt". LeadsDown checks the finished path, after
    // this step.
    if (!PathMakeRelative(path, user->GetFullDirName(), &place)) place = u"Config\\" + path;
    return LeadsDown(place) ? user->GetOrCreateFidByPath(place) : nullptr;
}

bool CGameLoginFile::Load(const CFastStringInt& fileName, CFastString* error)
{
    const CFastStringInt name = fileName.empty() ? GetDefaultName() : fileName;
    const CFastString shown = ToUtf8(name);
    const CSystemFid* const file = FindFile(name);
    const std::unique_ptr<CClassicBuffer> stream = file ? file->OpenForReading() : nullptr;
    if (!stream) {
        *error = "Couldn't load '" + shown + "'.";
        return false;
    }
    const std::vector<u8> bytes = stream->ReadRest();
    const CFastString text(bytes.begin(), bytes.end());
    // a file of blanks alone counts as an empty list
    const bool isEmpty = text.find_first_not_of(" \t\r\n") == text.npos;
    // Reads into a list of its own, so that a failure leaves the present logins alone and a
    // success replaces them instead of adding to them.
    CGameLoginFile read(Kind, Remark);
    CFastString parserError;
    const EResult result = isEmpty ? Read : read.AddFromXml(text, &parserError);
    if (result != Read) {
        // When the server starts, a part of its own list is better than none.
        if (fileName.empty() && Get().empty()) static_cast<CGameLoginList&>(*this) = read;
        *error = result == Damaged ? "Unable to read '" + shown + "': " + parserError
                                   : "Error when parsing the " + GetTitle() + " file.";
        return false;
    }
    // Assigns only the logins. The whole object cannot be assigned, because Kind and Remark are
    // const.
    static_cast<CGameLoginList&>(*this) = read;
    FileName = name;
    if (IsDefault()) {
        m_Stored = read;
        m_IsReadable = true;
    }
    return true;
}

// Returns true if the file is missing or empty, or holds XML, such as a list. The XML may be damaged.
static bool MayReplace(const CSystemFid& file)
{
    const std::vector<u8> former = ReadContent(file);
    const CFastString text(former.begin(), former.end());
    const size_t start = text.find_first_not_of(" \t\r\n\xEF\xBB\xBF"); // editors may put EF BB BF before a text
    return start == text.npos || text[start] == '<';
}

bool CGameLoginFile::Save(const CFastStringInt& fileName, CFastString* error)
{
    // Saving under another name changes neither FileName nor m_Stored, so the list still belongs
    // to the file it was loaded from.
    CSystemFid* const file = FindFile(fileName.empty() ? FileName : fileName);
    if (!file) {
        *error = "Invalid file name.";
        return false;
    }
    // A tool may name any file of the user. A map or a profile must not be lost.
    if (MayReplace(*file) && file->WriteContent(ToXml())) return true;
    *error = "Unable to write the " + GetTitle() + " file.";
    return false;
}

// Compares the files and not the names, so a full path to the usual file counts as the default,
// too. Without a user folder both sides are null, and the result is true.
bool CGameLoginFile::IsDefault() const { return FindFile(FileName) == FindFile(GetDefaultName()); }

void CGameLoginFile::ArchiveUnlessDefault(CClassicArchive& archive)
{
    CFastStringInt name = IsDefault() ? CFastStringInt() : FileName;
    std::vector<CFastString> logins = IsDefault() ? std::vector<CFastString>() : Get();
    DoFields(archive, name);
    DoList(archive, logins);
    // Both fields are read or written even for the usual list, as an empty name and no logins, so
    // the archive has the same layout in either case. When reading, an empty name brings back the
    // usual list if another one is in use.
    if (archive.IsWriting) return;
    if (name.empty() && !IsDefault()) LoadDefault();
    if (name.empty()) return;
    FileName = name;
    Clear();
    for (const CFastString& login : logins) Add(login);
}

void CGameLoginFile::LoadDefault()
{
    CFastString error;
    FileName = GetDefaultName();
    // The list has to be empty before Load runs, because only then does Load keep the players who
    // stand before a damaged place.
    Clear();
    m_Stored.Clear();
    const CSystemFid* const file = FindFile(GetDefaultName());
    // A missing file counts as readable, so SaveDefault may create it. For an existing file, the
    // flag becomes true only if Load succeeds.
    m_IsReadable = !file || !file->Exists();
    if (!m_IsReadable && !Load({}, &error))
        Log(ToUtf8(GetDefaultName()) + ": " + error + " The list has " + std::to_string(Get().size()) +
            " players, and its file stays as it is.");
}

void CGameLoginFile::SaveDefault()
{
    const CSystemFid* const stored = FindFile(GetDefaultName());
    if (!IsDefault() || !m_IsReadable || !stored) return;
    CGameLoginFile file(Kind, Remark);
    CFastString error;
    if (stored->Exists() && !file.Load({}, &error)) return Log(error + " The file stays as it is.");
    const std::vector<CFastString> former = file.Get();
    // Applies only this program's changes to the file's present content. If m_Stored has a and b,
    // this list a and c, and the file by now a, b and d, then b is removed and c added, which
    // leaves a, d, c.
    for (const CFastString& login : m_Stored.Get())
        if (!Has(login)) file.Remove(login);
    for (const CFastString& login : Get())
        if (!m_Stored.Has(login)) file.Add(login);
    // Without a change, the file stays as it is, because its owner may have written notes into it.
    if (!(stored->Exists() && file.Get() == former) && !file.Save({}, &error)) return Log(error);
    // Logins that others have added to the file are not taken over here. As they are missing from
    // m_Stored as well, the next call does not remove them.
    m_Stored = *this;
}

static auto IsOf(const CFastString& login)
{
    // The lambda refers to `login` without copying it, so it must not outlive the caller's string.
    return [&](const SGameServerLists::SBan& ban) { return EqualsNoCase(ban.Login, login); };
}

bool SGameServerLists::IsLoginBanned(const CFastString& login) const
{
    return std::ranges::any_of(Banned, IsOf(login));
}

bool SGameServerLists::IsAddressBanned(const SSockAddr& computerAddress, const CFastString& computerName) const
{
    // The address and the computer's name must both match, so computers that share one address are
    // told apart by name. The port plays no part.
    return std::ranges::any_of(Banned, [&](const SBan& ban) {
        return ban.Address.Ip == computerAddress.Ip && EqualsNoCase(ban.ComputerName, computerName);
    });
}

bool SGameServerLists::RemoveBan(const CFastString& login)
{
    // Erases the first entry with this login and leaves any further ones.
    const auto ban = std::ranges::find_if(Banned, IsOf(login));
    if (ban == Banned.end()) return false;
    Banned.erase(ban);
    return true;
}
