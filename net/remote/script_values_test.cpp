/*
 * Checks the conversions between script values and XML-RPC by compiling or running small scripts
 * and comparing the result as shortened XML. Shown makes that text from a converted value and
 * falls back to the fault, so success and failure are compared as plain strings.
 */
#include "net/remote/script_values.h"

#include "core/text/format.h"
#include "net/remote/rpc_value.h"
#include "tests/scripts.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

CFastString FaultOf(const CRpcEnv& env) { return env.IsFault() ? Format("%d %s", env.Code(), env.Text()) : ""; }

// Returns the converted value as XML with shorter tags. If there is none, returns the fault, or nothing for a value
// that XML-RPC does not know.
template <class F> CFastString Shown(F&& convert)
{
    CRpcEnv env;
    const CRpcValue value(convert(env));
    if (!value) return FaultOf(env);
    const CRpcBlock block(xmlrpc_mem_block_new(env, 0));
    xmlrpc_serialize_value(env, block.get(), value.get());
    CFastString text = ToText(block);
    static constexpr std::pair<const char*, const char*> kTags[] = {
        { "\r\n", "" },       { "<value>", "" },    { "</value>", "" },  { "<data>", "" },    { "</data>", "" },
        { "<member>", "" },   { "</member>", " " }, { "<name>", "" },    { "</name>", ":" },  { "<struct>", "{ " },
        { "</struct>", "}" }, { "<array>", "[" },   { "</array>", "]" }, { "<string>", "'" }, { "</string>", "'" },
    };
    // Tags that are not listed, such as those of integers, reals and booleans, stay and show the
    // type. Texts cannot be mistaken for tags, because the library writes their < as an entity.
    for (const auto& [tag, shorter] : kTags) Replace(text, tag, shorter, 0, kReplaceAll);
    return text;
}

} // namespace

TEST(RemoteScriptValues, SettingsAreDescribedReadAndSet)
{
    SScriptCompilationLog log;
    // One setting of each supported type. The order matters, because the test later changes Title
    // and Speed by the indices 1 and 2.
    const auto script = CompileScript(
        "#Setting TimeLimit 600 as \"Time\"\n#Setting Title \"é\"\n#Setting Speed 10.\n#Setting Fast False\n", {},
        &log);
    ASSERT_TRUE(script) << log.GetText();
    CScriptSettings settings = script->Settings;
    const auto describe = [&](xmlrpc_env* env) { return ScriptSettingsDescToXmlRpc(env, settings); };
    const auto read = [&](xmlrpc_env* env) { return ScriptSettingsToXmlRpc(env, settings); };
    const auto apply = [&](auto... values) {
        // A fresh environment for each call, so the fault of one does not spoil the next.
        CRpcEnv env;
        const CRpcValue built(xmlrpc_build_value(env, values...));
        ApplyScriptSettingValues(env, settings, built.get());
        return FaultOf(env);
    };
    EXPECT_EQ(Shown(describe), "[{ Name:'TimeLimit' Desc:'Time' Type:'int' Default:'600' }"
                               "{ Name:'Title' Desc:'' Type:'string' Default:'é' }"
                               "{ Name:'Speed' Desc:'' Type:'double' Default:'10.0' }"
                               "{ Name:'Fast' Desc:'' Type:'boolean' Default:'False' }]");

    EXPECT_EQ(apply("{s:i}", "TimeLimit", 300), "");
    EXPECT_EQ(apply("{s:s,s:d,s:b}", "Title", "ü", "Speed", 0.5, "Fast", 1), "");
    EXPECT_EQ(apply("{s:d}", "TimeLimit", 300.), "-1000 Wrong setting type.");
    EXPECT_EQ(apply("{s:i}", "Timelimit", 1), "-1000 Unknown setting.");
    // TimeLimit comes first and could be read, but it is not applied, as the 300 read below shows.
    EXPECT_EQ(apply("{s:i,s:()}", "TimeLimit", 1, "Title"), "-1000 Unsupported type.");
    // 1e39 would be infinite as a 32-bit real.
    EXPECT_EQ(apply("{s:d}", "Speed", 1e39), "-1000 Unsupported type.");
    // An integer instead of a struct. The text of this fault is the library's, so just its
    // presence is checked.
    EXPECT_NE(apply("i", 1), "");
    EXPECT_EQ(Shown(read), "{ TimeLimit:<i4>300</i4> Title:'ü' Speed:<double>0.5</double> Fast:<boolean>1</boolean> }");

    // Neither the control character nor the lone surrogate may stand in XML. A single U+FFFD
    // remains of the two.
    settings[1]->SetText(u"a\u0001\xD800<");
    EXPECT_NE(Shown(read).find(" Title:'a\uFFFD&lt;' "), CFastString::npos);
    settings[2]->SetReal(HUGE_VALF);
    EXPECT_EQ(Shown(read).find("Speed"), CFastString::npos);
    // A setting without a type refuses the whole list, unlike the infinite real, which just leaves
    // out its own setting.
    settings.push_back(new CScriptSetting);
    EXPECT_EQ(Shown(describe), "-1000 Unsupported type.");
    EXPECT_EQ(Shown(read), "-1000 Unsupported type.");
}

TEST(RemoteScriptValues, ArraysKeepTheirKeys)
{
    const CMwNodRef<CTestScripted> nod = new CTestScripted;
    const SScriptResult result = RunScript("declare Boolean[Text] K for This = [\"a\" => True];"
                                           "declare Integer[][] L for This = [[1, 2], [3]]; declare Vec2 V for This;",
                                           nod.Get());
    ASSERT_EQ(result.Error, "");
    const auto shown = [&](const char* name) {
        const CScriptTraitStorage::SVariable& variable = *nod->Traits.Local.Find(name);
        return Shown([&](xmlrpc_env* env) { return ScriptValueToXmlRpc(env, *variable.Type, variable.Value); });
    };
    EXPECT_EQ(shown("K"), "[{ Key:'a' Value:<boolean>1</boolean> }]");
    EXPECT_EQ(shown("L"), "[[<i4>1</i4><i4>2</i4>][<i4>3</i4>]]");
    // Vec2 has no counterpart in XML-RPC, so there is neither a value nor a fault.
    EXPECT_EQ(shown("V"), "");
}
