const SEED = 20260729

/** Random numbers from 0 to 1 with a fixed seed, so that a list has the same sky on every device. */
export function seededRandom(): () => number {
  let state = SEED
  return () => {
    state = ((state * 1103515245 + 12345) % 2 ** 32) & 0x7fffffff
    return state / 0x7fffffff
  }
}
