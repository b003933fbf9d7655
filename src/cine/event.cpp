#include "cine/event.h"
#include "cine/file.h"
#include "cine/player.h"
#include "core/text/format.h"

CineEvent::CineEvent(int startTick, int ticks, uint32_t eventFlags)
    : start(startTick), duration(ticks), flags(eventFlags) {
    CinePlayer& p = cine_Player;
    for (next = p.head; next && next->start <= start;) next = next->next;
    previous = next ? next->previous : p.tail;
    (previous ? previous->next : p.head) = this;
    (next ? next->previous : p.tail) = this;
    ++p.count;
}

CineEvent::~CineEvent() {
    CinePlayer& p = cine_Player;
    (previous ? previous->next : p.head) = next;
    (next ? next->previous : p.tail) = previous;
    --p.count;
}

void CineEvent::Restart() {
    Release();
    Prepare();
    Begin();
}

void CineEvent::WriteFlags(std::string* out) const {
    if (flags & CINE_RENDER_LAST) *out += text_Format("\t%-15s%s\n", "FLAGS", "RENDER_LAST");
}

void cine_DeleteEvent(CineEvent* event) {
    event->Release();
    delete event;
}
