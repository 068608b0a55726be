/*
 * Turns a unit's Crusade card, with its honours and scars, into stat changes, saves, ability rows,
 * weapons and battle prompts. Two sources feed the results: printed effects, looked up by name in
 * CRUSADE_EFFECTS, and effects written on the card itself, which pass through cleanEffect first.
 * The card's lists are typed as unknown and are read through honoursOf, scarsOf and modsOf, so a
 * missing or malformed list counts as empty. The module keeps no state of its own.
 */
import { norm } from '@/basics/names'
import {
  BATTLE_SCARS,
  BATTLE_TRAIT_TABLES,
  CRUSADE_RELICS,
  type CrusadeRule,
  WEAPON_MODIFICATIONS,
} from '@/w40k/data/crusadeTables'
import type { Datasheet, StatMod, WeaponProfile } from '@/w40k/data/records'
import { weaponKey } from '@/w40k/lists/loadout/nameKeys'
import { CRUSADE_EFFECTS, type CrusadePromptTime, WEAPON_MODIFICATION_STEPS } from './crusadeTable'
import { type CustomEffect, cleanEffect, statDeltaOf } from './customEffect'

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

type Card = { honours?: unknown; scars?: unknown } | null | undefined

/** Skips entries without a name, because cards can come from other phones. */
const named = <T extends Scar>(entries: unknown): T[] =>
  Array.isArray(entries) ? entries.filter((entry) => typeof entry?.name === 'string') : []

export const honoursOf = (card: Card): Honour[] => named<Honour>(card?.honours)
const scarsOf = (card: Card): Scar[] => named<Scar>(card?.scars)
const modsOf = ({ mods }: Honour): string[] => (Array.isArray(mods) ? mods : [])

const effectsOf = (entries: readonly Scar[]) =>
  entries.flatMap((entry) => {
    // Names must match the table exactly, case included. Other entries are dropped here without an
    // error.
    const effect = CRUSADE_EFFECTS.get(entry.name)
    return effect ? [{ entry, effect }] : []
  })

/** Whether only some models are Characters, as in Company Heroes: their bonuses would be wrong for the whole squad. */
const hasOnlySomeCharacters = (datasheet?: Datasheet) =>
  datasheet?.modelKeywords?.some(({ keyword }) => norm(keyword) === 'character') ?? false

/**
 * Without a datasheet, no effect is filtered out, not even one marked `ofCharacters`. That is why
 * crusadeFamilySaves, which has no datasheet to pass, removes those itself.
 */
const printedEffects = (card: Card, datasheet?: Datasheet) =>
  effectsOf([...honoursOf(card), ...scarsOf(card)]).filter(
    ({ effect }) => !(effect.ofCharacters && hasOnlySomeCharacters(datasheet)),
  )

/**
 * An honour's own effect counts only if its kind is `custom`. Scars have no kind, so theirs always
 * count if cleanEffect leaves something.
 */
const writtenEffects = (card: Card) =>
  [...honoursOf(card).filter(({ kind }) => kind === 'custom'), ...scarsOf(card)].flatMap((entry) => {
    const effect = cleanEffect(entry.effect)
    return effect ? [{ entry, effect }] : []
  })

const textIn = (rules: readonly CrusadeRule[], name: string) => rules.find((rule) => rule.name === name)?.text

/**
 * The first match wins, in the order battle traits, relics, scars. Weapon modifications aren't
 * searched, so crusadeAbilityExtras looks those up directly.
 */
const printedText = (name: string): string | undefined =>
  textIn(
    BATTLE_TRAIT_TABLES.flatMap((table) => table.rows),
    name,
  ) ??
  textIn(CRUSADE_RELICS, name) ??
  textIn(BATTLE_SCARS, name)

/**
 * `||` rather than `??`, so that an empty text on the card also falls back to the printed rule.
 */
const ruleText = ({ name, text }: Scar): string => text || printedText(name) || ''

/** The name under which a weapon was modified, plus its new names if the datasheet has renamed it since. */
export function modifiedWeaponNames(modified: string, datasheet: Datasheet | null | undefined): string[] {
  // The default value covers a migration whose `from` list is empty.
  const isMeant = (name = '') => weaponKey(name) === weaponKey(modified)
  if (datasheet?.weapons.some(({ name }) => isMeant(name))) return [modified]
  // Only migrations from a single option count. One from ['Old Gun'] to ['New Gun'] gives ['Old
  // Gun', 'New Gun'], but one from ['Old Gun', 'Knife'] is ignored because it doesn't say what
  // became of the gun alone.
  const renamed = (datasheet?.composition?.optionMigrations ?? []).filter(
    ({ from: [name, ...others] }) => isMeant(name) && !others.length,
  )
  return [modified, ...renamed.flatMap(({ to }) => to)]
}

export function crusadeStatMods(card: Card, datasheet?: Datasheet): StatMod[] {
  const mods: StatMod[] = []
  for (const { entry, effect } of printedEffects(card, datasheet)) {
    const { statDelta, weaponKeywords } = effect
    // crusadeFamilyMods selects by `unitWide`, so this flag decides what attached units receive as
    // well.
    if (statDelta) mods.push({ source: entry.name, statDelta, unitWide: true, crusade: true })
    if (weaponKeywords) {
      const { kind, keywords } = weaponKeywords
      mods.push({ source: entry.name, weaponScope: { kind }, weaponKeywords: keywords, crusade: true })
    }
  }
  for (const { entry, effect } of writtenEffects(card)) {
    // Written effects store improvements as positive steps, so they need converting first. They
    // don't get `unitWide` and therefore stay with the card's own unit.
    const statDelta = statDeltaOf(effect.stats)
    if (statDelta) mods.push({ source: entry.name, statDelta, crusade: true })
  }
  for (const honour of honoursOf(card)) {
    if (honour.kind !== 'weapon-mod' || !honour.weapon) continue
    const weaponScope = { names: modifiedWeaponNames(honour.weapon, datasheet) }
    for (const source of modsOf(honour)) {
      // Each modification becomes a StatMod of its own: 'Brutal' and 'Heirloom' on one weapon give
      // s +1 and a +1 under separate sources. Names that aren't in the table change nothing.
      const weaponDelta = WEAPON_MODIFICATION_STEPS.get(source)
      if (weaponDelta) mods.push({ source, weaponScope, weaponDelta, oneWeapon: true, crusade: true })
    }
  }
  return mods
}

