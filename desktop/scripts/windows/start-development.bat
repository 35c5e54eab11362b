@echo off
rem Starts services in containers, the page and the desktop application in development mode.
cd /d "%~dp0..\..\.."
docker compose -f docker-compose.dev.yml up -d --wait
if errorlevel 1 (
  echo ERROR: Failed to start Docker services. Is Docker Desktop running?
  pause
  exit /b 1
)
if not exist node_modules call npm ci --no-audit --no-fund
start "Kelvarin page" cmd /c "npx vite --config renderer/vite.config.ts --port 5173"
timeout /t 5 /nobreak > nul
set DESKTOP_IS_DEV=1
set DESKTOP_DEV_API_URL=http://localhost:8083
set DESKTOP_DEV_UI_URL=http://localhost:5173
call npm run build
call npx electron .
echo The containers still run. To stop them: docker compose -f docker-compose.dev.yml down
