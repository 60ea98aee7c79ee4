#include "game/hud/ui_layer.h"
#include "game/hud/ui_values.h"
#include "game/players/avatar.h"
#include "game/session/handshake.h"
#include "game/session/messages/admin_form.h"
#include "game/session/messages/buddy_form.h"
#include "game/session/messages/call_vote_form.h"
#include "game/session/messages/ctn_form.h"
#include "game/session/messages/playground_form.h"
#include "game/session/messages/playground_sync_form.h"
#include "game/session/messages/time_sync_form.h"
#include "game/session/messages/tunnel_form.h"
#include "game/session/messages/types.h"
#include "game/session/play/chat.h"
#include "game/session/receiving.h"
#include "game/session/rounds/forms.h"
#include "game/session/sending.h"
#include "game/session/tools/bills.h"
#include "game/session/tools/kept_settings.h"
#include "net/form/sessions.h"
#include "net/form/timed.h"
#include "net/transfer/form.h"
#include "system/packs/pack_manager.h"
#include "tests/fixtures.h"
#include "tests/net_machines.h"
#include "tests/sources.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

namespace {

CScriptSettings MakeScriptSettings()
{
    const CMwNodRef<CScriptSetting> setting(new CScriptSetting);
    setting->Value.Type = setting->DefaultValue.Type = EScriptType::Integer;
    return { setting };
}

// Fill gives a message of each kind whatever it needs to write all of its fields. The fields themselves may be empty.

template <class T> void Fill(T&) {}

void Fill(CNetFormQuerrySessions& form) { form.GameID = form.GameVersion = "Game"; }
void Fill(CNetFormEnumSessions& form) { form.Info->GameID = form.Info->GameVersion = "Game"; }
void Fill(CGameNetFormBuddy& form) { form.ReceiverLogin = "ann"; }
void Fill(CGameNetFormTunnel& form) { form.Salt = 1; }
void Fill(CGameNetFormPlaygroundSync& form) { form.Records.resize(form.s_RecordSize + form.kRecordHeader); }

void Fill(CNetFormConnectionAdmin& form)
{
    const auto request = std::make_shared<SGameRequestData>();
    request->Client.GameID = request->Client.GameVersion = "Game";
    request->Login = "ann";
    request->NetVersion = "1";
    request->ExeBuild = "2012-12-20";
    form.Request = request;
    const auto answer = std::make_shared<SGameAnswerData>();
    answer->ExeBuild = request->ExeBuild;
    form.Answer = answer;
    form.Challenge = std::make_shared<SGameSignatureChallenge>();
    form.Response = std::make_shared<SGameResponseData>();
}

void Fill(CGameNetFormCallVote& form)
{
    form.Command = "NextMap";
    form.MapList.resize(1);
    form.ServerScriptSettings = MakeScriptSettings();
}

void Fill(CGameNetFormPlayground& form)
{
    form.Answered.Answer = "OK";
    form.Answered.Entries = { { "Name", u"Ann" } };
    form.Results.push_back({ .Login = "ann" });
}

void Fill(CGameNetFormAdmin& form)
{
    CClassicArchive archive(form.Payload, CClassicArchive::Writes);
    CGamePlayerInfo player;
    player.Avatar = new CGameAvatar;
    switch (form.Kind) {
    case CGameNetFormAdmin::ServerInfo:
        DoFields(archive, ConvertServerInfoLevel(u8(EServerInfoUpdate::All)));
        return CGameCtnNetServerInfo().ArchiveState(archive, EServerInfoUpdate::All);
    case CGameNetFormAdmin::PlayerInfos:
        DoFields(archive, u8(7), u8(kPlayerAll));
        player.NetArchive(archive, kPlayerAll);
        return DoFields(archive, u8(CGameNetFormAdmin::kNoMore));
    case CGameNetFormAdmin::PlayerLeft:
        return DoFields(archive, u8(7));
    case CGameNetFormAdmin::Message:
        return DoFields(archive, CFastString(), CFastStringInt());
    // Fields of the same type differ, so that the table shows if two change places.
    case CGameNetFormAdmin::Chat:
        return SGameChatLine{ .Text = u"Hi", .Sender = 1, .Target = 2, .Audience = 3, .Style = 4 }.Archive(archive);
    case CGameNetFormAdmin::Bill:
        return SGameNetBill{ .Id = 1, .Payer = "ann", .Payee = "bob", .Cost = 2, .TransactionId = 3 }.Archive(archive);
    case CGameNetFormAdmin::BillAnswer:
        return DoFields(archive, u32(), u32(), u32());
    case CGameNetFormAdmin::IdRange:
        return DoFields(archive, u8(), u8());
    case CGameNetFormAdmin::Play:
    case CGameNetFormAdmin::IdRangeRequest:
        return;
    }
}

void Fill(CGameCtnNetForm& form)
{
    CClassicArchive archive(form.Payload, CClassicArchive::Writes);
    const auto writePack = [&] {
        CMwNodRef<CSystemPackDesc> none;
        CSystemPackManager::ArchivePackDescRef(archive, &none, false);
    };
    switch (form.Kind) {
    case CGameCtnNetForm::MapRequest:
        return DoFields(archive, CMwId("Map"));
    case CGameCtnNetForm::MapFile:
        return DoFields(archive, CMwId("Map"), u32());
    case CGameCtnNetForm::SeatRequest:
        return DoFields(archive, u32(), SMd5());
    case CGameCtnNetForm::SeatAnswer:
    case CGameCtnNetForm::RefereeAnswer:
        return DoFields(archive, u8(), u8());
    case CGameCtnNetForm::RefereeLeft:
        return DoFields(archive, u8());
    case CGameCtnNetForm::ValidationSeed:
        return DoFields(archive, u32());
    // Fields: bits such as kHasOnlyNextMapChanged, the numbers of files that are listed for the current and for the
    // next map, then the name and other data of the next map.
    case CGameCtnNetForm::MapResources:
        DoFields(archive, u8(), u16(), u16(), CFastStringInt(), SGameCtnIdentifier(), SGameCtnIdentifier(), u64());
        writePack();
        return DoFields(archive, SSha256());
    case CGameCtnNetForm::DecorationChecksum:
        return DoFields(archive, CMwId("Day"), CMwId("Sea"), SSha256());
    case CGameCtnNetForm::RefereeRequest:
        return DoFields(archive, SMd5());
    case CGameCtnNetForm::ForcedMods:
        DoFields(archive, u32(), u32(1), CFastString("Sea"));
        return writePack();
    case CGameCtnNetForm::Notice:
        return DoFields(archive, u8(1), u8(), CFastString(), CFastString(), CFastString());
    case CGameCtnNetForm::ForcedMusic:
        DoFields(archive, u32());
        return writePack();
    case CGameCtnNetForm::PlayerSetting:
        return DoFields(archive, u16(1), u32());
    // Fields: whether only the data of the next map is new, the vehicle of the current map and the number of its skins,
    // then the same two for the next map.
    case CGameCtnNetForm::Vehicles:
        return DoFields(archive, u8(), SGameCtnIdentifier(), u8(), SGameCtnIdentifier(), u8());
    }
}

// Returns the name of an enumeration's value as the compiler knows it, so that the test finds new kinds of messages by
// itself.
template <auto Value> std::string GetNameOf()
{
    // The text ends in "[Value = CGameNetFormAdmin::Chat]", or in "[Value = (...EKind)33]" if 33 has no name.
    const std::string text = __PRETTY_FUNCTION__;
    return text.substr(text.rfind(' ') + 1, text.size() - text.rfind(' ') - 2);
}
template <class E, class F, size_t... I> void ForEachValue(F take, std::index_sequence<I...>)
{
    const auto takeNamed = [&](E value, const std::string& name) {
        if (name[0] != '(') take(value, name);
    };
    (takeNamed(E(I), GetNameOf<E(I)>()), ...);
}

class MessageForms : public testing::Test {
protected:
    MessageForms()
    {
        std::ifstream lines(Table);
        for (std::string name, form; lines >> name && std::getline(lines >> std::ws, form);) m_Known[name] = form;
        InstallGameHandshake();
        CGameNetFormPlaygroundSync::s_RecordSize = 1;
        CClassicArchive::s_WritesSampleElements = true;
    }
    ~MessageForms() override
    {
        CGameNetFormPlaygroundSync::s_RecordSize = 0;
        CClassicArchive::s_WritesSampleElements = false;
    }

