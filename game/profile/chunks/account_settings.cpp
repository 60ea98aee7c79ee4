/*
 * Archives the player's account, both in this machine's file and in the form kept on the master
 * server, and derives from it the login that stands for the player. ArchiveAccount serves reading
 * and writing of both forms and asks IsArchivingOnlineForm which fields take part. The login
 * methods share `Logins`: a local login is computed from a stored start, a stored key and the
 * computer, and GetLogin chooses between it and OnlineLogin. Player changes pass through
 * MarkUnsent, HasChangesToSend and MarkAccountSynchronized, in that order. A received list of
 * friends is applied by AddOrUpdateBuddies, then completed by DeleteUnusedBuddies.
 */
#include "game/profile/chunks/account_settings.h"

#include "core/chunk_rows.h"
#include "core/text/encode.h"
#include "core/text/xml_tree.h"
#include "game/player_name.h"
#include "game/players/buddy.h"
#include "game/scores/league.h"
#include "net/master/account_rules.h"
#include "platform/environment.h"
#include "system/crypto/blowfish_key.h"
#include "system/crypto/stored_string.h"
#include "system/engine.h"

#include <algorithm>
#include <unordered_map>

MW_CLASS_TABLE(CGamePlayerProfileChunk_AccountSettings) = {
    .ClassId = 0x0312C000,
    .Factory = MwNew<CGamePlayerProfileChunk_AccountSettings>,
    .Members = {
        FIELD(OnlineLogin),
        FIELD(OnlinePassword, .Access = kRead),
        FIELD(NickName, SET(SetNickName)),
        FIELD(Description),
        FIELD(ClubLinkUrl),
        FIELD(LoginValidated),
        FIELD(RememberOnlinePassword),
        FIELD(AutoConnect),
        FIELD(ReceiveNews),
        FIELD(OnlineRemainingNickNamesChangesCount),
        FIELD(OnlineQuenzars),
        FIELD(RSAPrivateKey, .Access = kRead),
        FIELD(LastUsedMSAddress),
        FIELD(LastUsedMSPath),
        FIELD(LastSessionId, .Access = kRead),
        FIELD(OnlinePath),
        NODE(League, CGameLeague, SET(SetLeague)),
        FIELD(LeagueSteps),
        FIELD(AvatarName),
        NODE(InboxMessages, CGameNetOnlineMessage),
        NODE(ReadMessages, CGameNetOnlineMessage),
        NODE(OutboxMessages, CGameNetOnlineMessage),
        FIELD(UnlockAllCheat),
        FIELD(FriendsCheat),
        FIELD(EulaVersion),
    },
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, it.ArchiveAccount(archive))},
        {0x001, kReadOnly | kSkippable, VERSIONED(1, it.Logins->ArchiveLogins(archive, version, it.IsArchivingOnlineForm()))},
    },
};

// Login is left out here because ArchiveAccount archives it separately, ahead of
// m_BroadcastPassword. The order of the fields is the stored layout.
static void DoField(CClassicArchive& archive, CGamePlayerProfileChunk_AccountSettings::SBroadcast& broadcast)
{
    DoFields(archive, broadcast.Width, broadcast.Height, broadcast.MaxKbps, broadcast.FramesPerSecond, broadcast.Cpu,
             broadcast.HasAudio, broadcast.PlaybackVolume, broadcast.RecordingVolume);
}

// The temporary u8 at the end keeps one byte of the layout occupied: zero is written, and whatever
// is read goes nowhere.
static void DoField(CClassicArchive& archive, CGamePlayerProfileChunk_AccountSettings::SLadderResult& result)
{
    DoFields(archive, result.Date, result.Change, result.Wins, result.Draws, result.Losses, u8());
}

