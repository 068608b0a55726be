import { unlessEmpty, withFields } from '@/basics/fields'
import { memoize, memoizePair } from '@/basics/memoize'
import { ownPropertyOf } from '@/basics/ownPropertyOf'
import type { HH3Data, HH3OptionGroup, HH3Unit } from '../data/records'
import { detachmentDraw, fillsFromForeignLists } from './detachments'
import { unitOfFill } from './force'
import { type HH3OfferContext, legionAllows, offerCtxFor } from './gates'
import { modelCount } from './modelCounts'
import { comparableName } from './names'
import {
  groupsOf,
  isStandardWargear,
  type OptionGroupInUnit,
  optionNamed,
  upgradeGroupKeyOf,
} from './optionGroups'
import { unitById } from './pack'
import type { HH3CountsByName, HH3Fill, HH3FillConfig, HH3Roster } from './records'

/** Options that have been renamed in the data: the former name in lower case, and the current name. */
const HH3_OPTION_RENAMES: ReadonlyMap<string, string> = new Map([
  ['lascannon array', 'Two Sponson Mounted lascannon arrays'],
  ['laser destroyer', 'Two Sponson Mounted laser destroyers'],
  ['gravis heavy bolter battery', 'Two Sponson Mounted Gravis heavy bolter batteries'],
  ['arm mounted vulkan mega-bolter', 'Arm Mounted Vulcan mega-bolter'],
  ['hull (front) mounted', 'Hull (Front) Mounted hunter-killer missile'],
  ['hunter-killer missile hull (front) mounted', 'Hull (Front) Mounted hunter-killer missile'],
  ['hull (front) hunter-killer missile', 'Hull (Front) Mounted hunter-killer missile'],
  ['turret mounted twin twin multi-laser', 'Turret Mounted twin Multi-laser'],
  ['heavy bolter', 'Two Hull Mounted heavy bolters'],
  ['volkite caliver', 'Two Hull Mounted volkite calivers'],
  ['autocannon', 'Two Hull Mounted autocannons'],
  ['lascannon', 'Two Hull Mounted lascannons'],
  ['two shrapnel pistols', 'Shrapnel pistol'],
  ['two pintle mounted volkite charger', 'Two Pintle Mounted Twin volkite charger'],
  ['four centreline mounted hellstrike missile', 'Four Centreline Mounted Hunter-killer missile'],
  ['lasrifle - volley', 'Lasrifle'],
  ['gravis power fist and one combi-bolter', 'Gravis power fist with in-built ranged weapon'],
  ['gravis chainfist and one combi-bolter', 'Gravis chainfist with in-built ranged weapon'],
  ['quad launcher - (frag) (shatter)', 'Quad launcher with frag and shatter shells'],
  ['2 illiastus assault cannon', 'Two Iliastus Assault Cannons'],
  [
    'telemon caestus and one twin netronium cascade projector',
    'Telemon caestus and one twin neutronium cascade projector',
  ],
  [
    'or paired telemon caestus and two twin neutronium cascade projectors',
    'Paired Telemon caestus and two twin neutronium cascade projectors',
  ],
  ['chainglaive', 'Nostraman chainglaive'],
  ['one model may have one enigmatus missile launcher selected for it', 'Enigmatus missile launcher'],
  ['1-5 may exchange bolter for obsidite rotor cannon', 'Bolt pistol and obsidite rotor cannon'],
  ['additional weapon options', 'Melee weapon and ranged weapon'],
  ['one model in this unit may have its perdition weapon and bolt pistol exchanged for', 'Legion standard'],
  ['every model in the unit may have melta bombs', 'Melta bombs for all models'],
  ['every model in this unit may have melta bombs', 'Melta bombs'],
  ['unit swaps bolt pistol for combat shields', 'Combat shields for all models'],
  [
    'every model in this unit may have its bolt pistol exchanged for a combat shield',
    'Combat shields for all models',
  ],
])

/** Models that have been renamed in the data: the former name and the current one, both in lower case. */
const HH3_MODEL_RENAMES: ReadonlyMap<string, string> = new Map([
  ['dark emmissary', 'dark emissary'],
  ["cor'bax untterblight", "cor'bax utterblight"],
])

