#pragma once

#include "tests/web_server.h"

// Answers `request` like a home router that agrees to forward any port. Tests pass this function to a
// CScriptedWebServer. The answer to each GET request is the description of the router.
inline std::string AnswerAsRouter(const std::string& request)
{
    constexpr const char* kDescription =
        "<?xml version=\"1.0\"?><root xmlns=\"urn:schemas-upnp-org:device-1-0\"><device><deviceType>"
        "urn:schemas-upnp-org:device:InternetGatewayDevice:1</deviceType><serviceList><service><serviceType>"
        "urn:schemas-upnp-org:service:WANIPConnection:1</serviceType><controlURL>/control</controlURL>"
        "</service></serviceList></device></root>";
    if (request.starts_with("GET")) return WebAnswer("200 OK", kDescription);
    const bool isAdded = request.find("#AddPortMapping") != request.npos;
    return WebAnswer("200 OK", isAdded ? "<s:Envelope><s:Body><u:AddPortMappingResponse/></s:Body></s:Envelope>"
                                       : "<s:Envelope><s:Body><u:DeletePortMappingResponse/></s:Body></s:Envelope>");
}
