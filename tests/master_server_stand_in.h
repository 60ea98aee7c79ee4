#pragma once

#include "system/crypto/rsa_key.h"
#include "tests/web_server.h"

#include <map>

// Returns an RSA signature of `data`: the SHA-1 digest of `data`, with the name of this kind of digest before it,
// encrypted with the private key.
std::string SignSha1(const CRsaKey& key, const std::string& data);

class TiXmlElement;

// A map that a test can change while the thread of a server reads it. Each change locks `mutex`, and so must the server
// while it reads. The test needs no lock to read, because nobody else changes the map.
template <class T> class CGuardedMap : public std::map<std::string, T> {
    using CMap = std::map<std::string, T>;
    struct SPlace {
        CGuardedMap& Map;
        const std::string& Name;

        const T& operator=(T value) const
        {
            const std::lock_guard lock(Map.m_Mutex);
            return Map.insert_or_assign(Name, std::move(value)).first->second;
        }
    };

public:
    explicit CGuardedMap(std::mutex& mutex) : m_Mutex(mutex) {}

    SPlace operator[](const std::string& name) { return { *this, name }; }
    void operator=(CMap values)
    {
        const std::lock_guard lock(m_Mutex);
        this->swap(values);
    }
    void erase(const std::string& name)
    {
        const std::lock_guard lock(m_Mutex);
        CMap::erase(name);
    }
    void clear() { *this = CMap(); }

private:
    std::mutex& m_Mutex;
};

// A web server that answers as the game's master server would. If a test sets no answer to a request, the server gives
// its usual answer to this request, or an error if there is none.
class CStandInMasterServer {
public:
    enum EMischief { None, Silence, Closes, Status500, NoXml, OtherName };

    CStandInMasterServer();

    struct SReceivedRequest {
        std::string Name, Body;     // one "request" element
        std::string Login, Session; // login and session of the player who has sent the request
        std::vector<std::string> Attachments;
    };
    std::vector<SReceivedRequest> TakeRequests();
    std::vector<std::string> TakeRequestNames();

    // Answers to requests, by the names of the requests. A test sets them before the requests are sent. An answer is
    // "<c>...</c>" or "<e>...</e>", perhaps with attachments behind it.
    CGuardedMap<std::string> Answers{ m_Mutex };
    CGuardedMap<EMischief> Mischief{ m_Mutex };
    // what the server has for downloads, by the path of the address, such as "/a.zip"
    CGuardedMap<std::string> Files{ m_Mutex };
    const CRsaKey* Key = nullptr; // the key signs a player's login, so that other players let this player in

private:
    std::string Answer(const std::string& request);
    std::string AnswerPost(const std::string& body);
    std::string SignLogin(const TiXmlElement& request) const;

    std::mutex m_Mutex;
    std::vector<SReceivedRequest> m_Requests;

public:
    CScriptedWebServer Web; // the web server must be the last member, because its thread uses all others
};