// One sequence of calls both reads and writes, so the order below is the stored format. Moving,
// adding or removing a field makes existing profiles unreadable.
void CGamePlayerProfileChunk_AccountSettings::ArchiveAccount(CClassicArchive& archive)
{
    // Archives fields that are only in this machine's file, and not in the copy on the master server: secrets that open
    // the account, and what concerns this machine alone.
    const auto doOwn = [&](auto&... fields) {
        if (!IsArchivingOnlineForm()) DoFields(archive, fields...);
    };
    // Archives a field that concerns signing in. The master server's copy of this chunk has it, too, but reading that
    // copy does not change the field, so that this computer goes on signing in as before.
    const auto doTold = [&](auto& field) {
        // The archive must move past the field even when its value is to be dropped, so a copy is
        // archived. When writing, moving the copy back leaves the field as it was.
        auto value = field;
        DoFields(archive, value);
        if (!IsArchivingOnlineForm()) field = std::move(value);
    };
    // Looks at the flag only when writing. When reading, RememberOnlinePassword still has its old
    // value here, because it is stored after the password.
    const bool forgetsPassword = archive.IsWriting && !RememberOnlinePassword;
    CFastString noPassword;

    doTold(OnlineLogin);
    // An empty text takes the password's place in the file, so the layout stays the same, and the
    // password in memory remains usable until the program ends.
    doOwn(forgetsPassword ? noPassword : OnlinePassword);
    DoFields(archive, NickName, Description, ClubLinkUrl);
    doTold(LoginValidated);
    doOwn(RememberOnlinePassword, AutoConnect);
    DoFields(archive, ReceiveNews, OnlineRemainingNickNamesChangesCount, OnlineQuenzars);
    doOwn(RSAPrivateKey, LastUsedMSAddress, LastUsedMSPath, LastSessionId);
    DoFields(archive, OnlinePath, League);
    DoList(archive, LeagueSteps);
    DoFields(archive, AvatarName);
    if (!IsArchivingOnlineForm())
        for (auto* messages : { &InboxMessages, &ReadMessages, &OutboxMessages })
            archive.DoUnversionedNodList(messages);
    DoFields(archive, UnlockAllCheat, FriendsCheat, EulaVersion);
    doOwn(m_OnlineValidationCode);
    doTold(AskForAccountConversion);
    doOwn(IsQueueRequired, IsQueuePassed);
    DoFields(archive, LastProfileChangeLocalTime, LastBuddiesUpdate);
    ArchiveBuddies(archive);
    DoFields(archive, DefaultGroupLogin, TagSelection);
    if (archive.HasStoppedInChunk) return; // the tags come from a newer program, so the rest cannot be read
    doOwn(Broadcast.Login, m_BroadcastPassword, Broadcast);
    DoList(archive, LadderResults, 16);
    // A stored name may not have gone through SetNickName, so it is normalized again after
    // reading.
    if (!archive.IsWriting) NormalizePlayerName(NickName);
}

void CGamePlayerProfileChunk_AccountSettings::ArchiveBuddies(CClassicArchive& archive)
{
    archive.DoCount(&m_Buddies, 16);
    for (CMwNodRef<CGameBuddy>& buddy : m_Buddies) {
        // A null entry needs a buddy before ArchiveRecord can fill it. The other methods
        // dereference the entries of m_Buddies without a check, so none may stay null.
        if (!buddy) buddy = new CGameBuddy;
        buddy->ArchiveRecord(archive);
    }
}

void CGamePlayerProfileChunk_AccountSettings::SetSecret(CFastString& cipher, std::string_view plain)
{
    cipher = EncipherStoredString(plain);
}

CFastString CGamePlayerProfileChunk_AccountSettings::GetSecret(const CFastString& cipher)
{
    CFastString plain;
    DecipherStoredString(cipher, &plain);
    return plain;
}

bool CGamePlayerProfileChunk_AccountSettings::MatchesPassword(std::string_view password) const
{
    CFastString own = GetPassword();
    const bool matches = own == password;
    // The comparison is done first, because this overwrites the deciphered copy so that it does
    // not linger in memory.
    WipeText(own);
    return matches;
}

// Returns a text that names this computer and the user's folder. The local login depends on it, because players who
// copy whole installations to each other would otherwise have the same login.
static CFastString GetInstallation()
{
    static const CFastString s_Host = GetHostId();
    // Before the engine exists, or without a user folder, the second part is empty. The text, and
    // so the local login, then differs from the one computed later.
    const CSystemFids* const folder = CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetUserFolder() : nullptr;
    return s_Host + '\n' + (folder ? ToUtf8(folder->GetFullDirName()) : CFastString());
}

// Fixes the start of the login from the present nickname; later changes of the nickname do not
// alter it. A start that is not empty is also the sign that a local login exists, hence the
// fallback for names that yield nothing. Without a random suffix, LoginSuffixKey keeps the value
// it has.
void CGamePlayerProfileChunk_AccountSettings::MakeLocalLogin(bool hasRandomSuffix)
{
    constexpr size_t kLongestName = 16;
    Logins->LocalLoginStart = MakeLoginFromName(NickName).substr(0, kLongestName);
    if (Logins->LocalLoginStart.empty()) Logins->LocalLoginStart = "player";
    if (hasRandomSuffix) RandomBytes(Logins->LoginSuffixKey);
}

// Only the start and the key are stored; the ending is computed at each call, so it changes with
// the computer or the folder. Four bytes of the digest give eight hex digits: the start "anna" and
// the bytes 12 34 56 78 make "anna_12345678" before normalizing. The longest result is 16 + 1 + 8
// = 25 characters.
CFastString CGamePlayerProfileChunk_AccountSettings::GetLocalLogin()
{
    constexpr size_t kWordSize = 4;
    if (Logins->LocalLoginStart.empty()) MakeLocalLogin(true);
    const SSha256 digest = HmacSha256(Logins->LoginSuffixKey, GetInstallation());
    const CFastString word = BytesToHex({ reinterpret_cast<const char*>(digest.data()), kWordSize });
    return NormalizeLogin(Logins->LocalLoginStart + '_' + word, false);
}

