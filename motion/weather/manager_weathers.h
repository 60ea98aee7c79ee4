#pragma once

#include "motion/managed.h"
#include "motion/weather/timer_loop.h"
#include "motion/weather/weather_look.h"

#include <optional>

enum class EMotionClearMode : u32 { Fixed, Fog };
template <> inline constexpr SMwEnum EnumOf<EMotionClearMode> = { "EClearMode", { "Fixed", "Fog" } };

// The time of day and the weather of a zone. Its clock always works, but sky, lights, fog and materials follow only in
// a scene that a renderer shows. The renderer takes the rest from the look.
class CMotionManagerWeathers : public CMotionManager {
    MW_CLASS(CMotionManagerWeathers, CMotionManager)

    void AddManaged(CMotionManaged& motion) override;
    void RemoveManaged(CMotionManaged& motion) override;
    bool HasManaged() const override { return !m_Motions.empty(); }
    void SetZone(CHmsZone* zone) override;

    void UpdateFrame(); // updates while the clock runs, until the sky is shown, and when the player wants other fog
    void UpdateNow();
    const std::optional<SMotionWeatherLook>& GetLook() const { return m_Look; } // of the last update
    GmColor GetClearColor() const
    {
        return ClearMode == EMotionClearMode::Fog && m_Look ? m_Look->Fog.Color : ClearColor;
    }

    float GetTimeRemapped() const { return m_Look ? m_Look->Time.TimeRemapped : 0; }
    void SetTimeRemapped(float time, bool restart); // without `restart` the clock then stands
    CMotionTimerLoop* GetTimer() const { return m_Timer.Get(); }

    // Both return false if the weather cannot be shown, but SelectWeather() returns true if it is the current one.
    bool SetCurrentWeather(u32 index);
    bool SelectWeather(const CFuncWeather* weather);
    void ApplyCurrentWeather();

    void SetSiteLatitude(float degrees);
    const CMwNodRef<CFuncDayTime>& GetFuncDayTime() const { return FuncDayTime; }
    void SetFuncDayTime(CFuncDayTime* dayTime);
    void SetBitmapSpecularDir(CPlugBitmap* bitmap); // takes only one whose image is generated
    void SetCloudSolids(CFuncCloudsSolids* solids); // of the first weather
    bool SaveInModelFid();
    void OnWatchedNodEvent(const SEvent& event, CMwNod& weather) override; // a tool has changed a weather

    CFastBuffer<CMwNodRef<CFuncWeather>> FuncWeathers;
    CMwNodRef<CPlugBitmap> BitmapWaterFog;
    CMwNodRef<CPlugFxLightning> FxLightning; // for the clouds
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
    void TellMotion(CMotionManaged& motion);
    void WriteTimeRemapped(float time) { SetTimeRemapped(time, m_Timer->IsRunning()); }

    float SiteLatitude = 48;
    CMwNodRef<CFuncDayTime> FuncDayTime;
    CMwNodRef<CPlugBitmap> BitmapSpecularDir;

    const CMwNodRef<CMotionTimerLoop> m_Timer = new CMotionTimerLoop(CMotionTimerLoop::kOwnRate);
    CMwNodLink<CHmsZone> m_Zone;
    std::vector<CMotionManaged*> m_Motions;
    u32 m_Current = kNoWeather;
    bool m_IsSkyShown = false; // with the current weather
    std::optional<SMotionWeatherLook> m_Look;
};
