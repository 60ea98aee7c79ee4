#pragma once

#include "system/engine.h"
#include "tests/temporary_folder.h"

// A file tree of its own, in a temporary folder: "app/GameData" is the data folder, and "user" is the user's folder.
class CInstallation {
public:
    CInstallation() { Restart(); }

    // Makes the file tree anew, as if the program had been started again: no file is loaded yet.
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
