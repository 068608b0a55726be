/*
 * Matches the sentences of abilities against fixed wordings and turns them into grants of weapon
 * keywords, abilities, unit keywords and saves. Each of the four exported readers hands
 * grantReader a function that reads one clause and a function that makes a key for a grant. The
 * reading functions try the wordings for a led unit first. The wordings for the ability's own unit
 * come after that and mostly need `unitRules`; their grants are marked `unitScoped`. A clause that
 * fits no wording gives an empty array, so new wordings have to be added to the patterns here.
 */
import { norm } from '@/basics/names'
import { lookupKeyword } from '@/i18n/glossary'
import {
  type Clause,
  type DonorAbility,
  type Found,
  form,
  grantReader,
  kindOf,
  type LeaderAbilityGrant,
  type LeaderKeywordGrant,
  type LeaderSaveGrant,
  type LeaderWeaponGrant,
  titleCase,
} from './grantRecords'

/** The wordings in which abilities give weapon keywords, abilities, unit keywords and saves. */

const unitScoped = true as const

// ---- Weapon keywords ----

const BRACKETS = {
  keywords: String.raw`(\[[^\]]+\](?:(?:\s*and\s*)?\[[^\]]+\])*)`,
  ability: String.raw`(?:abilit(?:y|ies)\s*)?`,
}

/**
 * The weapon kind can stand in either of two alternatives, so each has its own placeholder, and
 * readWeapons takes whichever is filled.
 */
const LED_WEAPONS = form(
  String.raw`<opener>(?:<kind>weapons equipped by (?:them|models in <led>)|(?:that unit's|their) <kind2>weapons) (?:have|gain)\s*(?:the\s+)?<keywords>\s*<ability>\.`,
  BRACKETS,
)
const OWN_WEAPONS = [
  String.raw`<bullet>(?:the\s+)?<kind>attacks (?:of|made by) this unit have\s*<keywords>\s*\.`,
  String.raw`<bullet>this unit['’]s <kind>attacks have\s*<keywords>\s*\.`,
  String.raw`<bullet><kind>weapons equipped by (?:the )?models in this (?:unit|model['’]s unit) (?:have|gain)\s*(?:the\s+)?<keywords>\s*<ability>\.`,
].map((pattern) => form(pattern, BRACKETS))

/**
 * Only the part before the first colon changes case. In "anti-vehicle:4+" the "4+" is kept as it
 * is and put after a colon and a space.
 */
function keywordCase(text: string): string {
  const [head = '', ...rest] = text.split(':')
  return rest.length ? `${titleCase(head)}: ${rest.join(':').trim()}` : titleCase(text)
}

function readWeapons({ text, leads, preamble }: Clause, unitRules: boolean): Found<LeaderWeaponGrant>[] {
  const led = LED_WEAPONS(text)
  // A bullet under a preamble isn't read as a grant to the own unit, because the bullet alone
  // doesn't show what the preamble says about it.
  const own =
    !led && unitRules && !(preamble && text.startsWith('•'))
      ? OWN_WEAPONS.map((match) => match(text)).find(Boolean)
      : undefined
  const found = led ?? own
  if (!found) return []
  const kind = kindOf(found.kind ?? found.kind2)
  // Each pair of brackets makes a grant of its own, and all of them share the weapon kind of the
  // sentence: "[LANCE] and [LETHAL HITS]" gives two.
  return [...(found.keywords ?? '').matchAll(/\[([^\]]+)\]/g)].map(([, keyword = '']) => ({
    keyword: keywordCase(keyword),
    ...(kind ? { kind } : {}),
    ...(led ? leads && { leads } : { unitScoped }),
  }))
}

export const parsedWeaponGrants = grantReader<LeaderWeaponGrant>({
  read: readWeapons,
  skipsEnhancements: true,
  key: ({ keyword, kind, source }) => [keyword, kind, source],
})

// ---- Abilities ----

