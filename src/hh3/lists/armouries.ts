import { tr } from '@/i18n/tr'
import type { HH3Option, HH3OptionGroup, HH3Unit } from '../data/records'
import type { HH3OfferContext } from './gates'
import { modelCount, subUnitCount, subUnitModelCount } from './modelCounts'
import {
  groupsOf,
  groupsOfPresentModels,
  isStandardWargear,
  type OptionGroupInUnit,
  optionNamed,
  pickedOptions,
  picksInGroup,
} from './optionGroups'
import { SHATTERED_LEGIONS } from './pack'
import type { HH3FillConfig } from './records'

// Checks the wargear of the Shattered Legions: each model may only use the armoury of one Legion.

type Config = HH3FillConfig | undefined
type Owner = Pick<OptionGroupInUnit, 'model' | 'sub'>

/** The Legions of the force that have the option in their armouries; empty for options that everybody has. */
function armouriesWith(
  group: HH3OptionGroup,
  option: HH3Option,
  { survivors }: Pick<HH3OfferContext, 'survivors'>,
) {
  const legions = isStandardWargear(group, option.name) ? [] : (option.panoplyGate ?? group.panoplyGate ?? [])
  return survivors ? legions.filter((legion) => survivors.includes(legion)) : legions
}

/** The Legions that the unit can belong to, judging by what it carries. */
export function possibleLegionsOf(
  unit: HH3Unit,
  config: Config,
  survivors: readonly string[],
): readonly string[] {
  const armouries = pickedOptions(unit, config)
    .map(({ group, option }) => armouriesWith(group, option, { survivors }))
    .filter((legions) => legions.length > 0)
  const kin = survivors.filter((legion) => armouries.every((legions) => legions.includes(legion)))
  return kin.length ? kin : survivors
}

/** Identifies the place that an option takes up on a model: options with the same result replace each other. */
const handOf = ({ key, group }: OptionGroupInUnit, name: string): string =>
  group.exchangeSlot ?? (group.max === 1 ? key : `${key} ${name}`)

const bearersOf = (unit: HH3Unit, config: Config, { model, sub }: Owner): number =>
  sub
    ? subUnitCount(unit, config, sub.name) * subUnitModelCount(model!)
    : modelCount(unit, config, model!.name)

interface Share {
  names: string[]
  /** How many models it takes to carry these items. */
  bearers: number
}

/**
 * By Legion, the armoury items that models of one kind carry. Ignores items in the place `emptied`, which a new pick
 * takes.
 */
function sharesOf(unit: HH3Unit, config: Config, context: HH3OfferContext, owner: Owner, emptied?: string) {
  const all = bearersOf(unit, config, owner)
  const picks = groupsOfPresentModels(unit, config)
    .filter(({ model, sub }) => sub === owner.sub && (!model || model === owner.model))
    .flatMap((place) =>
      Object.entries(picksInGroup(config, place.key)).flatMap(([name, count]) => {
        const option = count > 0 ? optionNamed(place.group, name) : undefined
        const legions = option ? armouriesWith(place.group, option, context) : []
        const hand = handOf(place, name)
        if (!legions.length || hand === emptied) return []
        // An option taken for the whole unit is carried by each of its models.
        return { name, legions, hand, count: place.model ? Math.min(count, all) : all }
      }),
    )
  const shares = new Map<string, Share>()
  const held = new Map<string, number>()
  // If several Legions have the item in their armouries, assume that it comes from one that the models already use.
  for (const { name, legions, hand, count } of picks.sort((a, b) => a.legions.length - b.legions.length)) {
    if (legions.length > 1 && legions.some((each) => shares.has(each))) continue
    const legion = legions[0]!
    const inHand = (held.get(`${legion} ${hand}`) ?? 0) + count
    held.set(`${legion} ${hand}`, inHand)
    const { names, bearers } = shares.get(legion) ?? { names: [], bearers: 0 }
    shares.set(legion, { names: [...names, name], bearers: Math.max(bearers, inHand) })
  }
  return shares
}

const sum = (shares: readonly Share[]) => shares.reduce((total, { bearers }) => total + bearers, 0)

/** Whether a model is left that can take the option: each model may only have wargear from one Legion's armoury. */
export function isArmouryOpen(
  unit: HH3Unit,
  config: Config,
  context: HH3OfferContext,
  key: string,
  option: HH3Option,
): boolean {
  const place =
    context.legion === SHATTERED_LEGIONS ? groupsOf(unit).find((each) => each.key === key) : undefined
  const legions = place?.model ? armouriesWith(place.group, option, context) : []
  if (!place || !legions.length) return true
  const shares = sharesOf(unit, config, context, place, handOf(place, option.name))
  const others = [...shares].flatMap(([legion, share]) => (legions.includes(legion) ? [] : share))
  return sum(others) < bearersOf(unit, config, place)
}

/** Reports models that have wargear from several armouries. */
export function mixedArmouryIssues(unit: HH3Unit, config: Config, context: HH3OfferContext): string[] {
  if (context.legion !== SHATTERED_LEGIONS) return []
  const places = groupsOfPresentModels(unit, config)
  const owners = places.filter(
    ({ model }, at) => model && places.findIndex((place) => place.model === model) === at,
  )
  return owners.flatMap((owner) => {
    const shares = [...sharesOf(unit, config, context, owner).values()]
    const last = shares.pop()
    const free = bearersOf(unit, config, owner) - sum(shares)
    if (!last || last.bearers <= free) return []
    const optName = last.names[0]!
    const join = shares.flatMap(({ names }) => names).join(tr(' or '))
    return free > 0
      ? tr('{optName}: at most {perBearer}', { optName, perBearer: free })
      : tr('{optName}: cannot be taken alongside {join}', { optName, join })
  })
}
