#!/bin/sh
# Takes the installers out of an image: extract-from-docker.sh [IMAGE] [FOLDER]
set -e
image=${1:-kelvarin-desktop-win}
folder=${2:-build/installers}
mkdir -p "$folder"
container=$(docker create "$image")
trap 'docker rm "$container" > /dev/null' EXIT
docker cp "$container:/installers/." "$folder"
echo "Extracted to: $folder"
ls -l "$folder"/*.exe 2> /dev/null || ls -l "$folder"
