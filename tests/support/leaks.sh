# For scripts that run programs with sanitizers; they source it.

# search_crashed LOG: the search for leaks, the last thing such a program does, crashes now and then by itself. Then its
# status says nothing of the program.
search_crashed() { grep -q '^Tracer caught signal' "$1" && ! grep -q '^\[  FAILED  \]' "$1"; }
