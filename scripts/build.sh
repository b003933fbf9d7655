#!/usr/bin/env bash
# build.sh play|check|threads TARGET...: configures the build on its first use, then builds what changed.
# On a terminal one line shows the progress, else it is quiet unless something goes wrong; the whole output is in
# build/KIND.log. CMAKE_BUILD_PARALLEL_LEVEL limits the compilers that run at once.
set -euo pipefail
cd "$(dirname "$0")/.."
kind=$1; shift
strict=OFF; type=Release; sanitizers=address,undefined
[ "$kind" != play ] && strict=ON && type=None
[ "$kind" = threads ] && sanitizers=thread
more=()
[ "$kind" = fuzz ] && sanitizers+=,fuzzer-no-link && more=(-DCMAKE_CXX_COMPILER=clang++ -DCONTENT_BUILD="$PWD/build/play")
mkdir -p build
log=build/$kind.log
# Two builds at once would write the same files.
exec 9>"build/$kind.lock"
flock -n 9 || { echo "Waiting for another build" >&2; flock 9; }
# A build knows where it lies: after the folder was moved or renamed it starts afresh.
home=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "build/$kind/CMakeCache.txt" 2>/dev/null || true)
[ "$home" -ef . ] || rm -rf "build/$kind"

show_progress() {
    [ -t 2 ] || { cat >/dev/null; return; }
    while IFS= read -r line; do
        [[ $line =~ ^\[([0-9]+)/([0-9]+)\] ]] || continue
        printf '\r\033[KBuilding: %d of %d' "${BASH_REMATCH[1]}" "${BASH_REMATCH[2]}" >&2
    done
    printf '\r\033[K' >&2
}

build() {
    [ -f "build/$kind/build.ninja" ] ||
        cmake -S . -B "build/$kind" -G Ninja -DCMAKE_BUILD_TYPE=$type -DSTRICT=$strict -DSANITIZERS=$sanitizers \
            "${more[@]}" || return
    # For editors. The checked build's list wins: it is the stricter one.
    [ "$kind" != check ] && [ -e compile_commands.json ] || ln -sfn "build/$kind/compile_commands.json" .
    cmake --build "build/$kind" --target "$@" -- -k 0   # every error, not only the first
}

if ! build "$@" 2>&1 | tee "$log" | show_progress; then
    grep -m 200 -vE '^\[[0-9]+/[0-9]+\] (Building|Linking)|^(env CCACHE|: &&)' "$log" >&2
    echo "The build failed; all of its output is in $log" >&2
    exit 1
fi
