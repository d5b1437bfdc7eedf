#!/bin/sh
# Installs packages of Debian and its kin, and asks nobody for a password: whoever may not install for all users gets
# them unpacked in build/programs. Fails where the next start should try again.
set -u
cd "$(dirname "$0")/.."
export DEBIAN_FRONTEND=noninteractive
exec >/dev/null

command -v apt-get || exit 0
echo "Installing $*…" >&2

if [ "$(id -u)" = 0 ]; then asRoot=env
elif sudo --non-interactive apt-get --version 2>&1; then asRoot='sudo --non-interactive'
else asRoot=
fi

# Where there is no network, the next start tries again, so nobody waits long for one. What isn't offered where there is
# one won't be next time either.
soon='-o APT::Update::Error-Mode=any -o Acquire::Retries=0 -o Acquire::http::Timeout=10'

if [ "$asRoot" ]; then
  # An installation that was interrupted, by Ctrl+C perhaps, would block all others.
  $asRoot dpkg --configure -a
  if $asRoot apt-get update $soon; then failure=0 soon=; else failure=1; fi
  $asRoot apt-get install --yes --no-install-recommends $soon "$@" || exit $failure
  exit
fi

programs=$PWD/build/programs
downloads=$programs/downloads
mkdir -p "$downloads/state" "$downloads/cache" "$programs/unpacked" || exit 0

# The system's own list of installed packages tells which are missing. Nothing is written there.
apt() {
  apt-get -o Dir::State="$downloads/state" -o Dir::Cache="$downloads/cache" -o Debug::NoLocking=true "$@"
}
if apt update $soon -o Acquire::Languages=none; then failure=0 soon=; else failure=1; fi
# An attempt that was interrupted some time ago may have left older ones.
apt autoclean
apt install --download-only --yes --no-install-recommends $soon "$@" || exit $failure
printf '%s\0' "$downloads"/cache/archives/*.deb |
  xargs -0 -P 4 -I '{}' dpkg-deb --extract '{}' "$programs/unpacked" || exit 1
# Where the system has fonts of its own, those do.
fonts=$programs/unpacked/etc/fonts/fonts.conf
if [ -e "$fonts" ]; then sed -i 's|<dir>/usr/share|<dir prefix="relative">../../usr/share|' "$fonts"; fi
for name in chromium ssh ssh-keygen; do
  if [ -e "$programs/unpacked/usr/bin/$name" ]; then ln -sf ../../scripts/startUnpacked.sh "$programs/$name"; fi
done
rm -rf "$downloads"
