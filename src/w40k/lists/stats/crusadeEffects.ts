import { tr, trc } from '@/i18n/tr'
import {
  BATTLE_SCARS,
  BATTLE_TRAIT_TABLES,
  CRUSADE_RELICS,
  type CrusadeRule,
  WEAPON_MODIFICATIONS,
} from '@/w40k/data/crusadeTables'
import type { StatKey, StatMod, WeaponKind, WeaponProfile, WeaponStatKey } from '@/w40k/data/records'
import type { TurnKind } from '@/w40k/data/turns'
import type { CrusadeCard } from '@/w40k/lists/records'
import { LOWER_IS_BETTER } from './characteristics'

// ---- What a player may write into an honour or a scar ----

export const EFFECT_STATS: readonly { key: StatKey; label: () => string }[] = [
  { key: 'M', label: () => trc('stat', 'Move') },
  { key: 'T', label: () => trc('stat', 'Toughness') },
  { key: 'Sv', label: () => trc('stat', 'Save') },
  { key: 'W', label: () => trc('stat', 'Wounds') },
  { key: 'Ld', label: () => trc('stat', 'Leadership') },
  { key: 'OC', label: () => trc('stat', 'Objective Control') },
]
export const STEP_LIMIT = 3
export const INVULN_OFFERS: readonly number[] = [6, 5, 4, 3]
export const FNP_OFFERS: readonly number[] = [6, 5, 4]

export type EffectMoment = 'battle' | 'command' | 'movement' | 'shooting' | 'charge' | 'fight'
export type EffectTurn = TurnKind

export const EFFECT_MOMENTS: readonly { id: EffectMoment; label: () => string }[] = [
  { id: 'battle', label: () => tr('Start of Battle') },
  { id: 'command', label: () => tr('Command') },
  { id: 'movement', label: () => tr('Movement') },
  { id: 'shooting', label: () => tr('Shooting') },
  { id: 'charge', label: () => tr('Charge') },
  { id: 'fight', label: () => tr('Fight') },
]
export const EFFECT_TURNS: readonly { id: EffectTurn; label: () => string }[] = [
  { id: 'your', label: () => trc('turn', 'Your Turn') },
  { id: 'opponent', label: () => tr('Opponent’s Turn') },
  { id: 'either', label: () => tr('Both Turns') },
]

export interface CustomEffect {
  /** Steps for the better are positive, also where a lower value is better. */
  stats?: Partial<Record<StatKey, number>>
  invuln?: number
  fnp?: number
  moments?: EffectMoment[]
  turn?: EffectTurn
}

/** The effect within its limits; nothing when nothing of it remains. */
export function cleanEffect(effect: CustomEffect | null | undefined): CustomEffect | undefined {
  if (!effect) return undefined
  const { invuln, fnp, turn } = effect
  const clean: CustomEffect = {}
  const stats: CustomEffect['stats'] = {}
  for (const { key } of EFFECT_STATS) {
    const step = Math.trunc(Number(effect.stats?.[key])) || 0
    if (step) stats[key] = Math.max(-STEP_LIMIT, Math.min(STEP_LIMIT, step))
  }
  if (Object.keys(stats).length) clean.stats = stats
  if (invuln !== undefined && INVULN_OFFERS.includes(invuln)) clean.invuln = invuln
  if (fnp !== undefined && FNP_OFFERS.includes(fnp)) clean.fnp = fnp
  const chosen: readonly unknown[] = Array.isArray(effect.moments) ? effect.moments : []
  const moments = EFFECT_MOMENTS.map(({ id }) => id).filter((id) => chosen.includes(id))
  if (moments.length) clean.moments = moments
  const turns = EFFECT_TURNS.some(({ id }) => id === turn) && turn !== 'your'
  if (turns && moments.some((id) => id !== 'battle')) clean.turn = turn
  return Object.keys(clean).length ? clean : undefined
}

