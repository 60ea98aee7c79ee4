/*
 * Checks the variables of scripts from two sides: bytes that are loaded and saved again, and
 * scripts that run on a test object whose Traits point to storages. Where a script needs a
 * storage, the test sets the pointer before the run, because a null pointer means that the object
 * cannot have such variables.
 */
#include "core/text/format.h"
#include "script/traits/containers.h"
#include "tests/fixtures.h"
#include "tests/scripts.h"

#include <gtest/gtest.h>

// The bytes of an Integer "Best" = 5 and a list "T" with one text, "é".
constexpr const char* kSavedMetadata = R"(
    00 20 00 11  02 00 00 00  02 00 00 00
    04 00 00 00 42 65 73 74  02 00 00 00  05 00 00 00
    01 00 00 00 54  07 00 00 00  00 00 00 00  05 00 00 00  01 00 00 00  05 00 00 00 EF BB BF C3 A9
    01 DE CA FA)";

TEST(ScriptTraits, MetadataSavesWhatItLoads)
{
    CScriptTraitsMetadata traits;
    ASSERT_TRUE(Load(traits, kSavedMetadata));
    EXPECT_EQ(Member<u32>(traits, "MetadataTraitsCount"), 2u);
    // Best costs 4 for its type and 4 for its value. T costs 4 + 4 for its type, and its text is
    // not counted.
    EXPECT_EQ(traits.Storage.GetTotalCost(), 16u);
    EXPECT_EQ(ToHex(Save(traits)), ToHex(Hex(kSavedMetadata)));
    const char* const damaged[] = {
        // Two lists with 0x0FFFFFFF elements: of type Void in the first one, and integers in the second.
        "00 20 00 11  02 00 00 00  01 00 00 00  01 00 00 00 54  07 00 00 00  00 00 00 00  00 00 00 00  FF FF FF 0F  01 "
        "DE CA FA",
        "00 20 00 11  02 00 00 00  01 00 00 00  01 00 00 00 54  07 00 00 00  00 00 00 00  02 00 00 00  FF FF FF 0F  01 "
        "DE CA FA",
    };
    // The first list is refused because Void is not persistable as an element type. The second
    // would need 4 * 0x0FFFFFFF bytes, about 1 GB, while only the 4 bytes of the end mark are
    // left.
    for (const char* bytes : damaged) EXPECT_FALSE(Load(traits, bytes));
    CFastString nested = "00 20 00 11  02 00 00 00  01 00 00 00  01 00 00 00 54 ";
    // Each 7 opens another array whose key type comes next, so ArchiveType would call itself
    // 100,000 times. It throws once the depth passes 100.
    for (u32 i = 0; i < 100'000; ++i) nested += "07 00 00 00 ";
    EXPECT_FALSE(Load(traits, nested));
}

TEST(ScriptTraits, ScriptsDeclareThemForObjects)
{
    CMwNodRef<CTestScripted> nod = new CTestScripted;
    CScriptTraitsPersistent player;
    // The Limit must be set first, because GetContainer hands it to the storage at the time of the
    // call.
    player.Limit = 10240;
    nod->Traits.Persistent = &player.GetContainer("Game");
    const auto run = [&](const char* text) { return RunScript(text, nod.Get(), { .MetadataWritable = true }); };
    EXPECT_EQ(run("declare persistent Integer Best for This = 3; log(Best); Best += 1; declare N as M for This = [1];"
                  "M.add(2); M[0] = 5; log(M);")
                  .Log,
              "3\n[5, 2]\n");
    // The initial value 3 is ignored now that Best exists with 4 from the first run, and N still
    // has what was written to it under its other name M.
    EXPECT_EQ(run("declare persistent Integer Best for This = 3; log(Best); declare Integer[] N for This; log(N);").Log,
              "4\n[5, 2]\n");
    EXPECT_EQ(run("declare persistent Real Best for This;").Error,
              "[1, 38] A trait named Best already exists with a different type. Check that all declarations are "
              "consistent.");
    EXPECT_EQ(run("declare persistent Integer Best for Next;").Error,
              "[1, 41] Null object does not support declaration of attribute Best.");
    EXPECT_EQ(run("declare metadata Integer A for This;").Error,
              "[1, 36] The objects of type CTestScripted does not support declaration of attribute A.");
    // Nine doublings turn 8 characters into 4096. With its type, each text costs 4100, and Best
    // has taken 8: A and B bring the container to 8208, and C would bring it to 12308, over the
    // Limit of 10240.
    const SScriptResult full =
        run("declare T = \"01234567\"; for (I, 1, 9) { T = T ^ T; }"
            "declare persistent Text A for This = T; declare persistent Text B for This = T; log(1);"
            "declare persistent Text C for This = T;");
    EXPECT_EQ(full.Log, "1\n");
    EXPECT_TRUE(full.Error.ends_with("Persistent storage limit reached.")) << full.Error;
    EXPECT_EQ(ScriptMessages("declare Integer A; declare Integer A as B for This;"),
              "[1, 52] The variable A has already been declared in the same bloc.\n");
    EXPECT_EQ(ScriptMessages("declare netwrite Integer A for This;"),
              "[1, 37] This object does not support network write variables.\n");
    EXPECT_EQ(ScriptMessages("declare netread Integer A for This;"),
              "[1, 36] This object does not support network read variables.\n");
    EXPECT_EQ(ScriptMessages("declare metadata Integer A for This; A = 1;"),
              "[1, 44] Trying to set a read-only value\n");
}

// A variable that is declared "for This" needs a slot with a reference to the object This, which the function releases
// when it ends. If a number got this slot after the block of the declaration, the function would release the number as
// if it were a reference.
TEST(ScriptTraits, DeclarationsEndWithTheirBlock)
{
    CMwNodRef<CTestScripted> nod = new CTestScripted;
    const SScriptResult result =
        RunScript("Void Count() { declare Integer N for This; N += 1; log(N); }"
                  "main() { Count(); Count(); if (True) { declare Real R for This; } declare I = 12345; log(I); }",
                  nod.Get());
    EXPECT_EQ(result.Log + result.Error, "1\n2\n12345\n");
}

// Other scripts and other players may change the type of a variable at any time.
TEST(ScriptTraits, VariableMayChangeItsTypeWhileAScriptRuns)
{
    const struct {
        const char *Declaration, *Log, *Error;
    } cases[] = {
        { "declare persistent Text[] A for This;", "[]\n",
          "[1, 59] Variable A has been undefined since its declaration" },
        // A read-only variable with a value of another type reads as its default.
        { "declare metadata Text[] A for This;", "[]\n[]\n", "" },
    };
    for (const auto& [declaration, text, error] : cases) {
        SCOPED_TRACE(declaration);
        CMwNodRef<CTestScripted> nod = new CTestScripted;
        CScriptTraitStorage storage;
        nod->Traits.Persistent = nod->Traits.Metadata = &storage;
        SScriptCompilationLog log;
        const auto script = CompileScript(CFastString(declaration) + " log(A); yield; log(A);",
                                          { .ContextClassId = ClassIdOf<CTestScripted> }, &log);
        ASSERT_TRUE(script) << log.GetText();
        CScriptExecutionContext context(*script, nod.Get());
        context.Execute(0);
        CScriptTypes types;
        // Set replaces the Text[] of the script with an Integer while the script waits at its
        // yield. The type comes from a table of the test, and the storage imports it.
        storage.Set("A", *types.Get(EScriptType::Integer), { .Integer = 5 });
        context.Execute(1);
        EXPECT_EQ(ToUtf8(context.TakeLog()), text);
        EXPECT_EQ(ToUtf8(context.GetErrorText()), error);
    }
}

// An array that holds another one twice takes the room of two copies. After 40 such steps it is too large to be stored.
TEST(ScriptTraits, NestedArraysCountWithAllTheirElements)
{
    CMwNodRef<CTestScripted> nod = new CTestScripted;
    CScriptTraitStorage storage(10240);
    nod->Traits.Persistent = &storage;
    // The type of A40 has 41 pairs of brackets and costs only 41 * 4 + 4 = 168, far below the
    // Limit, since elements are not counted. It is the 2^40 copies of A0 in a full copy that must
    // stop the script.
    CFastString text = "declare A0 = [1];", type = "Integer[]";
    for (u32 i = 1; i <= 40; ++i) {
        text += Format("declare A%u = [A%u, A%u];", i, i - 1, i - 1);
        type += "[]";
    }
    const SScriptResult result = RunScript(text + "declare persistent " + type + " T for This = A40;", nod.Get());
    EXPECT_NE(result.Error.find("too many ressources"), CFastString::npos) << result.Error;
}

TEST(ScriptTraits, ReadingAStoredNanStopsTheScript)
{
    CMwNodRef<CTestScripted> nod = new CTestScripted;
    CScriptTraitsMetadata metadata;
    nod->Traits.Metadata = &metadata.Storage;
    // The element 00 00 C0 7F is a NaN. Loading accepts it, because ArchiveValue does not check
    // reals; the error comes when the script reads T[0], before Weight is assigned.
    ASSERT_TRUE(Load(metadata, "00 20 00 11  02 00 00 00  01 00 00 00  01 00 00 00 54  07 00 00 00  00 00 00 00  "
                               "03 00 00 00  01 00 00 00  00 00 C0 7F  01 DE CA FA"));
    EXPECT_TRUE(RunScript("declare metadata Real[] T for This; Weight = T[0];", nod.Get())
                    .Error.ends_with("Operation returned an invalid Real value."));
    EXPECT_EQ(nod->Weight, 0);
}

TEST(ScriptTraits, LoadedContainersObeyTheStorageLimit)
{
    CScriptTraitsPersistent saved, loaded;
    saved.GetContainer("Game");
    ASSERT_TRUE(Load(loaded, ToHex(Save(saved)).c_str()));
    // GetContainer passes on the Limit that is set when it is called, so setting it after loading
    // is early enough. A Vec2 costs 4 for its type and 8 for its value, and 12 is over 10.
    loaded.Limit = 10;
    CScriptTypes types;
    EXPECT_FALSE(loaded.GetContainer("Game").Set("A", *types.Get(EScriptType::Vec2), { .Reals = {} }));
}
