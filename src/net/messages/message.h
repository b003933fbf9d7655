// Game messages. One is a plain struct with its number (ID), its delivery value (DELIVERY) and one Describe that serves
// writer and reader alike. Requests go from a client to the server, messages the other way; each way has its own
// numbers. Records hold plain values: whoever reads one checks it before they act.
//
// A body has no head and no padding; numbers are little-endian. In the tables above the records a handle has 2 bytes, a
// position 3 x 4, a place 3 x 2 (whole metres), a short angle 2, and a text ends with a NUL.
#pragma once
#include "core/bytes/bytes.h"
#include "core/math/fixed.h"
#include "game/ticks.h"
#include <algorithm>

inline constexpr size_t BODY_MOST = 4096;
inline constexpr size_t NAME_MOST = 31, LINE_MOST = 255, PAGE_MOST = 1023;   // characters of texts
inline constexpr uint16_t NO_HANDLE = 0xFFFF;
inline constexpr uint8_t NOBODY = 255;   // in place of a slot, a person's index or a team

// For how many rounds of the protocol, one a tick, a message is worth sending again.
enum Delivery : uint32_t {
    DELIVER_ALWAYS = 0,
    DELIVER_ONCE = 1,   // state that a later message replaces
    DELIVER_SECOND = TICKS_PER_SECOND,
    DELIVER_TEXT = 5 * TICKS_PER_SECOND,
};

// What a record without fields derives from.
struct EmptyBody {
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    void Describe(auto&) {}
};

class MessageWriter {
public:
    explicit MessageWriter(ByteWriter* out) : out_(out) {}

    void U8(auto value) { out_->U8(static_cast<uint32_t>(value)); }
    void I8(auto value) { U8(value); }
    void U16(auto value) { out_->U16(static_cast<uint32_t>(value)); }
    void I16(auto value) { U16(value); }
    void U32(auto value) { out_->U32(static_cast<uint32_t>(value)); }
    void Text(std::string_view text, size_t most) { out_->TextZ(text.substr(0, most)); }
    void Position(FixedVec position);
    void Place(FixedVec position);
    void ShortAngle(Angle angle) { U16(angle >> 16); }
    void Zeros(size_t count) { out_->Zeros(count); }
    void Rest(const Bytes& bytes) { out_->Put(bytes); }

    // A count of one or two bytes, then as many elements as fit into the body.
    template <typename T> void List8(std::vector<T>& list, size_t most = UINT8_MAX) { List(list, most, 1); }
    template <typename T> void List16(std::vector<T>& list, size_t most) { List(list, most, 2); }
    // Elements without a count, up to the body's end.
    template <typename T> void ListToEnd(std::vector<T>& list, size_t most) {
        for (size_t i = 0; i < std::min(list.size(), most); ++i) list[i].Describe(*this);
    }
    // Elements without a count. A last one whose IsEnd() holds ends them: of it only DescribeKey travels.
    template <typename T> void EndedList(std::vector<T>& list, size_t most) {
        for (size_t i = 0; i < std::min(list.size(), most); ++i) {
            list[i].DescribeKey(*this);
            list[i].Describe(*this);
        }
        T().DescribeKey(*this);
    }

private:
    template <typename T> void List(std::vector<T>& list, size_t most, size_t countBytes) {
        ByteWriter elements, one;
        size_t count = 0;
        for (; count < std::min(list.size(), most); ++count) {
            one.Clear();
            MessageWriter fields(&one);
            list[count].Describe(fields);
            if (out_->Position() + countBytes + elements.Position() + one.Position() > BODY_MOST) break;
            elements.Put(one.Data());
        }
        countBytes == 1 ? U8(count) : U16(count);
        out_->Put(elements.Data());
    }

    ByteWriter* out_;
};

// A field beyond the body's end is 0. Texts are cut; lists end with the body, whatever their count says.
class MessageReader {
public:
    explicit MessageReader(ByteReader* in) : in_(in) {}

    template <typename T> void U8(T& value) { value = static_cast<T>(Number(1)); }
    template <typename T> void I8(T& value) { value = static_cast<int8_t>(Number(1)); }
    template <typename T> void U16(T& value) { value = static_cast<T>(Number(2)); }
    template <typename T> void I16(T& value) { value = static_cast<int16_t>(Number(2)); }
    template <typename T> void U32(T& value) { value = static_cast<T>(Number(4)); }
    void Text(std::string& text, size_t most);
    void Position(FixedVec& position);
    void Place(FixedVec& position);
    void ShortAngle(Angle& angle) { angle = static_cast<Angle>(Number(2) << 16); }
    void Zeros(size_t count) { in_->Skip(count); }
    void Rest(Bytes& bytes);

    template <typename T> void List8(std::vector<T>& list, size_t most = UINT8_MAX) { List(list, Number(1), most); }
    template <typename T> void List16(std::vector<T>& list, size_t most) { List(list, Number(2), most); }
    template <typename T> void ListToEnd(std::vector<T>& list, size_t most) { List(list, SIZE_MAX, most); }
    template <typename T> void EndedList(std::vector<T>& list, size_t most) {
        for (T element; in_->Left() && list.size() < most; list.push_back(element)) {
            element.DescribeKey(*this);
            if (element.IsEnd()) return;
            element.Describe(*this);
        }
    }

private:
    uint32_t Number(size_t width);

    // What is too much is read over, for the fields behind it.
    template <typename T> void List(std::vector<T>& list, size_t count, size_t most) {
        for (size_t i = 0, left = SIZE_MAX; i < count && in_->Left() && in_->Left() < left; ++i) {
            left = in_->Left();
            T element{};
            element.Describe(*this);
            if (list.size() < most) list.push_back(std::move(element));
        }
    }

    ByteReader* in_;
};

template <typename Message> void net_WriteMessage(ByteWriter* out, Message& message) {
    MessageWriter fields(out);
    message.Describe(fields);
}

template <typename Message> Message net_ReadMessage(ByteReader* body) {
    Message message{};
    MessageReader fields(body);
    message.Describe(fields);
    return message;
}
