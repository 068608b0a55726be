/*
 * Compares a unit's configuration with the limits in its data and returns a text for each
 * mismatch, or an empty list. `validateConfig` is the entry point and keeps results by unit,
 * configuration and advantage, so these objects must be replaced, not edited, once they have been
 * checked. On a new combination, `allIssues` counts the models, works out the caps and joins the
 * lists that the smaller checks return. Those checks only read the configuration and don't depend
 * on each other's results, so their order affects just the order of the texts.
 */
import { memoize, memoizePair } from '@/basics/memoize'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type {
  HH3Model,
  HH3OptionGroup,
  HH3PrimeAdvantage,
  HH3SubUnit,
  HH3UnitOrSubUnit,
} from '../data/records'
import { advantageSwapKey, carriesItem, weaponSwapOf } from './advantageKit'
import { exchangeClosers, exchangeRoom, exclusivePicks, pickWeightedCap, remainingCap } from './exclusions'
import {
  EMPTY_UNIT_CONFIG,
  modelCount,
  modelMaxCount,
  modelMinCount,
  modelPoolCount,
  modelPoolMax,
  sizeCapAt,
  subUnitCount,
  subUnitMaxCount,
  subUnitMinCount,
  unitModelTotal,
} from './modelCounts'
import type { GroupOffer } from './offers'
import {
  capOf,
  cappedOptions,
  eachGroupPicks,
  exchangedPicks,
  groupKeyOf,
  groupUnlocked,
  hasPicks,
  optionNamed,
  optionPerBearerCap,
  optionSelfCap,
  optionsTitle,
  perBearerCap,
  picksInGroup,
  picksTotal,
  subGroupCaps,
  unitWideCap,
  upgradeGroupKeyOf,
  upgradeGroups,
} from './optionGroups'
import type { HH3CountsByName, HH3FillConfig } from './records'

// Finds every breach of a unit's own rules. Issues are complete sentences in a fixed order. `fillChecks.ts` checks
// whether the army may have the options at all.

/** Turns "Or: Power fist" into "Power fist". */
const bareName = (name: string) => optionsTitle(name.replace(/^Or:?\s+/, ''))

/**
 * The names are joined with "or" after `form` has turned each into display text. Callers pass
 * `bareName` or `optionsTitle` for names that are group titles.
 */
const anyOf = (names: readonly string[], form = tg) => names.map(form).join(tr(' or '))

const atLeast = (name: string, lo: number) => tr('{name}: at least {lo} required', { name, lo })
const atMost = (name: string, hi: number) => tr('{name}: at most {hi} allowed', { name, hi })

/**
 * Both bounds are inclusive: with 5 to 10 allowed, a count of 4 gives the lower issue, 11 the
 * upper one, and 5 or 10 none.
 */
const outOfBounds = (name: string, count: number, lo: number, hi: number): string[] => [
  ...(count < lo ? [atLeast(name, lo)] : []),
  ...(count > hi ? [atMost(name, hi)] : []),
]

/**
 * Covers models with a count of 0 too, so a compulsory model that was left out is reported.
 */
const modelIssues = (unit: HH3UnitOrSubUnit, config: HH3FillConfig): string[] =>
  unit.models.flatMap((model) =>
    outOfBounds(model.name, modelCount(unit, config, model.name), modelMinCount(model), modelMaxCount(model)),
  )