const CORE =
  /^(?:stealth|fights first|deep strike|infiltrators|lone operative|scouts \d+"|feel no pain \d\+)$/i

/** The core abilities of a list; nothing when it names any other. */
function coreList(text: string): string[] | undefined {
  // CORE expects a straight quote after the distance in "Scouts 6", so the other quote marks are
  // changed first.
  const names = text
    .replace(/[“”″]/g, '"')
    .split(/\s*,\s*(?:and\s+)?|\s+and\s+/i)
    .map((name) => name.trim())
    .filter(Boolean)
  // One unknown name rejects the whole list: "Stealth and Deep Strike" gives two abilities,
  // "Stealth and Iron Will" gives none.
  return names.every((name) => CORE.test(name)) ? names.map(titleCase) : undefined
}

/**
 * Both lists end at a full stop. `plainList` also can't contain a colon, so a sentence that only
 * introduces a list isn't read as naming abilities.
 */
const LIST = { list: '([^.]+?)', plainList: '([^.:]+?)', ability: String.raw`\s+abilit(?:y|ies)` }

const EACH_MODEL_HAS = form(
  String.raw`<opener>(?:every|each) model in that unit <get>\s+the\s+<list><ability>\s*\.`,
  LIST,
)
/**
 * The second wording doesn't need the word "ability" and so fits many other sentences; coreList
 * then drops those that don't name core abilities.
 */
const LED_HAVE = [
  String.raw`<opener><modelsOrUnit> <get>\s+the\s+<list><ability>\s*\.`,
  String.raw`<opener><modelsOrUnit> <get>\s+<list>\s*\.`,
].map((pattern) => form(pattern, LIST))
const UNIT_HAS = [
  String.raw`<bullet>(?:this unit (?:has|gains)|(?:the )?models in this unit (?:have|gain)) (?:the )?<plainList>(?:<ability>)?\s*\.`,
  String.raw`this unit has:\s*•\s*<list>\s*\.`,
].map((pattern) => form(pattern, LIST))
const LISTED = form(String.raw`•\s*<list>\s*\.`, LIST)
/**
 * Tested on the whole description, not on the clause: a lone bullet counts as an ability of the
 * unit only if the description opens with "This unit has:" and nothing else on that line.
 */
const OPENS_LIST = /^\s*this unit has:[^\S\r\n]*(?:[\r\n]|$)/i

/**
 * Only the "every model in that unit" wording may give an ability outside CORE; it is kept as one
 * grant, without splitting. All the other wordings go through coreList. The first led wording that
 * fits decides the result, even if its list is then rejected.
 */
function readAbilities(clause: Clause, unitRules: boolean): Found<LeaderAbilityGrant>[] {
  const { text, conditional, description } = clause
  const leads = clause.leads ? { leads: clause.leads } : {}
  const any = EACH_MODEL_HAS(text)?.list
  if (any) return [{ ability: any.trim(), ...leads }]
  const led = LED_HAVE.map((match) => match(text)).find(Boolean)
  if (led) return (coreList(led.list ?? '') ?? []).map((ability) => ({ ability, ...leads }))
  if (!unitRules || conditional) return []
  const own =
    UNIT_HAS.map((match) => match(text)).find(Boolean) ??
    (OPENS_LIST.test(description) ? LISTED(text) : undefined)
  const abilities = own && coreList(own.plainList ?? own.list ?? '')
  return (abilities ?? []).map((ability) => ({ ability, unitScoped }))
}

export const parsedAbilityGrants = grantReader<LeaderAbilityGrant>({
  read: readAbilities,
  key: ({ ability, source }) => [ability, source],
})

// ---- Unit keywords ----

const KEYWORD = { keyword: "([a-zÀ-ɏ'’ -]+?)", words: ' keywords?' }

const LED_KEYWORD = form(String.raw`<opener><modelsOrUnit> <get> the <keyword><words>\.`, KEYWORD)
const CARD_KEYWORD = form(
  String.raw`(?:(?:every|each) model|models) in the equipped model['’]s unit <get> the <keyword><words>\.`,
  KEYWORD,
)
/**
 * Case matters here, since the capitals show where the keyword is: "This unit has the FLY
 * keyword." fits, but "Fly" in its place doesn't.
 */
const OWN_KEYWORD =
  /^(?:•\s*)?[Tt]his unit (?:has|gains) (?:the )?([A-Z][A-Z'’ -]*[A-Z])(?: [Kk][Ee][Yy][Ww][Oo][Rr][Dd][Ss]?)?\s*\.$/

const isUnitKeyword = (keyword: string) => lookupKeyword(keyword)?.kind === 'keyword'

function readKeywords(
  { text, leads, conditional }: Clause,
  unitRules: boolean,
  { fromEnhancement, grantsKeywords = [] }: DonorAbility,
): Found<LeaderKeywordGrant>[] {
  const led = LED_KEYWORD(text)?.keyword?.trim()
  if (led) {
    // A led wording whose keyword isn't in capitals or isn't in the glossary ends the reading with
    // no grant; the later wordings aren't tried.
    const printed = led === led.toUpperCase() && isUnitKeyword(led)
    return printed ? [{ keyword: titleCase(led), ...(leads ? { leads } : {}) }] : []
  }
  // An Enhancement may also give a keyword that the glossary doesn't know, provided that its own
  // `grantsKeywords` lists it.
  const taken = (keyword: string | undefined): keyword is string =>
    keyword !== undefined &&
    (isUnitKeyword(keyword) ||
      (Boolean(fromEnhancement) && grantsKeywords.some((granted) => norm(granted) === norm(keyword))))
  // The wording about the equipped model's unit is read only for Enhancements, and there it needs
  // neither `unitRules` nor an unconditional clause.
  const card = fromEnhancement ? CARD_KEYWORD(text)?.keyword?.trim() : undefined
  if (taken(card)) return [{ keyword: titleCase(card), unitScoped }]
  const own = unitRules && !conditional ? OWN_KEYWORD.exec(text)?.[1] : undefined
  return taken(own) ? [{ keyword: titleCase(own), unitScoped }] : []
}

export const parsedKeywordGrants = grantReader<LeaderKeywordGrant>({
  read: readKeywords,
  key: ({ keyword, source }) => [keyword, source],
})

// ---- Saves ----

const SAVE = {
  against: '(against [^.]+?)',
  first: '(against [^,]+)',
  attacks: '(?: against (ranged|melee) attacks)?',
  better: String.raw`(\d)`,
  keyword: "([a-zÀ-ɏ'’ -]+?)",
  own: '(?:this unit has|(?:the )?models in this unit have)',
}
const save = (pattern: string) => form(pattern, SAVE)

const LED_INVULN = save(
  String.raw`<opener><models> (?:has|have) (?:a save characteristic of \d\+ and )?an? <d>\+ invulnerable save<attacks>\.`,
)
/**
 * The improved value is matched but not captured: "a 5+ invulnerable save, improved to 4+ against"
 * some attacks is recorded as 5, marked as qualified.
 */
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
/**
 * The whole text must fit, so "against psychic attacks and mortal wounds" gives both kinds, while
 * a text that adds any other limit gives undefined.
 */
const AGAINST = new RegExp(`^against ${ONE_KIND}(?:,? and (?:against )?${ONE_KIND})?$`)

/** What a Feel No Pain is limited to, when it is psychic attacks, mortal wounds or both. */
function fnpAgainst(text: string): ('psychic' | 'mortal')[] | undefined {
  const part = norm(text)
  if (!AGAINST.test(part)) return undefined
  return (['psychic', 'mortal'] as const).filter((kind) => part.includes(kind))
}

type SaveBody = Omit<Found<LeaderSaveGrant>, 'text'>

const invuln = (value: string | undefined, attacks?: string): SaveBody => {
  const scope = kindOf(attacks)
  return { save: 'invuln', value: Number(value), ...(scope ? { scope, qualified: true } : {}) }
}
/**
 * A limit that fnpAgainst can't read still sets `qualified`, so the save isn't mistaken for one
 * that works against everything.
 */
const fnp = (value: string | undefined, part?: string): SaveBody => {
  const against = part && fnpAgainst(part)
  return {
    save: 'fnp',
    value: Number(value),
    ...(part ? { qualified: true } : {}),
    ...(against ? { against } : {}),
  }
}

/**
 * Gives two saves only for the "or ... instead" wording: with 6+ and 5+ it returns a plain 6+ and
 * a 5+ whose `leads` is the keyword the led unit needs.
 */
function ledSaves(text: string): SaveBody[] {
  let found = LED_INVULN(text)
  if (found) return [invuln(found.d, found.attacks)]
  found = LED_IMPROVED(text)
  if (found) return [{ ...invuln(found.d), qualified: true }]
  found = LED_FNP_EITHER(text)
  if (found) {
    const leads = found.keyword?.trim() ?? ''
    // Without a capital at the start, the text isn't taken as a keyword, and the basic save is
    // dropped along with the better one.
    return /^[A-ZÀ-Þ]/.test(leads) ? [fnp(found.d), { ...fnp(found.better), leads }] : []
  }
  found = LED_FNP(text)
  return found ? [fnp(found.d, found.against)] : []
}

/**
 * The first wording that fits decides, so a clause gives the unit at most one save.
 */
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

/**
 * The names are swapped here: the patterns run on the clause, but the grant's `text` holds the
 * whole description.
 */
export const parsedSaveGrants = grantReader<LeaderSaveGrant>({
  read: ({ text: clause, leads, conditional, description: text }, unitRules) => {
    const led = ledSaves(clause)
    // `body` is spread last, so a keyword found in the sentence itself replaces the clause's
    // `leads`.
    if (led.length) return led.map((body) => ({ ...(leads ? { leads } : {}), ...body, text }))
    const own = unitRules && !conditional ? ownSaves(clause) : undefined
    return own ? [{ ...own, unitScoped, text }] : []
  },
  leavesUnitRules: /^\s*invulnerable save\b/i,
  // With `leads` in the key, the same save for two different kinds of led unit has two keys.
  key: ({ save: kind, value, source, leads }) => [kind, value, source, leads],
})