// LocalLoginAtSignIn tells where the player signed in. If it differs from the local login of
// today, the profile was copied or moved, and OnlineLogin is not used until SetAccount runs here.
// An empty LocalLoginAtSignIn means that the place was not noted, and the account counts as valid.
CFastString CGamePlayerProfileChunk_AccountSettings::GetLogin()
{
    const CFastString local = GetLocalLogin();
    return HasOnlineAccount() && (Logins->LocalLoginAtSignIn.empty() || Logins->LocalLoginAtSignIn == local)
               ? OnlineLogin
               : local;
}

void CGamePlayerProfileChunk_AccountSettings::SetAccount(const CFastString& signedInLogin)
{
    OnlineLogin = signedInLogin;
    LoginValidated = true;
    // Ties the account to this computer, so that GetLogin returns it from now on.
    Logins->LocalLoginAtSignIn = GetLocalLogin();
    Logins->Add(signedInLogin);
}

void CGamePlayerProfileChunk_AccountSettings::NoteLogins()
{
    // An account whose place of sign-in was not noted is tied to the computer where this runs
    // first.
    if (HasOnlineAccount() && Logins->LocalLoginAtSignIn.empty()) Logins->LocalLoginAtSignIn = GetLocalLogin();
    for (const CFastString& login : { GetLocalLogin(), OnlineLogin }) Logins->Add(login);
}

void CGamePlayerProfileChunk_AccountSettings::AddLoginsOfOlderPrograms(const CFastString& fileName)
{
    // A local login means that this profile is already in the present form. This must therefore
    // run before GetLogin, NoteLogins, GetOwnLogins or IsOwnLogin, since each of them makes a
    // local login and would turn this call into a no-op.
    if (!Logins->LocalLoginStart.empty()) return;
    // older programs did not note whether the account knows the choice in ReceiveNews, so it counts as unsent
    Logins->UnsentChoices.ReceiveNews = true;
    for (const CFastString& login : { fileName, MakeLoginFromName(NickName) }) Logins->Add(login);
}

std::vector<CFastString> CGamePlayerProfileChunk_AccountSettings::GetOwnLogins()
{
    NoteLogins();
    // A copy, so that the login added below is not stored among the player's own.
    std::vector<CFastString> logins = Logins->Own;
    // Older programs made the login from the nickname. The player may have lost the profile of that time, but still
    // have maps whose author has that login.
    if (!HasOnlineAccount()) logins.push_back(MakeLoginFromName(NickName));
    return logins;
}

bool CGamePlayerProfileChunk_AccountSettings::IsOwnLogin(std::string_view login)
{
    constexpr std::string_view kFormerEnd = "_127.0.0.1"; // the ending of logins without an account in older programs
    if (login.ends_with(kFormerEnd)) login.remove_suffix(kFormerEnd.size());
    const std::vector<CFastString> logins = GetOwnLogins();
    return std::ranges::any_of(logins, [&](const CFastString& own) { return EqualsNoCase(own, login); });
}

void CGamePlayerProfileChunk_AccountSettings::SetNickName(const CFastStringInt& name)
{
    NickName = name;
    NormalizePlayerName(NickName);
}

// Adds to what is already unsent: a call for the news choice alone does not clear an unsent
// nickname. The time set here is what HasChangesToSend compares with the account's date.
void CGamePlayerProfileChunk_AccountSettings::MarkUnsent(bool hasNickName, bool hasReceiveNews)
{
    Logins->UnsentChoices.NickName |= hasNickName;
    Logins->UnsentChoices.ReceiveNews |= hasReceiveNews;
    SetPackedTimeLocalNow(LastProfileChangeLocalTime);
}

void CGamePlayerProfileChunk_AccountSettings::MarkAccountSynchronized(const SPackedDateTime& accountChangeDate)
{
    Logins->UnsentChoices.NickName = Logins->UnsentChoices.ReceiveNews = false;
    Logins->AccountChangeDate = LastProfileChangeLocalTime = accountChangeDate;
    Logins->SentChangeDate = {};
    // Comes last, because AccountChangeDate has to keep the date in UTC while only the profile's
    // own field becomes local time.
    PackedTimeUtcToLocal(LastProfileChangeLocalTime);
}