/** The offered option that a stored one was renamed to, if the stored one is no longer offered. */
export function renamedOptionIn(offered: readonly string[], stored: string): string | undefined {
  const folded = comparableName(stored)
  const renamed = HH3_OPTION_RENAMES.get(folded)
  if (renamed === undefined || offered.some((name) => comparableName(name) === folded)) return
  return offered.find((name) => name === renamed)
}

const FNV_BASIS = 2166136261
const FNV_PRIME = 16777619

/** FNV-1a hash. The game data stores the former names of upgrades in this form. */
export function nameHash(name: string): string {
  const text = comparableName(name)
  let hash = FNV_BASIS
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), FNV_PRIME)
  return (hash >>> 0).toString(16).padStart(8, '0')
}

/** Maps each name, in lower case and without extra spaces, to its spelling in the game data. */
const byFold = (names: readonly string[]): ReadonlyMap<string, string> =>
  new Map(names.map((name) => [comparableName(name), name]))

const currentNames = memoize((unit: HH3Unit) => {
  const upgrades = unit.upgrades ?? []
  return {
    models: byFold(unit.models.map((model) => model.name)),
    subUnits: byFold((unit.subUnits ?? []).map((sub) => sub.name)),
    upgrades: byFold(upgrades.map((upgrade) => upgrade.name)),
    formerUpgrades: new Map(upgrades.flatMap(({ name, was }) => (was ?? []).map((hash) => [hash, name]))),
    groups: new Map(
      groupsOf(unit).map(({ key, group, model }) => {
        const options = group.gateUnresolved ? [] : group.options.map((option) => option.name)
        const { name, requiresOption } = group
        return [
          comparableName(key),
          { key, name, group, requiresOption, options, byFold: byFold(options), model },
        ]
      }),
    ),
  }
})

type Names = ReturnType<typeof currentNames>

const upgradeName = (names: Names, stored: string) =>
  names.upgrades.get(comparableName(stored)) ??
  names.formerUpgrades.get(nameHash(stored)) ??
  renamedOptionIn([...names.upgrades.values()], stored) ??
  stored

/** The current name of one of the unit's upgrades. */
export const currentUpgradeName = (unit: HH3Unit, name: string): string =>
  upgradeName(currentNames(unit), name)

const modelName = (names: Names, stored: string) => {
  const folded = comparableName(stored)
  return names.models.get(folded) ?? names.models.get(HH3_MODEL_RENAMES.get(folded) ?? '') ?? stored
}

/** The current name of one of the unit's models. */
export const currentModelName = (unit: HH3Unit, name: string): string => modelName(currentNames(unit), name)

