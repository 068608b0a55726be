import { ownPropertyOf } from '@/basics/ownPropertyOf'
import { joinWithColon, tr, trn } from '@/i18n/tr'
import type { HH3Model, HH3OfferConditions, HH3Unit } from '../data/records'
import { primeAdvantageBlock } from './advantages'
import { mixedArmouryIssues } from './armouries'
import { validateConfig } from './configChecks'
import {
  allegianceAllows,
  type HH3OfferContext,
  memoizePerContext,
  modelAllows,
  modelCtx,
  nodeOpen,
  oathAllows,
  primarchsAllow,
  provenanceAllows,
  unitCtx,
} from './gates'
import { modelCount } from './modelCounts'
import { allegianceOnlyText, oathChoiceBlocks } from './muster'
import {
  groupsOfPresentModels,
  optionNamed,
  pickedOptions,
  pickedUpgrades,
  picksInGroup,
} from './optionGroups'
import { advantageNamed, armyNamesOf, detachmentDef } from './pack'
import { armyHasUnit, effectiveRules } from './rulesInEffect'
import { SPECIAL_ASSIGNMENT } from './ruleTables'
import {
  fitsSlot,
  grantRoleChoices,
  type HH3Slot,
  isInPrimeSlot,
  lacksOptionForSlot,
  slotChoiceOf,
  slotRestrictionAllows,
} from './slots'
import { armyWideRulesOf, primaryDetachmentRefusal } from './terms'
import type { UnitInSlot } from './unitInSlot'
import { isUnique, unitFitsRole } from './unitTraits'

// Checks a unit in its slot. The issues are complete sentences in a fixed order.

/** Checks a unit against what its slot asks for. */
export function slotFitIssues({ data, force, detachment, fill, unit }: UnitInSlot, slot: HH3Slot): string[] {
  const { name } = unit
  const { role, unitLock, factionOnly, fillFactions, restriction } = slot
  const issues: string[] = []
  if (fillFactions && !fillFactions.includes(fill.factionId)) {
    issues.push(tr('{name} is not from a list its slot may draw from', { name }))
  }
  if (slot.noUnique && isUnique(unit)) {
    issues.push(tr('{name} is a unique unit and may not hold its slot', { name }))
  }
  const locked =
    unitLock && !unitLock.includes(name)
      ? [tr('{name}: only {join} may fill this slot', { name, join: unitLock.join(tr(' or ')) })]
      : []
  if (factionOnly) return [...issues, ...locked]
  const assigned =
    fill.advantage === SPECIAL_ASSIGNMENT && role === 'Command' && unitFitsRole(unit, 'High Command')
  if (!assigned && !fitsSlot(unit, slot)) {
    issues.push(tr('{name}: its slot is now a {role} slot and {name} is not a {role} choice', { name, role }))
  }
  if (!assigned && lacksOptionForSlot(slot, unit, fill)) {
    const optionGate = slot.orWith!.join(tr(' or '))
    issues.push(joinWithColon(name, tr('the unit must take {optionGate}', { optionGate })))
  }
  if (!slotRestrictionAllows(unit, restriction, armyNamesOf(data))) {
    issues.push(tr('{name} does not satisfy {restriction}', { name, restriction }))
  }
  const barred = oathChoiceBlocks(data, force, detachment, role).map((text) => joinWithColon(name, text))
  return [...issues, ...locked, ...barred]
}

/** An option or upgrade that the unit has taken, with the conditions for taking it. */
interface Taken {
  optName: string
  /** Absent if the whole unit has the option. */
  model?: HH3Model
  nodes: HH3OfferConditions[]
}

/**
 * Options that the unit has taken, but that aren't open to it in this slot. Those that need the same oath are reported
 * together. The wargear of sub-units isn't checked.
 */
export const unavailableOptionIssues = memoizePerContext(
  (unit, config, context: HH3OfferContext): readonly string[] => {
    const picked = groupsOfPresentModels(unit, config).flatMap(({ key, group, model, sub }) =>
      Object.entries(sub ? {} : picksInGroup(config, key)).flatMap(([optName, count]): Taken[] => {
        const option = count > 0 ? optionNamed(group, optName) : undefined
        return option ? [{ optName, model, nodes: [group, option] }] : []
      }),
    )
    const upgrades = pickedUpgrades(unit, config).map(
      (upgrade): Taken => ({ optName: upgrade.name, nodes: [upgrade] }),
    )
    const taken = [...picked, ...upgrades]
    const oathOf = ({ nodes }: Taken) => nodes.find((node) => !oathAllows(node, context.oaths))?.oathGate
    const issues = taken.flatMap((each) => {
      const oath = oathOf(each)
      if (!oath) return closedGate(unit, each, context) ?? []
      const names = new Set(taken.filter((other) => oathOf(other) === oath).map(({ optName }) => optName))
      return oathIssue(unit, [...names], oath)
    })
    const mixed = mixedArmouryIssues(unit, config, context).map((issue) => joinWithColon(unit.name, issue))
    return [...new Set([...issues, ...mixed])]
  },
)

const oathIssue = ({ name }: HH3Unit, names: readonly string[], oath: string): string =>
  trn(
    names.length,
    '{name}: {optName} needs the {oath} Oath of Moment sworn',
    '{name}: {optName} need the {oath} Oath of Moment sworn',
    { name, optName: names.join(', '), oath },
  ).replace('the The', 'The')

