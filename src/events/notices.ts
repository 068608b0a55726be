/*
 * Turns disputed and organizer-ruled results into translated messages for one reader. A game or a
 * team match is first reduced to a `Side`, whose scores are written from the reader's point of
 * view. `noticeOf` then decides from the `Side` whether there is a notice and of which kind, and
 * takes the wording from the `Texts` for games or for matches. `playerNotices` runs this over a
 * player's games and their team's matches, and drops the nulls, which mean that there is nothing
 * to tell.
 */
import { tr } from '@/i18n/tr'
import type { EventPlayer, Pairing, TeamMatch } from './records'

/** Tells a player that a result is disputed, or that the organizer has set it. */
export interface ResultNotice {
  /** "ruled-contested" if the player had reported another result. */
  kind: 'disputed' | 'ruled' | 'ruled-contested'
  round: number
  title: string
  detail: string
  /** The reports, each with the player's own score first. */
  mine?: string
  theirs?: string
}

/**
 * Scores in stored seat order; if either is missing, `scoresOf` gives no text at all.
 */
type Pair = readonly [first: number | undefined, second: number | undefined]

/** A game or a match as seen from one side. */
interface Side {
  disputed: boolean
  organizerRuled: boolean
  /**
   * This and the two reports are texts such as "80-75" with the reader's score first, so
   * `noticeOf` can compare them as strings.
   */
  recorded?: string
  mine?: string
  theirs?: string
}

interface Texts {
  disputed: () => string
  ruled: (score: string) => string
  /** Explains that a disputed result still has to be settled, and quotes both reports if they are known. */
  unsettled: (reports?: { mine: string; theirs: string }) => string
  contested: (mine: string) => string
}

function noticeOf(round: number, side: Side, texts: Texts): ResultNotice | null {
  const { mine, theirs, recorded } = side
  // Leaves out the key of a missing report. A score text is never empty, not even for "0-0", so
  // these checks fail only for a missing report.
  const common = { round, ...(mine && { mine }), ...(theirs && { theirs }) }
  // A dispute is checked first, so it wins if `organizerRuled` is set too.
  if (side.disputed) {
    const detail = texts.unsettled(mine && theirs ? { mine, theirs } : undefined)
    return { ...common, kind: 'disputed', title: texts.disputed(), detail }
  }
  // A ruling without both scores gives no notice, as the title has to quote them.
  if (!side.organizerRuled || !recorded) return null
  const title = texts.ruled(recorded)
  // Only the reader's own report counts here. With "80-75" recorded, a report of "70-85" gives
  // "ruled-contested"; the same score, or no report, gives "ruled".
  if (mine && mine !== recorded)
    return { ...common, kind: 'ruled-contested', title, detail: texts.contested(mine) }
  return {
    ...common,
    kind: 'ruled',
    title,
    detail: tr('This result is final unless the organizer changes it.'),
  }
}

const scoresOf = ([first, second]: Pair, swapped: boolean): string | undefined => {
  // Compares with undefined because 0 is a valid score. For the second seat, 70 and 85 become
  // "85-70".
  if (first === undefined || second === undefined) return undefined
  return swapped ? `${second}-${first}` : `${first}-${second}`
}

const gameTexts = (round: number, name: string | undefined): Texts => ({
  disputed: () =>
    name === undefined
      ? tr('Round {round}: you and your opponent reported different results', { round })
      : tr('Your game against {name}: you and your opponent reported different results', { name }),
  ruled: (ruled) =>
    name === undefined
      ? tr('Round {round}: the organizer recorded {ruled}', { round, ruled })
      : tr('Your game against {name}: the organizer recorded {ruled}', { name, ruled }),
  unsettled: (reports) => {
    if (!reports)
      return tr(
        'The game is unscored until it is settled. Check with your opponent, then tell the organizer.',
      )
    // Only the wording by round says that the round can't move on; `playerNotices` passes a name
    // just for games without a stage.
    return name === undefined
      ? tr(
          'You reported {mine}, they reported {theirs}. The game is unscored and the round can’t move on until it’s settled. Check with each other, then tell the organizer.',
          reports,
        )
      : tr(
          'You reported {mine}, they reported {theirs}. The game is unscored until it’s settled. Check with each other, then tell the organizer.',
          reports,
        )
  },
  contested: (mine) =>
    tr(
      'You reported {mine}. The organizer’s result is the one that stands. Talk to them if that isn’t right.',
      {
        mine,
      },
    ),
})