/** The changes that a unit's Crusade card also makes to the units attached to it. */
export const crusadeFamilyMods = (card: Card): StatMod[] =>
  crusadeStatMods(card).filter((mod) => mod.unitWide)

export interface AttachedUnitSave {
  save: 'invuln' | 'fnp'
  value: number
  source: string
  from: string
  text: string
  qualified?: true
}

/**
 * '5+' gives 5. An empty string gives NaN, which bestSaveFromCrusade relies on and filters out.
 */
const rollOf = (save: string) => Number.parseInt(save, 10)

/**
 * Covers printed effects only; a save written on the card isn't passed on. For a card with
 * Battle-scarred Resistance the result is a single `fnp` entry with the value 6.
 */
export function crusadeFamilySaves(card: Card, from: string): AttachedUnitSave[] {
  return printedEffects(card)
    .filter(({ effect }) => !effect.ofCharacters)
    .flatMap(({ entry, effect }) => {
      const give = (save: AttachedUnitSave['save'], value: string | undefined): AttachedUnitSave[] =>
        value ? [{ save, value: rollOf(value), source: entry.name, from, text: ruleText(entry) }] : []
      return [...give('invuln', effect.invuln), ...give('fnp', effect.fnp)]
    })
}

/** The best invulnerable save or Feel No Pain that the card gives its own unit. */
export function bestSaveFromCrusade(
  card: Card,
  save: 'invuln' | 'fnp',
  datasheet?: Datasheet,
): number | undefined {
  const printed = printedEffects(card, datasheet).map(({ effect }) => rollOf(effect[save] ?? ''))
  const written = writtenEffects(card).map(({ effect }) => effect[save])
  // Boolean drops undefined as well as NaN. A lower roll is better, so 6 and 5 give 5. The default
  // sort compares as strings, which is correct as long as rolls have one digit. With no rolls the
  // result is undefined.
  return [...printed, ...written].filter((roll): roll is number => Boolean(roll)).sort()[0]
}

export interface CrusadeRow {
  name: string
  description: string
  kind: 'Crusade' | ''
}

export function crusadeAbilityExtras(card: Card, datasheet?: Datasheet): CrusadeRow[] {
  const row = (name: string, description: string): CrusadeRow => ({ name, description, kind: 'Crusade' })
  // A weapon-mod honour gives one row for each modification and none under its own name, so
  // without modifications it doesn't appear.
  const rows = honoursOf(card).flatMap((honour) =>
    honour.kind === 'weapon-mod'
      ? modsOf(honour).map((name) => row(name, textIn(WEAPON_MODIFICATIONS, name) ?? ''))
      : [row(honour.name, ruleText(honour))],
  )
  rows.push(...scarsOf(card).map((scar) => row(scar.name, ruleText(scar))))
  // The datasheet matters here: if only some models are Characters, Bio-acid Burns adds no Feel No
  // Pain row, although its honour or scar row stays.
  const [invuln, fnp] = [
    bestSaveFromCrusade(card, 'invuln', datasheet),
    bestSaveFromCrusade(card, 'fnp', datasheet),
  ]
  // An empty kind hides this row if the unit's characteristics already show the save.
  if (invuln) rows.push({ name: 'Invulnerable Save', description: `${invuln}+`, kind: '' })
  if (fnp) rows.push(row('Feel No Pain', `${fnp}+`))
  return rows
}

/**
 * Only honours can bring a weapon; scars aren't read.
 */
export const crusadeWeapons = (card: Card): WeaponProfile[] =>
  effectsOf(honoursOf(card)).flatMap(({ effect }) => effect.weapon ?? [])

/**
 * Takes the first match, honours before scars, and doesn't compare distances.
 */
export const crusadeScouts = (card: Card): string | undefined =>
  printedEffects(card).find(({ effect }) => effect.scouts)?.effect.scouts

export interface CrusadePrompt {
  name: string
  text: string
  windows: CrusadePromptTime[]
}

export function crusadeUnitWindows(card: Card): CrusadePrompt[] {
  const printed = printedEffects(card).flatMap(({ entry: { name }, effect: { windows } }) => {
    // Uses the printed rule and not the card's own text, so an entry without a printed rule gives
    // no prompt.
    const text = printedText(name)
    return windows && text ? [{ name, text, windows }] : []
  })
  // cleanEffect leaves out `turn` when it is 'your', so the default restores it.
  const written = writtenEffects(card).flatMap(({ entry, effect: { moments, turn = 'your' } }) => {
    if (!moments) return []
    // Moments 'battle' and 'fight' with the turn 'opponent' give round-start in your turn of round
    // 1, then fight in the opponent's turn. The start of the battle ignores the chosen turn.
    const windows = moments.map(
      (phase): CrusadePromptTime =>
        phase === 'battle' ? { phase: 'round-start', turn: 'your', rounds: [1] } : { phase, turn },
    )
    return [{ name: entry.name, text: entry.text?.trim() || entry.name, windows }]
  })
  return [...printed, ...written]
}
