/*
 * Checks the class registry of this engine against a table of ids, names and parents. For each row
 * it looks up the class info, then asks the engine for an object and compares the object's own id.
 * Rows marked as not created must give null instead.
 */
#include "hms/engine.h"

#include "core/class_registry.h"
#include "core/log.h"

#include <gtest/gtest.h>

TEST(HmsEngine, CreatesItsClassesById)
{
    const struct {
        u32 Id;
        // Rows that name no parent expect CMwNod.
        std::string_view Name, Parent = "CMwNod";
        // False for the classes of which the engine creates no object, such as CHmsViewport.
        bool IsCreated = true;
    } classes[] = {
        { 0x06001000, "CHmsCamera", "CHmsPoc" },
        { 0x06002000, "CHmsCorpus", "CHmsZoneElem" },
        { 0x06003000, "CHmsItem" },
        { 0x06004000, "CHmsZone" },
        { 0x06006000, "CHmsPortal" },
        { 0x06007000, "CHmsPoc", "CHmsZoneElem" },
        { 0x06008000, "CHmsZoneElem" },
        { 0x06009000, "CHmsZoneOverlay", "CHmsZone" },
        { 0x0600A000, "CHmsListener", "CHmsPoc" },
        { 0x0600C000, "CHmsLight", "CHmsPoc" },
        { 0x0600D000, "CHmsSoundSource", "CHmsPoc" },
        { 0x0600E000, "CHmsPortalProperty" },
        { 0x0600F000, "CHmsCorpusLight", "CHmsZoneElem" },
        { 0x06010000, "CHmsViewport", "CMwNod", false },
        { 0x06011000, "CHmsPrecalcRender" },
        { 0x06012000, "CHmsShadowGroup" },
        { 0x06016000, "CHmsMgrVisDyna", "CMwNod", false },
        { 0x06017000, "CHmsFogPlane", "CHmsZoneElem" },
        { 0x06018000, "CHmsPicker" },
        { 0x0601D000, "CHmsConfig" },
        { 0x06020000, "CHmsItemShadow" },
        { 0x06021000, "CHmsLightMap" },
        { 0x06022000, "CHmsLightMapCache" },
        { 0x06023000, "CHmsLightMapMood" },
        { 0x06024000, "CHmsLightMapAlloc" },
        { 0x06025000, "CHmsCorpus2d", "CHmsCorpus" },
        { 0x06026000, "CHmsAmbientOcc" },
        { 0x06027000, "CHmsLightProbeGrid" },
        { 0x06028000, "CHmsLightMapCacheSH" },
        { 0x06029000, "CHmsDynaZone", "CMwNod", false },
        { 0x0602A000, "CHmsCollZone", "CMwNod", false },
        { 0x0602B000, "CHmsLightMapParam" },
        { 0x0602C000, "CHmsLightArray" },
        { 0x0602D000, "CHmsDecalArray" },
        { 0x0602E000, "CHmsLightProbePartition", "CMwNod", false },
        { 0x0602F000, "CHmsMgrVisEnvMap", "CMwNod", false },
        { 0x06030000, "CHmsLightMapCacheSmallTest", "CMwNod", false },
        { 0x06032000, "CHmsMgrVisDynaDecal2d", "CMwNod", false },
    };
    const CLogCapture quiet;
    const CHmsEngine engine;
    for (const auto& [id, name, parent, isCreated] : classes) {
        const CMwClassInfo* info = GetClassInfoById(id);
        // Stops the test if the id is unknown, because the next checks read through info.
        ASSERT_TRUE(info) << name;
        EXPECT_EQ(info->Name, name);
        EXPECT_EQ(info->ParentInfo->Name, parent);
        const CMwNodRef<CMwNod> nod = engine.CreateByClassId(id);
        // An id of 0 stands for a null object, so one comparison covers both kinds of row.
        EXPECT_EQ(nod ? nod->GetClassId() : 0, isCreated ? id : 0) << name;
    }
    // The table skips this id. CreateByClassId also returns null for an id that RemapLegacyClassId
    // changes, even if the class it leads to can be created.
    EXPECT_FALSE(engine.CreateByClassId(0x06005000));
}
