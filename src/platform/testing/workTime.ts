import { readFileSync } from 'node:fs'

const OWN_CLOCK = '/proc/thread-self/schedstat'

/** Of this thread, where the system tells it: others of the process run other tests. */
function processorTime(): number {
  try {
    return Number(readFileSync(OWN_CLOCK, 'utf8').split(' ')[0]) / 1e6
  } catch {
    const { user, system } = process.cpuUsage()
    return (user + system) / 1000
  }
}

/** How many milliseconds of processor time something takes: a busy machine makes that hardly longer. */
export function workTime(work: () => void): number {
  const before = processorTime()
  work()
  return processorTime() - before
}
