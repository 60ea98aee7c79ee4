/*
 * Fills one SNetXmppStanza from the next element of an XML stream. ReadStanzaIfBegun takes the
 * name and the attributes itself, then hands the children to the table kContent, whose entries
 * pass nested elements on to the three smaller tables. All of them write into the same flat
 * stanza.
 */
#include "net/chat/stanza.h"

#include "xml/reader.h"

static constexpr XmlBinding<SNetXmppStanza> kBind[] = { { "jid", XmlText<&SNetXmppStanza::BoundJid> } };

static constexpr XmlBinding<SNetXmppStanza> kQuery[] = {
    { "item",
      [](XmlReader& reader, SNetXmppStanza& stanza) {
          stanza.Items.push_back({ reader.GetAttribute("jid"), reader.GetAttribute("subscription") });
      } },
};

static constexpr XmlBinding<SNetXmppStanza> kMechanisms[] = {
    { "mechanism", [](XmlReader& reader, SNetXmppStanza& stanza) { stanza.Mechanisms.push_back(reader.ReadText()); } },
};

static constexpr XmlBinding<SNetXmppStanza> kContent[] = {
    { "body",
      [](XmlReader& reader, SNetXmppStanza& stanza) {
          stanza.Body = reader.ReadText();
          // Set even if the text is empty, so that an empty body can be told from a missing one.
          stanza.HasBody = true;
      } },
    { "show", XmlText<&SNetXmppStanza::Show> },
    { "status", XmlText<&SNetXmppStanza::Status> },
    { "bind", [](XmlReader& reader, SNetXmppStanza& stanza) { reader.Parse<SNetXmppStanza>(kBind, stanza); } },
    { "query",
      [](XmlReader& reader, SNetXmppStanza& stanza) {
          stanza.QueryNamespace = reader.GetAttribute("xmlns");
          reader.Parse<SNetXmppStanza>(kQuery, stanza);
      } },
    { "mechanisms",
      [](XmlReader& reader, SNetXmppStanza& stanza) { reader.Parse<SNetXmppStanza>(kMechanisms, stanza); } },
};

// Leaves `stanza` as it was if it returns false. The lists in it are appended to and not cleared,
// so each call needs a fresh stanza.
bool ReadStanzaIfBegun(XmlReader& reader, SNetXmppStanza* stanza)
{
    if (!reader.ReadElement()) return false;
    stanza->Name = reader.GetName();
    stanza->Id = reader.GetAttribute("id");
    stanza->From = reader.GetAttribute("from");
    stanza->Type = reader.GetAttribute("type");
    // The element `stream:stream` only ends with the session, so its contents are read one by one.
    if (stanza->Name != "stream:stream") reader.Parse<SNetXmppStanza>(kContent, *stanza);
    return true;
}
