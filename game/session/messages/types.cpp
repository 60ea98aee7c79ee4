/*
 * Builds the table of message types that a game session uses: the basic ones of the network layer,
 * file transfer, and the game's own. Each row ties a class to the function that creates it, its
 * type number and its flags.
 */
#include "game/session/messages/types.h"

#include "game/session/messages/admin_form.h"
#include "game/session/messages/buddy_form.h"
#include "game/session/messages/call_vote_form.h"
#include "game/session/messages/ctn_form.h"
#include "game/session/messages/playground_form.h"
#include "game/session/messages/playground_sync_form.h"
#include "game/session/messages/time_sync_form.h"
#include "game/session/messages/tunnel_form.h"
#include "net/transfer/form.h"

// Stands here because the class has only a header.
MW_CLASS_TABLE(CGameNetFormTimeSync) = {
    .ClassId = 0x03069000,
};

std::span<const SNetFormType> GetGameFormTypes()
{
    // Filled by the first call and kept until the program ends. The returned span only points into
    // this vector, so callers may hold on to it.
    static const std::vector<SNetFormType> s_Types = [] {
        std::vector<SNetFormType> types(kNetBasicFormTypes.begin(), kNetBasicFormTypes.end());
        // Rows with six values leave IsPackable at its default. The type numbers are written out
        // and have a gap at 8, so the position of a row does not give its number.
        types.push_back(kNetFileTransferType);
        // columns: Class, Create, TypeNumber, HasChecksum, IsSequenced, IsSplittable, IsPackable
        types.insert(
            types.end(),
            {
                { &CGameNetFormBuddy::ClassInfo, MwNew<CGameNetFormBuddy>, 5, true, true, false },
                { &CGameNetFormAdmin::ClassInfo, MwNew<CGameNetFormAdmin>, 6, true, true, false, true },
                { &CGameNetFormTimeSync::ClassInfo, MwNew<CGameNetFormTimeSync>, 7, true, true, false },
                { &CGameNetFormCallVote::ClassInfo, MwNew<CGameNetFormCallVote>, 9, true, true, false, true },
                { &CGameNetFormTunnel::ClassInfo, MwNew<CGameNetFormTunnel>, 10, true, true, false, true },
                { &CGameNetFormPlaygroundSync::ClassInfo, MwNew<CGameNetFormPlaygroundSync>, 11, true, true, false },
                { &CGameNetFormPlayground::ClassInfo, MwNew<CGameNetFormPlayground>, 12, true, true, false, true },
                { &CGameCtnNetForm::ClassInfo, MwNew<CGameCtnNetForm>, 13, true, true, false, true },
            });
        return types;
    }();
    return s_Types;
}