export const hasEffect = (effect: CustomEffect | null | undefined): boolean =>
  cleanEffect(effect) !== undefined

export function statDeltaOf(stats: CustomEffect['stats']): StatMod['statDelta'] {
  const steps = Object.entries(stats ?? {}).filter(([, step]) => Number.isFinite(step) && step !== 0)
  if (!steps.length) return undefined
  return Object.fromEntries(steps.map(([key, step]) => [key, LOWER_IS_BETTER.has(key) ? -step : step]))
}

// ---- Effects of the printed honours and scars ----

/** A point of the battle at which the tracker prompts for a rule. */
export interface CrusadeWindow {
  phase: 'round-start' | 'command' | 'movement' | 'shooting' | 'charge' | 'fight' | 'end'
  turn: EffectTurn
  timing?: 'start'
  /** A rule that the player may use, or one to remember. */
  prompt?: 'choice' | 'reminder'
  rounds?: number[]
  once?: 'battle'
}

export interface CrusadeEffect {
  scouts?: string
  fnp?: string
  invuln?: string
  weaponKeywords?: { kind: WeaponKind; keywords: string[] }
  statDelta?: Partial<Record<StatKey, number>>
  windows?: CrusadeWindow[]
  weapon?: WeaponProfile
}

const OPENING: CrusadeWindow = { phase: 'round-start', turn: 'your', prompt: 'choice', rounds: [1] }
const COMMAND: CrusadeWindow = { phase: 'command', turn: 'your', timing: 'start', prompt: 'reminder' }

export const CRUSADE_EFFECTS: ReadonlyMap<string, CrusadeEffect> = new Map<string, CrusadeEffect>([
  ['Born Hunter', { scouts: 'Scouts 9"' }],
  ['Vanguard Espionage', { scouts: 'Scouts 9"' }],
  ['Bio-acid Burns', { fnp: '5+' }],
  ['Battle-scarred Resistance', { fnp: '6+' }],
  ['Blessed Hull', { invuln: '5+' }],
  ['Deadly Combatant', { weaponKeywords: { kind: 'melee', keywords: ['Sustained Hits 1'] } }],
  ['Archeotech Power Cell', { statDelta: { M: 2 } }],
  ["Hunter's Celerity", { statDelta: { M: 2 } }],
  ['Crippling Damage', { statDelta: { M: -1 } }],
  ['Obdurate Obedience', { statDelta: { OC: 1 } }],
  ['Fatigued', { statDelta: { OC: -1 } }],
  ['Auto-repair Nodes', { windows: [COMMAND] }],
  ['Crimson Medallion of Bastior', { windows: [COMMAND] }],
  ['Headhunters', { windows: [OPENING] }],
  ['Biosplint Gland', { windows: [{ phase: 'charge', turn: 'your', prompt: 'choice' }] }],
  [
    'Lantern of Detestation',
    { windows: [{ phase: 'movement', turn: 'opponent', timing: 'start', prompt: 'reminder' }] },
  ],
  ['Gheist Prism Field', { windows: [{ phase: 'movement', turn: 'your', prompt: 'choice' }] }],
  ['Vertebrax of Vodun', { windows: [{ ...COMMAND, prompt: 'choice' }] }],
  [
    'Vortex Grenade',
    {
      weapon: {
        name: 'Vortex Grenade',
        kind: 'ranged',
        range: '6"',
        a: '1',
        skill: '2+',
        s: '*',
        ap: '*',
        d: '*',
        keywords: ['Assault'],
        ref: true,
      },
    },
  ],
])

const SHOOTING_START: CrusadeWindow = { phase: 'shooting', turn: 'your', timing: 'start', prompt: 'choice' }
const TURN_END: CrusadeWindow = { phase: 'end', turn: 'your', prompt: 'reminder' }

