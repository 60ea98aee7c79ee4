#pragma once

#include "system/engine.h"
#include "tests/temporary_folder.h"

// A file tree of its own: "app/GameData" is the data folder, "user" the user's.
class CInstallation {
public:
    CInstallation() { Restart(); }

    // Makes a new file tree, like a new process: nothing is loaded.
    void Restart()
    {
        m_Engine = std::make_unique<CSystemEngine>();
        m_Engine->CreateDrives({ Disk.Path + u"app\\Resource\\", Disk.Path + u"app\\", Disk.Path + u"user\\", u"" });
        m_Engine->SetDataFolder(u"GameData\\");
    }
    CSystemEngine* operator->() const { return m_Engine.get(); }

    CTemporaryFolder Disk;

private:
    std::unique_ptr<CSystemEngine> m_Engine;
};