const MODEL_KEY = /^([^@].*)(#\d+)$/
const UPGRADE_KEY = /^@upgrade:(.*)#(\d+)$/

function groupKey(names: Names, stored: string): string {
  const current = names.groups.get(comparableName(stored))
  if (current) return current.key
  const [, model, place] = MODEL_KEY.exec(stored) ?? []
  if (model !== undefined) return `${modelName(names, model)}${place}`
  const [, upgrade, index] = UPGRADE_KEY.exec(stored) ?? []
  if (upgrade === undefined) return stored
  const renamed = names.formerUpgrades.get(nameHash(upgrade))
  if (renamed !== undefined) return upgradeGroupKeyOf(renamed, Number(index))
  // The unit used to choose this upgrade as a whole. Now each of its models does, so use the models' group.
  const ofModels = [...names.groups.values()].findLast((group) => group.model && group.name === upgrade)
  return ofModels?.key ?? stored
}

/** Renames the entries. If two get the same name, their counts are added. */
function renamedCounts(counts: HH3CountsByName, rename: (name: string) => string): HH3CountsByName {
  const sums = new Map<string, number>()
  for (const [name, count] of Object.entries(counts)) {
    sums.set(rename(name), (sums.get(rename(name)) ?? 0) + count)
  }
  return Object.fromEntries(sums)
}

/** Reduces a trait that each model used to choose for itself to one choice for the whole unit. */
function onceFor({ unitMax }: HH3OptionGroup, counts: HH3CountsByName): HH3CountsByName {
  const [name, ...others] = Object.keys(counts)
  return unitMax === 1 && name !== undefined && !others.length && counts[name]! > 1 ? { [name]: 1 } : counts
}

/** Whether older game data offered this group's exchange to the whole unit, not to each model. */
export const wasUnitUpgrade = (unit: HH3Unit, { group, model }: OptionGroupInUnit): boolean => {
  const { upgrades } = currentNames(unit)
  return (
    !!model && upgrades.has(comparableName(group.name)) && upgrades.has(comparableName(group.default ?? ''))
  )
}

/** Gives each model the choice that older game data offered to the unit as a whole. */
function sharedOut(unit: HH3Unit, config: HH3FillConfig, names: Names) {
  const choices = Object.entries(config.choices ?? {}).flatMap(
    ([stored, picks]): [string, HH3CountsByName][] => {
      const [, upgrade] = names.groups.has(comparableName(stored)) ? [] : (UPGRADE_KEY.exec(stored) ?? [])
      if (upgrade === undefined) return [[stored, picks]]
      const homes = groupsOf(unit).filter(
        (place) => place.group.name === upgrade && wasUnitUpgrade(unit, place),
      )
      if (!homes.length) return [[stored, picks]]
      return homes.map(({ key, model }) => {
        const count = modelCount(unit, config, model!.name)
        return [key, Object.fromEntries(Object.keys(picks).map((name) => [name, count]))]
      })
    },
  )
  return Object.fromEntries(choices)
}

function renamedChoices(names: Names, choices: Readonly<Record<string, HH3CountsByName>>) {
  const renamed = new Map<string, HH3CountsByName>()
  for (const [stored, picks] of Object.entries(choices)) {
    const key = groupKey(names, stored)
    const group = names.groups.get(comparableName(key))
    const optionName = (name: string) =>
      group?.byFold.get(comparableName(name)) ?? renamedOptionIn(group?.options ?? [], name) ?? name
    const counts = renamedCounts(picks, optionName)
    renamed.set(key, { ...renamed.get(key), ...(group ? onceFor(group.group, counts) : counts) })
  }
  return Object.fromEntries(renamed)
}

type Group = Names['groups'] extends Map<string, infer Row> ? Row : never

/**
 * Finds the group that replaces this one because of another pick: a model with a Shrapnel bolter, for example, chooses
 * its bayonet from a separate group.
 */
const listBeside = (
  groups: readonly Group[],
  { model, name }: Group,
  choices: Readonly<Record<string, HH3CountsByName>>,
): Group | undefined =>
  groups.find(
    ({ requiresOption, ...other }) =>
      requiresOption !== undefined &&
      other.model === model &&
      model?.max === 1 &&
      other.name === `${name.replace(/:$/, '')} (${requiresOption})` &&
      groups.some(
        ({ model: bearer, key }) => bearer === model && ownPropertyOf(choices[key], requiresOption),
      ),
  )

/**
 * Exchanging a rifle for "a pistol and a blade" used to be one pick, and is now two. Returns the second one, which
 * replaces the rifle and costs nothing.
 */
function otherHalf({ group: from }: Group, { group: to }: Group): string | undefined {
  const { zeroedBy = [], capFromPicks } = to
  if (from.default === undefined || !(capFromPicks || zeroedBy.includes(from.default))) return
  const opens = (name: string) =>
    !zeroedBy.includes(name) && (!capFromPicks || Object.hasOwn(capFromPicks, name))
  return from.options.find(({ name, points }) => !points && name !== from.default && opens(name))?.name
}

/**
 * The name of a pair such as "Paired siege claws and two meltaguns", which used to be a "siege claw and one meltagun"
 * on each arm.
 */
const pairOf = (name: string, { group: from }: Group, { group: to }: Group): string | undefined =>
  to.zeroedBy?.find(
    (pair) => optionNamed(from, pair) && comparableName(pair).includes(name.split(' and ')[0]!),
  )

/** The weapon that a model gives up for a pick from the group, according to the group's name. */
const givenUp = ({ name }: Group): string | undefined => /\bits (.+) exchanged\b/i.exec(name)?.[1]

const takesOne = ({ group, model }: Group) => group.max === 1 && model?.max === 1

/**
 * Whether the group offers the option to the army's legion. Some options are cheaper for one legion, which has them in
 * a group of its own.
 */
const offersToLegion = (context: HH3OfferContext, { group, byFold: options }: Group, name: string): boolean =>
  !context.legion || legionAllows(optionNamed(group, options.get(name)) ?? {}, context)

/**
 * Moves each pick to the group that offers its option now. The game data may have moved the option to another group of
 * the same model, for all legions or just for the army's.
 */
function followed(
  names: Names,
  choices: Readonly<Record<string, HH3CountsByName>>,
  context: HH3OfferContext,
): Record<string, HH3CountsByName> {
  const groups = [...names.groups.values()]
  const next = new Map(Object.entries(choices))
  for (const [key, picks] of Object.entries(choices)) {
    const group = names.groups.get(comparableName(key))
    if (!group?.model) continue
    const beside = listBeside(groups, group, choices)
    for (const [stored, count] of Object.entries(picks)) {
      const name = comparableName(stored)
      const everywhere: Group[] = groups.filter(
        (other) => other.model === group.model && other.byFold.has(name),
      )
      const open = everywhere.filter((other) => offersToLegion(context, other, name))
      const offering = open.length ? open : everywhere
      const near = beside?.byFold.has(name) ? beside : undefined
      if (offering.includes(group) && !near) continue
      // Prefer groups that exchange the same weapon as the old group. If the old group exchanged no weapon, prefer
      // groups that don't either.
      const alike = offering.filter((other) => givenUp(other) === givenUp(group))
      const likely = alike.length ? alike : offering
      // Prefer the group of the same provenance, which is in brackets at the end of its name.
      const [army] = /\([^()]*\)$/.exec(group.name) ?? []
      const ofArmy = army && likely.find((other) => other.name.endsWith(army))
      const home = near ?? (ofArmy || likely.find((other) => !next.has(other.key))) ?? likely[0]
      // If no group offers the option because the model now always carries the item, drop the pick.
      if (!home && !group.model.fixedWeapons?.some((weapon) => comparableName(weapon.name) === name)) continue
      const { [stored]: _, ...rest } = next.get(key)!
      if (Object.keys(rest).length) next.set(key, rest)
      else next.delete(key)
      if (!home) continue
      const there = next.get(home.key)
      const option = home.byFold.get(name)!
      const [held, ...more] = Object.keys(there ?? {})
      const pair = !held && home.group.default === option ? pairOf(name, group, home) : undefined
      if (pair) {
        next.set(key, { ...rest, [pair]: 1 })
        continue
      }
      // If the new group only has room for one pick, swap this pick with the one that is already there.
      if (held && !more.length && count === 1 && takesOne(home) && group.byFold.has(comparableName(held))) {
        next.set(key, { ...rest, [held]: 1 })
        next.set(home.key, { [option]: 1 })
        continue
      }
      const had = ownPropertyOf(there, option) ?? 0
      // Some banners used to be listed in two groups. If the unit can only have one, both picks mean the same banner.
      const isSame = optionNamed(home.group, option)?.unitMax === 1
      next.set(home.key, { ...there, [option]: isSame ? Math.max(had, count) : had + count })
      const half = otherHalf(group, home)
      if (half) next.set(key, { ...next.get(key), [half]: (ownPropertyOf(next.get(key), half) ?? 0) + count })
    }
  }
  return Object.fromEntries(next)
}

/** Drops picks of former options that their bearers now have from the start. */
const withoutUsual = (names: Names, choices: Readonly<Record<string, HH3CountsByName>>) =>
  Object.fromEntries(
    Object.entries(choices).flatMap(([key, picks]): [string, HH3CountsByName][] => {
      const group = names.groups.get(comparableName(key))?.group
      const all = Object.entries(picks)
      const others = all.filter(([name]) => !group || !isStandardWargear(group, name))
      return others.length || !all.length ? [[key, Object.fromEntries(others)]] : []
    }),
  )

const sameKeys = (a: object, b: object) => {
  const keys = Object.keys(b)
  return Object.keys(a).length === keys.length && Object.keys(a).every((key, at) => key === keys[at])
}

const sameCounts = (a: HH3CountsByName, b: HH3CountsByName) =>
  sameKeys(a, b) && Object.entries(a).every(([name, count]) => b[name] === count)

/** The configuration with current names; the same object if nothing has changed. */
function renamedConfig(unit: HH3Unit, config: HH3FillConfig, context: HH3OfferContext): HH3FillConfig {
  const names = currentNames(unit)
  const { choices, modelCounts, upgrades, subCounts } = config
  const next: HH3FillConfig = {
    choices:
      choices &&
      withoutUsual(names, followed(names, renamedChoices(names, sharedOut(unit, config, names)), context)),
    modelCounts: modelCounts && renamedCounts(modelCounts, (name) => modelName(names, name)),
    upgrades:
      upgrades &&
      Object.fromEntries(Object.entries(upgrades).map(([name, on]) => [upgradeName(names, name), on])),
    subCounts:
      subCounts && renamedCounts(subCounts, (name) => names.subUnits.get(comparableName(name)) ?? name),
  }
  const unchanged =
    sameKeys(choices ?? {}, next.choices ?? {}) &&
    Object.entries(choices ?? {}).every(([key, picks]) => sameCounts(picks, next.choices![key]!)) &&
    sameKeys(modelCounts ?? {}, next.modelCounts ?? {}) &&
    sameKeys(upgrades ?? {}, next.upgrades ?? {}) &&
    sameKeys(subCounts ?? {}, next.subCounts ?? {})
  return unchanged ? config : withFields(config, next)
}

/**
 * Converts a unit's picks for the same unit in another army list, where its groups may be in another order, or fewer.
 */
function picksForNamesake(from: HH3Unit, to: HH3Unit, config: HH3FillConfig): HH3FillConfig {
  const { groups } = currentNames(from)
  const choices = Object.entries(config.choices ?? {}).flatMap(
    ([stored, picks]): [string, HH3CountsByName][] => {
      const place = groups.get(comparableName(stored))
      if (!place) return [[stored, picks]]
      const home = groupsOf(to).find(
        ({ group, model }) => group.name === place.name && model?.name === place.model?.name,
      )
      return home ? [[home.key, picks]] : []
    },
  )
  return withFields(config, { choices: unlessEmpty(Object.fromEntries(choices)) })
}

/**
 * Moves a unit to an army list that its detachment draws from, if the detachment no longer draws from the unit's own.
 */
function fromDrawnList(data: HH3Data, draw: readonly string[], fill: HH3Fill): HH3Fill {
  const factionId = draw.find((id) => unitById(data, id, fill.unitId))
  if (factionId === undefined) return fill
  const moved = { ...fill, factionId }
  const from = unitOfFill(data, fill)
  if (!fill.config || !from) return moved
  return { ...moved, config: picksForNamesake(from, unitOfFill(data, moved)!, fill.config) }
}

/** Updates the names in a stored force to those of the current data, which doesn't count as the player's edit. */
export function migrateNames(data: HH3Data, force: HH3Roster): HH3Roster {
  let changed = false
  const detachments = force.detachments.map((detachment) => {
    const strangers = fillsFromForeignLists(data, force, detachment)
    const context = offerCtxFor(data, force, detachment)
    const fills = detachment.fills.map((stored) => {
      const fill = strangers.includes(stored)
        ? fromDrawnList(data, detachmentDraw(data, force, detachment), stored)
        : stored
      const unit = fill.config && unitOfFill(data, fill)
      const config = unit ? renamedConfig(unit, fill.config!, context) : fill.config
      return config === fill.config ? fill : { ...fill, config }
    })
    if (fills.every((fill, at) => fill === detachment.fills[at])) return detachment
    changed = true
    return { ...detachment, fills }
  })
  return changed ? { ...force, detachments } : force
}

/**
 * Returns the force with the model and option names of the current game data. Cached, since some stored forces are
 * never updated, such as those of a running battle.
 */
export const withCurrentNames = memoizePair(migrateNames)
