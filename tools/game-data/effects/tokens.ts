import type { RollKind } from '@/w40k/threat/records'
import type { Characteristic, PhraseChanges, PhraseCondition, PhraseToken, SubjectOfChange } from './phrases'
import { keywordsIn, readRuleSubject } from './who'

// Helpers for `forms.ts`, which lists the wordings that can be read: functions that build phrases, and patterns that
// several wordings share.

const LETTERS: Record<string, Characteristic> = {
  A: 'a',
  Attacks: 'a',
  Attack: 'a',
  S: 's',
  Strength: 's',
  D: 'd',
  Damage: 'd',
  AP: 'ap',
  'Armour Penetration': 'ap',
  'Ballistic and Weapon Skill': 'skill',
  'Weapon and Ballistic Skill': 'skill',
  T: 't',
  Toughness: 't',
  Sv: 'sv',
  Save: 'sv',
  BS: 'bs',
  WS: 'ws',
  'Ballistic Skill': 'bs',
  'Weapon Skill': 'ws',
}
const LETTER = Object.keys(LETTERS)
  .sort((a, b) => b.length - a.length)
  .join('|')
export const CHARACTERISTIC_LIST = `(?:${LETTER})(?:(?:,? and(?: the)?|,)(?: their| its)? (?:${LETTER}))*`
export const characteristicsWithValue = (
  list: string,
  value: number,
): Partial<Record<Characteristic, number>> =>
  Object.fromEntries(
    (list.match(new RegExp(`\\b(?:${LETTER})\\b`, 'g')) ?? []).map((name) => [LETTERS[name]!, value]),
  )
/** Characteristics and rolls that don't affect an attack. */
export const NON_ATTACK_STATS =
  '(?:Move|Leadership|Objective Control|Ld|OC|M|Wounds?|W|range|Range|(?:the )?(?:Advance|Charge)(?: and (?:Advance|Charge))? rolls?)'

export const change = (changes: PhraseChanges): PhraseToken => ({ type: 'change', changes })
export const condition = (value: PhraseCondition): PhraseToken => ({ type: 'condition', condition: value })
export const playerJudgedCondition = (text: string): PhraseToken =>
  condition({
    assume: text
      .replace(/^(?:if|while|where|provided that) /, '')
      .replace(/^(?:an?|that) unit is /, 'the unit is ')
      .replace(/^that is /, 'it is ')
      .replace(/^it destroyed it$/, 'it destroyed the unit')
      .replace(/^it (passes|fails)$/, (_, how) => `the test was ${how === 'passes' ? 'passed' : 'failed'}`),
  })

export const nothing: PhraseToken = { type: 'nothing' }

export const WEAPON_KIND = '(?:ranged|melee)'
export const ATTACK_QUALIFIER = `((?:${WEAPON_KIND} |(?:[Pp]sychic|Rapid Fire|Blast|Torrent|Melta) |\\[[^\\]]+\\] )*)`
export const WITH_WEAPON_ABILITY =
  '(?: with ((?:\\[[^\\]]+\\]|(?:Rapid Fire|Blast|Torrent|Melta)(?! or)))(?: weapons)?)?'
const kindIn = (text: string) => /\b(ranged|melee)\b/.exec(text)?.[1] as 'ranged' | 'melee' | undefined

export const subject = (
  role: SubjectOfChange['role'],
  who: string,
  qualifier = '',
  more: Partial<SubjectOfChange> = {},
): PhraseToken => {
  const kind = kindIn(qualifier)
  const keyword = /\[([^\]]+)\]|(Rapid Fire|Blast|Torrent|Melta)/.exec(qualifier)?.slice(1).find(Boolean)
  const psychic = /\bpsychic\b/i.test(qualifier)
  const weaponIf = {
    ...(keyword && { hasKeyword: keyword }),
    ...(psychic && { psychic: true as const }),
    ...more.weaponIf,
  }
  return {
    type: 'subject',
    subject: {
      role,
      who: readRuleSubject(who),
      ...more,
      ...(kind && { kind }),
      ...(Object.keys(weaponIf).length && { weaponIf }),
    },
  }
}

