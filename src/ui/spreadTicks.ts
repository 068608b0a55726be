/** The numbers below a chart of so many columns; the last always, unless it would touch the one before it. */
export function ticksOf(count: number): number[] {
  const step = count > 26 ? 5 : count > 13 ? 2 : 1
  const last = count - 1
  return Array.from({ length: count }, (_, at) => at).filter(
    (at) => at === last || (at % step === 0 && (step < 5 || last - at > 1)),
  )
}
