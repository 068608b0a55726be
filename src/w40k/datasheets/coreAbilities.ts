import { norm } from '@/basics/names'
import type { KeywordEntry } from '@/datasheets/rulesKeywords'
import { tr, trk } from '@/i18n/tr'
import type { EditionId } from '@/w40k/data/records'
import { editionRules } from '@/w40k/lists/playRules'

/**
 * The core abilities that datasheets print as a bare name. "{X}" stands for the value printed with it, "{away}" for the
 * distance that arriving units keep from the enemy.
 */
const RULES = new Map([
  [
    'deep strike',
    trk(
      'If all its models have this ability, this unit can start the battle in Reserves. It then arrives anywhere on the battlefield, horizontally more than {away} from every enemy.',
    ),
  ],
  [
    'leader',
    trk('This Character can join one of the units named on its datasheet. The two then fight as one unit.'),
  ],
  [
    'support',
    trk(
      'This unit fights as part of one of the units named on its datasheet, even if a Leader has joined that unit.',
    ),
  ],
  [
    'scouts',
    trk(
      'If all its models have this ability, this unit can move up to {X} before the first turn, from wholly within your deployment zone. Out of Strategic Reserves, it can be set up in that zone instead.',
    ),
  ],
  [
    'infiltrators',
    trk(
      "If all its models have this ability, this unit can be deployed anywhere that is horizontally more than {away} from the enemy's deployment zone and from every enemy.",
    ),
  ],
  [
    'lone operative',
    trk(
      'Unless it is part of an Attached unit, enemy models more than {X} away can neither see this unit nor shoot at it.',
    ),
  ],
  [
    'stealth',
    trk('If all its models have this ability, this unit has the Benefit of Cover against ranged attacks.'),
  ],
  [
    'fights first',
    trk('If all its models have this ability, this unit is among those that fight first in the Fight phase.'),
  ],
  [
    'deadly demise',
    trk(
      'When this model is destroyed, roll one D6. On a 6, each unit within 6", friend or foe, suffers {X} mortal wounds. Dice for their number are rolled for each unit.',
    ),
  ],
  [
    'firing deck',
    trk(
      "When this Transport shoots, up to {X} models inside it can each lend it one ranged weapon, but none with One Shot. Their units must not have shot yet, and can't shoot later that turn. Abilities of those units don't affect these weapons.",
    ),
  ],
  ['feel no pain', trk('Each time a model would lose a wound, roll one D6: on {X} that wound is not lost.')],
])

/** Explains a core ability of which datasheets print only the name. */
export function coreAbilityRule(name: string, edition: EditionId): KeywordEntry | undefined {
  // Drop a remark after the value, such as "(Szarekh model only)".
  const printed = name.replace(/\s*\(.*\)\s*$/, '').trim()
  const [, ability = '', value] = /^(.*?)(?:\s+(\d*d?\d[\d+"]*))?$/i.exec(printed) ?? []
  const key = norm(ability)
  const { coreAbilities, arrivalDistance: away } = editionRules(edition)
  const text = coreAbilities?.get(key) ?? RULES.get(key)
  // Only Lone Operative may be printed without its value, which is then 12".
  return text === undefined ? undefined : { title: name, text: tr(text, { X: value ?? '12"', away }) }
}
