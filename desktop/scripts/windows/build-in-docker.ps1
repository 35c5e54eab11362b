# Builds the Windows installer in a container; run it from the repository's root.
$ErrorActionPreference = "Stop"
$root = (Get-Location).Path
Write-Host "=== Docker build: Windows Kelvarin installer ==="
Write-Host "Context: $root"
docker build -f desktop/Dockerfile.win -t kelvarin-desktop-win $root
if ($LASTEXITCODE -ne 0) { exit $LASTEXITCODE }
& "$PSScriptRoot/extract-from-docker.ps1" -Image kelvarin-desktop-win
Write-Host "Unpacked application: build/installers/win-unpacked/Kelvarin Studio.exe"
