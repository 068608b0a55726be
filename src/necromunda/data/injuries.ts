import { trk } from '@/i18n/tr'
import type { FighterState } from './fighters'

interface InjuryBand {
  from: number
  to: number
  id: string
  name: string
  text: string
  /** What the player has to do themselves, since the app doesn't. */
  byHand?: string
  /** Missing if the injury doesn't change the fighter's state. */
  state?: FighterState
}

/** The injuries that a D66 roll gives a fighter who was taken Out of Action. */
export const INJURY_BANDS: readonly InjuryBand[] = [
  {
    from: 11,
    to: 16,
    id: 'lucky',
    name: trk('Lucky Escape'),
    text: trk('A lasting benefit instead of a wound; some give Hatred against whoever took them out.'),
  },
  { from: 21, to: 26, id: 'out-cold', name: trk('Out Cold'), text: trk('No lasting harm.') },
  {
    from: 31,
    to: 46,
    id: 'recovery',
    name: trk('Recovery'),
    text: trk('Misses the next battle while it heals.'),
    state: 'recovery',
  },
  {
    from: 51,
    to: 56,
    id: 'lasting',
    name: trk('Lasting Injury'),
    text: trk('Into Recovery, and a characteristic is lowered for good.'),
    byHand: trk('Lower it yourself on the fighter’s page, under Profile.'),
    state: 'recovery',
  },
  {
    from: 61,
    to: 62,
    id: 'captured',
    name: trk('Captured'),
    text: trk('Held by the enemy until the Post-Battle roll decides its fate.'),
    state: 'captured',
  },
  {
    from: 63,
    to: 65,
    id: 'critical',
    name: trk('Critical Injury'),
    text: trk('Dies unless taken to the doc in the Post-Cycle.'),
    state: 'recovery',
  },
  {
    from: 66,
    to: 66,
    id: 'memorable-death',
    name: trk('Memorable Death'),
    text: trk('Killed outright.'),
    state: 'dead',
  },
]

/** The injury for a D66 roll; undefined for a number that two dice can't show. */
export function injuryBand(d66: number): InjuryBand | undefined {
  const units = d66 % 10
  return units >= 1 && units <= 6 ? INJURY_BANDS.find(({ from, to }) => from <= d66 && d66 <= to) : undefined
}

/** English name of an injury. One that the app doesn't know is shown by its id. */
export const injuryName = (band: string): string => INJURY_BANDS.find(({ id }) => id === band)?.name ?? band

/** The state in which an injury leaves a fighter; undefined if the state stays the same. */
export const injuryState = (band: string): FighterState | undefined =>
  INJURY_BANDS.find(({ id }) => id === band)?.state
