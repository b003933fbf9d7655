/*
 * Vectors are written and read axis by axis in the same order, so both ends agree without any
 * tags.
 */
#include "net/messages/message.h"

void MessageWriter::Position(FixedVec position) {
    for (Fixed axis : {position.x, position.y, position.z}) U32(axis);
}

void MessageWriter::Place(FixedVec position) {
    for (Fixed axis : {position.x, position.y, position.z}) U16(axis >> 16);
}

uint32_t MessageReader::Number(size_t width) {
    // A number cut short consumes nothing: with 1 byte left, width 2 gives 0 and that byte stays.
    if (in_->Left() < width) return 0;
    return width == 1 ? in_->U8() : width == 2 ? in_->U16() : in_->U32();
}

void MessageReader::Text(std::string& text, size_t most) {
    text.clear();
    // The NUL and the body's end both read as 0 and stop this; surplus characters are still
    // consumed, for the field behind them.
    while (uint32_t character = Number(1))
        if (text.size() < most) text += static_cast<char>(character);
}

void MessageReader::Position(FixedVec& position) {
    for (Fixed* axis : {&position.x, &position.y, &position.z}) U32(*axis);
}

void MessageReader::Place(FixedVec& position) {
    // The sign survives, the fraction does not: 0xFFFF becomes 0xFFFF0000, minus one metre.
    for (Fixed* axis : {&position.x, &position.y, &position.z}) *axis = static_cast<Fixed>(Number(2) << 16);
}

void MessageReader::Rest(Bytes& bytes) {
    auto rest = in_->Take(in_->Left());
    bytes.assign(rest.begin(), rest.end());
}
