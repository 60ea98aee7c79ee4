#pragma once

#include "motion/managed.h"
#include "motion/weather/timer_loop.h"
#include "motion/weather/weather_look.h"

#include <optional>

enum class EMotionClearMode : u32 { Fixed, Fog };
template <> inline constexpr SMwEnum EnumOf<EMotionClearMode> = { "EClearMode", { "Fixed", "Fog" } };

// The time of day and the weather of a zone. The clock works in any scene, but sky, lights, fog and materials only
// follow it in a scene that a renderer shows.
class CMotionManagerWeathers : public CMotionManager {
    MW_CLASS(CMotionManagerWeathers, CMotionManager)

    void AddManaged(CMotionManaged& motion) override;
    void RemoveManaged(CMotionManaged& motion) override;
    bool HasManaged() const override { return !m_Motions.empty(); }
    void SetZone(CHmsZone* zone) override;

    void UpdateFrame(); // calls UpdateNow if the clock runs, the sky is not shown yet, or the player changed the fog
    void UpdateNow();
    const std::optional<SMotionWeatherLook>& GetLastLook() const { return m_LastLook; }
    GmColor GetClearColor() const
    {
        return ClearMode == EMotionClearMode::Fog && m_LastLook ? m_LastLook->Fog.Color : ClearColor;
    }

    float GetTimeRemapped() const { return m_LastLook ? m_LastLook->Time.TimeRemapped : 0; }
    void SetTimeRemapped(float time, bool restartClock); // without `restartClock`, the clock stands still from then on
    CMotionTimerLoop* GetTimer() const { return m_Timer.Get(); }

    // SetCurrentWeather() and SelectWeather() return false if the weather cannot be shown at present. But
    // SelectWeather() always returns true for the weather that is already the current one.
    bool SetCurrentWeather(u32 index);
    bool SelectWeather(const CFuncWeather* weather);
    void ApplyCurrentWeather();

    void SetSiteLatitude(float degrees);
    const CMwNodRef<CFuncDayTime>& GetFuncDayTime() const { return FuncDayTime; }
    void SetFuncDayTime(CFuncDayTime* sharedDayTime);
    // Sets BitmapSpecularDir. Changes nothing if the image of `bitmap` is no CPlugFileGen of a directional kind.
    void SetBitmapSpecularDir(CPlugBitmap* bitmap);
    void SetCloudSolids(CFuncCloudsSolids* solidsForFirstWeather);
    bool SaveInModelFid();
    // shows the current weather anew after a tool has changed it
    void OnWatchedNodEvent(const SEvent& event, CMwNod& weather) override;

    CFastBuffer<CMwNodRef<CFuncWeather>> FuncWeathers;
    CMwNodRef<CPlugBitmap> BitmapWaterFog;
    CMwNodRef<CPlugFxLightning> FxLightning; // the lightning of the clouds
    EMotionClearMode ClearMode = EMotionClearMode::Fixed;
    GmColor ClearColor;
    float SunMoonIntensity = 1;
    bool EnableUpdate = true, EnableStars = true;

private:
    static constexpr u32 kNoWeather = 0xFFFFFFFF;

    CFuncWeather* GetWeather(u32 index) const;
    SMotionSky* GetSky() const { return Scene ? Scene->GetMotionSky() : nullptr; }
    bool IsShown() const;
    void Update();
    void ShowSky(CFuncWeather& weather);
    void HideSky();
    void ShowLights(const SMotionWeatherLook& look);
    void ShowStars(const CFuncWeather& weather);
    void NotifyMotion(CMotionManaged& motion);
    void WriteTimeRemapped(float time) { SetTimeRemapped(time, m_Timer->IsRunning()); }

    float SiteLatitude = 48;
    CMwNodRef<CFuncDayTime> FuncDayTime;
    CMwNodRef<CPlugBitmap> BitmapSpecularDir;

    const CMwNodRef<CMotionTimerLoop> m_Timer = new CMotionTimerLoop(CMotionTimerLoop::kOwnRate);
    CMwNodLink<CHmsZone> m_Zone;
    std::vector<CMotionManaged*> m_Motions;
    u32 m_Current = kNoWeather;
    bool m_IsSkyShown = false; // the sky shows the current weather
    std::optional<SMotionWeatherLook> m_LastLook;
};
