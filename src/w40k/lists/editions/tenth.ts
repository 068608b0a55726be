import { tg } from '@/i18n/content'
import { tr, trk } from '@/i18n/tr'
import { CORE_STRATAGEMS_10E } from '@/w40k/data/coreStratagems10e'
import { TENTH_ARMY_RULE_ALLIES, TENTH_DETACHMENT_ALLIES } from '../rules/allies/allies'
import { error, shown } from '../rules/findings'
import { ELEVENTH } from './eleventh'
import type { BattleSize, PlayRules } from './records'

const TENTH_POINTS_LIMITS: readonly number[] = [1000, 2000, 3000]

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

export const TENTH: PlayRules = {
  edition: '10e',
  sizes: SIZES,
  pointsLimits: TENTH_POINTS_LIMITS,
  detachments: { single: true, showDp: false },
  coreStratagems: CORE_STRATAGEMS_10E,
  missionCards: false,
  units: 'priced',
  bounds: new Map([...ELEVENTH.bounds, ['skill', { least: 2 }]]),
  allies: { detachments: TENTH_DETACHMENT_ALLIES, armyRules: TENTH_ARMY_RULE_ALLIES, ruleAlone: true },
  withoutWarlordLift: WARLORD_LIFTS_NOT_IN_TENTH,
  ownModTable: false,
  findings: {
    noDetachment: () => tr('Pick your detachment for its army and enhancement rules.'),
    severalDetachments: (names) => {
      const [a = '', b = ''] = names
      return error(
        'det-count',
        tr('A 10th Edition army takes one detachment'),
        names.length === 2
          ? tr('{a} and {b} are both selected. Keep one.', { a: tg(a), b: tg(b) })
          : tr('{join} are all selected. Keep one.', { join: shown(names, ' & ') }),
      )
    },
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
}
