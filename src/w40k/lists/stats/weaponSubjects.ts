/*
 * Recognises, at the start of a rule's clause, the phrase that says which weapons it is about.
 * Each entry of the two tables pairs a pattern with a function that turns the captured kind, name
 * or keyword into `AffectedWeapons`. The resulting scopes are in the form that `weaponMatches`
 * checks. Small pieces of pattern are shared between the entries, so a change to one of them
 * affects many phrases.
 */
import type { WeaponKind, WeaponScope } from '@/w40k/data/records'

/** The weapons that a clause of a rule is about. */
export interface AffectedWeapons {
  unitWide?: true
  scope?: WeaponScope
  /** The keyword of other models in the unit whose weapons are affected too. */
  alsoFor?: string
  whenLeading?: boolean
}

interface Subject {
  /**
   * Anchored at the start, and includes the space after the phrase, so the rest of the clause
   * begins right after the match.
   */
  form: RegExp
  reach: (found: string | undefined) => AffectedWeapons
}

/**
 * The space belongs to the optional part, so the phrase also matches without a kind. The capture
 * is then undefined.
 */
const KIND = '(?:(ranged|melee) )?'
export const APOSTROPHE = "['’]"
/**
 * Lazy, so it ends at the first place where the rest of the pattern fits.
 */
const NAME = "[A-Za-z'’ -]*?"

/**
 * Lets “this model's melta weapons” mean weapons with the keyword Melta, whereas a word that is
 * not in this set is taken as a weapon's name. Entries must be lower case, as the lookup is.
 */
const WEAPON_KEYWORDS = new Set(
  'psychic|torrent|pistol|blast|heavy|assault|melta|hazardous|precision|lance|twin-linked|extra attacks|indirect fire|ignores cover|rapid fire|lethal hits|sustained hits|devastating wounds'.split(
    '|',
  ),
)

/** Writes "SUSTAINED HITS D3" as datasheets print it: "Sustained Hits D3". */
export function weaponKeywordCase(text: string): string {
  const colon = text.indexOf(':')
  // A letter after a hyphen becomes a capital too: “TWIN-LINKED” gives “Twin-Linked”. Text after a
  // colon keeps its case.
  const head = (colon < 0 ? text : text.slice(0, colon))
    .trim()
    .toLowerCase()
    .split(/\s+/)
    .map((word) =>
      word.replace(/(^|-)([a-z])/g, (_, before: string, letter) => before + letter.toUpperCase()),
    )
    .join(' ')
  return colon < 0 ? head : `${head}: ${text.slice(colon + 1).trim()}`
}

/** The keywords in square brackets, as weapons carry them. */
export const bracketedKeywords = (text: string): string[] =>
  [...text.matchAll(/\[([^\]]+)\]/g)].map(([, keyword = '']) => weaponKeywordCase(keyword))

export const sentenceCase = (text: string) => text.charAt(0).toUpperCase() + text.slice(1).toLowerCase()

/**
 * Without a kind there is no scope, which `weaponMatches` treats as all weapons.
 */
const ofKind =
  (unitWide?: true) =>
  (kind: string | undefined): AffectedWeapons => ({
    unitWide,
    scope: kind ? { kind: kind.toLowerCase() as WeaponKind } : undefined,
  })
const named = (name: string | undefined): WeaponScope => ({ names: [name?.trim() ?? ''] })

/**
 * Case is ignored unless `flags` is empty. Forms that tell a weapon's name by its capital letter
 * need the empty flags.
 */
const subject = (form: string, reach: Subject['reach'], flags = 'i'): Subject => ({
  form: new RegExp(`^${form}\\s+`, flags),
  reach,
})

const BEARER_MODEL = '(?:the equipped|this) model'
const BEARERS_UNIT = `(?:the equipped model${APOSTROPHE}s|the bearer${APOSTROPHE}s|this|its) unit`

/**
 * These wordings don't say whose unit is meant, so they make sense only where that is already
 * known.
 */
export const LED_UNIT_WEAPON_PHRASES: readonly Subject[] = [
  subject(`the unit${APOSTROPHE}s ${KIND}weapons`, ofKind(true)),
  subject(`${KIND}weapons (?:carried|equipped) by its models`, ofKind(true)),
  subject(`its models${APOSTROPHE} ${KIND}weapons`, ofKind(true)),
  subject(`their ${KIND}weapons`, ofKind(true)),
]

/**
 * Order matters if the entries are tried from the top. “This model's melee weapons” fits both the
 * form with a kind and the later one with a name; if the latter came first, the result would be a
 * weapon named “melee”.
 */
export const AFFECTED_WEAPON_PHRASES: readonly Subject[] = [
  {
    form: new RegExp(
      `^${KIND}weapons (?:carried|equipped) by the equipped model and the ([a-z]${NAME}) models in its unit\\s+`,
      'i',
    ),
    reach: ofKind(),
  },
  subject(
    `${KIND}weapons (?:carried|equipped) by (?:models in ${BEARERS_UNIT}|this unit${APOSTROPHE}s models|the bearer${APOSTROPHE}s unit)`,
    ofKind(true),
  ),
  subject(
    `${KIND}attacks (?:made )?by (?:models in )?(?:the equipped model${APOSTROPHE}s|the bearer${APOSTROPHE}s|this) unit`,
    ofKind(true),
  ),
  subject(`this unit${APOSTROPHE}s ${KIND}(?:attacks|weapons)`, ofKind(true)),
  subject(
    `[Tt]his unit${APOSTROPHE}s ([A-Z]${NAME})(?=\\s+(?:have|has|gains?)\\b)`,
    (name) => ({ unitWide: true, scope: named(name) }),
    '',
  ),
  subject(`([A-Z]${NAME}) weapons in this unit`, (name) => ({ unitWide: true, scope: named(name) }), ''),
  subject(`the ([a-z]${NAME}) of this unit`, (name) => ({ unitWide: true, scope: named(name) })),
  subject('every weapon the equipped model carries', () => ({})),
  subject(
    `${KIND}(?:weapons (?:carried|equipped) by|attacks (?:made )?by) (?:the equipped model|this model)`,
    ofKind(),
  ),
  subject(`${BEARER_MODEL}${APOSTROPHE}s ${KIND}(?:weapons|attacks)`, ofKind()),
  subject(`${BEARER_MODEL}${APOSTROPHE}s \\[([a-z][a-z -]*)\\] (?:attacks|weapons)`, (keyword = '') => ({
    scope: { keywords: [weaponKeywordCase(keyword)] },
  })),
  subject(`its ${KIND}weapons`, ofKind()),
  subject(`${BEARER_MODEL}${APOSTROPHE}s ([a-z]${NAME}) weapons?`, (name = '') => ({
    scope: WEAPON_KEYWORDS.has(name.trim().toLowerCase())
      ? { keywords: [sentenceCase(name.trim())] }
      : named(name),
  })),
  subject(
    `[Tt]h(?:is|e equipped) model${APOSTROPHE}s ([a-z]${NAME})(?=\\s+has\\b)`,
    (name) => ({ scope: named(name) }),
    '',
  ),
]