/** Agendas and blessings. */
export const CRUSADE_GAME_WINDOWS: ReadonlyMap<string, CrusadeWindow[]> = new Map<string, CrusadeWindow[]>([
  ['Battlefield Survivors', [OPENING]],
  ['Critical Objectives', [{ ...OPENING, prompt: 'reminder' }]],
  ['Outmanoeuvre', [OPENING]],
  ['Hellfire Shells', [OPENING]],
  ['Cleanse Infestation', [SHOOTING_START, TURN_END]],
  ['Forward Observers', [SHOOTING_START, { ...TURN_END, turn: 'opponent' }]],
  ['Recover Mission Archives', [SHOOTING_START, TURN_END]],
  ['Critical Strike', [{ phase: 'charge', turn: 'your', timing: 'start', prompt: 'choice', once: 'battle' }]],
  ['Dedication to the Cause', [{ phase: 'command', turn: 'your' }]],
  ['Prepared Positions', [{ phase: 'shooting', turn: 'opponent', rounds: [1] }]],
])

const MODIFICATION_STEPS: ReadonlyMap<string, Partial<Record<WeaponStatKey, number>>> = new Map<
  string,
  Partial<Record<WeaponStatKey, number>>
>([
  ['Finely Balanced', { skill: -1 }],
  ['Brutal', { s: 1 }],
  ['Armour Piercing', { ap: -1 }],
  ['Master-worked', { d: 1 }],
  ['Heirloom', { a: 1 }],
])

// ---- A unit's card ----

interface Scar {
  name: string
  text?: string
  effect?: CustomEffect
}

export interface Honour extends Scar {
  kind?: 'trait' | 'weapon-mod' | 'relic' | 'custom'
  weapon?: string
  mods?: string[]
}

type Card = CrusadeCard | null | undefined

/** Cards travel with lists from elsewhere, so entries without a name are passed over. */
const named = <T extends Scar>(entries: unknown): T[] =>
  Array.isArray(entries) ? entries.filter((entry) => typeof entry?.name === 'string') : []

export const honoursOf = (card: Card): Honour[] => named<Honour>(card?.honours)
const scarsOf = (card: Card): Scar[] => named<Scar>(card?.scars)
const modsOf = ({ mods }: Honour): string[] => (Array.isArray(mods) ? mods : [])

const effectsOf = (entries: readonly Scar[]) =>
  entries.flatMap((entry) => {
    const effect = CRUSADE_EFFECTS.get(entry.name)
    return effect ? [{ entry, effect }] : []
  })
const printedEffects = (card: Card) => effectsOf([...honoursOf(card), ...scarsOf(card)])

const writtenEffects = (card: Card) =>
  [...honoursOf(card).filter(({ kind }) => kind === 'custom'), ...scarsOf(card)].flatMap((entry) => {
    const effect = cleanEffect(entry.effect)
    return effect ? [{ entry, effect }] : []
  })

const textIn = (rules: readonly CrusadeRule[], name: string) => rules.find((rule) => rule.name === name)?.text

const printedText = (name: string): string | undefined =>
  textIn(
    BATTLE_TRAIT_TABLES.flatMap((table) => table.rows),
    name,
  ) ??
  textIn(CRUSADE_RELICS, name) ??
  textIn(BATTLE_SCARS, name)

const ruleText = ({ name, text }: Scar): string => text || printedText(name) || ''

export function crusadeStatMods(card: Card): StatMod[] {
  const mods: StatMod[] = []
  for (const { entry, effect } of printedEffects(card)) {
    const { statDelta, weaponKeywords } = effect
    if (statDelta) mods.push({ source: entry.name, statDelta, unitWide: true, crusade: true })
    if (weaponKeywords) {
      const { kind, keywords } = weaponKeywords
      mods.push({ source: entry.name, weaponScope: { kind }, weaponKeywords: keywords, crusade: true })
    }
  }
  for (const { entry, effect } of writtenEffects(card)) {
    const statDelta = statDeltaOf(effect.stats)
    if (statDelta) mods.push({ source: entry.name, statDelta, crusade: true })
  }
  for (const honour of honoursOf(card)) {
    if (honour.kind !== 'weapon-mod' || !honour.weapon) continue
    const weaponScope = { names: [honour.weapon] }
    for (const source of modsOf(honour)) {
      const weaponDelta = MODIFICATION_STEPS.get(source)
      if (weaponDelta) mods.push({ source, weaponScope, weaponDelta, oneWeapon: true, crusade: true })
    }
  }
  return mods
}

