/*
 * Builds the display record for one slot of a model type. Each option first becomes a choice
 * through `optionChoiceOf`; `withWeaponPools` then needs those finished choices, because it groups
 * them by the `oneSlot` found in their shared limits. The slot's `pools` join three kinds of
 * limit: allowances shared by several choices, weapons also offered in another slot, and items
 * that a model can take once. The last two have an empty `allowance`, which stands for "once
 * each".
 */
import { titleCaseWeapon } from '@/i18n/naming'
import type { WeaponGroup, WeaponOption } from '@/w40k/data/records'
import { isPickOne } from '@/w40k/lists/loadout/groups'
import { optKey } from '@/w40k/lists/loadout/nameKeys'
import { allowanceWords, capBySize, holdersOf, isSlotPool, poolMates, tightestCap } from './caps'
import { optionChoiceOf } from './choices'
import { type ModelKind, type OptionsContext, startingPicks } from './kit'
import type { OptionChoice, OptionSlot, SizeLimit, SlotPool } from './records'
import { label } from './wording'

/**
 * Pools without allowance words are dropped at the end, since an empty `allowance` would be read
 * as "each of them once".
 */
function allowancePools(
  { composition }: OptionsContext,
  { model, sizes }: ModelKind,
  group: WeaponGroup,
): SlotPool[] {
  return (composition.sharedCaps ?? [])
    .filter((cap) => isSlotPool(composition, cap, { model, group }))
    .map((cap): SlotPool => {
      // The cap may also count options of other model types. Those are left out of `choices` and
      // reported through `alsoModels`.
      const own = holdersOf(composition, cap).filter((holder) => holder.model === model)
      const alsoModels = poolMates(composition, cap, model)
      return {
        allowance: allowanceWords(cap, sizes),
        bySize: capBySize(cap, sizes),
        choices: [...new Set(own.map((holder) => label(holder.option.name)))],
        ...(alsoModels.length && { alsoModels }),
      }
    })
    .filter((pool) => pool.allowance)
}

/** If several choices are also offered in another slot, a single note says that none of them can be taken twice. */
function withWeaponPools(choices: OptionChoice[]): { choices: OptionChoice[]; pools: SlotPool[] } {
  const slots = new Set(choices.flatMap(({ shared }) => shared.flatMap(({ oneSlot }) => oneSlot ?? [])))
  const holding = (slot: string) =>
    choices.filter((choice) => choice.shared.some((shared) => shared.oneSlot === slot))
  // A slot shared by just one choice gets no pool, so that choice keeps its own note. With Claw
  // and Whip both offered in the right arm, the two are merged into one pool, and their shared
  // limits are marked `pooled`.
  const pooled = [...slots].filter((slot) => holding(slot).length > 1)
  return {
    choices: choices.map((choice) => ({
      ...choice,
      shared: choice.shared.map((shared) =>
        shared.oneSlot !== undefined && pooled.includes(shared.oneSlot)
          ? { ...shared, pooled: true }
          : shared,
      ),
    })),
    pools: pooled.map((slot) => ({
      allowance: '',
      bySize: [],
      choices: holding(slot).map((choice) => choice.label),
      otherSlot: titleCaseWeapon(slot),
      wholeSlot: holding(slot).length === choices.length,
    })),
  }
}

/** Finds another slot whose starting choice blocks `group`, and lists the choices in that slot that don't block it. */
function openedBy({ model, held }: ModelKind, group: WeaponGroup): OptionSlot['opensWith'] {
  // A slot for several items is never reported as blocked, and one with starting kit is plainly
  // open.
  if (group.kind === 'multi' || startingPicks(group, held).length) return undefined
  const clears = (option: WeaponOption) => option.clearsGroups?.includes(group.name)
  const openers = model.weaponGroups.flatMap((other) => {
    const start = other.options.find((option) => (held[optKey(option)] ?? 0) > 0)
    const opening = other.options.filter((option) => !clears(option))
    // The other slot must be pick-one, its starting choice must clear `group`, and at least one of
    // its options must not. Otherwise changing that slot wouldn't open this one.
    if (other === group || !isPickOne(other) || !start || !clears(start) || !opening.length) return []
    return [{ slot: other.name, choices: opening.map((option) => label(option.name)) }]
  })
  // If several slots block this one, only the last of them is reported.
  return openers.at(-1)
}

function tighterSizes(
  { composition, sizes }: OptionsContext,
  { model }: ModelKind,
  group: WeaponGroup,
): SizeLimit[] {
  const [option, second] = group.options
  // With two or more options, a limit on one of them doesn't show that the slot can't be filled,
  // so only a slot with a single option is checked.
  if (group.kind !== 'multi' || !option || second) return []
  // With a slot maximum of 2 and a limit of 1 at size 5 and 2 at size 10, only size 5 is listed. A
  // size whose limit is 0 is left out.
  return sizes
    .map((models) => ({ models, max: tightestCap(composition, { model, group, option }, models) }))
    .filter(({ max }) => max > 0 && max < (group.max ?? 1))
}

/** For a slot that holds several items: those that a model can take only once. */
function onceEach({ kind, max = 1, options }: WeaponGroup): SlotPool[] {
  const once = options.filter(({ optMax }) => optMax === 1)
  // In a slot that holds one item, the slot's own maximum already says this.
  if (kind !== 'multi' || max < 2 || !once.length) return []
  return [{ allowance: '', bySize: [], choices: once.map(({ name }) => label(name)) }]
}

export function optionSlotOf(card: OptionsContext, kind: ModelKind, group: WeaponGroup): OptionSlot {
  // A group without a `kind` is pick-one. `min` and `max` are used only for a "multi" group; a
  // pick-one slot is given 1 to 1 and an optional slot 0 to 1.
  const { kind: pick = 'one', min = 0, max = 1, rangedMax } = group
  const { choices, pools } = withWeaponPools(
    group.options.map((option) => optionChoiceOf(card, kind, { model: kind.model, group, option })),
  )
  const opensWith = openedBy(kind, group)
  const tighter = tighterSizes(card, kind, group)
  return {
    title: group.name,
    pick: pick === 'multi' ? 'upTo' : pick,
    ...(pick === 'multi' ? { min, max } : { min: pick === 'one' ? 1 : 0, max: 1 }),
    ...(tighter.length && { tighter }),
    choices,
    pools: [...allowancePools(card, kind, group), ...pools, ...onceEach(group)],
    ...(rangedMax !== undefined && { rangedMax }),
    ...(opensWith && { opensWith }),
  }
}
