#pragma once

#include "core/archive.h"

#include <bit>

// Members that are bit fields of a structure. Files hold the whole structure as one number. If a value that is set
// through the class table is too large for its bit field, the field's limit is stored. A class that must react when a
// member is set in this way declares OnBitFieldSet().

template <class Word> void DoBits(CClassicArchive& archive, Word* word)
{
    static_assert(sizeof(Word) == 4 || sizeof(Word) == 2);
    using Number = std::conditional_t<sizeof(Word) == 4, u32, u16>;
    Number number = std::bit_cast<Number>(*word);
    if constexpr (sizeof(Word) == 4)
        archive.DoNat32(&number);
    else
        archive.DoNat16(&number);
    *word = std::bit_cast<Word>(number);
}

// clang-format off
#define BITS_TYPE(name, word) decltype(decltype(Self::word)::name)
#define BITS_GET(name, word, kind) \
    .Get = {[](CMwNod& nod, SMwParamValue& out) { out.Store(static_cast<Self&>(nod).word.name); }, kind}
#define BITS_SET(name, word, kind) \
    .Set = {[](CMwNod& nod, const void* value) { \
        const auto wanted = *static_cast<const BITS_TYPE(name, word)*>(value); \
        auto limit = BITS_TYPE(name, word)(~0u); \
        Self& self = static_cast<Self&>(nod); \
        self.word.name = wanted; \
        if (self.word.name != wanted) self.word.name = limit; \
        [](auto& object) { if constexpr (requires { object.OnBitFieldSet(); }) object.OnBitFieldSet(); }(self); \
    }, kind}

#define BITS(name, word) VALUE(BITS_TYPE(name, word), name, \
    BITS_GET(name, word, ParamKind<BITS_TYPE(name, word)>), BITS_SET(name, word, ParamKind<BITS_TYPE(name, word)>))
#define BITS_READ(name, word) VALUE(BITS_TYPE(name, word), name, .Access = kRead, \
    BITS_GET(name, word, ParamKind<BITS_TYPE(name, word)>))
// A bit field whose number is the index of a name. The names are the last arguments.
#define BITS_CHOICE(name, word, ...) ROW(name, EMwParam::Enum, .Values = {__VA_ARGS__}, \
    BITS_GET(name, word, EMwParam::Enum), BITS_SET(name, word, EMwParam::Enum))
// clang-format on
