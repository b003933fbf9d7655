#!/usr/bin/env bash
# server.sh BUILD: starts the real program as a dedicated server on a machine without a display, and looks at it from
# outside: its ports, what it has loaded, who comes and goes, how it ends, and what it says when there is nothing to host
# or a port is taken.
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

# until_true WHAT COMMAND...: for a minute or two
until_true() {
    local what=$1 until=$((SECONDS + 120)); shift
    until "$@"; do [ $SECONDS -lt $until ] || fail "$what"; sleep 0.1; done
}
port_of() { ss -lunp | sed -n "s/.*:\([0-9]*\) .*pid=$1,.*/\1/p"; }

# serve NAME LINE...: a server in a folder of its own, with these lines in its host file. Its process is $server.
serve() {
    mkdir "$1"; ln -s "$build/content/tarnwatch.pff" "$1"
    { cat "$root/docs/server.cfg"; echo 'mpipaddressstring "127.0.0.1"'; printf '%s\n' "${@:2}"; } >"$1/server.cfg"
    (cd "$1" && exec "$program" /SERVEONLY /HOST server.cfg >log.txt 2>&1) &
    server=$!; servers+=($server)
    serves() { kill -0 $server 2>/dev/null || fail "$1: it ended by itself"; [ -n "$(port_of $server)" ]; }
    until_true "$1: it opens no port" serves "$1"
}

serve first
first=$server
sleep 5
[ "$(ss -lunp | grep -c "pid=$first,")" = 1 ] || fail "it has not one UDP port"
[ "$(ss -ltnp | grep -c "pid=$first,")" = 0 ] || fail "it listens for a console that nobody asked for"
! grep -E 'lib(GL|EGL)|_dri|gallium' /proc/$first/maps >&2 || fail "it has loaded a graphics driver"
! ls -l /proc/$first/fd | grep -E '/dev/(snd|dri|input)' >&2 || fail "it has opened a device"

# The administration console, and another server that wants the same port.
console=$((20000 + $$ % 10000))   # below the ports that the system gives away
while ss -ltn | grep -q ":$console "; do console=$((console + 1)); done
serve second "remote_admin_port $console"
second=$server
page_has() {
    printf '\0\0\r\n\016\0\0\0QUERY\0' | nc -w 5 127.0.0.1 $console | tr -d '\0' >page.txt && grep -aq "$1" page.txt
}
until_page_has() { until_true "the console's status page lacks \"$1\"" page_has "$1"; }
until_page_has 'SERVER: An arena'
serve third "remote_admin_port $console"
until_true "a console's port that is taken: not a word" grep -q "port $console is taken" third/log.txt
until_true "it does not go on without its console" grep -q 'Mission arena_dm.bms begins' third/log.txt

# Somebody joins the second server, and leaves it: Vic, since who has no name is asked for one first.
mkdir client; ln -s "$build/content/"*.{pff,SBF} client
{
    printf 'TWPL\1\0\0\0\x78\x3c\0\0\5\0\0\0Vic'; head -c $((5 * 15480 - 3)) /dev/zero
    printf '\xbd\xa8\xf2\x6cTWPL'   # the checksum of it
} >client/player.sav
(cd client && XDG_RUNTIME_DIR=$PWD XDG_CONFIG_HOME=$PWD SDL_VIDEODRIVER=offscreen SDL_AUDIODRIVER=dummy LP_NUM_THREADS=2 \
    exec "$program" /w /MANY /ERRLOG /JOIN "127.0.0.1:$(port_of $second)" >log.txt 2>&1) &
client=$!; servers+=($client)
until_page_has 'CURRENT # PLAYERS: 1'
until_true "the client does not come in" grep -q player_initPlayer client/_errlog.txt
kill -TERM $client
wait $client || fail "the client ends with status $?"
until_page_has 'CURRENT # PLAYERS: 0'
for word in joined left; do
    grep -q "Player Vic(127.0.0.1) $word" second/log.txt || fail "its terminal does not say who has $word"
done

# One line each, and a failure status.
mkdir other; ln -s "$build/content/tarnwatch.pff" other; cd other
refuses() {
    status=0; timeout 60 "$program" "$@" >log.txt 2>&1 || status=$?
    [ $status = 1 ] || fail "$*: status $status"
    [ "$(wc -l <log.txt)" = 1 ] || fail "$*: not one line"
}
port=$(port_of $first)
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
for words in "\"An arena\" runs on UDP port $port " 'Mission arena_dm.bms begins: Cove Farm' '"An arena" ends'; do
    for file in log.txt _svrlog.txt; do grep -q "$words" first/$file || fail "$file lacks: $words"; done
done
[ "$(wc -l <first/log.txt)" = 3 ] || fail "it had more to say"
echo "server: the program serves without a display"
