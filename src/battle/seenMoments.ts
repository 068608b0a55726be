// Moments whose reminders have come up in the present round or turning point: none comes up twice.

const markOf = (round: number, moment: string) => `${round}|${moment}`

export const wasSeen = (seen: readonly string[] | undefined, round: number, moment: string): boolean =>
  seen?.includes(markOf(round, moment)) ?? false

export const withSeenMoment = (seen: readonly string[] = [], round: number, moment: string): string[] =>
  wasSeen(seen, round, moment) ? [...seen] : [...seen, markOf(round, moment)]
