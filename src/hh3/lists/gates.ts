import { memoize, memoizePair } from '@/basics/memoize'
import type {
  HH3Allegiance,
  HH3Data,
  HH3Model,
  HH3OfferConditions,
  HH3Option,
  HH3OptionGroup,
  HH3PrimeAdvantage,
  HH3Unit,
  HH3Upgrade,
  HH3Weapon,
} from '../data/records'
import { advantageKitOf, type HH3AdvantageKit } from './advantageKit'
import { detLegion, unitOfFill } from './force'
import { EMPTY_UNIT_CONFIG } from './modelCounts'
import { detOaths, detSubFaction, oathLegionId } from './muster'
import { isStandardWargear } from './optionGroups'
import { advantageNamed, SHATTERED_LEGIONS } from './pack'
import type { HH3Detachment, HH3FillConfig, HH3Roster } from './records'
import { withAdvantageStats } from './statMods'
import { hasParagonModel, modelTypeLine } from './unitTraits'

/** What decides which wargear a unit may take in its slot. */
export interface HH3OfferContext {
  legion?: string
  oaths?: readonly string[]
  /** Empty if none is chosen. If absent, gates for sub-factions aren't checked. */
  subFactions?: readonly string[]
  allegiance?: HH3Allegiance
  /** The legion whose armoury a sworn oath opens. */
  panoply?: string
  /** The Legions whose survivors fight in the force. Absent until the player has chosen them. */
  survivors?: readonly string[]
  /** Names of the Primarchs in the army. */
  primarchs?: readonly string[]
  advantage?: HH3PrimeAdvantage
  advantageKit?: HH3AdvantageKit
  /**
   * Sub-types of the models that would take the wargear, such as "Heavy". If absent, wargear isn't restricted by
   * sub-type.
   */
  subTypes?: readonly string[]
  modelType?: string
}

/** Names of the Primarchs in the force. */
export const primarchsIn = memoizePair((data: HH3Data, force: HH3Roster): readonly string[] =>
  force.detachments
    .flatMap(({ fills }) => fills)
    .flatMap((fill) => unitOfFill(data, fill) ?? [])
    .filter(hasParagonModel)
    .map(({ name }) => name),
)

/**
 * Collects what decides which wargear a unit in this detachment may take. `fill` is the unit's filled slot; only its
 * prime advantage is used.
 */
export function offerCtxFor(
  data: HH3Data,
  force: HH3Roster,
  detachment: HH3Detachment,
  fill?: { advantage?: string },
): HH3OfferContext {
  const { system, oaths, oathLegion } = detOaths(data, force, detachment)
  const opensArmoury = system?.options.some((oath) => oath.needsLegion && oaths.includes(oath.name))
  const panoply = opensArmoury ? oathLegionId(data, oathLegion) : undefined
  const legion = detLegion(force, detachment)
  const survivors =
    legion === SHATTERED_LEGIONS ? oaths.flatMap((name) => oathLegionId(data, name) ?? []) : []
  const advantage = advantageNamed(data, fill?.advantage)
  const advantageKit = advantage && advantageKitOf(data, advantage)
  const primarchs = primarchsIn(data, force)
  return {
    legion,
    subFactions: detSubFaction(data, force, detachment).subFactions,
    allegiance: force.allegiance,
    ...(oaths.length > 0 && { oaths }),
    ...(panoply && { panoply }),
    ...(survivors.length > 0 && { survivors }),
    ...(primarchs.length > 0 && { primarchs }),
    ...(advantage && { advantage }),
    ...(advantageKit && { advantageKit }),
  }
}

const placeOf = memoize(({ advantage, advantageKit, ...army }: HH3OfferContext) =>
  JSON.stringify([army, advantage?.name, !advantageKit]),
)

/** Caches what `derive` returns for each unit, configuration and context. */
export function memoizePerContext<C extends HH3OfferContext | undefined, T>(
  derive: (unit: HH3Unit, config: HH3FillConfig, context: C) => T,
) {
  const known = memoizePair((_unit: HH3Unit, _config: HH3FillConfig) => new Map<string, T>())
  return (unit: HH3Unit, config: HH3FillConfig | undefined, context: C): T => {
    const place = context ? placeOf(context) : ''
    const found = known(unit, config ?? EMPTY_UNIT_CONFIG)
    if (!found.has(place)) found.set(place, derive(unit, config ?? EMPTY_UNIT_CONFIG, context))
    return found.get(place)!
  }
}

const promotedType = memoizePair((model: HH3Model, advantage: HH3PrimeAdvantage) =>
  modelTypeLine(withAdvantageStats([model], advantage)[0]!),
)

