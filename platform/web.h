#pragma once

#include "platform/types.h"

#include <memory>
#include <string>
#include <vector>

// What a request may not do that comes from somebody whom nobody knows.
struct SWebLimits {
    bool NoCookies = false;        // all others share theirs
    bool NoOtherHost = false;      // redirects stay on the server
    bool NoPrivateAddress = false; // this machine and its networks, whatever their names are
    bool NoWayInside = false;      // no public host leads to one of those
};

struct SWebRequest {
    enum EMethod { Get, Post, Head };

    std::string Url; // http or https
    EMethod Method = Get;
    std::string UserAgent;
    std::vector<std::string> Headers;
    std::string Body; // of a post
    u32 RangeStart = 0;
    bool FollowsRedirects = true;
    std::string ProxyUser, ProxyPassword; // never told to the server
    SWebLimits Limits;
};

// A request on its way. Nothing happens outside of PerformWebTransfers, and nothing more once it is destroyed.
class CWebTransfer {
public:
    virtual ~CWebTransfer() = default;
    virtual std::string GetHeader(const char* name) const = 0; // of the final answer

    u32 HttpStatus = 0; // 0 until the headers of the final answer are complete
    std::string Received;
    bool HasEnded = false;
    u32 Error = 0;                // in the numbers that players and scripts know
    bool IsShort = false;         // it broke off before the announced end
    bool IsFromOtherHost = false; // than the one that was asked: that led there
};

// Several go on at the same time; those to one server share their connections. The library behind them is loaded when
// it is first asked for.
bool IsWebAvailable();
std::unique_ptr<CWebTransfer> StartWebTransfer(SWebRequest request);
void PerformWebTransfers(int waitMs = 0); // as long as nothing comes
void ForgetWebCookies();                  // the next request comes from somebody else

// "localhost", or a number of this machine, its networks, or nobody's. Other names count once a request has led there.
bool IsPrivateHost(const std::string& host);

u32 ParseWebDate(const std::string& text); // seconds since 1970; 0 when it is none
