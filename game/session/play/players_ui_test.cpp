/*
 * Runs a host and a guest side by side and compares what their screens show. The script of a mode
 * must rule the UI before layers and values are set, since a later call of LetModeScriptRuleUI
 * drops them. After each change, `run` gives both machines frames in turn, so that the messages
 * can cross before anything is checked.
 */
#include "game/session/play/players_ui.h"

#include "tests/net_machines.h"

#include <gtest/gtest.h>

// What the host's script shows to all players is on both screens, until the script ends or the player leaves.
TEST(PlayersUIOnNetwork, AllPlayersSeeWhatTheScriptShows)
{
    CNetMachine<> host("host"), ann("ann");
    const auto run = [&] {
        for (int i = 0; i < 100; ++i) {
            host.Frame();
            ann.Frame();
        }
    };
    host.Host();
    ann.Join(host);
    run();
    host.Do([&] { LetModeScriptRuleUI(*host, true); });
    CGamePlaygroundUIConfigMgr& ui = *host->UIConfigMgr;
    CGamePlaygroundUILayer* layer = nullptr;
    EXPECT_EQ(ui.UILayerCreate(layer), 0);
    layer->SetPage("<label text='Go!'/>");
    ui.GetUIAll().AddLayer(layer);
    const u8 annsId = ann->LocalPlayer->GetPlayerId();
    CGamePlaygroundUIConfig* const anns = ui.FindUI(annsId);
    ASSERT_TRUE(anns);
    // Set for Ann alone, so the host's own status message has to stay empty, while the layer for
    // all players reaches both screens.
    anns->Set<&SGameUIValues::StatusMessage>(u"You are it");
    host.Do([&] { host->PlayersUI->SendNotice(annsId, { .Text = CFastStringInt(2000, u'é') }); });
    run();
    const auto seen = [](const CNetMachine<>& machine) -> const CGamePlaygroundUIConfig& {
        return machine->UIConfigMgr->GetLocalPlayerConfig();
    };
    for (const CNetMachine<>* machine : { &host, &ann }) {
        ASSERT_EQ(seen(*machine).GetLayers().size(), 1u);
        EXPECT_EQ(seen(*machine).GetLayers()[0]->GetPage(), "<label text='Go!'/>");
    }
    EXPECT_EQ(seen(host).GetValues().StatusMessage, u"");
    EXPECT_EQ(seen(ann).GetValues().StatusMessage, u"You are it");
    ASSERT_EQ(ann->UIConfigMgr->Notices.size(), 1u);
    // Each 'é' takes two bytes in UTF-8, so the 1024 bytes that SendNotice allows hold 512 of the
    // 2000.
    EXPECT_EQ(ann->UIConfigMgr->Notices[0].Text, CFastStringInt(512, u'é'));
    EXPECT_TRUE(host->UIConfigMgr->Notices.empty());

    host.Do([&] { LetModeScriptRuleUI(*host, true); }); // as when the script of the next mode begins
    run();
    for (const CNetMachine<>* machine : { &host, &ann }) EXPECT_TRUE(seen(*machine).GetLayers().empty());
    // The new mode starts from an empty screen, and a value set for all players must still reach a
    // guest who joined under the former mode.
    ui.GetUIAll().Set<&SGameUIValues::StatusMessage>(u"Again");
    run();
    EXPECT_EQ(seen(host).GetValues().StatusMessage, u"Again");
    EXPECT_EQ(seen(ann).GetValues().StatusMessage, u"Again");

    ann.Do([&] { LeaveServer(*ann); });
    run();
    EXPECT_EQ(seen(ann).GetValues().StatusMessage, u"");
    // The host drops the config of a player who leaves.
    EXPECT_FALSE(ui.FindUI(annsId));
}
