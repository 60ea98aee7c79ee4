/*
 * Opens and closes ports on the local router through a UPnP library that is looked up while the
 * program runs, so a machine without it merely has no gateway. FindGateway and OpenGateway both
 * take the shared function table, let the library fill the Urls and Data of a new CGateway, and
 * hand the object out only on success. Later port mappings read these two fields, and the
 * destructor frees what the library put into Urls.
 */
#include "platform/gateway.h"

#include "platform/library.h"

#include <miniupnpc/miniupnpc.h>
#include <miniupnpc/upnpcommands.h>
#include <miniupnpc/upnperrors.h>

namespace {

struct SLibrary {
    decltype(&upnpDiscover) Discover;
    decltype(&freeUPNPDevlist) FreeDevices;
    decltype(&UPNP_GetValidIGD) GetValid;
    decltype(&UPNP_GetIGDFromUrl) GetFromUrl;
    decltype(&FreeUPNPUrls) FreeUrls;
    decltype(&UPNP_AddPortMapping) Add;
    decltype(&UPNP_DeletePortMapping) Remove;
};

// The first call loads the library and fills the table. Other threads that call meanwhile wait for
// it, and later calls reuse the outcome, even a failure. One absent function makes the result
// null, so callers need not test single pointers.
const SLibrary* GetLibrary()
{
    static SLibrary s_Functions = {};
    static const bool s_IsWhole = [] {
        CHostLibrary library("libminiupnpc.so.17");
        library.Find(s_Functions.Discover, "upnpDiscover");
        library.Find(s_Functions.FreeDevices, "freeUPNPDevlist");
        library.Find(s_Functions.GetValid, "UPNP_GetValidIGD");
        library.Find(s_Functions.GetFromUrl, "UPNP_GetIGDFromUrl");
        library.Find(s_Functions.FreeUrls, "FreeUPNPUrls");
        library.Find(s_Functions.Add, "UPNP_AddPortMapping");
        library.Find(s_Functions.Remove, "UPNP_DeletePortMapping");
        return library.IsWhole();
    }();
    return s_IsWhole ? &s_Functions : nullptr;
}

// Escapes a text for XML, because the library puts texts into its requests as they are.
std::string EscapeXml(const std::string& text)
{
    std::string out;
    // Looks at each character of the source once, so the ampersands that it adds are not escaped
    // again: "R&D" becomes "R&amp;D".
    for (const char c : text) {
        switch (c) {
        case '&':
            out += "&amp;";
            break;
        case '<':
            out += "&lt;";
            break;
        case '>':
            out += "&gt;";
            break;
        default:
            out += c;
        }
    }
    return out;
}

class CGateway : public CHostGateway {
public:
    explicit CGateway(const SLibrary& library) : m_Library(library) {}
    ~CGateway() override { m_Library.FreeUrls(&Urls); }

    bool AddPortMapping(const char* protocol, u16 port, const std::string& client, u16 clientPort,
                        const std::string& description) override
    {
        // The null pointer lets any remote host use the port, and "0" asks for a lease that does
        // not run out, so the mapping needs no renewal.
        return m_Library.Add(Urls.controlURL, Data.first.servicetype, std::to_string(port).c_str(),
                             std::to_string(clientPort).c_str(), client.c_str(), EscapeXml(description).c_str(),
                             protocol, nullptr, "0") == UPNPCOMMAND_SUCCESS;
    }
    bool RemovePortMapping(const char* protocol, u16 port) override
    {
        return m_Library.Remove(Urls.controlURL, Data.first.servicetype, std::to_string(port).c_str(), protocol,
                                nullptr) == UPNPCOMMAND_SUCCESS;
    }

    // Zeros until the library fills it, because the destructor also frees it after a search that
    // found nothing.
    UPNPUrls Urls = {};
    IGDdatas Data = {};

private:
    const SLibrary& m_Library;
};

} // namespace

bool HasGatewayLibrary() { return GetLibrary(); }

std::unique_ptr<CHostGateway> FindGateway()
{
    constexpr int kWait = 1000, kConnected = 1;
    const SLibrary* const library = GetLibrary();
    if (!library) return nullptr;
    int error = 0;
    UPNPDev* const devices = library->Discover(kWait, nullptr, nullptr, UPNP_LOCAL_PORT_ANY, 0, 2, &error);
    auto gateway = std::make_unique<CGateway>(*library);
    char ownAddress[64] = "";
    const int found =
        devices ? library->GetValid(devices, &gateway->Urls, &gateway->Data, ownAddress, sizeof ownAddress) : 0;
    library->FreeDevices(devices);
    // Other results than 1 include a gateway that is not connected. Urls may be filled even then,
    // and the destructor of the rejected object frees it.
    return found == kConnected ? std::move(gateway) : nullptr;
}

std::unique_ptr<CHostGateway> OpenGateway(const std::string& descriptionUrl)
{
    const SLibrary* const library = GetLibrary();
    if (!library) return nullptr;
    auto gateway = std::make_unique<CGateway>(*library);
    char ownAddress[64] = "";
    const bool isFound =
        library->GetFromUrl(descriptionUrl.c_str(), &gateway->Urls, &gateway->Data, ownAddress, sizeof ownAddress);
    return isFound ? std::move(gateway) : nullptr;
}
