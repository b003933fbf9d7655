#!/usr/bin/env bash
# server.sh BUILD: starts the real program as a dedicated server on a machine without a display, and looks at it from
# outside: its ports, what it has loaded, how it ends, and what it says when there is nothing to host.
set -euo pipefail
root=$(cd "$(dirname "$0")/../.." && pwd)
build=$(cd "$1" && pwd)
program=$build/tarnwatch
rm -rf "$build/run/server"; mkdir -p "$build/run/server"; cd "$build/run/server"
ln -s "$build/content/tarnwatch.pff" .
unset DISPLAY WAYLAND_DISPLAY SDL_VIDEODRIVER SDL_AUDIODRIVER
export ASAN_OPTIONS=detect_leaks=0

fail() { echo "server.sh: $*" >&2; cat log.txt >&2; exit 1; }

{ cat "$root/docs/server.cfg"; echo 'mpipaddressstring "127.0.0.1"'; } >server.cfg
"$program" /SERVEONLY /HOST server.cfg >log.txt 2>&1 &
server=$!
trap 'kill -9 $server 2>/dev/null || true' EXIT
for _ in $(seq 600); do
    ss -lunp | grep -q "pid=$server," && break
    kill -0 $server 2>/dev/null || fail "it ended by itself"
    sleep 0.1
done
sleep 5
[ "$(ss -lunp | grep -c "pid=$server,")" = 1 ] || fail "it has not one UDP port"
[ "$(ss -ltnp | grep -c "pid=$server,")" = 0 ] || fail "it listens for a console that nobody asked for"
! grep -E 'lib(GL|EGL)|_dri|gallium' /proc/$server/maps >&2 || fail "it has loaded a graphics driver"
! ls -l /proc/$server/fd | grep -E '/dev/(snd|dri|input)' >&2 || fail "it has opened a device"
kill -TERM $server
status=0; wait $server || status=$?
[ $status = 0 ] || fail "SIGTERM ends it with status $status"
grep -q 'arena_dm.bms begins' _svrlog.txt || fail "its log lacks the mission"
[ ! -s log.txt ] || fail "it had something to say"

# One line each, and a failure status.
refuses() {
    status=0; timeout 60 "$program" "$@" >log.txt 2>&1 || status=$?
    [ $status = 1 ] || fail "$*: status $status"
    [ "$(wc -l <log.txt)" = 1 ] || fail "$*: not one line"
}
echo 'mission "nowhere"' >unknown.cfg
echo 'mp_gametype 0' >empty.cfg
printf 'mission "arena_dm"\nstartdelay soon\n' >faulty.cfg
refuses /SERVEONLY
for file in missing unknown empty faulty; do refuses /SERVEONLY /HOST $file.cfg; done
echo "server: the program serves without a display"
