#include "game/map/lists/replay_summary.h"

#include "core/archive_fields.h"

// Replay summaries come from two families of programs: one has the versions 4 to 9998, the other those from 10000 on.
void SGameCtnReplaySummary::DoFieldsOf(CClassicArchive& archive, bool hasLogin)
{
    constexpr u32 kFirst = 4, kFirstWithLogin = 6, kFirstWithTitle = 8, kNothing = 9999;
    DoFields(archive, ReplayFormat);
    if (ReplayFormat >= kFirst && ReplayFormat != kNothing) {
        DoFields(archive, Map, BestTime, PlayerNickname);
        if (ReplayFormat >= kFirstWithLogin && hasLogin)
            DoFields(archive, PlayerLogin);
        else
            PlayerLogin = ToLatin1(PlayerNickname);
    }
    if (ReplayFormat >= kFirstWithTitle) DoFields(archive, u8(1), TitleId);
}

bool SGameCtnReplaySummary::Read(CClassicBufferMemory& chunk)
{
    for (const bool hasLogin : { true, false }) // records of version 10000 exist with and without the login
        try {
            SGameCtnReplaySummary summary;
            chunk.SetPosition(0);
            CClassicArchive archive(chunk, CClassicArchive::Reads);
            summary.DoFieldsOf(archive, hasLogin);
            if (summary.ReplayFormat == 10000 && chunk.GetPosition() != chunk.GetSize()) continue;
            *this = std::move(summary);
            return true;
        } catch (const CClassicBufferException&) {
            continue;
        }
    return false;
}
