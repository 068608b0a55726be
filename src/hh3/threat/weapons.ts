import { distinctBy } from '@/basics/grouping'
import { memoize } from '@/basics/memoize'
import type {
  HH3Characteristics,
  HH3Model,
  HH3Rule,
  HH3Unit,
  HH3UnitOrSubUnit,
  HH3Weapon,
  HH3WeaponMode,
} from '../data/records'
import { modeCells } from '../datasheets/weaponRules'
import { hh3GroupHidden } from '../lists/hiddenGroups'
import { hasSpecial, isTemplate } from './readings'
import {
  type HH3AttackerProfile,
  type HH3AttackToggles,
  type HH3DefenderProfile,
  isStrongerIfStationary,
  LIGHTNING_BLOWS,
} from './resolver'

// Turns a unit of the game data into the attacker or the target of an attack. Offers all wargear that the unit can have
// in any force.

export interface HH3WeaponChoice {
  key: string
  label: string
  caption: string
  mode: HH3WeaponMode
  bearer: HH3Model
}

function hh3ModeCaption(mode: HH3WeaponMode): string {
  const figures = modeCells(mode).map(({ label, value }) => `${label} ${value}`)
  const special = mode.special?.trim()
  return [...figures, ...(special && special !== '-' ? [special] : [])].join(' · ')
}

const hasProfile = ({ statline, vehicle, blocks }: HH3Model): boolean =>
  Boolean(statline || vehicle || blocks)

function choicesOf(weapon: HH3Weapon | undefined, bearer: HH3Model | undefined): HH3WeaponChoice[] {
  if (!weapon || !bearer) return []
  const { name, modes } = weapon
  const nameOf = (mode: HH3WeaponMode) => mode.mode ?? name
  return modes.map((mode) => {
    const own = nameOf(mode)
    // A spear that also shoots has two profiles with the same name: the second one's key also gets its kind.
    const isFirst = modes.find((other) => nameOf(other) === own)!.kind === mode.kind
    return {
      key: [bearer.name, name, own, ...(isFirst ? [] : [mode.kind])].join('::'),
      label: own === name ? name : `${name} · ${own}`,
      caption: hh3ModeCaption(mode),
      mode,
      bearer,
    }
  })
}

/**
 * Unit rules that are added to melee weapons, each with the weapon value that it raises. Not added if that value is a
 * fixed number, such as "7".
 */
const MELEE_RULES: readonly [rule: RegExp, modifier?: 'am' | 'sm'][] = [
  [/^Impact \(A\)$/, 'am'],
  [/^Impact \(S\)$/, 'sm'],
  [/^Reaping Blow \(\d\)$/, 'am'],
  [new RegExp(`^${LIGHTNING_BLOWS}$`)],
]

const withRule = (choice: HH3WeaponChoice, rule: string): HH3WeaponChoice => {
  const own = choice.mode.special?.trim()
  const mode = { ...choice.mode, special: own && own !== '-' ? `${own}, ${rule}` : rule }
  return { ...choice, mode, caption: hh3ModeCaption(mode) }
}

/** Adds the unit's rules for melee to a melee weapon. */
function withMeleeRules(choice: HH3WeaponChoice, rules: readonly HH3Rule[]): HH3WeaponChoice {
  const { mode } = choice
  if (mode.kind !== 'melee') return choice
  return MELEE_RULES.reduce((struck, [rule, modifier]) => {
    const found = rules.find(({ name }) => rule.test(name))?.name
    const isFixed = modifier && /^\d/.test(mode[modifier] ?? '')
    return !found || isFixed || mode.special?.includes(found) ? struck : withRule(struck, found)
  }, choice)
}

/** Makes a squad's bolters fire more often while it stands still, if it has Fury of the Legion. */
const withFuryOfTheLegion = (choice: HH3WeaponChoice, rules: readonly HH3Rule[]): HH3WeaponChoice =>
  choice.label === 'Bolter' && rules.some(({ name }) => name === 'Fury of the Legion')
    ? withRule(choice, 'Heavy (FP)')
    : choice

interface BodyWithRules extends HH3UnitOrSubUnit {
  rules?: readonly HH3Rule[]
}

function bodyWeapons({ models, rules = [], upgrades = [], subUnits = [] }: BodyWithRules): HH3WeaponChoice[] {
  const leader = models.find(hasProfile)
  const own = [
    ...models.flatMap((model) => [
      ...(model.fixedWeapons ?? []).flatMap((weapon) => choicesOf(weapon, model)),
      ...(model.weaponGroups ?? [])
        .filter((group) => !hh3GroupHidden(group))
        .flatMap(({ options }) => options.flatMap(({ weapon }) => choicesOf(weapon, model))),
    ]),
    ...upgrades
      .filter(
        ({ name, group, legionGate }) => !hh3GroupHidden({ name, legionGate, options: group?.options ?? [] }),
      )
      .flatMap(({ weapon, group }) => [
        ...choicesOf(weapon, leader),
        ...(group && !hh3GroupHidden(group)
          ? group.options.flatMap((option) => choicesOf(option.weapon, leader))
          : []),
      ]),
  ]
  return [
    ...own.map((choice) => withFuryOfTheLegion(withMeleeRules(choice, rules), rules)),
    ...subUnits.flatMap(bodyWeapons),
  ]
}

export const collectHH3Weapons = memoize((unit: HH3Unit): readonly HH3WeaponChoice[] =>
  distinctBy(bodyWeapons(unit), ({ key }) => key),
)

