const SEED = 20260729

/**
 * Makes a generator of random numbers from 0 to 1, which places the stars behind a shared list. Its seed is fixed, so
 * that the stars are the same on every device.
 */
export function seededRandom(): () => number {
  let state = SEED
  return () => {
    state = ((state * 1103515245 + 12345) % 2 ** 32) & 0x7fffffff
    return state / 0x7fffffff
  }
}
