import { trk } from '@/i18n/tr'
import type { NecroStat } from './profile'

export interface AdvanceBand {
  from: number
  to: number
  text: string
  /**
   * The characteristics that this advance can raise. The player picks one of them, but the advance for a roll of 2
   * raises both.
   */
  stats?: readonly NecroStat[]
  /** The advance can teach the fighter a skill. If it also has `stats`, the player chooses between the two. */
  skill?: true
}

/** The results of a 2D6 roll for an advance. A fighter can choose from the band of its roll and all lower bands. */
export const ADVANCE_BANDS: readonly AdvanceBand[] = [
  {
    from: 2,
    to: 2,
    text: trk('+1 Leadership and +1 Intelligence, or a random Primary skill'),
    stats: ['Ld', 'Int'],
    skill: true,
  },
  { from: 3, to: 4, text: trk('+1 Cool or +1 Willpower'), stats: ['Cl', 'Wil'] },
  {
    from: 5,
    to: 5,
    text: trk('A Primary skill of your choice, or a random Secondary skill'),
    skill: true,
  },
  { from: 6, to: 6, text: trk('+1 Initiative or +1 Movement'), stats: ['I', 'M'] },
  { from: 7, to: 8, text: trk('A Secondary skill of your choice'), skill: true },
  { from: 9, to: 9, text: trk('+1 Weapon Skill or +1 Ballistic Skill'), stats: ['WS', 'BS'] },
  { from: 10, to: 10, text: trk('+1 Strength or +1 Toughness'), stats: ['S', 'T'] },
  { from: 11, to: 11, text: trk('+1 Wounds, +1 Attacks or +1 Save'), stats: ['W', 'A', 'Sv'] },
  { from: 12, to: 12, text: trk('Any skill in the game'), skill: true },
]

/**
 * Whether this result of an advance roll raises all its characteristics, not just one of them. Only a roll of 2 does:
 * +1 Leadership and +1 Intelligence.
 */
export const raisesAllStats = ({ from }: AdvanceBand): boolean => from === 2

export const advanceChoices = (roll: number): AdvanceBand[] =>
  ADVANCE_BANDS.filter(({ from }) => from <= roll)
