/*
 * Turns clauses of rules text into records of invulnerable saves and Feel No Pain values. A clause
 * is first read by ledSaves, whose patterns start from an opener and a group of models. Only when
 * that gives nothing, and the reader is on unit rules without a condition, does ownSaves try the
 * bulleted forms about "this unit". Both paths build their records with invuln and fnp, and the
 * reader callback then adds the text and the keyword or scope.
 */
import { norm } from '@/basics/names'
import { matchedWeaponKind, phrasePattern } from './grantForms'
import { unitScoped } from './grantPhrases'
import { createGrantReader, type FoundGrant } from './grantReader'
import type { LeaderSaveGrant } from './grantRecords'

/**
 * `against` may contain commas, because AGAINST accepts "psychic attacks, and mortal wounds".
 * `first` stops at the first comma, which OWN_FNP_AGAINST needs as the end of the opening phrase.
 */
const SAVE = {
  against: '(against [^.]+?)',
  first: '(against [^,]+)',
  attacks: '(?: against (ranged|melee) attacks)?',
  better: String.raw`(\d)`,
  keyword: "([a-zÀ-ɏ'’ -]+?)",
  own: "(?:this unit has|(?:the )?models in (?:this|the equipped model['’]s) unit have)",
}
const save = (pattern: string) => phrasePattern(pattern, SAVE)

const LED_INVULN = save(
  String.raw`<opener><models> (?:has|have) (?:a save characteristic of \d\+ and )?an? <d>\+ invulnerable save<attacks>\.`,
)
const LED_IMPROVED = save(
  String.raw`<opener><models> (?:has|have) an? <d>\+ invulnerable save, improved to \d\+ against [^.]+\.`,
)
const LED_FNP_EITHER = save(
  String.raw`<opener><models> <get> the feel no pain <d>\+ ability, or the feel no pain <better>\+ ability instead if that unit has the <keyword> keyword\.`,
)
const LED_FNP = save(String.raw`<opener><models> <get> the feel no pain <d>\+ ability(?: <against>)?\.`)

const PROTECTS = save(String.raw`<bullet>an? <d>\+ invulnerable save protects this unit\s*\.`)
const OWN_FNP_AGAINST = save(
  String.raw`<bullet><first>, this unit has (?:the )?feel no pain <d>\+(?: ability)?\s*\.`,
)
const OWN_INVULN = save(String.raw`<bullet><own> an? <d>\+ invulnerable save<attacks>\s*\.`)
const OWN_FNP = save(String.raw`<bullet><own> (?:the )?feel no pain <d>\+(?: ability)?(?: <against>)?\s*\.`)

const ONE_KIND = '(?:psychic attacks|mortal wounds)'
const AGAINST = new RegExp(`^against ${ONE_KIND}(?:,? and (?:against )?${ONE_KIND})?$`)

/** Whether a Feel No Pain is only against psychic attacks, mortal wounds or both; undefined for any other text. */
function fnpAgainst(text: string): ('psychic' | 'mortal')[] | undefined {
  const part = norm(text)
  if (!AGAINST.test(part)) return undefined
  // The result follows the order of this array, not of the text: "against mortal wounds and
  // psychic attacks" gives psychic, then mortal.
  return (['psychic', 'mortal'] as const).filter((kind) => part.includes(kind))
}

type SaveBody = Omit<FoundGrant<LeaderSaveGrant>, 'text'>

const invuln = (value: string | undefined, attacks?: string): SaveBody => {
  const scope = matchedWeaponKind(attacks)
  return { save: 'invuln', value: Number(value), ...(scope ? { scope, qualified: true } : {}) }
}
const fnp = (value: string | undefined, part?: string): SaveBody => {
  // Words that fnpAgainst doesn't recognise still set `qualified`, so a limit such as "against
  // ranged attacks" isn't mistaken for a Feel No Pain that works against everything.
  const against = part && fnpAgainst(part)
  return {
    save: 'fnp',
    value: Number(value),
    ...(part ? { qualified: true } : {}),
    ...(against ? { against } : {}),
  }
}

function ledSaves(text: string): SaveBody[] {
  let found = LED_INVULN(text)
  if (found) return [invuln(found.d, found.attacks)]
  found = LED_IMPROVED(text)
  // Keeps the basic value: "4+ invulnerable save, improved to 3+ against …" gives 4 with
  // `qualified`, as the pattern doesn't capture the second number.
  if (found) return [{ ...invuln(found.d), qualified: true }]
  found = LED_FNP_EITHER(text)
  if (found) {
    const leads = found.keyword?.trim() ?? ''
    // "5+ …, or … 4+ … if that unit has the Terminator keyword" gives two grants: 5 without a
    // keyword, and 4 with `leads` set to Terminator. If the keyword doesn't begin with a capital,
    // neither is returned.
    return /^[A-ZÀ-Þ]/.test(leads) ? [fnp(found.d), { ...fnp(found.better), leads }] : []
  }
  found = LED_FNP(text)
  return found ? [fnp(found.d, found.against)] : []
}

function ownSaves(text: string): SaveBody | undefined {
  let found = PROTECTS(text)
  if (found) return invuln(found.d)
  found = OWN_FNP_AGAINST(text)
  if (found) return fnp(found.d, found.first)
  found = OWN_INVULN(text)
  if (found) return invuln(found.d, found.attacks)
  found = OWN_FNP(text)
  return found && fnp(found.d, found.against)
}

export const parsedSaveGrants = createGrantReader<LeaderSaveGrant>({
  read: ({ text: clause, leads, conditional, description: text }, unitRules) => {
    const led = ledSaves(clause)
    // `body` is spread after the clause's `leads`, so a keyword found by LED_FNP_EITHER takes
    // precedence over that of the clause.
    if (led.length) return led.map((body) => ({ ...(leads ? { leads } : {}), ...body, text }))
    const own = unitRules && !conditional ? ownSaves(clause) : undefined
    return own ? [{ ...own, unitScoped, text }] : []
  },
  leavesUnitRules: /^\s*invulnerable save\b/i,
  // `value` and `leads` keep apart the two grants that one "or … instead" sentence produces from
  // the same source.
  key: ({ save: kind, value, source, leads }) => [kind, value, source, leads],
})
