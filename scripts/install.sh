#!/usr/bin/env bash
# Installs the Debian packages that are missing. `install.sh play` takes what the program needs,
# `install.sh check` also what the tests need. Says what it installs; does nothing when all is there.
set -euo pipefail
need=(g++ cmake ninja-build pkg-config libsdl2-dev libepoxy-dev libfreetype-dev libpng-dev zlib1g-dev
      libsquish-dev libimgui-dev libvpx-dev espeak-ng fonts-liberation libgl1 libegl1 libgl1-mesa-dri)
[ "${1:-play}" = check ] && need+=(libgtest-dev libbenchmark-dev imagemagick sox clang-format ccache mold xvfb xdotool glslang-tools
                                    iproute2 netcat-openbsd libpcre2-8-0 libssl3)
[ "${1:-play}" = fuzz ] && need+=(clang libclang-rt-dev)

missing=()
for package in "${need[@]}"; do
    [ "$(dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null || true)" = installed ] || missing+=("$package")
done
[ ${#missing[@]} -gt 0 ] || exit 0

echo "Installing: ${missing[*]}"
as_root=()
[ "$(id -u)" = 0 ] || as_root=(sudo)
"${as_root[@]}" apt-get update -qq
"${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
