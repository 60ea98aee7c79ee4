#pragma once

#include "core/id.h"
#include "core/nod.h"
#include "core/text/text.h"

// Script blocks of old files. They are read so that the files load, but they never run, and their content is not saved.
class CMwCmdBlock : public CMwNod {
    MW_CLASS(CMwCmdBlock, CMwNod)
};

class CMwCmdBlockMain : public CMwCmdBlock {
    MW_CLASS(CMwCmdBlockMain, CMwCmdBlock)

    CMwId* GetIdPtr() override { return &Id; }

    CMwId Id;
    CFastString ScriptText;
    CMwNodRef<CMwNod> ThisClass;
    u32 TargetClassId = 0;
};
