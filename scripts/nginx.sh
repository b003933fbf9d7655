#!/usr/bin/env bash
# nginx.sh: the web server that the menus' tests talk to, unpacked into build/nginx/. Debian's package is fetched, not
# installed: that would start a server on port 80.
set -euo pipefail
cd "$(dirname "$0")/.."
server=build/nginx/usr/sbin/nginx
[ ! -x $server ] || exit 0

echo "Fetching nginx for the tests"
as_root=()
[ "$(id -u)" = 0 ] || as_root=(sudo)
mkdir -p build
temporary=$(mktemp -d build/nginx.XXXXXX)
trap 'rm -rf "$temporary"' EXIT
fetch() { (cd "$temporary" && apt-get download -qq nginx 2>log.txt); }
# Without lists of packages, or with old ones, there is nothing to fetch.
fetch || { "${as_root[@]}" apt-get update -qq && fetch; } || {
    cat "$temporary/log.txt" >&2
    echo "nginx cannot be fetched: the tests that need a web server will fail" >&2
    exit 1
}
dpkg-deb -x "$temporary"/nginx_*.deb "$temporary/root"
rm -rf build/nginx
mv "$temporary/root" build/nginx
$server -v 2>/dev/null || { echo "build/nginx does not run: the tests that need a web server will fail" >&2; exit 1; }
