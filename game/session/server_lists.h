#pragma once

#include "core/text/text.h"
#include "platform/sockets.h"

#include <unordered_set>

class CClassicArchive;
class CSystemFid;

// Logins, each once, in the order in which they came.
class CGameLoginList {
public:
    bool Add(const CFastString& login); // false: it is there
    bool Remove(const CFastString& login);
    bool Has(const CFastString& login) const;
    void Clear();
    const std::vector<CFastString>& Get() const { return m_Logins; }

private:
    std::vector<CFastString> m_Logins; // in lower case
    std::unordered_set<CFastString> m_Known;
};

// One that outlives the program, in a file that its users write too.
class CGameLoginFile : public CGameLoginList {
public:
    CGameLoginFile(const char* kind, const char* remark) : Kind(kind), Remark(remark) {}

    CFastString ToXml() const;
    enum EResult { Damaged, NoList, Read };
    EResult AddFromXml(const CFastString& text, CFastString* error = nullptr);

    // An empty name is the usual one, or that of the last file to save. The list stays as it was when a file cannot be
    // read.
    bool Load(const CFastStringInt& fileName, CFastString* error);
    bool Save(const CFastStringInt& fileName, CFastString* error);
    // From one start of the program to the next. Another program of the same folder changes its own logins.
    void LoadUsual();
    void SaveUsual(); // while it is in use, unless that would destroy what could not be read
    // That of another file, and what has changed since it was loaded: neither file is written over by that.
    void ArchiveOther(CClassicArchive& archive);

private:
    bool IsUsual() const;
    CSystemFid* FindFile(const CFastStringInt& name) const; // below the user's folder; null elsewhere

    CFastString GetTitle() const { return Kind + CFastString(" list"); }
    CFastStringInt GetUsualName() const { return WidenLatin1(Kind) + u"list.txt"; }

    const char *const Kind, *const Remark;
    CFastStringInt FileName = GetUsualName();
    CGameLoginList m_Stored; // what this program knows of the usual file
    bool m_IsReadable = true;
};

// Whom a server lets in, or does not hear.
struct SGameServerLists {
    CGameLoginFile Black{ "black", "format:" };
    CGameLoginFile Guests{ "guest", "format" };
    CGameLoginList Ignored; // in the chat

    struct SBan {
        SSockAddr Address;
        CFastString ComputerName, Login;
    };
    std::vector<SBan> Banned;
    bool IsLoginBanned(const CFastString& login) const;
    bool IsAddressBanned(const SSockAddr& address, const CFastString& computerName) const;
    bool RemoveBan(const CFastString& login);
};