/** What the card changes for the units that its unit is attached to. */
export const crusadeFamilyMods = (card: Card): StatMod[] =>
  crusadeStatMods(card).filter((mod) => mod.unitWide)

export interface FamilySave {
  save: 'invuln' | 'fnp'
  value: number
  source: string
  from: string
  text: string
  qualified?: true
}

const rollOf = (save: string) => Number.parseInt(save, 10)

export function crusadeFamilySaves(card: Card, from: string): FamilySave[] {
  return printedEffects(card)
    .filter(({ entry }) => entry.name !== 'Bio-acid Burns')
    .flatMap(({ entry, effect }) => {
      const give = (save: FamilySave['save'], value: string | undefined): FamilySave[] =>
        value ? [{ save, value: rollOf(value), source: entry.name, from, text: ruleText(entry) }] : []
      return [...give('invuln', effect.invuln), ...give('fnp', effect.fnp)]
    })
}

export interface CrusadeRow {
  name: string
  description: string
  kind: 'Crusade' | ''
}

export function crusadeAbilityExtras(card: Card): CrusadeRow[] {
  const row = (name: string, description: string): CrusadeRow => ({ name, description, kind: 'Crusade' })
  const rows = honoursOf(card).flatMap((honour) =>
    honour.kind === 'weapon-mod'
      ? modsOf(honour).map((name) => row(name, textIn(WEAPON_MODIFICATIONS, name) ?? ''))
      : [row(honour.name, ruleText(honour))],
  )
  rows.push(...scarsOf(card).map((scar) => row(scar.name, ruleText(scar))))
  const best = (save: 'invuln' | 'fnp') => {
    const printed = printedEffects(card).map(({ effect }) => rollOf(effect[save] ?? ''))
    const written = writtenEffects(card).map(({ effect }) => effect[save])
    return Math.min(...[...printed, ...written].filter((roll): roll is number => Boolean(roll)))
  }
  const [invuln, fnp] = [best('invuln'), best('fnp')]
  // Without a kind, the sheet takes this row for its own invulnerable save.
  if (Number.isFinite(invuln)) rows.push({ name: 'Invulnerable Save', description: `${invuln}+`, kind: '' })
  if (Number.isFinite(fnp)) rows.push(row('Feel No Pain', `${fnp}+`))
  return rows
}

export const crusadeWeapons = (card: Card): WeaponProfile[] =>
  effectsOf(honoursOf(card)).flatMap(({ effect }) => effect.weapon ?? [])

export const crusadeScouts = (card: Card): string | undefined =>
  printedEffects(card).find(({ effect }) => effect.scouts)?.effect.scouts

export interface UnitWindows {
  name: string
  text: string
  windows: CrusadeWindow[]
}

export function crusadeUnitWindows(card: Card): UnitWindows[] {
  const printed = printedEffects(card).flatMap(({ entry: { name }, effect: { windows } }) => {
    const text = printedText(name)
    return windows && text ? [{ name, text, windows }] : []
  })
  const written = writtenEffects(card).flatMap(({ entry, effect: { moments, turn = 'your' } }) => {
    if (!moments) return []
    const windows = moments.map(
      (phase): CrusadeWindow =>
        phase === 'battle' ? { phase: 'round-start', turn: 'your', rounds: [1] } : { phase, turn },
    )
    return [{ name: entry.name, text: entry.text?.trim() || entry.name, windows }]
  })
  return [...printed, ...written]
}
