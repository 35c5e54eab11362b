/** Imported by a program that must not outlive the one that started it, however that ended. */
const startedBy = process.ppid
setInterval(() => {
  if (process.ppid !== startedBy) process.kill(process.pid, "SIGTERM")
}, 500).unref()