// Returns true if the player's changes are still to be sent to the account, which was last changed at
// `accountChangeDate`. If the account was changed on another computer in the meantime, the later change wins.
bool CGamePlayerProfileChunk_AccountSettings::HasChangesToSend(const SPackedDateTime& accountChangeDate) const
{
    if (!Logins->UnsentChoices.NickName && !Logins->UnsentChoices.ReceiveNews) return false;
    const auto isIt = [&](const SPackedDateTime& known) {
        // A zero date means that none is known, and must not count as equal to an account date
        // that is zero, too.
        return !IsPackedTimeZero(known) && ComparePackedTimes(known, accountChangeDate) == 0;
    };
    // The account still has a date known from here, so nobody else has changed it, and the clocks
    // need not be compared.
    if (isIt(Logins->AccountChangeDate) || isIt(Logins->SentChangeDate)) return true;
    SPackedDateTime own = LastProfileChangeLocalTime;
    // Without this, a change at 12:00:05.700 would count as later than an account date of
    // 12:00:05. With equal dates the account wins.
    own.Millisecond = 0;
    PackedTimeLocalToUtc(own);
    return ComparePackedTimes(own, accountChangeDate) > 0;
}

// Keeps three fields in step: OnlinePath and LeagueSteps are derived from the league, so
// "World|Europe" gives the steps "World" and "Europe". Null clears the path.
void CGamePlayerProfileChunk_AccountSettings::SetLeague(CGameLeague* league)
{
    League = league;
    OnlinePath = league ? league->GetPathAndName() : CFastStringInt();
    const std::vector<CFastStringInt> steps = Split(OnlinePath, u"|", false);
    LeagueSteps.assign(steps.begin(), steps.end());
}

void CGamePlayerProfileChunk_AccountSettings::AddQuenzars(s64 amount)
{
    constexpr s64 kMax = 0xFFFFFFFF;
    // The amount is limited first, so that the 64-bit sum cannot overflow. With 100 in the
    // account, adding -250 gives -150, which becomes 0.
    OnlineQuenzars = u32(std::clamp<s64>(s64(OnlineQuenzars) + std::clamp(amount, -kMax, kMax), 0, kMax));
}

CGamePlayerProfileChunk_AccountSettings::SAuthorIdentity CGamePlayerProfileChunk_AccountSettings::GetAuthorIdentity()
{
    return { GetLogin(), NickName, League ? League->GetPathAndName() : u"World" };
}

CGameBuddy* CGamePlayerProfileChunk_AccountSettings::FindBuddy(std::string_view login) const
{
    const auto found =
        std::ranges::find_if(m_Buddies, [&](const auto& buddy) { return EqualsNoCase(buddy->Login, login); });
    return found == m_Buddies.end() ? nullptr : found->Get();
}

// The reference stays valid when m_Buddies grows, because the vector holds references to the
// buddies and not the buddies themselves.
CGameBuddy& CGamePlayerProfileChunk_AccountSettings::FindOrAddBuddy(const CFastString& login)
{
    if (CGameBuddy* const known = FindBuddy(login)) return *known;
    CGameBuddy& buddy = *m_Buddies.emplace_back(new CGameBuddy);
    buddy.Login = login;
    return buddy;
}

bool CGamePlayerProfileChunk_AccountSettings::RemoveBuddy(std::string_view login)
{
    return std::erase_if(m_Buddies, [&](const auto& buddy) { return EqualsNoCase(buddy->Login, login); }) != 0;
}

// Clears IsUsed on every friend, then sets it on those in `list`. Each call starts anew, so the
// whole list must come in one call before DeleteUnusedBuddies.
void CGamePlayerProfileChunk_AccountSettings::AddOrUpdateBuddies(const TiXmlElement& list)
{
    constexpr size_t kMax = 10000;
    std::unordered_map<CFastString, CGameBuddy*> known;
    for (const auto& buddy : m_Buddies) {
        buddy->IsUsed = false;
        // If two friends have the same normalized login, the first one is kept here. The second
        // stays unused and goes with DeleteUnusedBuddies.
        known.try_emplace(NormalizeLogin(buddy->Login, false), buddy.Get());
    }
    for (auto* entry = list.FirstChildElement("i"); entry; entry = entry->NextSiblingElement("i")) {
        const CFastString login = NormalizeLogin(XmlReadElementText(entry->FirstChildElement("l")), false);
        // Once 10000 friends are reached, entries still update known friends but add no new ones.
        if (login.empty() || (m_Buddies.size() >= kMax && !known.contains(login))) continue;
        // A new login gets a null entry in the map. The reference lets the new buddy be entered
        // there, so a repeated login in the list updates it instead of adding another.
        CGameBuddy*& buddy = known[login];
        if (!buddy) {
            buddy = m_Buddies.emplace_back(new CGameBuddy).Get();
            buddy->Login = login;
        }
        buddy->ReadFromXml(*entry);
        buddy->IsUsed = true;
    }
}

void CGamePlayerProfileChunk_AccountSettings::DeleteUnusedBuddies()
{
    std::erase_if(m_Buddies, [](const auto& buddy) { return !buddy->IsUsed; });
}
