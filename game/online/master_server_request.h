#pragma once

#include "core/nod_link.h"
#include "game/online/request_params.h"
#include "net/master/request.h"
#include "xml/fields.h"

class CGameMasterServer;
class CGameMasterServerRequest;

// The content of an answer, by the short names of its values. The attachments of the answer are in `Request`.
class CGameMasterAnswer : public CXmlShortNameChildFields {
public:
    CGameMasterAnswer(CGameMasterServer& server, const CGameMasterServerRequest& request, const TiXmlElement& content)
        : CXmlShortNameChildFields(content), Server(server), Request(request), Content(content)
    {
    }

    using FEntries = std::vector<const TiXmlElement*>;
    FEntries List(const char* name) const { return List(Content, name); }
    static FEntries List(const TiXmlElement& parent, const char* name);

    CGameMasterServer& Server;
    const CGameMasterServerRequest& Request;
    const TiXmlElement& Content;
};

// A request of the game to the master server, and the function that reads the answer. After that, either OnSucceeded or
// OnFailed is called, once; neither if the client shuts down before. ErrorCode and ErrorMessage tell why the request
// failed.
class CGameMasterServerRequest : public CNetMasterServerRequest {
    MW_CLASS(CGameMasterServerRequest, CNetMasterServerRequest)

    using FRead = std::function<void(const CGameMasterAnswer& answer)>;
    using FEnded = CMwNodCall<CGameMasterServerRequest&>;

    explicit CGameMasterServerRequest(CFastString name = {}, const CGameMasterServerRequestParams& params = {},
                                      FRead read = {});
    ~CGameMasterServerRequest() override;

    // Adds a list to the parameters. `describe` returns the values of an entry.
    template <class List, class F> void AddList(const char* name, const List& list, F describe)
    {
        TiXmlElement& parent = AddElement(name);
        for (const auto& each : list) AddEntry(parent, describe(each));
    }
    TiXmlElement& AddElement(const char* name);
    void Attach(CFastString bytes) { SubRequests[0].Attachments.push_back(std::move(bytes)); }

    void NotifyEnded();

    FRead Read;
    FEnded OnSucceeded, OnFailed;
    bool IsRunning = false, IsAnswered = false, IsTooLate = false;
    // how long to wait for the beginning of the answer, in ms; if this is 0, sending the request sets the usual time
    u32 TimeLeft = 0;

private:
    static void AddEntry(TiXmlElement& list, const CGameMasterServerRequestParams& values);

    TiXmlElement* m_Params = nullptr;
};

// A request that also holds its answer.
template <class T> class CGameMasterServerRequestFor : public CGameMasterServerRequest {
public:
    using FReadAnswer = void (*)(const CGameMasterAnswer& answer, T& value);

    CGameMasterServerRequestFor(CFastString name, const CGameMasterServerRequestParams& params, FReadAnswer read)
        : CGameMasterServerRequest(std::move(name), params,
                                   [this, read](const CGameMasterAnswer& answer) { read(answer, Answer); })
    {
    }

    T Answer = {};
};
