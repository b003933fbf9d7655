// Plays one video at its own speed, however often it is drawn. It stands still while nobody draws it.
#pragma once
#include "menu/videos/ivf.h"
#include "platform/vp8.h"
#include <string_view>

struct GMaterial;
struct GTex2D;
struct MenuRect;

class VideoPlayer {
public:
    ~VideoPlayer() { Close(); }
    // Beside the program, or in an archive. False, with one line in the log: there is none, or it is damaged.
    bool Open(std::string_view file);
    void Close();
    bool IsOpen() const { return !video_.frames.empty(); }

    void SetLooping(bool on) { loops_ = on; }
    bool Advance(uint32_t now);   // milliseconds; false: it has ended, or turned out to be damaged
    void Draw(const MenuRect& pixels);
    void ReleaseTexture();   // before the device's objects are freed; it comes back by itself
    const VideoPicture& GetPicture() const { return picture_; }

private:
    void Rewind();
    bool DecodeNext();

    std::string name_;
    IvfVideo video_;
    std::unique_ptr<VideoDecoder> decoder_;
    VideoPicture picture_;
    size_t next_ = 0;   // frame
    bool loops_ = false, started_ = false, changed_ = false;
    uint32_t start_ = 0, last_ = 0;
    GTex2D* texture_ = nullptr;
    GMaterial* material_ = nullptr;
};
