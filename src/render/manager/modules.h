// What the graphics manager asks of the rooms that draw. The shell, which knows them all, fills this once at start-up
// (shell/start/graphics.cpp); each function there reads like the list of its modules. Null: nothing to do.
#pragma once

// Tells the loading screen how far a list has come, counted from where it began.
class LoadProgress {
public:
    explicit LoadProgress(int first) : first_(first) {}
    void operator()(int step) const;

private:
    int first_;
};

struct GraphicsModules {
    // From the display mode on until the program ends: buffers that everybody shares, effects.
    void (*createDeviceObjects)() = nullptr;
    void (*releaseDeviceObjects)() = nullptr;
    void (*effectsReloaded)() = nullptr;   // their records are new: materials look for theirs again

    // For a mission, in this order. Targets; buffers, which a reset empties; textures and shaders.
    void (*create)(LoadProgress progress) = nullptr;
    void (*restore)(LoadProgress progress) = nullptr;
    void (*load)(LoadProgress progress, bool reloadOnly) = nullptr;
    // And back. What is kept serves the next mission of a server.
    void (*unload)(bool keep) = nullptr;
    void (*invalidate)() = nullptr;
    void (*destroy)() = nullptr;

    void (*resized)(int width, int height) = nullptr;         // the display has a new size in pixels
    void (*drawLoadingBar)(int shown, int asked) = nullptr;   // percent
};
extern GraphicsModules gfx_Modules;
