#pragma once

#include "platform/types.h"

#include <memory>
#include <string>
#include <vector>

// What a request may not do, for example because a stranger has named its address.
struct SWebRestrictions {
    bool NoCookies = false;         // does not use the cookies that other requests share
    bool NoOtherHost = false;       // a redirect to another host makes the request fail
    bool NoPostToOtherSite = false; // a redirect that would take a post to the host of another site makes it fail
    bool NoPrivateAddress = false;  // refuses private addresses (see IsPrivateHost), by whatever name
    // a host on the Internet may not redirect the request to a private address
    bool NoPrivateRedirect = false;
};

struct SWebRequest {
    enum EMethod { Get, Post, Head };

    std::string Url; // http or https
    EMethod Method = Get;
    std::string UserAgent;
    std::vector<std::string> Headers;
    std::string Body; // what a Post sends
    u32 RangeStart = 0;
    bool FollowsRedirects = true;
    std::string ProxyUser, ProxyPassword; // never told to the server
    SWebRestrictions Restrictions;
};

// A request on its way. It only goes on during PerformWebTransfers, and ends when this object is destroyed.
class CWebTransfer {
public:
    virtual ~CWebTransfer() = default;
    virtual std::string GetHeader(const char* name) const = 0; // returns a header of the final answer

    u32 HttpStatus = 0; // 0 until the headers of the final answer are complete
    std::string Received;
    bool HasEnded = false;
    u32 Error = 0;           // one of the error numbers that players and scripts know
    bool IsCutShort = false; // the server ended the answer before its announced end; Error is 0 then
    // Where the answer came from, if a redirect led to another host. Players see it, so it has no query, which could
    // repeat a player's session.
    std::string OtherHostUrl;
};

// Several transfers can go on at the same time; those to the same server share connections, except posts. The library
// behind these functions is loaded by the first call.
bool HasWebLibrary();
std::unique_ptr<CWebTransfer> StartWebTransfer(SWebRequest request);
void PerformWebTransfers(int waitMs = 0); // waits up to `waitMs` for something to arrive
void ForgetWebCookies();                  // called at sign-out: the next request may come from another player

// Returns true for "localhost", and for addresses that lead to no host on the Internet, such as 127.0.0.1 and
// 192.168.0.1. Also returns true for a name if there were requests to it, and all led to such addresses.
bool IsPrivateHost(const std::string& host);

u32 ParseWebDate(const std::string& text); // seconds since 1970; 0 if the text is no date
