import { norm } from '@/basics/names'
import type { WeaponKind } from '@/w40k/data/records'
import type { GivenKeyword } from './records'

// Rules that change with the battle round.

interface AuraEffect {
  gateAbility: string
  label: string
  value: (round: number) => string
  max?: string
}

interface WeaponKeywordEffect {
  detachment: string
  rule: string
  keyword: string
  display: string
  weaponKind: WeaponKind
  subject: string
  rounds: readonly number[]
  /** If the unit has this Enhancement, the keyword applies in these rounds instead. */
  earlyEnhancement?: { name: string; rounds: readonly number[] }
}

const TAU_WEAPONS = "Your T'au Empire models' ranged weapons"

export const ROUND_EFFECTS: ReadonlyMap<string, readonly (AuraEffect | WeaponKeywordEffect)[]> = new Map([
  [
    'death-guard',
    [
      {
        gateAbility: "Nurgle's Gift",
        label: 'Contagion Range',
        value: (round: number) => (round <= 1 ? '3"' : round === 2 ? '6"' : '9"'),
        max: '12"',
      },
    ],
  ],
  [
    'tau-empire',
    [
      {
        detachment: 'Kauyon',
        rule: 'Patient Hunter',
        keyword: 'Sustained Hits 1',
        display: '[SUSTAINED HITS 1]',
        weaponKind: 'ranged',
        subject: TAU_WEAPONS,
        rounds: [3, 4, 5],
        earlyEnhancement: { name: 'Exemplar of the Kauyon', rounds: [2, 3, 4, 5] },
      },
      {
        detachment: "Mont'Ka",
        rule: 'Killing Blow',
        keyword: 'Assault',
        display: '[ASSAULT]',
        weaponKind: 'ranged',
        subject: TAU_WEAPONS,
        rounds: [1, 2, 3],
        earlyEnhancement: { name: "Exemplar of the Mont'ka", rounds: [1, 2, 3, 4] },
      },
    ],
  ],
])

export interface RoundEffectsInput {
  factionId: string
  round: number
  detachmentNames: readonly string[]
  /** The Enhancements of the unit and of whoever is attached to it. */
  enhancements: readonly string[]
  /** Takes an ability's name in lower case, without a remark in brackets. */
  hasAbility: (name: string) => boolean
}

export interface RoundEffects {
  rows: { name: string; description: string }[]
  weaponKeywords: GivenKeyword[]
}

export const abilityKey = (name: string): string => norm(name).replace(/\s*\([^()]*\)$/, '')

export function roundEffects(input: RoundEffectsInput): RoundEffects {
  const { factionId, round, detachmentNames, enhancements, hasAbility } = input
  // Compare names in lower case: the 10th edition writes the detachment "Mont'ka", the 11th "Mont'Ka".
  const chosen = new Set(detachmentNames.map(norm))
  const result: RoundEffects = { rows: [], weaponKeywords: [] }
  for (const effect of ROUND_EFFECTS.get(factionId) ?? []) {
    if ('label' in effect) {
      if (!hasAbility(abilityKey(effect.gateAbility))) continue
      const limit = effect.max ? ` (to a maximum of ${effect.max} after modifiers)` : ''
      result.rows.push({
        name: `${effect.label}: Battle round ${round}`,
        description: `This battle round, your ${effect.label} is ${effect.value(round)}${limit}.`,
      })
      continue
    }
    const { detachment, rule, keyword, display, weaponKind: kind, subject, rounds, earlyEnhancement } = effect
    const early = earlyEnhancement && enhancements.includes(earlyEnhancement.name) && earlyEnhancement
    if (!chosen.has(norm(detachment)) || !(early || { rounds }).rounds.includes(round)) continue
    const when = round < rounds[0]! ? 'early' : 'longer'
    const note = early && !rounds.includes(round) ? ` (a battle round ${when}, from ${early.name})` : ''
    result.weaponKeywords.push({ kind, keyword })
    result.rows.push({
      name: `${rule}: active (Battle round ${round})`,
      description: `${subject} have ${display} this battle round${note}.`,
    })
  }
  return result
}
