#pragma once

#include "core/commands/cmd_container.h"

// Holds the commands that run as long as the program.
class CGameProcess : public CMwCmdContainer {
    MW_CLASS(CGameProcess, CMwCmdContainer)
};
