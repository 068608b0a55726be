import { memoize } from '@/basics/memoize'
import type { WeaponKind } from '@/w40k/data/records'
import { sentencesIn } from '@/w40k/lists/rules/phrases'
import { FNP_NAME, INVULN_NAME } from '@/w40k/lists/stats/saves'

// Reads invulnerable saves and Feel No Pain from the texts of abilities and wargear.

type InvulnKind = WeaponKind
type FnpKind = 'damage' | 'mortals' | 'psychic'

/** The best save rolls against each kind of attack; 7 means none. */
export interface Saves {
  invuln: Record<InvulnKind, number>
  fnp: Record<FnpKind, number>
}

export const noSaves = (): Saves => ({
  invuln: { ranged: 7, melee: 7 },
  fnp: { damage: 7, mortals: 7, psychic: 7 },
})

/** The better of the two saves for each kind of attack. */
export const bestSaves = ({ invuln, fnp }: Saves, other: Saves): Saves => ({
  invuln: {
    ranged: Math.min(invuln.ranged, other.invuln.ranged),
    melee: Math.min(invuln.melee, other.invuln.melee),
  },
  fnp: {
    damage: Math.min(fnp.damage, other.fnp.damage),
    mortals: Math.min(fnp.mortals, other.fnp.mortals),
    psychic: Math.min(fnp.psychic, other.fnp.psychic),
  },
})

/** An invulnerable save. `against`: "melee" or "ranged" if it only protects from such attacks. */
export function invulnSave(value: number, against?: string): Saves {
  const saves = noSaves()
  if (against !== 'melee') saves.invuln.ranged = value
  if (against !== 'ranged') saves.invuln.melee = value
  return saves
}

/** A Feel No Pain against all damage, or against what the text names. */
export function fnpSave(value: number, against = ''): Saves {
  const saves = noSaves()
  const mortals = /mortal/i.test(against)
  const psychic = /psychic/i.test(against)
  if (!mortals && !psychic) saves.fnp.damage = value
  if (mortals) saves.fnp.mortals = value
  if (psychic) saves.fnp.psychic = value
  return saves
}

interface ReadSaves {
  /** `unit` is for the whole unit, `model` only for the model that has the rule. */
  unit: Saves
  model: Saves
  /** A conditional Feel No Pain. */
  sometimes?: number
}

const UNIT =
  "models in this unit|every model in this unit|this unit|(?:models in )?the (?:bearer|equipped model)'s unit"
const MODEL = 'this model|the bearer|the equipped model'
const AGAINST = '(?: against ([^.,;]+))?'
const SUBJECT = new RegExp(`^(?:(against [^,]+), )?(?:(${UNIT})|${MODEL}) (?:has|have|gains?) `, 'i')
const INVULN = new RegExp(`^an? (\\d)\\+ invulnerable save${AGAINST}(?=[.,]|$)`, 'i')
const PROTECTS = new RegExp(
  `^an? (\\d)\\+ invulnerable save${AGAINST} protects (?:(this unit|every model in [^.]+ unit)|${MODEL})(?=[.,]|$)`,
  'i',
)
const FNP = new RegExp(`^(?:the )?feel no pain (\\d)\\+(?: ability)?${AGAINST}(?=[.,]|$)`, 'i')

function readSentence(sentence: string): { saves: Saves; ofUnit: boolean } | undefined {
  const [, digit, against, protectedUnit] = PROTECTS.exec(sentence) ?? []
  if (digit) return { saves: invulnSave(Number(digit), kindOf(against)), ofUnit: protectedUnit !== undefined }
  const subject = SUBJECT.exec(sentence)
  if (!subject) return undefined
  const rest = sentence.slice(subject[0].length)
  const ofUnit = subject[2] !== undefined
  const invuln = INVULN.exec(rest)
  if (invuln) return { saves: invulnSave(Number(invuln[1]), kindOf(invuln[2])), ofUnit }
  const fnp = FNP.exec(rest)
  return fnp ? { saves: fnpSave(Number(fnp[1]), fnp[2] ?? subject[1]), ofUnit } : undefined
}

const kindOf = (against: string | undefined): string | undefined =>
  /\b(ranged|melee)\b/i.exec(against ?? '')?.[1]?.toLowerCase()

/** Reads each value with the text after it: "5+, and 4+ against melee attacks". */
function readNamed(text: string, save: (value: number, against?: string) => Saves): Saves {
  const values = [...text.matchAll(/(\d)\+((?:(?!\d\+)[\s\S])*)/g)]
  return values.reduce((sum, [, digit, behind = '']) => {
    const against = /\bagainst ([^.,;]+)/i.exec(behind)?.[1]
    // Skip invulnerable saves against psychic attacks alone: the simulation has no place for them.
    if (save === invulnSave && against && !kindOf(against)) return sum
    return bestSaves(sum, save(Number(digit), save === invulnSave ? kindOf(against) : against))
  }, noSaves())
}

interface RuleText {
  name: string
  text: string
}

export function readSavesFromRuleText({ name, text }: RuleText): ReadSaves {
  const none = { unit: noSaves(), model: noSaves() }
  if (INVULN_NAME.test(name)) return { ...none, unit: readNamed(`${name} ${text}`, invulnSave) }
  if (FNP_NAME.test(name)) return { ...none, unit: readNamed(`${name} ${text}`, fnpSave) }
  if (!/\d\+ invulnerable save|feel no pain \d\+/i.test(text)) return none
  const read: ReadSaves = none
  for (const raw of sentencesIn(text.replace(/[‘’]/g, "'"))) {
    const sentence = raw.replace(/^\s*•?\s*/, '')
    const found = readSentence(sentence)
    if (found?.ofUnit) read.unit = bestSaves(read.unit, found.saves)
    else if (found) read.model = bestSaves(read.model, found.saves)
    else if (!/\bfriendly\b/i.test(sentence)) {
      const digit = /feel no pain (\d)\+/i.exec(sentence)?.[1]
      if (digit) read.sometimes ??= Number(digit)
    }
  }
  return read
}

/** The saves of a rule, cached by its record. */
export const savesOfRule = memoize(({ name, description }: { name: string; description: string }) =>
  readSavesFromRuleText({ name, text: description ?? '' }),
)
