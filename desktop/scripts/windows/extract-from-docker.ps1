# Takes the installers out of an image.
param([string]$Image = "kelvarin-desktop-win", [string]$Folder = "build/installers")
$ErrorActionPreference = "Stop"
New-Item -ItemType Directory -Force -Path $Folder | Out-Null
$container = docker create $Image
if ($LASTEXITCODE -ne 0) { exit $LASTEXITCODE }
try {
  docker cp "${container}:/installers/." $Folder
  if ($LASTEXITCODE -ne 0) { exit $LASTEXITCODE }
  Write-Host "Extracted to: $Folder"
  Get-ChildItem -Path $Folder -Filter *.exe | ForEach-Object { Write-Host "  Installer: $($_.FullName)" }
} finally {
  docker rm $container | Out-Null
}
