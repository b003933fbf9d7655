/*
 * Packs data with zlib behind a "BFC1" header and unpacks it again. Unpacking first asks IsPacked
 * and hands unmarked data back as it is; then StatedSize decides how much memory to take and
 * Inflate fills it.
 */
#include "core/files/bfc.h"
#include "core/memory.h"
#include <algorithm>
#include <zlib.h>

static constexpr std::string_view MARK = "BFC1";
static constexpr size_t HEADER_SIZE = 8;

static bool IsPacked(std::span<const uint8_t> data) {
    // The length comes first: comparing the mark, and later cutting off the header, needs eight
    // bytes.
    return data.size() >= HEADER_SIZE && std::equal(MARK.begin(), MARK.end(), data.begin());
}

// The size that the file states, 0 when it is beyond belief.
static uint32_t StatedSize(std::span<const uint8_t> data) {
    static constexpr size_t GROWTH_MOST = 1032;   // of packed bytes: two bits can stand for 258
    ByteReader r(data.subspan(MARK.size()));
    uint32_t size = r.U32();
    // With 100 bytes behind the header, a stated size above 103200 gives 0, before memory is taken
    // for it.
    return size <= std::min<size_t>(BFC_MOST, r.Left() * GROWTH_MOST) ? size : 0;
}

// `capacity` becomes the real length.
static bool Inflate(std::span<const uint8_t> data, void* out, uLongf* capacity) {
    data = data.subspan(HEADER_SIZE);
    return uncompress(static_cast<Bytef*>(out), capacity, data.data(), static_cast<uLong>(data.size())) == Z_OK;
}

bool bfc_Unpack(Bytes* data) {
    if (!IsPacked(*data)) return true;
    uLongf size = StatedSize(*data);
    Bytes out(size);
    // A size of 0 fails without a call to zlib. Otherwise Inflate sets the real length, to which
    // the output is then cut.
    bool good = size > 0 && Inflate(*data, out.data(), &size);
    out.resize(good ? size : 0);
    *data = std::move(out);
    return good;
}

Bytes bfc_Pack(std::span<const uint8_t> data) {
    ByteWriter w;
    w.Put(MARK.data(), MARK.size());
    w.U32(static_cast<uint32_t>(data.size()));
    // The most that compress can need for this input; only the bytes it really filled are put out.
    Bytes packed(compressBound(static_cast<uLong>(data.size())));
    uLongf size = packed.size();
    if (compress(packed.data(), &size, data.data(), static_cast<uLong>(data.size())) != Z_OK) return {};
    w.Put(std::span(packed).first(size));
    return w.Release();
}

static void* Unpack(void* buffer, int size, int* outSize, void* (*allocate)(size_t)) {
    *outSize = size;
    std::span data(static_cast<const uint8_t*>(buffer), static_cast<size_t>(std::max(size, 0)));
    if (!buffer || !IsPacked(data)) return buffer;
    uLongf length = StatedSize(data);
    // One byte more than zlib may fill, for the NUL.
    auto* out = length > 0 ? static_cast<uint8_t*>(allocate(length + 1)) : nullptr;
    if (out && !Inflate(data, out, &length)) {
        mem_Free(out);
        out = nullptr;
    }
    if (out) out[length] = 0;
    *outSize = out ? static_cast<int>(length) : 0;
    // Comes last, since Inflate reads the packed data straight from this block.
    mem_Free(buffer);
    return out;
}

void* DeCompressBFC(void* buffer, int size, int* outSize) {
    return Unpack(buffer, size, outSize, [](size_t capacity) { return mem_Alloc(capacity, 4, 0, "DeCompressBFC"); });
}

void* DeCompressBFCToTemp(void* buffer, int size, int* outSize) { return Unpack(buffer, size, outSize, GetTempMem); }
