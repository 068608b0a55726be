import { norm } from '@/basics/names'
import { tr, trk } from '@/i18n/tr'
import type { KeywordEntry } from './rulesKeywords'

/** The core abilities that datasheets print as a bare name. "{X}" stands for the value printed with it. */
const RULES = new Map([
  [
    'deep strike',
    trk(
      'This unit can start the battle in Reserves. It then arrives anywhere on the battlefield, as long as it keeps its distance from enemy models.',
    ),
  ],
  [
    'leader',
    trk('This Character can join one of the units named on its datasheet. The two then fight as one unit.'),
  ],
  [
    'support',
    trk(
      'This unit fights as part of one of the units named on its datasheet, also when a Leader has joined that unit.',
    ),
  ],
  ['scouts', trk('Before the first turn begins, this unit can move up to {X}.')],
  [
    'infiltrators',
    trk(
      'This unit can be deployed outside your deployment zone, as long as it keeps its distance from the enemy.',
    ),
  ],
  ['lone operative', trk('While it is on its own, only enemies close to this unit can shoot at it.')],
  ['stealth', trk('This unit is harder to hit with ranged attacks.')],
  ['fights first', trk('In the Fight phase this unit is among those that fight first.')],
  [
    'deadly demise',
    trk('When this model is destroyed it may explode. Each unit nearby then suffers {X} mortal wounds.'),
  ],
  ['firing deck', trk('When this Transport shoots, up to {X} models inside it can shoot from it as well.')],
  ['feel no pain', trk('Each time a model would lose a wound, roll one D6: on {X} that wound is not lost.')],
])

/** What a core ability does, where only its name is printed. */
export function coreAbilityRule(name: string): KeywordEntry | undefined {
  const [, ability = '', value = ''] = /^(.*?)(?:\s+(d?\d[\d+"]*))?$/i.exec(name.trim()) ?? []
  const text = RULES.get(norm(ability))
  return text === undefined ? undefined : { title: name, text: tr(text, { X: value }) }
}
