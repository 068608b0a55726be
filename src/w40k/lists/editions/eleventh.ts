/*
 * Defines how the 11th Edition plays, as one object of limits, switches and message builders. The
 * battle sizes and characteristic bounds are plain tables that the object refers to. Size names
 * are only marked with trk here; the findings translate them with tr when a message is built.
 */
import { tr, trk, trn } from '@/i18n/tr'
import { CORE_STRATAGEMS } from '@/w40k/data/coreStratagems'
import { PRIMARY_MAX, SECONDARY_MAX } from '@/w40k/data/missions'
import { ARMY_RULE_ALLIES, DETACHMENT_ALLIES } from '../rules/allies/allies'
import { error } from '../rules/findings'
import type { BattleSize, CharacteristicBounds, PlayRules } from './records'

/**
 * Sorted by rising `max`, with an open end so that no points limit is too high. A 1500-point list
 * exceeds Incursion's 1000 but fits Strike Force. The other limits needn't rise with the size:
 * Incursion has a lower `other` and `battleline` than Combat Patrol.
 */
const SIZES: readonly BattleSize[] = [
  {
    name: trk('Combat Patrol'),
    max: 500,
    enhancements: 0,
    other: 3,
    battleline: 6,
    dp: 1,
    daemonPts: 250,
    agentRet: 1,
    agentChar: 1,
    agentReq: 1,
    allyCap: 0,
  },
  {
    name: trk('Incursion'),
    max: 1000,
    enhancements: 2,
    other: 2,
    battleline: 4,
    dp: 2,
    daemonPts: 250,
    agentRet: 1,
    agentChar: 1,
    agentReq: 1,
    allyCap: 1,
  },
  {
    name: trk('Strike Force'),
    max: 2000,
    enhancements: 4,
    other: 3,
    battleline: 6,
    dp: 3,
    daemonPts: 500,
    agentRet: 2,
    agentChar: 2,
    agentReq: 1,
    allyCap: 2,
  },
  {
    name: trk('Onslaught'),
    max: Number.POSITIVE_INFINITY,
    enhancements: 6,
    other: 6,
    battleline: 12,
    dp: 3,
    daemonPts: 750,
    agentRet: 3,
    agentChar: 3,
    agentReq: 2,
    allyCap: 3,
  },
]

/**
 * A side without a number has no bound. Saves, Leadership and skill are better when lower, so
 * their `least` is the best value possible, while AP is zero or negative and so stops at 0.
 */
const BOUNDS: CharacteristicBounds = new Map([
  ['M', { least: 1 }],
  ['T', { least: 1 }],
  ['Sv', { least: 2 }],
  ['W', { least: 1 }],
  ['Ld', { least: 5, greatest: 8 }],
  ['OC', { least: 0 }],
  ['range', { least: 1 }],
  ['a', { least: 1 }],
  ['skill', { least: 2, greatest: 6 }],
  ['s', { least: 1 }],
  ['ap', { greatest: 0 }],
  ['d', { least: 1 }],
])

export const ELEVENTH_RULES: PlayRules = {
  edition: '11e',
  sizes: SIZES,
  pointsLimits: [500, 1000, 1500, 2000, 3000],
  detachments: { single: false, showDp: true },
  supports: true,
  coreStratagems: CORE_STRATAGEMS,
  missionCards: true,
  missionLimits: { primary: PRIMARY_MAX, secondary: SECONDARY_MAX },
  primaryFrom: 1,
  units: 'priced',
  bounds: BOUNDS,
  enhancementEach: false,
  allies: { detachments: DETACHMENT_ALLIES, armyRules: ARMY_RULE_ALLIES, ruleAlone: false },
  noWarlordFactions: new Map([
    ['Anathema Psykana', 'Anathema Psykana'],
    ['Harlequins', 'Disparate Paths'],
  ]),
  withoutWarlordLift: new Set(),
  arrivalDistance: '8"',
  scoutsInTurns: true,
  earlierChoices: false,
  modTable: 'own',
  findings: {
    noDetachment: () => tr('Pick at least one detachment for army & enhancement rules.'),
    // With 5 choices in a Strike Force, the title says 5 of max 4, and trn picks the plural for
    // the cap of 4. A cap of 0, as in Combat Patrol, has its own sentence.
    tooManyEnhancements: (choices, { enhancements: cap, name }) =>
      error(
        'enh-cap',
        tr('Too many Enhancements/Upgrades ({choices} of max {cap})', { choices, cap }),
        cap === 0
          ? tr('{size} allows no Enhancements or Upgrades.', { size: tr(name) })
          : trn(
              cap,
              '{size} allows {n} Enhancement/Upgrade choice.',
              '{size} allows {n} Enhancement/Upgrade choices.',
              { size: tr(name) },
            ),
      ),
    codeElsewhere: () =>
      tr('That is an 11th Edition list code. Switch to 11th Edition and import it from its Lists page.'),
  },
  hqTiles: 'all',
  simulator: true,
  battleLog: true,
  crusade: true,
  collection: true,
  latestUpdate: true,
}
