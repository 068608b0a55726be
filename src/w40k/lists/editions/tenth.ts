/*
 * Assembles the 10th Edition rules object from local tables, such as those for game sizes,
 * keywords and core abilities, and from imported ones. The bounds of characteristics start from
 * those of ELEVENTH_RULES, so that object must be initialised before this module runs, and its
 * module can't depend on this one while loading. The tables are built once at load, while the
 * findings are functions that make their text at each call from the names and numbers passed in.
 */
import { tg } from '@/i18n/content'
import { tr, trk } from '@/i18n/tr'
import { CORE_STRATAGEMS_10E } from '@/w40k/data/coreStratagems10e'
import { TENTH_ARMY_RULE_ALLIES, TENTH_DETACHMENT_ALLIES } from '../rules/allies/allies'
import { error, joinNames } from '../rules/findings'
import { tenthEditionDetachmentMods } from '../stats/tenthRules'
import { ELEVENTH_RULES } from './eleventh'
import type { BattleSize, PlayRules } from './records'

const TENTH_POINTS_LIMITS: readonly number[] = [1000, 2000, 3000]

/**
 * Ordered from small to large, with `max` as the upper end of each size: 1000 points is still
 * Incursion, 1001 to 2000 is Strike Force and anything more is Onslaught. The infinite last `max`
 * leaves no total without a size. `dp` is 0 in each, in step with `showDp: false` below.
 */
const SIZES: readonly BattleSize[] = [
  {
    name: trk('Incursion'),
    max: 1000,
    enhancements: 3,
    other: 2,
    battleline: 4,
    dp: 0,
    daemonPts: 250,
    agentRet: 1,
    agentChar: 1,
    agentReq: 1,
    allyCap: 1,
    titanicCharacters: 1,
  },
  {
    name: trk('Strike Force'),
    max: 2000,
    enhancements: 3,
    other: 3,
    battleline: 6,
    dp: 0,
    daemonPts: 500,
    agentRet: 2,
    agentChar: 2,
    agentReq: 1,
    allyCap: 2,
  },
  {
    name: trk('Onslaught'),
    max: Number.POSITIVE_INFINITY,
    enhancements: 3,
    other: 3,
    battleline: 6,
    dp: 0,
    daemonPts: 750,
    agentRet: 3,
    agentChar: 3,
    agentReq: 2,
    allyCap: 3,
  },
]

const WARLORD_LIFTS_NOT_IN_TENTH: ReadonlySet<string> = new Set(['Null Maiden Vigil'])

/**
 * A null entry differs from a missing one: null says that the app has no text for the keyword in
 * this edition, while a missing key leaves the glossary's text in force. `as const` types each
 * pair as a tuple, the form in which a Map takes its entries.
 */
const KEYWORDS: ReadonlyMap<string, string | null> = new Map([
  [
    'extra attacks',
    trk(
      'In the Fight phase the bearer attacks with this weapon on top of the one that it chose to fight with. Other rules do not change how many attacks this weapon makes, unless they name it.',
    ),
  ],
  [
    'hazardous',
    trk(
      'After the bearer’s unit has attacked, it takes one Hazardous test for each weapon of this kind that it used: on a D6 roll of 1, one model with such a weapon is destroyed. A Character, Monster or Vehicle suffers 3 mortal wounds instead.',
    ),
  ],
  ['heavy', trk('Add 1 to the hit rolls of this weapon when the bearer’s unit did not move this turn.')],
  [
    'indirect fire',
    trk(
      'This weapon can be fired at units that the bearer cannot see. Where its whole unit sees no model of the target, subtract 1 from the hit rolls, unmodified rolls of 1-3 fail, and the target has the benefit of cover.',
    ),
  ],
  [
    'psychic',
    trk('Wounds caused by this weapon come from a psychic attack. Some rules protect against those.'),
  ],
  ...['aircraft', 'cleave', 'close quarters', 'fly', 'frame', 'hunter', 'mobile', 'towering'].map(
    (key) => [key, null] as const,
  ),
])

const CORE_ABILITIES: ReadonlyMap<string, string> = new Map([
  [
    'scouts',
    trk(
      'If all its models have this ability, this unit can move up to {X} before the first turn. It ends that move horizontally more than {away} from every enemy.',
    ),
  ],
  [
    'lone operative',
    trk('Unless it is part of an Attached unit, only enemy models within {X} can shoot at this unit.'),
  ],
  [
    'stealth',
    trk(
      'If all its models have this ability, ranged attacks against this unit have 1 subtracted from their Hit rolls.',
    ),
  ],
])

/**
 * In `bounds` the later entry wins, so `skill` ends up as { least: 2 } without a `greatest`,
 * whatever the 11th Edition map holds for it.
 */
export const TENTH_RULES: PlayRules = {
  edition: '10e',
  sizes: SIZES,
  pointsLimits: TENTH_POINTS_LIMITS,
  detachments: { single: true, showDp: false },
  supports: false,
  coreStratagems: CORE_STRATAGEMS_10E,
  missionCards: false,
  missionLimits: { primary: 50, secondary: 40 },
  primaryFrom: 2,
  units: 'priced',
  bounds: new Map([...ELEVENTH_RULES.bounds, ['skill', { least: 2 }]]),
  enhancementEach: true,
  allies: { detachments: TENTH_DETACHMENT_ALLIES, armyRules: TENTH_ARMY_RULE_ALLIES, ruleAlone: true },
  noWarlordFactions: new Map(),
  withoutWarlordLift: WARLORD_LIFTS_NOT_IN_TENTH,
  keywords: KEYWORDS,
  coreAbilities: CORE_ABILITIES,
  arrivalDistance: '9"',
  scoutsInTurns: false,
  earlierChoices: true,
  modTable: tenthEditionDetachmentMods,
  findings: {
    noDetachment: () => tr('Pick your detachment for its army and enhancement rules.'),
    // Two names get a sentence of their own, while three or more are joined with “&”. The empty
    // defaults only satisfy the types, as both names exist when the length is 2.
    severalDetachments: (names) => {
      const [a = '', b = ''] = names
      return error(
        'det-count',
        tr('A 10th Edition army takes one detachment'),
        names.length === 2
          ? tr('{a} and {b} are both selected. Keep one.', { a: tg(a), b: tg(b) })
          : tr('{join} are all selected. Keep one.', { join: joinNames(names, ' & ') }),
      )
    },
    // The cap is taken from the size passed in. It is 3 in each size above, so 4 choices read “4
    // of max 3”.
    tooManyEnhancements: (choices, { enhancements: cap }) =>
      error(
        'enh-cap',
        tr('Too many Enhancements ({choices} of max {cap})', { choices, cap }),
        tr('A 10th Edition army can include up to {cap} Enhancements.', { cap }),
      ),
    codeElsewhere: (offered) =>
      offered
        ? tr('That is a 10th Edition list code. Switch to 10th Edition and import it from its Lists page.')
        : tr('That list was made for 10th Edition, which this version of Quorvel does not support yet.'),
  },
  hqTiles: 'datasheets',
  simulator: false,
  battleLog: false,
  crusade: false,
  collection: false,
  latestUpdate: false,
}