/** The notice names the opponent if `name` is given, else the round. */
export function pairingNotice(pairing: Pairing, player: string, name?: string): ResultNotice | null {
  const { p1, p2, round, disputed, organizerRuled, p1Report, p2Report } = pairing
  if (player !== p1 && player !== p2) return null
  // The reader's seat decides both the order of the scores and which report is `mine`.
  const second = player === p2
  const read = (report: Pairing['p1Report']) => scoresOf([report?.p1, report?.p2], second)
  const side: Side = {
    disputed,
    organizerRuled,
    recorded: scoresOf([pairing.p1Score, pairing.p2Score], second),
    mine: read(second ? p2Report : p1Report),
    theirs: read(second ? p1Report : p2Report),
  }
  return noticeOf(round, side, gameTexts(round, name))
}

const matchTexts = (round: number): Texts => ({
  disputed: () => tr('Round {round}: the two teams reported different results', { round }),
  ruled: (ruled) => tr('Round {round}: the organizer recorded {ruled}', { round, ruled }),
  unsettled: (reports) =>
    reports
      ? tr(
          'Your team reported {mine}, theirs reported {theirs}. The match is unscored until it’s settled. Agree it between you, then tell the organizer.',
          reports,
        )
      : tr(
          'The match is unscored until it is settled. Agree it with the other team, then tell the organizer.',
        ),
  contested: (mine) =>
    tr(
      'Your team reported {mine}. The organizer’s result is the one that stands. Talk to them if that isn’t right.',
      { mine },
    ),
})

export function teamMatchNotice(match: TeamMatch, team: string): ResultNotice | null {
  const { t1, t2, round, disputed, organizerRuled, t1Report, t2Report } = match
  // A bye has a null `t2`, which no team id equals, so only its first team gets past this check.
  if (team !== t1 && team !== t2) return null
  const second = team === t2
  const read = (report: TeamMatch['t1Report']) => scoresOf([report?.t1, report?.t2], second)
  const side: Side = {
    disputed,
    organizerRuled,
    recorded: scoresOf([match.t1Score, match.t2Score], second),
    mine: read(second ? t2Report : t1Report),
    theirs: read(second ? t1Report : t2Report),
  }
  return noticeOf(round, side, matchTexts(round))
}

/**
 * All notices for a player, newest round first. With `nameOf`, a notice about a game that the players logged themselves
 * names the opponent, not the round.
 */
export function playerNotices(
  pairings: readonly Pairing[],
  matches: readonly TeamMatch[],
  { id, teamId }: Pick<EventPlayer, 'id' | 'teamId'>,
  nameOf?: (entry: string) => string,
): ResultNotice[] {
  const games = pairings.map((pairing) => {
    // If the player is in neither seat this gives `p1`, which does no harm, since `pairingNotice`
    // then returns null.
    const opponent = pairing.p1 === id ? pairing.p2 : pairing.p1
    const named = nameOf && pairing.stage === undefined && opponent !== null
    return pairingNotice(pairing, id, named ? nameOf(opponent) : undefined)
  })
  const team = teamId ? matches.map((match) => teamMatchNotice(match, teamId)) : []
  // The sort is stable: within a round, games come before team matches, and both keep their input
  // order.
  return [...games, ...team].filter((notice) => notice !== null).sort((a, b) => b.round - a.round)
}
