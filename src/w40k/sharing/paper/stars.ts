const SEED = 20260729

/** Numbers from 0 to 1, the same ones on every device, so that a list always has the same sky. */
export function starDice(): () => number {
  let state = SEED
  return () => {
    state = ((state * 1103515245 + 12345) % 2 ** 32) & 0x7fffffff
    return state / 0x7fffffff
  }
}
