/*
 * Gives one reading and writing interface to disk files and to images in memory, with handle_
 * telling which it is. The object keeps its own position_ and size_ as int, and disk reads and
 * writes first move the stream to position_, so that number alone decides where the next byte
 * goes. Text, line and hex dump calls all end in Read or Write. The static helpers work on a path
 * instead and keep nothing open between calls.
 */
#include "vexa/files/file.h"
#include "core/files/files.h"
#include "platform/files/diskfile.h"
#include "vexa/files/folder.h"
#include <algorithm>
#include <climits>
#include <cstring>

std::unique_ptr<VexaFile> VexaFile::Open(VexaText path, int flags) {
    std::unique_ptr<VexaFile> file(new VexaFile);
    // Comes before the other checks, as a memory file needs neither a path nor an access flag.
    if (flags & MEMORY) return file;
    if (path.Missing() || !(flags & (READ | WRITE))) return nullptr;
    file->handle_ = disk_Open(path, flags & WRITE ? "r+b" : "rb");
    if (!file->handle_ && flags & CREATE) file->handle_ = disk_Open(path, "w+b");
    // The handle already belongs to the object, so each early return from here on closes it.
    if (!file->handle_ || (!(flags & SHARED) && !disk_LockWhole(file->handle_, !(flags & WRITE)))) return nullptr;
    // C allows setvbuf only before any other operation on the stream, so it must stay ahead of the
    // Seek calls.
    std::setvbuf(file->handle_, nullptr, _IONBF, 0);   // a log's last line before a crash is there
    if (flags & EMPTY) {                               // only now: another program's file stays whole
        if (std::FILE* emptied = disk_Open(path, "wb")) std::fclose(emptied);
    }
    // Measured after EMPTY has done its work. Seek refuses a position over INT_MAX, so a larger
    // file does not open.
    if (file->Seek(2, 0) < 0) return nullptr;
    file->size_ = file->position_;
    if (!(flags & AT_END) && file->Seek(0, 0) < 0) return nullptr;
    return file;
}

VexaFile::~VexaFile() {
    if (handle_) std::fclose(handle_);
}

int VexaFile::Read(void* out, int count) {
    if (count < 0) return -1;
    if (handle_) {
        // ReadLine moves position_ back without telling the stream, and C asks for a seek between
        // writing and reading on one stream.
        if (std::fseek(handle_, position_, SEEK_SET) != 0) return -1;
        count = static_cast<int>(std::fread(out, 1, static_cast<size_t>(count), handle_));
    } else {
        // Seek can leave the position of a memory file beyond its end; the inner max turns that
        // negative rest into 0.
        count = std::min(count, std::max(size_ - position_, 0));
        if (count > 0) std::memcpy(out, image_.data() + position_, static_cast<size_t>(count));
    }
    position_ += count;
    return count;
}

int VexaFile::Write(const void* bytes, int count) {
    if (count < 0 || count > INT_MAX - position_) return -1;
    if (handle_) {
        if (std::fseek(handle_, position_, SEEK_SET) != 0 ||
            std::fwrite(bytes, 1, static_cast<size_t>(count), handle_) != static_cast<size_t>(count))
            return -1;
    } else if (count > 0) {
        // After SetMemorySize the image may be larger than the file, so a write must not shrink
        // it.
        image_.resize(std::max(image_.size(), static_cast<size_t>(position_ + count)));
        std::memcpy(image_.data() + position_, bytes, static_cast<size_t>(count));
    }
    position_ += count;
    size_ = std::max(size_, position_);
    return count;
}

int VexaFile::WriteLine(VexaText text) {
    int written = WriteText(text);
    return written < 0 || Write("\r\n", 2) < 0 ? -1 : written + 2;
}

int VexaFile::WriteHexDump(VexaText prefix, std::span<const uint8_t> bytes, int firstOffset, int perLine,
                           bool characters) {
    return WriteText(VexaStr::HexDumpLines(prefix, bytes, firstOffset, perLine, characters)) < 0 ? -1 : 0;
}

int VexaFile::ReadLine(std::string* line, int size) {
    line->clear();
    if (size <= 1) return 0;
    char part[512];
    for (int got; (got = Read(part, sizeof part)) > 0;) {
        for (int i = 0; i < got; ++i) {
            bool full = static_cast<int>(line->size()) == size - 1;
            if (part[i] == '\n' || full) {
                // With 512 bytes read and the LF at index 9, this goes back 502, to just behind
                // the LF. When the line is full, the byte at i was not used and is left for the
                // next call.
                position_ -= got - i - !full;   // what was read too much
                return static_cast<int>(line->size());
            }
            if (part[i] != '\r' && part[i] != '\f') *line += part[i];
        }
        if (got < static_cast<int>(sizeof part)) return static_cast<int>(line->size());
    }
    // Reached when a read brings nothing more: a file that ends after exactly 512 characters
    // without LF still gives them as its last line.
    return line->empty() ? -1 : static_cast<int>(line->size());
}