/** The type of a model with its unit's prime advantage: a Master Sergeant is a Champion. */
const typeIn = ({ advantage }: HH3OfferContext, model: HH3Model) =>
  advantage ? promotedType(model, advantage) : modelTypeLine(model)

/** Narrows the context to one model. */
export function modelCtx(context: HH3OfferContext, model: HH3Model): HH3OfferContext {
  const { type, subTypes } = typeIn(context, model)
  return { ...context, subTypes, ...(type && { modelType: type }) }
}

/** Narrows the context to several models: it has all their sub-types, and their type if they share one. */
export function unitCtx(context: HH3OfferContext, models: readonly HH3Model[]): HH3OfferContext {
  const lines = models.map((model) => typeIn(context, model))
  const types = [...new Set(lines.map((line) => line.type).filter(Boolean))]
  const subTypes = [...new Set(lines.flatMap((line) => line.subTypes))]
  return { ...context, subTypes, ...(types.length === 1 && { modelType: types[0] }) }
}

export const oathAllows = ({ oathGate }: HH3OfferConditions, oaths: readonly string[] | undefined): boolean =>
  !oathGate || !!oaths?.includes(oathGate)

export const allegianceAllows = (
  { allegianceGate }: HH3OfferConditions,
  { allegiance }: HH3OfferContext,
): boolean => !allegianceGate || !allegiance || allegiance === allegianceGate

export const provenanceAllows = (
  { subFactionGate }: HH3OfferConditions,
  { subFactions }: HH3OfferContext,
): boolean => !subFactionGate || !subFactions || subFactions.includes(subFactionGate)

export const primarchsAllow = (
  { notBeside }: Pick<HH3OfferConditions, 'notBeside'>,
  { primarchs }: Pick<HH3OfferContext, 'primarchs'>,
): boolean => !notBeside || !primarchs?.includes(notBeside)

/** The unit without the weapons that it can't have because of a Primarch in its army. */
export const withoutBarredWeapons = memoizePair((unit: HH3Unit, primarchs: readonly string[]): HH3Unit => {
  const isClosed = (weapon: HH3Weapon) => !primarchsAllow(weapon, { primarchs })
  if (!unit.models.some(({ fixedWeapons }) => fixedWeapons?.some(isClosed))) return unit
  const models = unit.models.map((model) => ({
    ...model,
    fixedWeapons: model.fixedWeapons?.filter((weapon) => !isClosed(weapon)),
  }))
  return { ...unit, models }
})

export const modelAllows = (
  { subTypeGate, modelTypeGate }: HH3OfferConditions,
  { subTypes, modelType }: HH3OfferContext,
): boolean =>
  (!subTypeGate || !subTypes || subTypeGate.some((type) => subTypes.includes(type))) &&
  (!modelTypeGate || !modelType || modelTypeGate.includes(modelType))

/**
 * Whether the legion may have this option, group or upgrade. Ignores all other conditions, such as oaths, for screens
 * that only know the legion.
 */
export const gateAllows = (node: HH3OfferConditions, legion: string | undefined): boolean =>
  !node.gateUnresolved && (!node.legionGate || (!!legion && node.legionGate.includes(legion)))

export function legionAllows(
  { legionGate, panoplyGate, survivorsOnly }: HH3OfferConditions,
  { legion, panoply, survivors }: HH3OfferContext,
): boolean {
  if (!legionGate || (panoply && !survivorsOnly && panoplyGate?.includes(panoply))) return true
  // An army of survivors from several Legions can only use the armouries of these Legions.
  const isTheirs = !survivors || !panoplyGate || survivors.some((each) => panoplyGate.includes(each))
  return !!legion && legionGate.includes(legion) && isTheirs
}

export const nodeOpen = (node: HH3OfferConditions, context: HH3OfferContext): boolean =>
  !node.gateUnresolved &&
  legionAllows(node, context) &&
  oathAllows(node, context.oaths) &&
  allegianceAllows(node, context) &&
  provenanceAllows(node, context) &&
  primarchsAllow(node, context) &&
  modelAllows(node, context)

export const upgradeOpen = (upgrade: HH3Upgrade, context: HH3OfferContext): boolean =>
  !upgrade.unresolved && nodeOpen(upgrade, context)

/** The options of a group that are open in this context, without those that the bearers have anyway. */
export const choosableOptions = (group: HH3OptionGroup, context: HH3OfferContext): HH3Option[] =>
  group.options.filter((option) => !isStandardWargear(group, option.name) && nodeOpen(option, context))