    // Checks that `archive` can still read the bytes that programs in use send, and that it writes the same ones.
    template <class F> void Check(const std::string& name, F archive)
    {
        CClassicBufferMemory buffer;
        CClassicArchive writer(buffer, CClassicArchive::Writes);
        archive(writer);
        const std::string& known = m_Known[name];
        EXPECT_TRUE(known.empty() || IsRead(archive, Hex(known)))
            << name << " is refused as programs in use send it, and they refuse ours. " << kHowToGrow;
        Compare(name, buffer.Bytes);
    }
    void Compare(const std::string& name, const std::vector<u8>& bytes)
    {
        std::string form = ToHex(bytes);
        if (form.ends_with(' ')) form.pop_back();
        m_File << name << ' ' << form << '\n';
        const std::string known = std::exchange(m_Known[name], "");
        EXPECT_EQ(known, form) << name
                               << (known.empty()
                                       ? " is new: "
                                       : " has another form than in programs in use. " + kHowToGrow + " Then: ")
                               << "cp " << Made << ' ' << Table;
    }

    template <class T> void CheckForm(const std::string& name, T& form)
    {
        Fill(form);
        m_Classes.insert(&T::ClassInfo);
        Check(name, [&](CClassicArchive& archive) {
            form.Archive(archive);
            if (!archive.IsWriting) Receive(form);
        });
    }
    template <class T> void CheckForm()
    {
        T form;
        CheckForm(T::ClassInfo.Name, form);
    }
    template <class T, class E> void CheckKinds(E T::*kind)
    {
        ForEachValue<E>(
            [&](E value, const std::string& name) {
                if (name.ends_with("NoKind")) return;
                T form;
                form.*kind = value;
                CheckForm(name, form);
            },
            std::make_index_sequence<64>());
    }

