/*
 * Allocates and frees 8-bit and 32-bit picture records, derives their names, masks and flags,
 * resizes them and draws them into a pixel target. An Alloc function sets the size and gives
 * zeroed pixels; once these are filled in, the Finish function works out the rest from size and
 * content. The record owns its pixels, so assigning an empty record frees them. An 8-bit picture
 * keeps its palette in the same block, behind the pixels.
 */
#include "gfx/image/image.h"
#include "core/files/files.h"
#include <algorithm>

void ClearImage8(GImageRecord8* image) { *image = {}; }
void ClearImage32(GImageRecord* image) { *image = {}; }
void FreeImage8(GImageRecord8* image) { ClearImage8(image); }
void FreeImage32(GImageRecord* image) { ClearImage32(image); }

// 256 entries of 4 bytes: a 64 x 64 picture takes 4096 + 1024 bytes in one block.
static constexpr int PALETTE_SIZE = 256 * 4;

// The edges are tested before they are multiplied, so the product fits an int; they must also fit
// the 16-bit fields of the header. An edge of 0 is allowed.
bool image_IsSizeAllowed(int width, int height) {
    return width >= 0 && height >= 0 && width <= INT16_MAX && height <= INT16_MAX && width * height <= MAX_IMAGE_PIXELS;
}

static bool SetSize(GImageHeader* image, int width, int height) {
    if (!image_IsSizeAllowed(width, height)) return false;
    image->width = static_cast<int16_t>(width);
    image->height = static_cast<int16_t>(height);
    image->pixelCount = width * height;
    return true;
}

template <typename T> static bool AllocZeroed(std::unique_ptr<T[], ImageMemory>* pixels, size_t count) {
    pixels->reset(static_cast<T*>(mem_AllocUntagged(count * sizeof(T), 16, 0)));
    if (*pixels) std::fill_n(pixels->get(), count, T{});
    return *pixels != nullptr;
}

bool AllocImage8(GImageRecord8* image, int width, int height) {
    *image = {};
    // The size is set before the memory is requested, so a failure has to empty the record again.
    if (!SetSize(image, width, height) ||
        !AllocZeroed(&image->pixels, static_cast<size_t>(image->pixelCount + PALETTE_SIZE))) {
        *image = {};
        return false;
    }
    // Points into the block that `pixels` owns, so it is valid only as long as that block and is
    // never freed by itself.
    image->palette = image->pixels.get() + image->pixelCount;
    return true;
}

bool AllocImage32(GImageRecord* image, int width, int height) {
    *image = {};
    if (SetSize(image, width, height) && AllocZeroed(&image->pixels, static_cast<size_t>(image->pixelCount)))
        return true;
    *image = {};
    return false;
}

int ImageDataSize8(const GImageRecord8& image) { return image.pixels ? image.pixelCount + PALETTE_SIZE : 0; }
int ImageDataSize32(const GImageRecord& image) { return image.pixels ? image.pixelCount * 4 : 0; }

static void FinishEdges(GImageHeader* image) {
    // Finds edges from 2 to 16384: 64 gives 6 and the mask 63. For any other edge the logarithm
    // stays as it was, 0 in a new record, which makes the mask 0; an edge of 100 then fails the
    // test below, while 1 passes.
    for (int16_t e = 1; e <= 14; ++e) {
        if (image->width == 1 << e) image->log2Width = e;
        if (image->height == 1 << e) image->log2Height = e;
    }
    image->xMask = (1 << image->log2Width) - 1;
    image->yMask = (1 << image->log2Height) - 1;
    if (image->width == image->xMask + 1 && image->height == image->yMask + 1) image->flags |= IMAGE_POWER_OF_TWO;
}

void FinishImage8(GImageRecord8* image, std::string_view path) {
    image->name = file_BareName(path).substr(0, 15);
    FinishEdges(image);
    const uint8_t* pixels = image->pixels.get();
    // Searches only the pixels; the palette behind them may well contain zeros.
    if (pixels && std::find(pixels, pixels + image->pixelCount, 0) != pixels + image->pixelCount)
        image->flags |= IMAGE_USES_INDEX_0;
}

void FinishImage32(GImageRecord* image, std::string_view path) {
    std::string_view name = file_BareName(path);
    // Cut at the first dot and at 8 characters. Without a dot, find gives npos and the 8 decides.
    image->name = name.substr(0, std::min<size_t>(name.find('.'), 8));
    FinishEdges(image);
}

