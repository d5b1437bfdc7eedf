#!/bin/sh
# Starts the program after which the link to this file is named, with all that was unpacked beside it.
name=$(basename "$0")
root=$(cd "$(dirname "$0")" && pwd)/unpacked

for folder in "$root"/lib/*-linux-gnu* "$root"/usr/lib/*-linux-gnu* "$root"/usr/lib/*-linux-gnu*/pulseaudio; do
  LD_LIBRARY_PATH=${LD_LIBRARY_PATH:+$LD_LIBRARY_PATH:}$folder
done
export LD_LIBRARY_PATH
if [ "$name" != chromium ]; then exec "$root/usr/bin/$name" "$@"; fi

if [ -e "$root/etc/fonts/fonts.conf" ]; then export FONTCONFIG_PATH="$root/etc/fonts"; fi
# Chromium's sandbox needs namespaces; where the system allows them to nobody, it would have to be installed by root.
# Without it, Chromium starts only when told so. It shows nothing but the application's own pages.
if ! unshare --user --map-root-user --net true 2>/dev/null; then set -- --no-sandbox --test-type "$@"; fi
exec "$root/usr/lib/chromium/chromium" "$@"
