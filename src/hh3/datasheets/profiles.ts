/*
 * Turns the models of a unit into what its datasheet shows. A first step picks the models:
 * `modelsForLegion` for a sheet without a force, `modelsAsEquipped` for a configured unit, and
 * `modelsInForce`, which builds on the latter, for a unit in its slot. The results then go to
 * `statRows` for models with a statline, to `deriveModelProfile` for vehicles, guns and
 * structures, and to `unitTypeLines` for the types. Models are copied where they change, not
 * written to.
 */
import { memoize } from '@/basics/memoize'
import { ownPropertyOf } from '@/basics/ownPropertyOf'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { HH3Characteristics, HH3Model, HH3Unit } from '../data/records'
import { gateAllows } from '../lists/gates'
import { modelCount, subUnitCount, subUnitModelCount } from '../lists/modelCounts'
import { groupKeyOf, optionNamed, picksInGroup } from '../lists/optionGroups'
import type { HH3FillConfig } from '../lists/records'
import { modelsAsFielded } from '../lists/statMods'
import type { UnitInSlot } from '../lists/unitInSlot'
import { allModels } from '../lists/unitTraits'

// A unit's models as its datasheet prints them: their characteristics, types and armour.

/** Keys of a statline, in the order of the columns. */
export const HH3_STAT_COLS: readonly string[] = [
  ...['M', 'WS', 'BS', 'S', 'T', 'W', 'I', 'A'],
  ...['LD', 'CL', 'WP', 'IN', 'SAV', 'INV'],
]

export interface HH3StatRow {
  /** The name of the model or of its variant. */
  label: string
  statline: HH3Characteristics
  /**
   * True for a row that comes from a model's `variants`; it follows the row of that model.
   */
  variant: boolean
}

/**
 * A model without a statline gives no row, and its variants are dropped with it.
 */
export const statRows = (models: readonly HH3Model[]): HH3StatRow[] =>
  models.flatMap(({ name, statline, variants = [] }) =>
    statline
      ? [
          { label: name, statline, variant: false },
          ...variants.map((variant) => ({ ...variant, variant: true })),
        ]
      : [],
  )

/** The unit's models on a Legion's datasheet, without profiles that only other Legions may take. */
export const modelsForLegion = (unit: HH3Unit, legion: string | undefined): readonly HH3Model[] =>
  allModels(unit).map((model) => {
    const { variants, weaponGroups = [] } = model
    // A variant that no weapon group offers by name is kept, since nothing restricts it. Otherwise
    // one offer is enough, but both the group and the option in it must be open to the Legion.
    const isTheirs = ({ label }: { label: string }) => {
      const offering = weaponGroups.flatMap((group) => {
        const option = optionNamed(group, label)
        return option ? [[group, option]] : []
      })
      return !offering.length || offering.some((nodes) => nodes.every((node) => gateAllows(node, legion)))
    }
    // If no variant is dropped, the model itself is returned rather than a copy. A model without
    // `variants` takes this way, too, as `undefined` isn't `false`.
    return variants?.every(isTheirs) === false ? { ...model, variants: variants.filter(isTheirs) } : model
  })

/**
 * The unit's models with the profiles of their equipment or crew, such as jump packs. Equipment that only some of them
 * have stays in `variants`.
 */
export const modelsAsEquipped = (unit: HH3Unit, config: HH3FillConfig | undefined): HH3Model[] =>
  unit.models.map((model) => {
    const { variants = [], crews = [], weaponGroups = [], ...rest } = model
    // At least 1, because with a count of 0 an item that nobody has would pass `wearers(profile)
    // >= all` and be merged into the statline.
    const all = Math.max(1, modelCount(unit, config, model.name))
    // How many of the models have the item that a profile is named after. An upgrade of the unit
    // counts for all of them; otherwise the largest count in any one weapon group is taken, not
    // the sum.
    const wearers = ({ label }: { label: string }): number => {
      if (ownPropertyOf(config?.upgrades, label)) return all
      const counts = weaponGroups.map((group, at) => {
        const picked = ownPropertyOf(picksInGroup(config, groupKeyOf(model.name, at)), label) ?? 0
        // An option paid for per model is stored as one pick, but applies to all models.
        return picked > 0 && optionNamed(group, label)?.perModel ? all : picked
      })
      return Math.max(0, ...counts)
    }
    const isWorn = (profile: { label: string }) => wearers(profile) >= all
    const worn = variants.filter(isWorn)
    if (worn.length) {
      // Just the cells that differ from the model's own are merged, so that several worn profiles
      // can add up. For a model with M 7 and A 1, profiles of M 12, A 1 and M 7, A 2 give M 12, A
      // 2; merged whole, the second would put M back to 7. If two change the same cell, the later
      // one wins.
      const changed = worn.flatMap(({ statline }) =>
        Object.entries(statline).filter(([stat, value]) => value !== rest.statline?.[stat]),
      )
      return { ...rest, weaponGroups, statline: { ...rest.statline, ...Object.fromEntries(changed) } }
    }
    const crew = crews.find(isWorn)
    if (crew) return { ...model, blocks: crew.blocks }
    // `wearers` serves as the test here: a count of 0 drops the variant.
    return variants.length ? { ...model, variants: variants.filter(wearers) } : model
  })

