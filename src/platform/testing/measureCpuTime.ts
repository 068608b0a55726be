import { readFileSync } from 'node:fs'

const OWN_CLOCK = '/proc/thread-self/schedstat'

/**
 * Processor time of this thread, in ms: the process's other threads run other tests. If the system doesn't report it,
 * the clock's time.
 */
export function usedCpuTime(): number {
  try {
    const [worked] = readFileSync(OWN_CLOCK, 'utf8').split(' ')
    return Number(worked) / 1e6 || performance.now()
  } catch {
    return performance.now()
  }
}

/** How many milliseconds of processor time something takes, which hardly grows on a busy machine. */
export function measureCpuTime(work: () => void): number {
  const before = usedCpuTime()
  work()
  return usedCpuTime() - before
}
