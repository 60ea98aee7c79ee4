#pragma once

#include "motion/weather/manager_weathers.h"
#include "scene/environment/mgr_weather.h"
#include "scene/scene3d.h"

// Holds the managers that a scene needs for its weather. The destructor releases them.
class CWeatherManagers {
public:
    explicit CWeatherManagers(CScene3d& scene)
        : m_Scene(&scene), m_Weathers(scene.GetMotionManager(ClassIdOf<CMotionManagerWeathers>)),
          m_Manager(scene.CreateManager(ClassIdOf<CSceneMgrWeather>))
    {
    }
    CWeatherManagers(const CWeatherManagers&) = delete;
    ~CWeatherManagers()
    {
        m_Scene->DeleteManager(ClassIdOf<CSceneMgrWeather>);
        if (m_Weathers) m_Scene->ReleaseMotionManager(ClassIdOf<CMotionManagerWeathers>);
    }

    CScene3d& GetScene() const { return *m_Scene; }
    CMotionManagerWeathers* GetWeathers() const { return static_cast<CMotionManagerWeathers*>(m_Weathers.Get()); }
    CSceneMgrWeather& GetManager() const { return static_cast<CSceneMgrWeather&>(*m_Manager); }

private:
    const CMwNodRef<CScene3d> m_Scene;
    const CMwNodRef<CMotionManager> m_Weathers; // null in a scene that excludes this manager
    const CMwNodRef<CSceneManager> m_Manager;
};