/** The unit's models with their characteristics in the force. Models of its sub-units come last. */
export const modelsInForce = (seat: UnitInSlot): readonly HH3Model[] => {
  const { unit } = seat
  const { config } = seat.fill
  const worn = allModels({ ...unit, models: modelsAsEquipped(unit, config) })
  // Counts in the order of the unit's own models, then those of its sub-units, to line up with
  // `worn`. For a sub-unit, its number is multiplied by the models in one: 2 sub-units with 3 of a
  // model make 6.
  const counts = [
    ...unit.models.map(({ name }) => modelCount(unit, config, name)),
    ...(unit.subUnits ?? []).flatMap(({ name, models }) =>
      models.map((model) => subUnitCount(unit, config, name) * subUnitModelCount(model)),
    ),
  ]
  return modelsAsFielded(worn, counts, seat)
}

/* ---- Vehicles, guns and structures ---- */

const CHIPS: readonly (readonly [key: string, label: string])[] = [
  ...['M', 'WS', 'BS', 'S', 'I', 'A'].map((key) => [key, key] as const),
  ['Front Armour', 'FRONT'],
  ['Side Armour', 'SIDE'],
  ['Rear Armour', 'REAR'],
  ['Primary', 'PRIMARY'],
  ['Exposed', 'EXPOSED'],
  ['HP', 'HP'],
]

/**
 * Cells that get no chip because they are shown as the type or as notes.
 */
const NO_CHIPS: readonly string[] = ['Type', 'Transport Capacity', 'Transport', 'Access Points']

export interface HH3Characteristic {
  label: string
  value: string
}

/**
 * What a model shows besides its rows of characteristics. `chipRows` is empty if there are
 * `structures`, and also for a model with just a statline.
 */
export interface HH3ModelProfile {
  type?: string
  chipRows: { label?: string; chips: HH3Characteristic[] }[]
  /** The characteristics of each part, for a model such as a Titan. */
  structures?: { label: string; cells: HH3Characteristic[] }[]
  notes: string[]
}

/**
 * Known cells come in the order of `CHIPS`, then the others in their own order, with the key in
 * capitals as the label. A cell that is present but blank gets a dash; an absent one gets no chip.
 */
function chipsOf(cells: HH3Characteristics): HH3Characteristic[] {
  const known = CHIPS.filter(([key]) => Object.hasOwn(cells, key))
  const others = Object.keys(cells).filter(
    (key) => !NO_CHIPS.includes(key) && !CHIPS.some(([own]) => own === key),
  )
  return [...known, ...others.map((key) => [key, key.toUpperCase()] as const)].map(([key, label]) => ({
    label,
    value: cells[key] || '-',
  }))
}

/**
 * Makes a blank cell and a dash both undefined, so that `??` can move on to the next candidate.
 */
const unlessDash = (cell: string | undefined): string | undefined =>
  cell === '-' ? undefined : cell || undefined

function notesOf(cells: HH3Characteristics): string[] {
  const transport = unlessDash(cells['Transport Capacity']) ?? unlessDash(cells.Transport)
  const access = unlessDash(cells['Access Points'])
  return [
    ...(transport ? [tr('Transport capacity {transport}', { transport })] : []),
    ...(access && !/not specified/i.test(access) ? [tg(access)] : []),
  ]
}

/**
 * Parts take precedence: a model with `blocks` gets `structures`, and its `vehicle` and `gun` are
 * then used for no more than the type.
 */
export const deriveModelProfile = memoize((model: HH3Model): HH3ModelProfile => {
  const { statline, vehicle, gun, blocks = [] } = model
  const type = statline?.Type ?? vehicle?.Type ?? blocks[0]?.cells.Type
  const ofType = type === undefined ? {} : { type }
  if (blocks.length) {
    const structures = blocks.map(({ label, cells }) => ({ label, cells: chipsOf(cells) }))
    // The set keeps a note that several parts share from being repeated.
    const notes = [...new Set(blocks.flatMap(({ cells }) => notesOf(cells)))]
    return { ...ofType, chipRows: [], structures, notes }
  }
  // Either armour value marks the vehicle as the carriage of a gun, and its chips are then
  // labelled to tell them from the gun's.
  const carriage = vehicle?.Primary !== undefined || vehicle?.Exposed !== undefined
  return {
    ...ofType,
    chipRows: [
      ...(vehicle ? [{ ...(carriage && { label: 'CARRIAGE' }), chips: chipsOf(vehicle) }] : []),
      ...(gun ? [{ label: 'GUN', chips: chipsOf(gun) }] : []),
    ],
    notes: [...new Set([vehicle, gun].flatMap((cells) => (cells ? notesOf(cells) : [])))],
  }
})

export interface HH3TypeLine {
  /** The model's name; absent if all models share one type. */
  label?: string
  type: string
}

/**
 * Models without a type are skipped, so they don't count as a difference. One distinct type gives
 * a single line without a label, two or more give a line per typed model, and none gives an empty
 * list.
 */
export function unitTypeLines(models: readonly HH3Model[]): HH3TypeLine[] {
  const lines = models.flatMap((model) => {
    const type = unlessDash(deriveModelProfile(model).type)
    return type ? [{ label: model.name, type }] : []
  })
  const [first, ...others] = new Set(lines.map(({ type }) => type))
  return first !== undefined && !others.length ? [{ type: first }] : lines
}
