/*
 * Builds the XML of a request, reads lists out of answers, and reports once how a request has
 * ended. The constructor creates the `name` and `params` elements and hands the tree to
 * SubRequests. Further lists and elements are then added below `params` before the request is
 * sent.
 */
#include "game/online/master_server_request.h"

MW_CLASS_TABLE(CGameMasterServerRequest) = {
    .ClassId = 0x03026000,
};

// A missing list gives no entries, like an empty one. The pointers are only valid as long as the
// document that `parent` belongs to.
CGameMasterAnswer::FEntries CGameMasterAnswer::List(const TiXmlElement& parent, const char* name)
{
    FEntries entries;
    const TiXmlElement* const list = parent.FirstChildElement(name);
    for (auto* entry = list ? list->FirstChildElement("i") : nullptr; entry; entry = entry->NextSiblingElement("i"))
        entries.push_back(entry);
    return entries;
}

static TiXmlElement& AddChild(TiXmlElement& parent, const char* name)
{
    return *parent.LinkEndChild(new TiXmlElement(name))->ToElement();
}

static void AddValues(TiXmlElement& parent, const CGameMasterServerRequestParams& values)
{
    for (const auto& [name, value] : values) {
        TiXmlElement& element = AddChild(parent, name.c_str());
        if (!value.Text.empty()) element.LinkEndChild(new TiXmlText(value.Text));
    }
}

CGameMasterServerRequest::CGameMasterServerRequest(CFastString name, const CGameMasterServerRequestParams& params,
                                                   FRead read)
    : Read(std::move(read))
{
    Name = std::move(name);
    // Without a name, m_Params stays null and SubRequests stays empty, so AddElement and Attach
    // need a request that has a name.
    if (Name.empty()) return;
    auto element = std::make_unique<TiXmlElement>("request");
    AddChild(*element, "name").LinkEndChild(new TiXmlText(Name));
    // Points into the tree that SubRequests owns from now on. Moving the unique_ptr below leaves
    // the element where it is.
    m_Params = &AddChild(*element, "params");
    AddValues(*m_Params, params);
    SubRequests.push_back({ Name, std::move(element), {} });
}

// Overwrites passwords and validation codes, because other code gets this memory.
CGameMasterServerRequest::~CGameMasterServerRequest()
{
    for (const char* const secret : { "pw", "vc" }) {
        TiXmlElement* const element = m_Params ? m_Params->FirstChildElement(secret) : nullptr;
        if (TiXmlNode* const text = element ? element->FirstChild() : nullptr)
            text->SetValue(CFastString(text->ValueStr().size(), '0'));
    }
}

TiXmlElement& CGameMasterServerRequest::AddElement(const char* name) { return AddChild(*m_Params, name); }

void CGameMasterServerRequest::AddEntry(TiXmlElement& list, const CGameMasterServerRequestParams& values)
{
    AddValues(AddChild(list, "i"), values);
}

void CGameMasterServerRequest::NotifyEnded()
{
    // Both are emptied before the call, so that a handler can set new ones for sending the request
    // again.
    const FEnded succeeded = std::exchange(OnSucceeded, {}), failed = std::exchange(OnFailed, {});
    HasError() ? failed(*this) : succeeded(*this);
}
