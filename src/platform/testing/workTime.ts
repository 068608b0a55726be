/** How many milliseconds of processor time something takes: a busy machine makes that hardly longer. */
export function workTime(work: () => void): number {
  const before = process.cpuUsage()
  work()
  const { user, system } = process.cpuUsage(before)
  return (user + system) / 1000
}