// Two channels at a time, each in 16 bits of its own.
static uint32_t Average(uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
    constexpr uint32_t PAIR = 0x00FF00FF;
    // Four times 255 is 1020, which fits the 16 bits of a channel, so no sum runs into its
    // neighbour. The mask after the shift removes the bits that come down from the upper channel.
    uint32_t low = (a & PAIR) + (b & PAIR) + (c & PAIR) + (d & PAIR);
    uint32_t high = (a >> 8 & PAIR) + (b >> 8 & PAIR) + (c >> 8 & PAIR) + (d >> 8 & PAIR);
    return (low >> 2 & PAIR) | (high >> 2 & PAIR) << 8;
}

void ResampleImage32(GImageRecord* image, int newWidth, int newHeight) {
    GImageRecord result;
    if (!image->pixels || newWidth <= 0 || newHeight <= 0 || !AllocImage32(&result, newWidth, newHeight)) return;
    // Steps in 16.16 fixed point, rounded down so that the last sample stays inside the picture.
    // Halving gives a step of 2.0 and half a step of 1.0, so each new pixel averages a 2 x 2
    // square. From 64 to 128 the step is 0.5, both samples hit the same pixel, and pixels are
    // simply repeated.
    int stepX = (image->width << 16) / newWidth, stepY = (image->height << 16) / newHeight;
    uint32_t* out = result.pixels.get();
    for (int j = 0, y = 0; j < newHeight; ++j, y += stepY) {
        const uint32_t* row0 = &image->pixels[static_cast<size_t>((y >> 16) * image->width)];
        const uint32_t* row1 = &image->pixels[static_cast<size_t>(((y + (stepY >> 1)) >> 16) * image->width)];
        for (int i = 0, x = 0; i < newWidth; ++i, x += stepX) {
            int col0 = x >> 16, col1 = (x + (stepX >> 1)) >> 16;
            *out++ = Average(row0[col0], row0[col1], row1[col0], row1[col1]);
        }
    }
    // Only pixels and size are replaced. The masks come from the size at the time of
    // FinishImage32, so resizing belongs before it.
    image->pixels = std::move(result.pixels);
    image->width = result.width;
    image->height = result.height;
    image->pixelCount = result.pixelCount;
}

int CopyImageRows8(const GImageRecord8& image, uint8_t* buffer, int lineLength, int rows) {
    if (!image.pixels) return 0;
    // lineLength is both the distance between rows in the buffer and the most that is copied of
    // each. With a width of 64 and a lineLength of 80, the last 16 bytes of a row are left as they
    // were.
    rows = std::min<int>(rows, image.height);
    for (int y = 0; y < rows; ++y)
        std::copy_n(&image.pixels[static_cast<size_t>(y * image.width)], std::min<int>(lineLength, image.width),
                    buffer + static_cast<std::ptrdiff_t>(y) * lineLength);
    return std::max(rows, 0);
}

// Calls draw(target pixel, picture pixel's number) for all that lies inside the target.
template <typename Draw>
static void Blit(const GImageHeader& image, const PixelTarget& target, int x, int y, Draw draw) {
    // Starting at -y and -x skips what lies above or left of the target: x = -5 begins with column
    // 5. Without an overlap nothing is drawn.
    for (int row = std::max(0, -y); row < image.height && y + row < target.height; ++row)
        for (int column = std::max(0, -x); column < image.width && x + column < target.width; ++column)
            draw(target.pixels[static_cast<std::ptrdiff_t>(y + row) * target.stride + x + column],
                 static_cast<size_t>(row * image.width + column));
}

void BlitImage8(const GImageRecord8& image, const PixelTarget& target, int x, int y) {
    if (!image.pixels) return;
    Blit(image, target, x, y, [&](uint32_t& to, size_t from) {
        // A palette entry holds blue, green and red in that order. Its fourth byte is ignored and
        // the pixel becomes opaque, index 0 included.
        const uint8_t* colour = image.palette + image.pixels[from] * 4;
        to = 0xFF000000u | static_cast<uint32_t>(colour[2] << 16 | colour[1] << 8 | colour[0]);
    });
}

void BlitImage32(const GImageRecord& image, const PixelTarget& target, int x, int y) {
    if (!image.pixels) return;
    // Copies the pixel with its alpha; nothing is blended.
    Blit(image, target, x, y, [&](uint32_t& to, size_t from) { to = image.pixels[from]; });
}
