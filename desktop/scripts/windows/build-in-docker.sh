#!/bin/sh
# Builds the Windows installer in a container; run it from the repository's root.
set -e
root=$(pwd)
echo "=== Docker build: Windows Kelvarin installer ==="
echo "Context: $root"
docker build -f desktop/Dockerfile.win -t kelvarin-desktop-win "$root"
sh "$(dirname "$0")/extract-from-docker.sh" kelvarin-desktop-win
echo "Unpacked application: build/installers/win-unpacked/Kelvarin Studio.exe"