const ROLL =
  '(?:Hit|Wound|Damage|Advance|Charge|Battle-shock|Leadership|invulnerable saving|saving|hazard|Hazardous|Desperate Escape|psychic|Surge|Dark Pact)'
const ITEM = `(?:(?:the|their|its|any|every|all|one|a|both|those|of|each|that unit's|this unit's) )*${ROLL}(?: (?:rolls?|tests?|throws?))?(?: of \\d)?`
/**
 * Matches a list of rolls to re-roll. It ends before ", or any", which begins another change: "Wound rolls of 1, or any
 * Wound roll while …".
 */
export const REROLLED_ROLLS_PATTERN = `${ITEM}(?:(?:, or(?! any )|, and|,(?! or any )| or(?! any )| and) (?:re-rolls? )?${ITEM})*`

/** Matches a list such as "Hit roll, Wound roll or saving throw". */
export const ROLL_LIST_PATTERN = `(?:Hit|Wound|Damage) roll(?:(?:, | or )(?:(?:Hit|Wound|Damage) roll|saving throw))*`
export const rollKinds = (text: string): RollKind[] =>
  (text.match(/Hit|Wound|Damage/g) ?? []).map((word) => word.toLowerCase() as RollKind)

/** Reads which rolls can be re-rolled: "Hit rolls of 1 and Wound rolls of 1", "one Hit roll or one Wound roll". */
export function rerolls(text: string): PhraseChanges {
  const items = text.match(new RegExp(ITEM, 'g')) ?? []
  const kinds = items.flatMap(
    (item) => (/\b(Hit|Wound|Damage)\b/.exec(item)?.[1]?.toLowerCase() as 'hit' | 'wound' | 'damage') ?? [],
  )
  if (/\b(?:one|a single) (?:Hit|Wound|Damage)(?:(?:,| or) \w+)* roll(?! of)/.test(text)) {
    return { rerollOne: / or /.test(text) ? [kinds] : kinds.map((kind) => [kind]) }
  }
  const lastOnes = / of 1$/.test(text)
  const changes: PhraseChanges = {}
  for (const item of items) {
    const [, roll] = /\b(Hit|Wound|Damage)\b/.exec(item) ?? []
    // In "Hit and Wound rolls of 1", only the last roll has the number.
    const ones = / of 1$/.test(item) || (lastOnes && !/rolls?$/.test(item))
    if (roll === 'Hit') changes.rerollHit = ones ? 'ones' : 'failed'
    if (roll === 'Wound') changes.rerollWound = ones ? 'ones' : 'failed'
    if (roll === 'Damage') changes.rerollDamage = ones ? 'ones' : 'all'
  }
  return changes
}

export const rolls = (text: string, value: number): PhraseChanges => ({
  ...(/\bHit\b/.test(text) && { hit: value }),
  ...(/\bWound\b/.test(text) && { wound: value }),
  ...(/\bDamage\b/.test(text) && { plus: { d: value } }),
})
export const HIT_OR_WOUND_ROLLS = `(?:the |their |its |all )?(?:Hit|Wound)(?: rolls?)?(?:(?:,? and|,) (?:to |from )?(?:the |their |its )?(?:Hit|Wound)(?: rolls?)?)*`

export const IGNORED_MODIFIERS = `(?:(?:the|their|its|his|any|all|to|of) )*(?:Move|Armour Penetration|Ballistic and Weapon Skill|Weapon and Ballistic Skill|Hit rolls?|Hit|Wound rolls?|Ballistic Skill|Weapon Skill|Advance|Charge|Charge rolls?|Advance rolls?|characteristics?|Leadership|Objective Control)(?: characteristics?)?`

export const targets = (keywords: string, none: boolean): PhraseCondition => ({
  defenderIf: none ? { noneKeywords: keywordsIn(keywords) } : { anyKeywords: keywordsIn(keywords) },
})
