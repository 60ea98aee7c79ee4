#pragma once

#include "core/text/text.h"

// A player's answer to a page, or to a layer of the interface; empty until the player has answered.
struct SPlayerPageAnswer {
    CFastString PageId;
    u8 AnswerSerial = 0; // the number that the page had when a server tool last sent it; 0 for layers
    u8 AckSerial = 0;    // the number of the page that the player has answered
    CFastString Answer = {};
    struct SEntry {
        CFastString Name;
        CFastStringInt Value;
    };
    static constexpr u32 kMaxEntries = 10;
    std::vector<SEntry> Entries = {};
};

class SPlayerPageAnswers {
public:
    // Returns the answer to a page or layer, or null if there is none. With `create`, adds a missing answer to Layers
    // if `isPage` points to false, or else to Pages. If the answer was there before, `isPage` tells whether it is in
    // Pages.
    SPlayerPageAnswer* FindPageAnswer(std::string_view pageId, bool create = false, bool* isPage = nullptr);
    void RemovePageAnswer(std::string_view pageId);

    // the page, sent by a server tool, that the player answered last; empty if there is none
    CFastString LastAnsweredPageId;
    std::vector<SPlayerPageAnswer> Pages, Layers;
};
