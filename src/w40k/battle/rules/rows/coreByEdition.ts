/*
 * Holds the core rules whose wording or effect depends on the edition, as one record per edition.
 * `coreRulesOf` picks the record, so callers read a field instead of comparing edition ids
 * themselves. The displayed text and the matching check, such as `due` and `isDue`, sit side by
 * side and have to be changed together.
 */
import { trk } from '@/i18n/tr'
import { entryForEdition } from '@/w40k/data/editionIds'
import type { EditionId } from '@/w40k/data/records'
import type { PhaseTrigger } from '../../force'

/** Core rules that differ between the editions. All texts go through `tr`. */
interface CoreRules {
  battleShock: {
    name: string
    rule: string
    /** Text that lists the units which must take a Battle-shock test. */
    due: string
    /**
     * Compares what is left of a unit with its starting number. Doubling `left` avoids fractions
     * for odd sizes.
     */
    isDue: (left: number, of: number) => boolean
  }
  fightsFirst: string
  /** When in the Movement phase Reserves arrive. */
  reinforcements: Pick<PhaseTrigger, 'timing'>
  stratagems: {
    /** Only one stratagem can be used on a unit in each phase. */
    oneForUnit: boolean
    limits: string
  }
}

const ELEVENTH: CoreRules = {
  battleShock: {
    name: trk('Battle-shock Rolls'),
    rule: trk(
      'Each unit that is battle-shocked, or at or under half-strength (a unit of one model is judged by its wounds), rolls 2D6: a result of at least its Leadership passes and ends battle-shock.',
    ),
    due: trk('At or below half-strength: {units}.'),
    // Exactly half counts here: with 5 of 10 left, 10 <= 10 is true. With 6 of 11 left, 12 <= 11
    // is false.
    isDue: (left, of) => left * 2 <= of,
  },
  fightsFirst: trk(
    'Starting with the player whose turn it is, the players take turns picking an eligible Fights First unit to fight. A unit fights first only while every model in it has the ability, and a unit that charged this turn has it too.',
  ),
  reinforcements: {},
  stratagems: {
    oneForUnit: true,
    limits: trk(
      'Limits: the same stratagem once per phase, and only one stratagem on the same unit per phase.',
    ),
  },
}

const TENTH: CoreRules = {
  battleShock: {
    name: trk('Battle-shock Tests'),
    rule: trk(
      'Take a Battle-shock test for each unit below half-strength (a unit of one model goes by its wounds): 2D6, its Leadership or more passes.',
    ),
    due: trk('Below half-strength: {units}.'),
    // Exactly half doesn't count here: with 5 of 10 left, 10 < 10 is false, while 4 of 10 gives 8
    // < 10 and a test is due.
    isDue: (left, of) => left * 2 < of,
  },
  fightsFirst: trk(
    'Starting with the player who is not taking their turn, the players take turns picking an eligible unit with Fights First to fight. A unit fights first only while every model in it has the ability, and a unit that charged this turn has it too.',
  ),
  reinforcements: { timing: 'end' },
  stratagems: { oneForUnit: false, limits: trk('Limits: the same stratagem once per phase.') },
}

/**
 * The `Record` type makes a new edition id a type error until its rules are added here.
 */
const EDITIONS: Readonly<Record<EditionId, CoreRules>> = { '11e': ELEVENTH, '10e': TENTH }

export const coreRulesOf = (edition: EditionId): CoreRules => entryForEdition(EDITIONS, edition)
