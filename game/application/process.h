#pragma once

#include "core/commands/cmd_container.h"

// What runs as long as the program.
class CGameProcess : public CMwCmdContainer {
    MW_CLASS(CGameProcess, CMwCmdContainer)
};
