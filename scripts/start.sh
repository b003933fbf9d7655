#!/usr/bin/env bash
# Starts the game as a player does, with ./play, but without a window, and ends it at the main menu.
set -euo pipefail
cd "$(dirname "$0")/.."
# A place of its own: another copy that runs under the same user does not count as the first instance.
XDG_RUNTIME_DIR=$(mktemp -d); export XDG_RUNTIME_DIR
trap 'rm -rf "$XDG_RUNTIME_DIR"' EXIT
rm -f run/_errlog.txt
SDL_VIDEODRIVER=offscreen SDL_AUDIODRIVER=dummy ./play /ERRLOG &
play=$!
# ./play builds first, however long that takes; then the intro plays to its end.
patience=300
until grep -qs 'Menu: showing STARTUP' run/_errlog.txt; do
    name=$(cat /proc/$play/comm 2>/dev/null) || break
    [ "$name" != tarnwatch ] || ((patience-- > 0)) || break
    sleep 1
done
grep -qs 'Menu: showing STARTUP' run/_errlog.txt || { echo "The main menu did not come"; kill $play || true; exit 1; }
kill -TERM $play
wait $play && echo "The program ended cleanly" || { echo "The program ended with status $?"; exit 1; }
