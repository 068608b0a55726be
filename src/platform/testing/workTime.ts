import { readFileSync } from 'node:fs'

const OWN_CLOCK = '/proc/thread-self/schedstat'

/** The processor time of this thread, where the system tells it: others of the process run other tests. */
export function ownTime(): number {
  try {
    const [worked] = readFileSync(OWN_CLOCK, 'utf8').split(' ')
    return Number(worked) / 1e6 || performance.now()
  } catch {
    return performance.now()
  }
}

/** How many milliseconds of processor time something takes: a busy machine makes that hardly longer. */
export function workTime(work: () => void): number {
  const before = ownTime()
  work()
  return ownTime() - before
}