int VexaFile::Seek(int origin, int offset) {
    if (origin < 0 || origin > 2) return -1;
    if (handle_) {
        static constexpr int ORIGINS[] = {SEEK_SET, SEEK_CUR, SEEK_END};
        // The stream may stand elsewhere than position_, so a relative seek is made absolute
        // first.
        if (origin == 1) offset += position_, origin = 0;
        if (std::fseek(handle_, offset, ORIGINS[origin]) != 0) return -1;
        long at = std::ftell(handle_);
        if (at < 0 || at > INT_MAX) return -1;
        return position_ = static_cast<int>(at);
    }
    int64_t from = origin == 0 ? 0 : origin == 1 ? position_ : size_;
    // A memory file clamps where a disk file fails: 5 before the start gives 0 here. The 64-bit
    // sum cannot overflow.
    return position_ = static_cast<int>(std::clamp<int64_t>(from + offset, 0, INT_MAX));
}

int VexaFile::SetMemorySize(int size) {
    if (handle_ || size < 0) return -1;
    image_.resize(static_cast<size_t>(size));
    image_.shrink_to_fit();
    // A larger image does not make the file longer: 100 on a new file gives 100 bytes of image and
    // a Size of 0.
    size_ = std::min(size_, size);
    position_ = std::min(position_, size);
    return 0;
}

int VexaStream::WriteHexDump(std::FILE* stream, VexaText prefix, std::span<const uint8_t> bytes, int firstOffset,
                             int perLine, bool characters) {
    std::string text = VexaStr::HexDumpLines(prefix, bytes, firstOffset, perLine, characters, /*hexOffsets=*/true);
    return stream && std::fwrite(text.data(), 1, text.size(), stream) == text.size() ? 0 : -1;
}

// ---- One call each ----

static int Result(bool done) { return done ? 0 : -1; }

static int OpenAndWrite(VexaText path, const char* mode, VexaText text) {
    std::FILE* file = disk_Open(path, mode);
    if (!file) return -1;
    bool written = std::fwrite(text.data(), 1, text.size(), file) == text.size();
    // fclose stands first so that it runs even after a failed write. It flushes the buffer, so its
    // failure means the text may not have been written.
    return Result(std::fclose(file) == 0 && written);
}

bool VexaFile::Exists(VexaText pattern) { return VexaDir::FileExists(pattern); }
int VexaFile::Touch(VexaText path) { return OpenAndWrite(path, "ab", ""); }
int VexaFile::Delete(VexaText path) { return Result(disk_Delete(path)); }
int VexaFile::SetReadOnly(VexaText path, bool readOnly) { return Result(disk_SetReadOnly(path, readOnly)); }
// The size check keeps "wb" from making a file that was missing.
int VexaFile::Truncate(VexaText path) { return SizeOf(path) < 0 ? -1 : OpenAndWrite(path, "wb", ""); }
// An empty text returns before the file is opened, so unlike Touch it does not create one.
int VexaFile::AppendText(VexaText path, VexaText text) { return text.empty() ? 0 : OpenAndWrite(path, "ab", text); }
int VexaFile::AppendLine(VexaText path, VexaText text) { return AppendText(path, std::string(text) + "\r\n"); }
int VexaFile::WriteAll(VexaText path, VexaText text) { return Result(file_Replace(path, text)); }
bool VexaFile::ReadAll(VexaText path, Bytes* out) { return file_ReadDiskAll(path, out); }

int VexaFile::AppendHexDump(VexaText path, VexaText prefix, std::span<const uint8_t> bytes, int firstOffset,
                            int perLine, bool characters) {
    return AppendText(path, VexaStr::HexDumpLines(prefix, bytes, firstOffset, perLine, characters));
}

int VexaFile::SizeOf(VexaText path) {
    DiskEntry entry;
    return disk_Stat(path, &entry) && !entry.folder && entry.size <= INT_MAX ? static_cast<int>(entry.size) : -1;
}

int VexaFile::Copy(VexaText source, VexaText destination, bool makeFolders) {
    Bytes data;
    if (!ReadAll(source, &data)) return -1;
    std::string folder;
    // The source is read before this, so a missing one leaves no new folders behind. A bare file
    // name has no parent and skips the step.
    if (makeFolders && VexaDir::ParentPath(destination, &folder) == 0 && VexaDir::MakeFolders(folder) != 0) return -1;
    return Result(file_Replace(destination, std::span<const uint8_t>(data)));
}
