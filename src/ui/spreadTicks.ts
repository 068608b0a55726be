/**
 * The numbers below a chart with this many columns. The last one is always shown; one that would touch it is left out.
 */
export function labelledColumns(count: number): number[] {
  const step = count > 26 ? 5 : count > 13 ? 2 : 1
  const last = count - 1
  return Array.from({ length: count }, (_, at) => at).filter(
    (at) => at === last || (at % step === 0 && (step < 5 || last - at > 1)),
  )
}
