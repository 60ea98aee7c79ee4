#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/id.h"
#include "core/members/member_path.h"
#include "script/execution_context.h"

enum class EWeather : u32 { Sunny, Rainy };
template <> inline constexpr SMwEnum EnumOf<EWeather> = { "Weather", { "Sunny", "Rainy" } };

// What scripts are tried on: members of the kinds they know, one that they may not see and one that they may not write.
class CTestScripted : public CMwNod {
    MW_CLASS(CTestScripted, CMwNod)

    CMwId* GetIdPtr() override { return &Id; }
    SScriptTraitsSet* GetScriptTraits() override { return &Traits; }

    void Reset() { Speed = 0; }
    EMwParamResult Save();
    EMwParamResult PartCreate(CTestScripted*& part, const CMwId& name); // up to 3
    bool Describe(CFastStringInt& text, CFastBuffer<s32>& numbers, CTestScripted*& part) const;
    s32 Measure(const CFastStringInt& text, const GmVec3& pos, bool& isLong) const;
    bool Has(CTestScripted* part) const;
    CFastBuffer<CFastStringInt> Joined(const CFastBuffer<CFastStringInt>& texts, const CFastBuffer<s32>& numbers) const;

    SScriptTraitsSet Traits;
    CMwId Id;
    u32 Speed = 0; // up to 100
    s32 Height = 0;
    float Weight = 0;
    bool IsOpen = false;
    EWeather Weather = EWeather::Sunny;
    GmVec3 Pos;
    GmInt3 Cell;
    CFastString Login;
    CFastStringInt Title;
    u32 Secret = 7;
    u32 Now = 12;
    CMwNodRef<CTestScripted> Next;
    CMwNodRef<CMwNod> Other;
    CFastBuffer<CMwNodRef<CTestScripted>> Parts, Fixed;
    CFastBuffer<float> Weights;
    CFastBuffer<EWeather> Forecast; // scripts know lists of neither enumerations nor colours
    GmColor Color;
};
template <> inline constexpr u32 ClassIdOf<CTestScripted> = 0x01FFC000;

// The messages of a text for that class, one per line.
CFastString ScriptMessages(std::string_view text, SScriptCompilationParams params = { ClassIdOf<CTestScripted> });

// The log of the script, and the error that it stops with. A script that pauses runs again at once, up to 1000 times.
struct SScriptResult {
    CFastString Log, Error;
};
SScriptResult RunScript(std::string_view text, CMwNod* thisObject = nullptr, SScriptCompilationParams params = {});

// The same text with a pause after each statement. It has no ';' before an "else".
CFastString WithPauses(std::string_view text);