const poolIssues = (unit: HH3UnitOrSubUnit, config: HH3FillConfig): string[] =>
  (unit.modelPools ?? []).flatMap((pool) => {
    // A pool is a set of models that share one minimum and one maximum. Without `min`, no lower
    // bound applies.
    const { min, perModelOf, sizeCaps = [] } = pool
    const count = modelPoolCount(unit, config, pool)
    const cap = modelPoolMax(unit, config, pool)
    const label = pool.models.join(' / ')
    const issues: string[] = []
    if (min && count < min) issues.push(tr('{label}: at least {min} between them', { label, min }))
    if (count > cap) {
      // If the cap follows the number of another model, the text includes its present value,
      // because it moves with that number.
      issues.push(
        perModelOf
          ? tr('{label}: at most one per {perModelOf} ({cap} now)', { label, perModelOf, cap })
          : tr('{label}: at most {cap} between them', { label, cap }),
      )
    }
    // Here the limit for one model depends on the size of the whole pool. Removing other models
    // can therefore put this one over its limit although its own count hasn't changed.
    for (const row of sizeCaps) {
      const hi = sizeCapAt(row, count)
      if (modelCount(unit, config, row.model) > hi) issues.push(atMost(row.model, hi))
    }
    return issues
  })

/** Checks the picks of one group against its cap. */
export function groupPickIssues(
  group: HH3OptionGroup,
  picks: HH3CountsByName,
  cap: number,
  models: number,
  bearers = 1,
): string[] {
  const name = optionsTitle(group.name)
  const issues: string[] = []
  let total = 0
  for (const [optName, count] of Object.entries(picks)) {
    const option = optionNamed(group, optName)
    // A negative count is reported and then skipped by the next line, so it can't offset other
    // picks in the total.
    if (count < 0) issues.push(tr('{name}: negative count for {optName}', { name, optName }))
    if (!(count > 0)) continue
    // An unknown option is reported once and left out of the total, so it doesn't also cause a cap
    // issue.
    if (!option) {
      issues.push(tr('{name}: unknown option {optName}', { name, optName }))
      continue
    }
    const each = optionPerBearerCap(group, option)
    // With 2 allowed per model and 3 bearers, 6 picks pass and 7 are reported. The text mentions
    // the share per model only if there are several bearers.
    const perBearer = each * bearers
    if (count > perBearer) {
      issues.push(
        bearers > 1
          ? tr('{optName}: at most {perBearer} ({group} per model)', { optName, perBearer, group: each })
          : tr('{optName}: at most {perBearer}', { optName, perBearer }),
      )
    }
    // This limit depends on the size of the unit, not on the bearers. It is checked separately, so
    // one option can break both limits and give two issues.
    const self = optionSelfCap(option, models)
    const { unitPer } = option
    if (count > self) {
      issues.push(
        unitPer
          ? tr('{optName}: at most {self} per unit (per {unitPer} models)', { optName, self, unitPer })
          : tr('{optName}: at most {self} per unit', { optName, self }),
      )
    }
    total += count
  }
  if (total > cap) issues.push(tr('{name}: {total} picks exceed the cap of {cap}', { name, total, cap }))
  // Without a minimum, nothing is demanded. A group with a default is exempt as well, and so is
  // one in which no option is marked `perModel`.
  const min = group.min ?? 0
  if (total < min && !group.default && group.options.some((option) => option.perModel)) {
    issues.push(tr('{name}: choose {v} (every model carries it)', { name, v: min > 1 ? min : tr('one') }))
  }
  return issues
}

/**
 * Checks an option group that depends on the unit's other picks: they can rule out the group or some of its options, or
 * have to be made first.
 */
