/*
 * Reads one clause of an ability's text at a time and turns it into grants of weapon keywords,
 * abilities or unit keywords. createGrantReader splits the text, calls the read function with each
 * clause and adds `source` and `from` to what it finds. Each read function tries the wordings
 * about a led unit first and turns to the unit's own rules only if none of them fits. A clause
 * that fits no wording gives an empty list, so unknown phrases are passed over silently.
 */
import { norm } from '@/basics/names'
import { lookupKeyword } from '@/i18n/glossary'
import { matchedWeaponKind, phrasePattern, titleCase } from './grantForms'
import { createGrantReader, type FoundGrant, type GrantClause } from './grantReader'
import type {
  GrantingAbility,
  LeaderAbilityGrant,
  LeaderKeywordGrant,
  LeaderWeaponGrant,
} from './grantRecords'

// The wordings in which abilities give weapon keywords, abilities, unit keywords and saves.

export const unitScoped = true as const

/**
 * Bracketed keywords may follow each other directly or with "and" between them. A comma isn't
 * accepted, so "[LETHAL HITS], [LANCE]" gives no grant at all rather than just the first.
 */
const BRACKETS = {
  keywords: String.raw`(\[[^\]]+\](?:(?:\s*and\s*)?\[[^\]]+\])*)`,
  ability: String.raw`(?:abilit(?:y|ies)\s*)?`,
}

const LED_WEAPONS = phrasePattern(
  String.raw`<opener>(?:<kind>weapons equipped by (?:them|models in <led>)|(?:that unit's|their) <kind2>weapons) (?:have|gain)\s*(?:the\s+)?<keywords>\s*<ability>\.`,
  BRACKETS,
)
const OWN_WEAPONS = [
  String.raw`<bullet>(?:the\s+)?<kind>attacks (?:of|made by) this unit have\s*<keywords>\s*\.`,
  String.raw`<bullet>this unit['’]s <kind>attacks have\s*<keywords>\s*\.`,
  String.raw`<bullet><kind>weapons equipped by (?:the )?models in this (?:unit|model['’]s unit) (?:have|gain)\s*(?:the\s+)?<keywords>\s*<ability>\.`,
].map((pattern) => phrasePattern(pattern, BRACKETS))

/**
 * Only the part before the first colon gets title case. "LETHAL HITS: on 5+" becomes "Lethal Hits:
 * on 5+", and further colons are put back.
 */
function keywordCase(text: string): string {
  const [head = '', ...rest] = text.split(':')
  return rest.length ? `${titleCase(head)}: ${rest.join(':').trim()}` : titleCase(text)
}

function readWeapons(
  { text, leads, preamble }: GrantClause,
  unitRules: boolean,
): FoundGrant<LeaderWeaponGrant>[] {
  const led = LED_WEAPONS(text)
  // A bullet that follows words such as "if" or "each time" may be one item under that condition,
  // so it is skipped. A sentence without a bullet is still read.
  const own =
    !led && unitRules && !(preamble && text.startsWith('•'))
      ? OWN_WEAPONS.map((match) => match(text)).find(Boolean)
      : undefined
  const found = led ?? own
  if (!found) return []
  const kind = matchedWeaponKind(found.kind ?? found.kind2)
  // Each pair of brackets gives one grant, and all of them share the clause's kind. A led grant
  // carries `leads` if the unit was named, and never `unitScoped`.
  return [...(found.keywords ?? '').matchAll(/\[([^\]]+)\]/g)].map(([, keyword = '']) => ({
    keyword: keywordCase(keyword),
    ...(kind ? { kind } : {}),
    ...(led ? leads && { leads } : { unitScoped }),
  }))
}

export const parsedWeaponGrants = createGrantReader<LeaderWeaponGrant>({
  read: readWeapons,
  skipsEnhancements: true,
  key: ({ keyword, kind, source }) => [keyword, kind, source],
})

