/**
 * How much longer one piece of work takes than a hundred small ones that are as large together: no longer where effort grows
 * with the size, a hundred times where it grows with its square. Only time at work counts, so that busy machines tell the same.
 */
export function growth(work: (size: number) => void, size: number): number {
  const parts = 100
  const small = timeAtWork(() => {
    for (let part = 0; part < parts; part++) work(size / parts)
  })
  return timeAtWork(() => work(size)) / small
}

function timeAtWork(work: () => void): number {
  const start = process.cpuUsage()
  work()
  const { user, system } = process.cpuUsage(start)
  return user + system
}
