#!/usr/bin/env bash
# build.sh play|check TARGET...: configures the build on its first use, then builds what changed.
# Quiet unless something goes wrong; the whole output is in build/KIND.log.
set -euo pipefail
cd "$(dirname "$0")/.."
kind=$1; shift
strict=OFF; type=Release
[ "$kind" = check ] && strict=ON && type=None
mkdir -p build
log=build/$kind.log
# Two builds at once would write the same files.
exec 9>"build/$kind.lock"
flock -n 9 || { echo "Waiting for another build" >&2; flock 9; }
# A build knows where it lies: after the folder was moved or renamed it starts afresh.
home=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "build/$kind/CMakeCache.txt" 2>/dev/null || true)
[ "$home" -ef . ] || rm -rf "build/$kind"
{
    [ -f "build/$kind/build.ninja" ] ||
        cmake -S . -B "build/$kind" -G Ninja -DCMAKE_BUILD_TYPE=$type -DSTRICT=$strict
    cmake --build "build/$kind" --target "$@"
} >"$log" 2>&1 || { grep -vE '^\[[0-9]+/[0-9]+\] (Building|Linking)' "$log" | head -n 200 >&2; echo "The build failed; all of its output is in $log" >&2; exit 1; }
