// The graphics manager: the one object through which shell, menus and loaders drive the graphics as a whole.
//
//   start-up        InitHardware, SetDisplayMode, SizeBufferPools, CreateDeviceObjects
//   mission start   SetLoadingImage, DrawLoadingProgress with rising values, CreateModules, RestoreModules,
//                   LoadModules, FreeLoadingImage. What takes long meanwhile calls RedrawLoadingProgress now and then
//   mission end     UnloadModules, then InvalidateModules and DestroyModules
//   exit            ReleaseDeviceObjects, ShutdownHardware
//
// It owns nothing of the modules, it runs their lists (modules.h). Without a device, as on a server, all but the
// first two steps do nothing. Main thread.
// Safe without a device.
// The game itself does not call GetModeLevel and gfxmgr_WritePresetReport.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct GImage;
struct GImageRecord;
struct VideoOptions;

enum VideoPreset { PRESET_PERFORMANCE = -1, PRESET_DEFAULT = 0, PRESET_QUALITY = 1 };

struct _GraphicsManagerStd {
    bool windowed = false;
    int width = 0, height = 0;   // of the display, pixels
    int aaMode = 0;              // in use; 0 off
    int requestedAaMode = 0;     // 0: as the settings say
    int desktopWidth = 0, desktopHeight = 0;

    bool InitHardware();      // false: the player has read why
    int ShutdownHardware();   // 0, or GHW_NOT_STARTED
    int ReleaseHardware();    // the same, before an error ends the program

    // Also tries the size without anti-aliasing, 1024 x 768 and the desktop's size. False: there is no device now.
    // Only at start-up: later changes of the mode are Ghw::ChangeMode's, which keeps what is loaded.
    bool SetDisplayMode(int newWidth, int newHeight);
    void PublishSize();   // tells everybody; also after Ghw::ChangeMode, as the options page does
    void UpdateAspect();
    void SizeBufferPools();
    void CreateDeviceObjects();
    void ReleaseDeviceObjects();
    void ReloadEffects();   // after the texture filter or the shader level (ApplyShaderLevel first) changed
    void ApplyShaderLevel();

    // Null records are left alone.
    VideoOptions* GetPresetOptions(VideoOptions* options, int preset);   // VideoPreset
    VideoOptions* GetRecommendedOptions(VideoOptions* options);          // the most that this machine should do
    int GetModeLevel(int offset);   // a display mode by quality: 1 is 640 x 480, 7 is 1280 x 1024

    void SetLoadingImage(const GImageRecord& picture);
    void FreeLoadingImage();
    void DrawLoadingImage();
    void DrawLoadingProgress(int value);   // 0 to 100
    void RedrawLoadingProgress();
    // Over the loading screen, until a key is pressed or some seconds have passed.
    void ShowLoadingErrors(const char* title, const std::vector<std::string>& lines);
    void ShowReloadScreen();   // stands until the next frame: the mission begins again

    // The first values are where the loading bar stands. The game neither keeps nor reloads: it ends all textures
    // between two missions.
    void CreateModules(int firstProgress);
    void RestoreModules(int firstProgress);
    void LoadModules(int firstProgress, bool reloadOnly);
    void DestroyModules();
    void InvalidateModules();
    void UnloadModules(bool keep);

    uint32_t loadLastTick = 0;    // milliseconds
    uint32_t loadDrawnTick = 0;   // when the screen last got a picture; 0: not yet
    int loadLastValue = 0;
    uint32_t loadShownValue = 0;   // percent
    GImage* loadImage = nullptr;
};
extern _GraphicsManagerStd gfx_Manager;

// For developers: the presets of six model machines at three speeds, as a text table. False: not written.
bool gfxmgr_WritePresetReport(std::string_view path);