export function zeroedIssues(
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
  { key, group, cap, bearers }: Pick<GroupOffer, 'key' | 'group' | 'cap' | 'bearers'>,
  advantageName?: string,
): string[] {
  const issues: string[] = []
  const picks = picksInGroup(config, key)
  const total = picksTotal(picks)
  const { capFromPicks, zeroedBy } = group
  const name = optionsTitle(group.name)
  // The cap of such a group comes from picks made elsewhere. A result of 0 means that none of the
  // enabling options has been picked, so the text names them instead of quoting a number.
  if (capFromPicks && total > 0) {
    const allowed = pickWeightedCap(unit, config, group, cap)
    if (total > allowed) {
      issues.push(
        allowed === 0
          ? tr('{name}: needs {join} picked first', { name, join: anyOf(Object.keys(capFromPicks)) })
          : tr('{name}: {total} picks exceed the {allowed} the picks allow', { name, total, allowed }),
      )
    }
  }
  const alongside = (optName: string, closers: readonly string[]) =>
    tr('{optName}: cannot be taken alongside {join}', { optName, join: anyOf(closers, bareName) })
  if (zeroedBy && total > 0) {
    // Counts the picks that conflict with the group as a whole. They may use up only part of its
    // cap, so the issue arises only when the total is more than what remains.
    const closing = exclusivePicks(unit, config, zeroedBy, group, { mutual: true, advantageName })
    if (closing > 0 && total > remainingCap(cap, group, closing)) {
      issues.push(
        tr('{name}: cannot be taken alongside {join}', {
          name: bareName(group.name),
          join: anyOf(zeroedBy, bareName),
        }),
      )
    }
    const need = Math.min((group.min ?? 0) * Math.max(bearers, 1), cap)
    if (closing === 0 && !group.default && !group.printedKit && total < need) {
      issues.push(tr('{name}: choose {need}', { name: bareName(group.name), need }))
    }
  }
  for (const [optName, count] of Object.entries(picks)) {
    const closers = count > 0 ? optionNamed(group, optName)?.zeroedBy : undefined
    if (!closers) continue
    // Counts the bearers that can't take the option because the unit already has items with these names. Each item
    // rules out one bearer.
    const closedBy = (names: readonly string[]) =>
      exclusivePicks(unit, config, names, group, { advantageName })
    // Unlike the group's `zeroedBy` above, these closers belong to a single option and leave the
    // other options of the group alone.
    const closing = closedBy(closers)
    // With 5 bearers and 2 of them closed, 3 stay free: 3 picks pass and 4 are reported as "at
    // most 3". At least one bearer is assumed, so that a group without bearers of its own can
    // still hold a pick.
    const free = Math.max(bearers, 1) - closing
    // If nothing closes the option, too many picks are left to `groupPickIssues`, which keeps the
    // same excess from being reported twice.
    if (closing === 0 || count <= free) continue
    // When no bearer is free, each closer is counted on its own, so the text names only those that
    // the unit really has.
    issues.push(
      free > 0
        ? tr('{optName}: at most {perBearer}', { optName, perBearer: free })
        : alongside(
            optName,
            closers.filter((closer) => closedBy([closer]) > 0),
          ),
    )
  }
  return issues
}

/** Checks the caps that several options of the unit share. */
export function subsetCapIssues(
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
  models: number,
): string[] {
  // Options with the same `capKey` count towards one total, even across groups. The cap values
  // come from the first picked option with that key, so options that share a key must carry the
  // same caps.
  const sums = new Map<string, { total: number; capMax?: number; capPer?: number; capPerAdd?: number }>()
  eachGroupPicks(unit, config, (group, picks) => {
    for (const [name, count] of Object.entries(picks)) {
      const option = count > 0 ? optionNamed(group, name) : undefined
      if (!option?.capKey) continue
      const { capKey, capMax, capPer, capPerAdd } = option
      const sum = sums.get(capKey) ?? { total: 0, capMax, capPer, capPerAdd }
      sum.total += count
      sums.set(capKey, sum)
    }
  })
  return [...sums].flatMap(([key, { total, capMax, capPer, capPerAdd }]) => {
    const capV = capOf(capMax, capPer, capPerAdd, models)
    if (total <= capV) return []
    const v2 = capPer ? tr(' (per {capPer} models)', { capPer }) : ''
    // Only the part of the key before `#` is shown. Keys that differ after it keep separate totals
    // but appear under the same name.
    return [tr('{v}: at most {capV} per unit{v2}', { v: optionsTitle(key.split('#', 1)[0]!), capV, v2 })]
  })
}

/**
 * Several option groups can replace the same item. Checks that they don't replace more of these items than the models
 * have.
 */
