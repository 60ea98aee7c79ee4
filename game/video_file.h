#pragma once

#include "core/nod_link.h"
#include "hms/view/video_output.h"

// A video that the renderer writes into the user's folder for screenshots. The destructor completes the file.
class CVideoFile {
public:
    // The name of the file is `name` with the first number that is free.
    CVideoFile(CHmsViewport* viewport, std::string_view name, SHmsNat2 size, u32 framesPerSecond, bool hasSound);
    CVideoFile(const CVideoFile&) = delete;
    ~CVideoFile();
    CVideoOutput* Get() const { return m_Viewport ? m_Output : nullptr; } // null if the file cannot be written

private:
    const CMwNodLink<CHmsViewport> m_Viewport;
    CVideoOutput* m_Output;
    CFastStringInt m_Name;
};
