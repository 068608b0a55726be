declare const print: (text: string) => void

/** Does the work, and prints how long it takes. */
export function time<T>(title: string, work: () => T): T {
  const before = Date.now()
  const result = work()
  print(`${title}: ${Date.now() - before} ms`)
  return result
}

/** Repeats the work, and prints the average time. */
export function timeEach(title: string, times: number, work: (turn: number) => unknown): void {
  const before = Date.now()
  for (let turn = 0; turn < times; turn++) work(turn)
  print(`${title}: ${(Date.now() - before) / times} ms`)
}