function exchangeIssues(
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig,
  model: HH3Model,
  advantageName: string | undefined,
): string[] {
  // The groups are numbered before any filtering, because their position in `weaponGroups` is part
  // of the key under which their picks are stored.
  const groups = (model.weaponGroups ?? []).map((group, index) => ({
    group,
    own: group.exchangeSlot ? exchangedPicks(config, groupKeyOf(model.name, index), group) : 0,
  }))
  // Groups without an `exchangeSlot` drop out, and the set makes sure that each slot is checked
  // once however many groups share it.
  const slots = new Set(groups.flatMap(({ group }) => group.exchangeSlot ?? []))
  const bearers = modelCount(unit, config, model.name)
  return [...slots].flatMap((slot) => {
    const mates = groups.filter(({ group }) => group.exchangeSlot === slot)
    const total = mates.reduce((sum, { own }) => sum + own, 0)
    const allowed = exchangeRoom(unit, config, model, slot, advantageName)
    if (total <= allowed) return []
    const { owner, outside } = exchangeClosers(model, slot)
    // Less room than bearers means that picks outside these lists have already used up some of the
    // items, so the groups with picks are reported together with what closes them. Otherwise the
    // lists exceed the limit by themselves: with 5 models and room for 5, two lists of 3 picks
    // each make 6 and give the single issue below.
    if (allowed < bearers) {
      return mates
        .filter(({ group, own }) => group !== owner && own > 0)
        .map(({ group }) =>
          tr('{name}: cannot be taken alongside {join}', {
            name: optionsTitle(group.name),
            join: anyOf(outside, optionsTitle),
          }),
        )
    }
    const name = optionsTitle((owner ?? mates[0]!.group).name)
    return [
      tr('{name}: {total} picks across its lists, and its models may make {allowed}', {
        name,
        total,
        allowed,
      }),
    ]
  })
}

/**
 * Some advantages let the unit swap a weapon. That pick is stored under a key of its own, apart
 * from the groups of the models, so the group checks don't cover it.
 */
function tradeIssues(unit: HH3UnitOrSubUnit, config: HH3FillConfig, advantage: HH3PrimeAdvantage): string[] {
  const trade = weaponSwapOf(advantage, unit)
  if (!trade) return []
  const picked = hasPicks(picksInGroup(config, advantageSwapKey(advantage.name)))
  const values = { advantage: advantage.name, from: trade.from }
  // A compulsory trade with a single replacement leaves nothing to choose, so a missing pick is an
  // issue only if there are several.
  if (!trade.optional && trade.to.length > 1 && !picked) {
    return [tr('{advantage}: choose what its {from} is traded for', values)]
  }
  // An optional trade may be left alone. It becomes an issue when it is picked while the unit
  // doesn't carry the item to give up, for instance because another option has replaced it.
  return trade.optional && picked && !carriesItem(unit, config, trade.from)
    ? [tr('{advantage}: trades a {from}, and the model carries none', values)]
    : []
}

/**
 * The inner functions share the unit, the configuration and the model total, so the caps are all
 * worked out from the same state.
 */