const CORE =
  /^(?:stealth|fights first|deep strike|infiltrators|lone operative|scouts \d+"|feel no pain \d\+)$/i

/** The core abilities that a text lists; undefined if it also names anything else. */
function coreList(text: string): string[] | undefined {
  // Curly and double-prime inch marks become straight ones first, because CORE expects the
  // straight mark in a name such as Scouts 6".
  const names = text
    .replace(/[“”″]/g, '"')
    .split(/\s*,\s*(?:and\s+)?|\s+and\s+/i)
    .map((name) => name.trim())
    .filter(Boolean)
  return names.every((name) => CORE.test(name)) ? names.map(titleCase) : undefined
}

/**
 * `plainList` also stops at a colon, so words that merely introduce a list aren't taken for the
 * list.
 */
const LIST = { list: '([^.]+?)', plainList: '([^.:]+?)', ability: String.raw`\s+abilit(?:y|ies)` }

const EACH_MODEL_HAS = phrasePattern(
  String.raw`<opener>(?:every|each) model in that unit <get>\s+the\s+<list><ability>\s*\.`,
  LIST,
)
/**
 * The order matters: the second pattern also fits "the Stealth ability", but would keep the extra
 * words in `list`, and coreList would then reject it.
 */
const LED_HAVE = [
  String.raw`<opener><modelsOrUnit> <get>\s+the\s+<list><ability>\s*\.`,
  String.raw`<opener><modelsOrUnit> <get>\s+<list>\s*\.`,
].map((pattern) => phrasePattern(pattern, LIST))
const UNIT_HAS = [
  String.raw`<bullet>(?:this unit (?:has|gains)|(?:the )?models in (?:this|the equipped model['’]s) unit (?:have|gain)) (?:the )?<plainList>(?:<ability>)?\s*\.`,
  String.raw`this unit has:\s*•\s*<list>\s*\.`,
].map((pattern) => phrasePattern(pattern, LIST))
const LISTED = phrasePattern(String.raw`•\s*<list>\s*\.`, LIST)
/**
 * Bullets are split at their full stops, so in "This unit has:", "• Stealth.", "• Deep Strike."
 * the last one arrives alone. It counts only if the whole description opens with such a list.
 */
const OPENS_LIST = /^\s*this unit has:[^\S\r\n]*(?:[\r\n]|$)/i

function readAbilities(clause: GrantClause, unitRules: boolean): FoundGrant<LeaderAbilityGrant>[] {
  const { text, conditional, description } = clause
  const leads = clause.leads ? { leads: clause.leads } : {}
  const any = EACH_MODEL_HAS(text)?.list
  // The name isn't checked against CORE, so this is the one wording through which an ability such
  // as Oath Of Moment is found.
  if (any) return [{ ability: any.trim(), ...leads }]
  const led = LED_HAVE.map((match) => match(text)).find(Boolean)
  // One unknown name empties the whole list: "Stealth and Oath" gives nothing, not just Stealth.
  if (led) return (coreList(led.list ?? '') ?? []).map((ability) => ({ ability, ...leads }))
  if (!unitRules || conditional) return []
  const own =
    UNIT_HAS.map((match) => match(text)).find(Boolean) ??
    (OPENS_LIST.test(description) ? LISTED(text) : undefined)
  const abilities = own && coreList(own.plainList ?? own.list ?? '')
  return (abilities ?? []).map((ability) => ({ ability, unitScoped }))
}

export const parsedAbilityGrants = createGrantReader<LeaderAbilityGrant>({
  read: readAbilities,
  key: ({ ability, source }) => [ability, source],
})

const KEYWORD = { keyword: "([a-zÀ-ɏ'’ -]+?)", words: ' keywords?' }

const LED_KEYWORD = phrasePattern(String.raw`<opener><modelsOrUnit> <get> the <keyword><words>\.`, KEYWORD)
const CARD_KEYWORD = phrasePattern(
  String.raw`(?:(?:every|each) model|models) in the equipped model['’]s unit <get> the <keyword><words>\.`,
  KEYWORD,
)
/**
 * Case-sensitive on purpose of the capitals: they mark a printed keyword, while the word "keyword"
 * itself may have any case or be absent.
 */
const OWN_KEYWORD =
  /^(?:•\s*)?[Tt]his unit (?:has|gains) (?:the )?([A-Z][A-Z'’ -]*[A-Z])(?: [Kk][Ee][Yy][Ww][Oo][Rr][Dd][Ss]?)?\s*\.$/

const isUnitKeyword = (keyword: string) => lookupKeyword(keyword)?.kind === 'keyword'

function readKeywords(
  { text, leads, conditional }: GrantClause,
  unitRules: boolean,
  { fromEnhancement, grantsKeywords = [] }: GrantingAbility,
): FoundGrant<LeaderKeywordGrant>[] {
  const led = LED_KEYWORD(text)?.keyword?.trim()
  if (led) {
    // The pattern accepts lower case too, so capitals are tested here: "FLY" passes and "fly"
    // gives nothing.
    const printed = led === led.toUpperCase() && isUnitKeyword(led)
    return printed ? [{ keyword: titleCase(led), ...(leads ? { leads } : {}) }] : []
  }
  // An Enhancement's own `grantsKeywords` can vouch for a keyword that the glossary doesn't list
  // as a unit keyword.
  const taken = (keyword: string | undefined): keyword is string =>
    keyword !== undefined &&
    (isUnitKeyword(keyword) ||
      (Boolean(fromEnhancement) && grantsKeywords.some((granted) => norm(granted) === norm(keyword))))
  const card = fromEnhancement ? CARD_KEYWORD(text)?.keyword?.trim() : undefined
  if (taken(card)) return [{ keyword: titleCase(card), unitScoped }]
  const own = unitRules && !conditional ? OWN_KEYWORD.exec(text)?.[1] : undefined
  return taken(own) ? [{ keyword: titleCase(own), unitScoped }] : []
}

export const parsedKeywordGrants = createGrantReader<LeaderKeywordGrant>({
  read: readKeywords,
  key: ({ keyword, source }) => [keyword, source],
})
