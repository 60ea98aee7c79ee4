#pragma once

#include "core/text/text.h"

// What a player answered to a page, or to a layer of his interface.
struct SPlayerPageAnswer {
    CFastString PageId;
    u8 AnswerSerial = 0; // of the page as it was last sent
    u8 AckSerial = 0;    // of the page that he answered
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
    // Among the pages, which are first, then among the layers. One that is created goes to the pages when inFirst says
    // so; it tells where the answer was.
    SPlayerPageAnswer* FindPageAnswer(std::string_view pageId, bool create = false, bool* inFirst = nullptr);
    void RemovePageAnswer(std::string_view pageId);

    CFastString Current; // the page that was answered last; empty: none
    std::vector<SPlayerPageAnswer> Pages, Layers;
};
