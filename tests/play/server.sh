#!/usr/bin/env bash
# server.sh BUILD: starts the real program as a dedicated server on a machine without a display, and looks at it from
# outside: its ports, what it has loaded, how it ends, and what it says when there is nothing to host or a port is taken.
set -euo pipefail
root=$(cd "$(dirname "$0")/../.." && pwd)
build=$(cd "$1" && pwd)
program=$build/tarnwatch
rm -rf "$build/run/server"; mkdir -p "$build/run/server"; cd "$build/run/server"
unset DISPLAY WAYLAND_DISPLAY SDL_VIDEODRIVER SDL_AUDIODRIVER
export ASAN_OPTIONS=detect_leaks=0

servers=()
trap 'kill -9 "${servers[@]}" 2>/dev/null || true' EXIT
fail() { echo "server.sh: $*" >&2; tail -n 20 ./*/log.txt >&2; exit 1; }

# serve NAME LINE...: a server in a folder of its own, with these lines in its host file. Its process is $server.
serve() {
    mkdir "$1"; ln -s "$build/content/tarnwatch.pff" "$1"
    { cat "$root/docs/server.cfg"; echo 'mpipaddressstring "127.0.0.1"'; printf '%s\n' "${@:2}"; } >"$1/server.cfg"
    (cd "$1" && exec "$program" /SERVEONLY /HOST server.cfg >log.txt 2>&1) &
    server=$!; servers+=($server)
    for _ in $(seq 600); do
        ss -lunp | grep -q "pid=$server," && return
        kill -0 $server 2>/dev/null || fail "$1: it ended by itself"
        sleep 0.1
    done
    fail "$1: it opens no port"
}

serve first
first=$server
sleep 5
[ "$(ss -lunp | grep -c "pid=$first,")" = 1 ] || fail "it has not one UDP port"
[ "$(ss -ltnp | grep -c "pid=$first,")" = 0 ] || fail "it listens for a console that nobody asked for"
! grep -E 'lib(GL|EGL)|_dri|gallium' /proc/$first/maps >&2 || fail "it has loaded a graphics driver"
! ls -l /proc/$first/fd | grep -E '/dev/(snd|dri|input)' >&2 || fail "it has opened a device"

# The administration console, and another server that wants the same port.
console=40000
while ss -ltn | grep -q ":$console "; do console=$((console + 1)); done
serve second "remote_admin_port $console"
for _ in $(seq 100); do
    page=$(printf '\0\0\r\n\016\0\0\0QUERY\0' | nc -w 5 127.0.0.1 $console | tr -d '\0') && [ -n "$page" ] && break
    sleep 0.1
done
grep -q 'SERVER: An arena' <<<"$page" || fail "the console has no status page"
serve third "remote_admin_port $console"
sleep 2
kill -0 $server || fail "it does not go on without its console"
[ "$(wc -l <third/log.txt)" = 1 ] || fail "a console's port that is taken: not one line"

# One line each, and a failure status.
mkdir other; ln -s "$build/content/tarnwatch.pff" other; cd other
refuses() {
    status=0; timeout 60 "$program" "$@" >log.txt 2>&1 || status=$?
    [ $status = 1 ] || fail "$*: status $status"
    [ "$(wc -l <log.txt)" = 1 ] || fail "$*: not one line"
}
port=$(ss -lunp | sed -n "s/.*:\([0-9]*\) .*pid=$first,.*/\1/p")
cat >taken.cfg <<<"mission \"arena_dm\"
mpipaddressstring \"127.0.0.1\"
mplanserverportmin $port
mplanserverportmax $port"
echo 'mission "nowhere"' >unknown.cfg
echo 'mp_gametype 0' >empty.cfg
printf 'mission "arena_dm"\nstartdelay soon\n' >faulty.cfg
refuses /SERVEONLY
for file in missing unknown empty faulty taken; do refuses /SERVEONLY /HOST $file.cfg; done
echo 127.0.0.1:9 >_devzell.txt   # where no online service is
printf 'mission "arena_dm"\nmpipaddressstring "127.0.0.1"\nnetworkconnecttype 1\n' >online.cfg
refuses /SERVEONLY /HOST online.cfg
grep -q 'no online service answers' log.txt || fail "it does not say that there is no online service"
cd ..

kill -TERM $first
status=0; wait $first || status=$?
[ $status = 0 ] || fail "SIGTERM ends it with status $status"
grep -q 'arena_dm.bms begins' first/_svrlog.txt || fail "its log lacks the mission"
[ ! -s first/log.txt ] || fail "it had something to say"
echo "server: the program serves without a display"