function allIssues(unit: HH3UnitOrSubUnit, config: HH3FillConfig, advantage?: HH3PrimeAdvantage): string[] {
  const models = unitModelTotal(unit, config)
  const advantageName = advantage?.name

  const groupIssues = (group: HH3OptionGroup, key: string, cap: number, bearers: number) => {
    const picks = picksInGroup(config, key)
    return [
      ...groupPickIssues(group, picks, cap, models, bearers),
      ...zeroedIssues(unit, config, { key, group, cap, bearers }, advantageName),
    ]
  }
  // The smaller of two caps applies before other picks are considered: 1 per model with 5 bearers
  // gives 5, but a unit-wide cap of 2 lowers it to 2.
  const capWith = (group: HH3OptionGroup, bearers: number) => {
    const printed = Math.min(perBearerCap(group, cappedOptions(group)) * bearers, unitWideCap(group, models))
    return pickWeightedCap(unit, config, group, printed)
  }
  // A locked group is no issue until something is picked in it. The text relies on
  // `requiresOption` being set, so `groupUnlocked` must hold for any group without it.
  const missing = (group: HH3OptionGroup, key: string) =>
    hasPicks(picksInGroup(config, key)) && !groupUnlocked(unit, config, group, advantageName)
      ? [
          tr('{name}: needs {requiresOption} picked first', {
            name: optionsTitle(group.name),
            requiresOption: tg(group.requiresOption!),
          }),
        ]
      : []

  const ofModel = (model: HH3Model) => {
    const bearers = modelCount(unit, config, model.name)
    // The index is part of the key, so reordering a model's `weaponGroups` would attach stored
    // picks to the wrong group.
    return (model.weaponGroups ?? []).flatMap((group, index) => {
      const key = groupKeyOf(model.name, index)
      return [...groupIssues(group, key, capWith(group, bearers), bearers), ...missing(group, key)]
    })
  }
  // Checks the number of sub-units first and then their groups, whose caps come ready-made from
  // `subGroupCaps`. With no slots, one bearer is still assumed, so the limits per bearer don't
  // fall to 0.
  const ofSubUnit = (sub: HH3SubUnit) => [
    ...outOfBounds(
      sub.name,
      subUnitCount(unit, config, sub.name),
      subUnitMinCount(sub),
      subUnitMaxCount(sub),
    ),
    ...subGroupCaps(unit, config, sub).flatMap(({ key, group, cap, slots }) =>
      groupIssues(group, key, cap, Math.max(slots, 1)),
    ),
  ]
  // Finds names that the configuration still holds but the unit's data doesn't have. A missing
  // record has no names and gives no issue.
  const unknown = (named: object | undefined, there: readonly { name: string }[] | undefined) =>
    Object.keys(named ?? {}).filter((name) => !there?.some((entry) => entry.name === name))

  // Picks stored for a model with a count of 0 are passed over, so they cause no group or exchange
  // issues while the model is absent.
  const fielded = unit.models.filter((model) => modelCount(unit, config, model.name) > 0)
  // Texts appear in this order, from the make-up of the unit through its options to the caps that
  // they share. Groups of upgrades are checked with one bearer, whatever the number of models.
  return [
    ...modelIssues(unit, config),
    ...poolIssues(unit, config),
    ...fielded.flatMap(ofModel),
    ...fielded.flatMap((model) => exchangeIssues(unit, config, model, advantageName)),
    ...upgradeGroups(unit).flatMap(({ upgrade, group, index }) =>
      groupIssues(group, upgradeGroupKeyOf(upgrade.name, index), capWith(group, 1), 1),
    ),
    ...(advantage ? tradeIssues(unit, config, advantage) : []),
    ...unknown(config.upgrades, unit.upgrades).map((name) => tr('unknown upgrade {name}', { name })),
    ...unknown(config.subCounts, unit.subUnits).map((name) => tr('unknown sub-unit {name}', { name })),
    ...(unit.subUnits ?? []).flatMap(ofSubUnit),
    ...subsetCapIssues(unit, config, models),
  ]
}

/**
 * Results without an advantage have their own cache. A missing configuration is replaced by the
 * one shared `EMPTY_UNIT_CONFIG`, so that such calls can reuse a result too.
 */
const issuesAlone = memoizePair((unit: HH3UnitOrSubUnit, config: HH3FillConfig) => allIssues(unit, config))
/**
 * Each advantage gets a separate cache, because it changes the outcome for the same unit and
 * configuration: it adds the trade check, and its name goes into the exclusion checks.
 */
const issuesWith = memoize((advantage: HH3PrimeAdvantage) =>
  memoizePair((unit: HH3UnitOrSubUnit, config: HH3FillConfig) => allIssues(unit, config, advantage)),
)

/** Every breach of the unit's own rules. Cached for each configuration. */
export const validateConfig = (
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
  advantage?: HH3PrimeAdvantage,
): readonly string[] => (advantage ? issuesWith(advantage) : issuesAlone)(unit, config ?? EMPTY_UNIT_CONFIG)
