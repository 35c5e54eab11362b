# Scales build-assets/icon.png to the 512 pixels that macOS needs, where the build's own tool is not at hand.
$ErrorActionPreference = "Stop"
Add-Type -AssemblyName System.Drawing
$assets = Resolve-Path "$PSScriptRoot/../../../build-assets"
$target = Join-Path $assets "icon-512.png"
$source = [System.Drawing.Image]::FromFile((Join-Path $assets "icon.png"))
$bitmap = New-Object System.Drawing.Bitmap 512, 512
$graphics = [System.Drawing.Graphics]::FromImage($bitmap)
$graphics.InterpolationMode = [System.Drawing.Drawing2D.InterpolationMode]::HighQualityBicubic
$graphics.DrawImage($source, 0, 0, 512, 512)
$bitmap.Save($target, [System.Drawing.Imaging.ImageFormat]::Png)
$graphics.Dispose(); $bitmap.Dispose(); $source.Dispose()
Write-Host "Wrote $target"
