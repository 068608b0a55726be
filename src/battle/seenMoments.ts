// Remembers which moments of a round or turning point have already shown their reminders, so that none shows them
// twice.

const markOf = (round: number, moment: string) => `${round}|${moment}`

export const wasSeen = (seen: readonly string[] | undefined, round: number, moment: string): boolean =>
  seen?.includes(markOf(round, moment)) ?? false

export const withSeenMoment = (seen: readonly string[] = [], round: number, moment: string): string[] =>
  wasSeen(seen, round, moment) ? [...seen] : [...seen, markOf(round, moment)]
