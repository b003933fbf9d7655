// Vertex and index buffers, and memory for draws that bring their own vertices.
#pragma once
#include "platform/gpu/gpu.h"
#include <cstdlib>
#include <epoxy/gl.h>
#include <memory>

// Bytes that the caller writes into a shadow; what was locked is uploaded, in order with the draws, at Unlock.
// Both take memory when they are first used: the pools make large ones that a small mission never fills.
struct GlBuffer : GpuBuffer {
    GlBuffer(int bytes, uint32_t usage);
    ~GlBuffer() override;
    int Size() const override { return size; }
    int Lock(int offset, int bytes, uint32_t flags, void** data) override;
    int Unlock() override;
    GLuint Name();   // for draws

    int size;
    GLuint name = 0;
    GLenum hint;   // to the driver: how often it is written
    struct Free {
        void operator()(uint8_t* bytes) const { std::free(bytes); }
    };
    std::unique_ptr<uint8_t, Free> shadow;
    int lockedAt = -1, lockedBytes = 0;
    uint32_t lockFlags = 0;
};
inline GlBuffer* gl_Buffer(const GpuBufferRef& b) { return static_cast<GlBuffer*>(b.get()); }

// A ring of memory for draws from the caller's own.
class GlStream {
public:
    explicit GlStream(int bytes) : size_(bytes) {}
    ~GlStream();
    GlStream(const GlStream&) = delete;
    int Append(const void* data, int bytes, int alignment);   // the offset where it lies now
    GLuint name = 0;

private:
    int size_, at_ = 0;
};