/** Why an option is closed to its bearer. Missing oaths are reported separately. */
function closedGate(
  unit: HH3Unit,
  { optName, model, nodes }: Taken,
  context: HH3OfferContext,
): string | undefined {
  const here = model ? modelCtx(context, model) : unitCtx(context, unit.models)
  if (nodes.every((node) => nodeOpen(node, here))) return
  const values = { name: unit.name, optName }

  const allegiance = nodes.find((node) => !allegianceAllows(node, here))?.allegianceGate
  if (allegiance) {
    return joinWithColon(unit.name, joinWithColon(optName, allegianceOnlyText(allegiance)))
  }
  const subFactionGate = nodes.find((node) => !provenanceAllows(node, here))?.subFactionGate
  if (subFactionGate) {
    return joinWithColon(
      unit.name,
      joinWithColon(optName, tr('{subFactionGate} armies only', { subFactionGate })),
    )
  }
  const notBeside = nodes.find((node) => !primarchsAllow(node, here))?.notBeside
  if (notBeside) return tr('{name}: {optName} is barred by {notBeside}', { ...values, notBeside })
  const narrow = nodes.find((node) => !modelAllows(node, here))
  const types = narrow && (narrow.subTypeGate ?? narrow.modelTypeGate)
  if (types && nodes.every((node) => nodeOpen(node, context))) {
    return tr('{name}: {optName} is for {join} models, and the {name2} is not one', {
      ...values,
      join: types.join(tr(' or ')),
      name2: (model ?? unit).name,
    })
  }
  return tr('{name}: {optName} is gated to another legion', values)
}

/**
 * Breaches of the unit's own rules, and units that are missing from the army although the unit or its options need
 * them.
 */
export function unitConfigIssues({ data, force, detachment, fill, unit }: UnitInSlot): string[] {
  const { name } = unit
  const own = validateConfig(unit, fill.config, advantageNamed(data, fill.advantage))
  const alone = pickedOptions(unit, fill.config).flatMap(({ option: { armyRequires, name: name2 } }) =>
    !armyRequires || armyHasUnit(data, force, detachment, armyRequires)
      ? []
      : [
          tr('{name}: {name2} needs {armyRequires} with the same Faction Trait in the army', {
            name,
            name2,
            armyRequires,
          }),
        ],
  )
  const before = detachment.fills.slice(0, detachment.fills.indexOf(fill))
  const repeated = pickedUpgrades(unit, fill.config).filter(
    (upgrade) =>
      upgrade.oncePerDetachment && before.some(({ config }) => ownPropertyOf(config?.upgrades, upgrade.name)),
  )
  const { armyRequires } = unit
  const missed = armyRequires && !armyHasUnit(data, force, detachment, armyRequires)
  return [
    ...own.map((issue) => joinWithColon(name, issue)),
    ...alone,
    ...repeated.map((upgrade) =>
      joinWithColon(name, joinWithColon(upgrade.name, tr('already taken in this detachment'))),
    ),
    ...(missed ? [tr('{name} needs {armyRequires} in the army', { name, armyRequires })] : []),
  ]
}

/** Demands of the unit's own detachment, and of the primary one, that the unit doesn't meet. */
export function detachmentDemandIssues(seat: UnitInSlot): string[] {
  const { data, force, unit } = seat
  const ofArmy = primaryDetachmentRefusal(armyWideRulesOf(data, force), unit)
  return [...(ofArmy ? [ofArmy()] : []), ...ownDemandIssues(seat)]
}

function ownDemandIssues(seat: UnitInSlot): string[] {
  const { data, detachment, fill, unit } = seat
  const { name: detachmentName, demands = {}, ownAdvantage } = detachmentDef(data, detachment.defId) ?? {}
  if (demands.role && demands.role !== fill.role) return []
  const { advantage, rule, model } = demands
  const missing = [
    ...(ownAdvantage && !fill.advantage ? [tr('Prime Advantage')] : []),
    ...(rule && !effectiveRules(seat).some(({ name }) => name === rule) ? [rule] : []),
    ...(advantage && fill.advantage !== advantage ? [advantage] : []),
    ...(model && !modelCount(unit, fill.config, model) ? [model] : []),
  ]
  const { name } = unit
  return missing.map((what) => tr('{name}: {detachmentName} asks for {what}', { name, detachmentName, what }))
}

export function advantageIssues(seat: UnitInSlot): string[] {
  const { data, force, detachment, fill, unit } = seat
  const { advantage: held, advantageRole } = fill
  const { name } = unit
  if (!held) return []
  if (!isInPrimeSlot(data, force, detachment, fill))
    return [tr('{name}: {advantage} needs a prime slot', { name, advantage: held })]
  const advantage = advantageNamed(data, held)
  if (!advantage) return [tr('{name}: unknown prime advantage {advantage}', { name, advantage: held })]
  const issues: string[] = []
  const block = primeAdvantageBlock(seat, advantage)
  if (block) issues.push(tr('{name}: {name2} is {block}', { name, name2: held, block }))
  if (!slotChoiceOf(advantage)) return issues
  if (!advantageRole) {
    issues.push(tr('{name}: {name2} needs the role of the slot it adds chosen', { name, name2: held }))
  } else if (!grantRoleChoices(data, force, advantage).includes(advantageRole)) {
    issues.push(tr('{name}: {name2} cannot add a {advantageRole} slot', { name, name2: held, advantageRole }))
  }
  return issues
}