    const fs::path Table = FindSources() / "tests/message_forms.txt",
                   Made = fs::read_symlink("/proc/self/exe").parent_path() / Table.filename();
    const std::string kHowToGrow = "doc/changes.md says how a message gets a new field.";

    // The messages of the table: their names, and their bytes as text. Compare empties the text of each message that
    // the game still sends. In the end, only messages that it no longer sends have a text.
    std::map<std::string, std::string> m_Known;
    std::set<const CMwClassInfo*> m_Classes;
    std::ofstream m_File{ Made };
    CNetMachine<> Guest{ "ann" };

private:
    // The content of some messages is only checked by the code that receives them. `Receive` runs this code for these
    // messages.
    void Receive(CNetNod&) {}
    void Receive(CGameNetFormAdmin& form)
    {
        if (form.Kind != form.ServerInfo && form.Kind != form.PlayerInfos) return;
        Guest.Do([&] { OnAdminFormReceived(*Guest, form, nullptr); });
        EXPECT_EQ(form.Payload.GetPosition(), form.Payload.GetSize());
    }
    void Receive(CGameCtnNetForm& form)
    {
        if (form.Kind != form.MapResources && form.Kind != form.Vehicles) return;
        Guest.Do([&] { OnCtnForm(*Guest, form); });
        EXPECT_EQ(form.Payload.GetPosition(), form.Payload.GetSize());
    }

    template <class F> static bool IsRead(F archive, std::vector<u8> bytes)
    {
        CClassicBufferMemory buffer(std::move(bytes));
        CClassicArchive reader(buffer, CClassicArchive::Reads);
        try {
            archive(reader);
        } catch (const CClassicBufferException&) {
            return false;
        }
        return buffer.GetPosition() == buffer.GetSize();
    }
};

} // namespace

// People who play together may have older and newer programs. A test that reads only what it has written itself does
// not notice a changed message. So this test compares the bytes of each message with those in a table, and writes a new
// table beside the test program.
TEST_F(MessageForms, EveryMessageIsSentAsByProgramsInUse)
{
    CheckForm<CNetFormQuerrySessions>();
    CheckForm<CNetFormEnumSessions>();
    CheckForm<CNetFormPing>();
    CheckKinds(&CNetFormConnectionAdmin::Type);
    CheckForm<CNetFormRpcCall>();
    CheckKinds(&CNetFileTransferForm::Kind);
    CheckKinds(&CGameNetFormBuddy::Kind);
    CheckKinds(&CGameNetFormAdmin::Kind);
    CheckForm<CGameNetFormTimeSync>();
    CheckKinds(&CGameNetFormCallVote::Kind);
    CheckForm<CGameNetFormTunnel>();
    CheckForm<CGameNetFormPlaygroundSync>();
    CheckKinds(&CGameNetFormPlayground::Kind);
    CheckKinds(&CGameCtnNetForm::Kind);
    for (const SNetFormType& type : GetGameFormTypes())
        EXPECT_TRUE(m_Classes.contains(type.Class)) << type.Class->Name << " belongs in here, too";

    // Values that several messages contain.
    Check("SGameUIValues", [](CClassicArchive& archive) {
        SNetFormCursor fields(archive);
        SGameUIValues values;
        ArchiveUIValues(fields, values);
    });
    Check("CGamePlaygroundUILayer", [](CClassicArchive& archive) {
        SNetFormCursor fields(archive);
        CGamePlaygroundUILayer(1).NetArchive(fields);
    });
    Check("CGameCtnNetServerInfo", [](CClassicArchive& archive) {
        CGameCtnNetServerInfo server;
        server.SetNames("host", "Title");
        server.UpdateServerMode(true);
        server.WritesDetails = true;
        server.ScriptSettings = MakeScriptSettings();
        server.Archive(archive);
    });

    // Compares the settings of a server, too, because the file that keeps them holds the same bytes, though encrypted.
    // BeginEditingServerSettings copies the current settings into `FormerValues`.
    Guest.Do([&] {
        Guest->GetCtnServerInfo().SetServerName(u"Server");
        Guest->GetCtnServerInfo().ScriptSettings = MakeScriptSettings();
        BeginEditingServerSettings(*Guest);
    });
    for (const auto& [method, value] : Guest->Kept->FormerValues) Compare(method, value);

    for (const auto& [name, form] : m_Known)
        EXPECT_EQ(form, "") << name << " is not sent any more. If that is meant: cp " << Made << ' ' << Table;
}
