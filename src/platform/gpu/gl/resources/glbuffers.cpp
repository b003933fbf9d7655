/*
 * Gives draws their vertex and index memory in two ways. A GlBuffer is written through a shadow in
 * plain memory: Lock hands out a pointer into it and Unlock uploads the locked range to the buffer
 * that Name makes on first need. A GlStream takes the caller's data at once and packs each piece
 * behind the last, starting over in fresh storage when full. Fill doesn't wait for earlier draws,
 * so its callers must pick bytes that none of them reads.
 */
#include "platform/gpu/gl/resources/glbuffers.h"
#include "platform/gpu/gl/window/glcontext.h"
#include <algorithm>
#include <cstring>
#include <new>

// Buffers are bound through this target for work, since the others belong to what is being drawn.
constexpr GLenum WORK_BUFFER = GL_COPY_WRITE_BUFFER;

// Writes where no earlier draw reads, without waiting for any.
static void Fill(int offset, const void* data, int bytes) {
    void* to = glMapBufferRange(WORK_BUFFER, offset, bytes,
                                GL_MAP_WRITE_BIT | GL_MAP_UNSYNCHRONIZED_BIT | GL_MAP_INVALIDATE_RANGE_BIT);
    if (!to) return glBufferSubData(WORK_BUFFER, offset, bytes, data);   // it may wait, but it arrives
    std::memcpy(to, data, static_cast<size_t>(bytes));
    glUnmapBuffer(WORK_BUFFER);
}

GlBuffer::GlBuffer(int bytes, uint32_t usage)
    : size(bytes), hint(usage & USAGE_DYNAMIC ? GL_STREAM_DRAW : GL_STATIC_DRAW),
      shadow(static_cast<uint8_t*>(std::calloc(static_cast<size_t>(bytes), 1))) {   // the system gives its pages lazily
    if (!shadow) throw std::bad_alloc();
}

GlBuffer::~GlBuffer() {
    if (name && gl_IsCurrent()) glDeleteBuffers(1, &name);
}

GLuint GlBuffer::Name() {
    if (name) return name;
    glGenBuffers(1, &name);
    glBindBuffer(WORK_BUFFER, name);
    glBufferData(WORK_BUFFER, size, nullptr, hint);
    return name;
}

int GlBuffer::Lock(int offset, int bytes, uint32_t flags, void** data) {
    *data = nullptr;
    if (bytes == 0) bytes = Size() - offset;
    // Comparing with what is left after the offset avoids a sum that could overflow. An offset
    // past the end with 0 bytes turns negative above and is refused here, as is a second lock
    // before Unlock.
    if (lockedAt >= 0 || offset < 0 || bytes < 0 || bytes > Size() - offset) return GPU_BAD_CALL;
    lockedAt = offset, lockedBytes = bytes, lockFlags = flags;
    *data = shadow.get() + offset;
    return GPU_OK;
}

int GlBuffer::Unlock() {
    if (lockedAt < 0) return GPU_BAD_CALL;
    if (!(lockFlags & LOCK_READONLY) && lockedBytes > 0) {
        glBindBuffer(WORK_BUFFER, Name());
        if (lockFlags & LOCK_DISCARD) glBufferData(WORK_BUFFER, Size(), nullptr, hint);   // earlier draws keep the old
        if (lockFlags & (LOCK_DISCARD | LOCK_NOOVERWRITE))
            Fill(lockedAt, shadow.get() + lockedAt, lockedBytes);
        else
            glBufferSubData(WORK_BUFFER, lockedAt, lockedBytes, shadow.get() + lockedAt);   // in order with the draws
    }
    lockedAt = -1;
    return GPU_OK;
}

GlStream::~GlStream() {
    if (name && gl_IsCurrent()) glDeleteBuffers(1, &name);
}

int GlStream::Append(const void* data, int bytes, int alignment) {
    // Starting at the end makes the ring look full, so the first piece allocates the storage
    // below.
    if (!name) glGenBuffers(1, &name), at_ = size_;
    glBindBuffer(WORK_BUFFER, name);
    // Rounds up to any multiple, not just powers of two: 50 with an alignment of 12 becomes 60.
    at_ = (at_ + alignment - 1) / alignment * alignment;
    if (bytes > size_ - at_) {
        size_ = std::max(size_, bytes);
        glBufferData(WORK_BUFFER, size_, nullptr, GL_STREAM_DRAW);
        at_ = 0;
    }
    Fill(at_, data, bytes);
    int offset = at_;
    at_ += bytes;
    return offset;
}
