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
    // Searches the pages, and then the layers. With `create`, an answer that is missing is added to the pages if
    // `isPage` is null or points to true, else to the layers. If the answer is found, `isPage` becomes true for a
    // page.
    SPlayerPageAnswer* FindPageAnswer(std::string_view pageId, bool create = false, bool* isPage = nullptr);
    void RemovePageAnswer(std::string_view pageId);

    // the page, sent by a server tool, that the player answered last; empty if there is none
    CFastString LastAnsweredPageId;
    std::vector<SPlayerPageAnswer> Pages, Layers;
};
