#pragma once

#include "core/text/text.h"
#include "platform/sockets.h"

#include <unordered_set>

class CClassicArchive;
class CSystemFid;

// A set of logins. They stay in the order in which they came, until one is removed.
class CGameLoginList {
public:
    bool Add(const CFastString& login); // returns false if the login is there already
    bool Remove(const CFastString& login);
    bool Has(const CFastString& login) const;
    void Clear();
    const std::vector<CFastString>& Get() const { return m_Logins; }

private:
    std::vector<CFastString> m_Logins; // in lower case
    std::unordered_set<CFastString> m_Known;
};

// A list of logins that is stored in a file. Users may edit the file, too.
class CGameLoginFile : public CGameLoginList {
public:
    CGameLoginFile(const char* kind, const char* remark) : Kind(kind), Remark(remark) {}

    CFastString ToXml() const;
    enum EResult { Damaged, NoList, Read };
    EResult AddFromXml(const CFastString& text, CFastString* error = nullptr);

    // With an empty name, Load takes the usual file, and Save the last one that was loaded. If a file cannot be read,
    // the list stays as it was. But an empty list takes those players of the usual file who stand before the damage.
    bool Load(const CFastStringInt& fileName, CFastString* error);
    bool Save(const CFastStringInt& fileName, CFastString* error);
    // LoadDefault and SaveDefault keep the list from one start of the program to the next. Another program may use the
    // same file, so only the changes that this one has made are written.
    void LoadDefault();
    void SaveDefault(); // does nothing if another list is in use, or if the file could not be read
    // Reads or writes this list as a part of the server's kept settings, if it came from another file than the usual
    // one: first the name of that file, then the logins. SaveDefault does not save such a list, but the settings keep
    // its changes.
    void ArchiveUnlessDefault(CClassicArchive& archive);

private:
    bool IsDefault() const;
    // Finds a file in the folder Config, or by its full path in the user's folder. Returns null for all other places.
    CSystemFid* FindFile(const CFastStringInt& name) const;

    CFastString GetTitle() const { return Kind + CFastString(" list"); }
    CFastStringInt GetDefaultName() const { return WidenLatin1(Kind) + u"list.txt"; }

    const char *const Kind, *const Remark;
    CFastStringInt FileName = GetDefaultName();
    CGameLoginList m_Stored; // the list as this program last read it from the usual file, or saved it by SaveDefault
    bool m_IsReadable = true;
};

// The players whom a server accepts without a password, refuses, or ignores in the chat.
struct SGameServerLists {
    CGameLoginFile Black{ "black", "format:" };
    CGameLoginFile Guests{ "guest", "format" };
    CGameLoginList Ignored; // players whose chat lines and calls for a vote are ignored

    struct SBan {
        SSockAddr Address;
        CFastString ComputerName, Login;
    };
    std::vector<SBan> Banned;
    bool IsLoginBanned(const CFastString& login) const;
    bool IsAddressBanned(const SSockAddr& computerAddress, const CFastString& computerName) const;
    bool RemoveBan(const CFastString& login);
};
