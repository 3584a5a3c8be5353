#!/usr/bin/env bash
# deliverables_test.sh BUILD: what ships starts on a handset. It needs only libraries that ship too or that the system
# there has, and from the latter no function of our own.
set -eu -o pipefail
build=$1 out=$1/deliverables
rm -rf "$out"
cmake --install "$build" --prefix "$out" --component deliverables >/dev/null

absent=$(readelf -dW "$out"/*/* | sed -n 's/.*(NEEDED).*\[\(.*\)\]/\1/p' | sort -u |
  while read -r library; do
    case $library in ld-linux-* | libc.so.* | libm.so.* | libdl.so.* | librt.so.* | libpthread.so.* | libEGL.so.* | libGLES*) continue ;; esac
    [ -e "$out/lib/$library" ] || [ -e "$build/system_lib/$library" ] || echo "$library"
  done)
# Whoever supplies them, the names of our own functions in the platform layer begin so.
symbols() { nm -D "$@" 2>/dev/null | grep -o '_ZNK\?8platform.*' | sort -u; }
unsupplied=$(comm -23 <(symbols --undefined-only "$out"/*/*) <(symbols --defined-only "$out"/lib/*))

[ -z "$absent$unsupplied" ] || { echo "A handset lacks:" $absent $unsupplied; exit 1; }