/** Each part of a Titan is a target of its own. */
const partsOf = ({ blocks = [], ...model }: HH3Model): HH3Model[] =>
  blocks.map(({ label, cells }) => ({
    ...model,
    name: `${model.name} (${label})`,
    vehicle: { ...cells, Type: blocks[0]!.cells.Type ?? '' },
  }))

function bodyModels({ models, subUnits = [] }: HH3UnitOrSubUnit): HH3Model[] {
  const worn = models.flatMap(({ variants = [] }) => variants.map(({ label }) => label))
  // Add the model's name if several models have a variant with the same label.
  const nameOf = ({ name }: HH3Model, label: string) =>
    worn.filter((each) => each === label).length > 1 ? `${name} (${label})` : label
  return [
    ...models
      .flatMap((model) => (model.blocks ? partsOf(model) : hasProfile(model) ? model : []))
      .flatMap((model) => [
        model,
        ...(model.variants ?? []).map(({ label, statline }) => ({
          ...model,
          name: nameOf(model, label),
          statline,
          variants: undefined,
        })),
      ]),
    ...subUnits.flatMap(bodyModels),
  ]
}

export const collectHH3DefenderModels = memoize((unit: HH3Unit): readonly HH3Model[] => bodyModels(unit))

/** A characteristic as a number, or `usual` if it isn't one. */
const figure = (text: string | undefined, usual: number): number => Number(text) || usual

const NUMBERS = ['', 'one', 'two', 'three', 'four', 'five', 'six']

/**
 * The number of guns in a weapon's name: "Two Sponson Mounted lascannon" are two guns with one profile, and so are the
 * meltaguns of "Paired siege claws and two meltaguns".
 */
function gunsIn({ label, mode }: HH3WeaponChoice): number {
  const [, count] = /\b(one|two|three|four|five|six|\d) /.exec(label.toLowerCase()) ?? []
  return count && mode.kind === 'ranged' ? Number(count) || NUMBERS.indexOf(count) : 1
}

/** The attacker's profile. Undefined for a melee weapon of a vehicle that lacks the characteristics to use it. */
export function hh3AttackerFrom(
  choice: HH3WeaponChoice | undefined,
  models: number,
): HH3AttackerProfile | undefined {
  if (!choice) return undefined
  const { statline, vehicle, blocks } = choice.bearer
  const cells = statline ?? vehicle ?? blocks?.find((part) => Number(part.cells.BS))?.cells
  if (!cells) return undefined
  const { BS, WS, S, A } = cells
  const firing = models * gunsIn(choice)
  if (statline || WS) {
    return { models: firing, bs: figure(BS, 4), ws: figure(WS, 4), s: figure(S, 4), a: figure(A, 1) }
  }
  return choice.mode.kind === 'melee' ? undefined : { models: firing, bs: figure(BS, 4) }
}

export const HH3_FACINGS = ['Front', 'Side', 'Rear'] as const
export type HH3Facing = (typeof HH3_FACINGS)[number]

/** The armour on one side of a vehicle. Some vehicles have the same armour on all sides. */
export const hh3FacingArmour = (vehicle: HH3Characteristics, facing: HH3Facing): string | undefined =>
  vehicle.Primary ?? vehicle[`${facing} Armour`]

export function hh3DefenderFrom(
  model: HH3Model | undefined,
  facing: HH3Facing,
  cover: string,
  models: number,
): HH3DefenderProfile | undefined {
  const covered = cover === '-' ? undefined : cover
  if (model?.vehicle) {
    const { vehicle } = model
    return {
      kind: 'vehicle',
      av: figure(hh3FacingArmour(vehicle, facing), figure(vehicle['Front Armour'], 10)),
      hp: figure(vehicle.HP, 1),
      cover: covered,
      superHeavyOrFlyer: /super-heavy|flyer/i.test(vehicle.Type ?? ''),
    }
  }
  if (!model?.statline) return undefined
  const { T, W, WS, SAV, INV } = model.statline
  return {
    kind: 'infantry',
    t: figure(T, 4),
    w: figure(W, 1),
    ws: figure(WS, 4),
    sav: SAV,
    inv: INV,
    cover: covered,
    models,
  }
}

export type HH3AttackSwitch = Exclude<keyof HH3AttackToggles, 'modelsUnderTemplate'>

/** The switches that matter for a weapon, and whether a template or blast covers several models. */
export function hh3LiveToggles(mode: HH3WeaponMode | undefined): {
  switches: ReadonlySet<HH3AttackSwitch>
  coverage?: 'template' | 'blast'
} {
  if (!mode) return { switches: new Set() }
  const asks = (rule: string) => new RegExp(`${rule}\\s*\\(`, 'i').test(mode.special ?? '')
  const melee = mode.kind === 'melee'
  const template = isTemplate(mode)
  const live: Record<HH3AttackSwitch, boolean> = {
    snapShots: !melee && !template,
    stationary: asks('Heavy') || isStrongerIfStationary(mode),
    charged: asks('Impact') || hasSpecial(mode, LIGHTNING_BLOWS),
    forceActive: asks('Force'),
    meltaRange: asks('Melta'),
    outnumbered: melee && asks('Reaping Blow'),
  }
  return {
    switches: new Set((Object.keys(live) as HH3AttackSwitch[]).filter((key) => live[key])),
    coverage: template ? 'template' : asks('Blast') ? 'blast' : undefined,
  }
}
