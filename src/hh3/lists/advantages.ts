/*
 * Decides which prime advantages a unit may hold, and stores or removes the one it has.
 * `primeAdvantageChoices` narrows the pack's list and asks `primeAdvantageBlock` for a reason
 * against each advantage left. The setters don't repeat that check: they store what they are
 * given. Slots that an advantage adds have keys beginning with its name, and the setters use this
 * to find and drop them once no unit in the detachment grants them.
 */
import { tr } from '@/i18n/tr'
import type { HH3PrimeAdvantage, HH3Unit } from '../data/records'
import { advantageSwapKey } from './advantageKit'
import { fillOfSlot, legionOfUnit, unitOfFill, withDetachment } from './force'
import { modelCount } from './modelCounts'
import { allegianceOnlyText, detOaths, detSubFaction, oathNamed } from './muster'
import { advantageNamed, detachmentDef } from './pack'
import type { HH3Detachment, HH3Fill, HH3FillConfig, HH3Roster } from './records'
import { INDUCTII, LOGISTICAL_BENEFIT, SPECIAL_ASSIGNMENT } from './ruleTables'
import { grantRoleChoices, slotChoiceOf } from './slots'
import { armyWideRulesOf, mayAddSlot } from './terms'
import type { UnitInSlot } from './unitInSlot'
import {
  fillHasOption,
  isUnique,
  unitFitsRole,
  unitHasModelType,
  unitHasRule,
  unitHasSubType,
  unitIsAllModelType,
  unitModelCount,
} from './unitTraits'

/**
 * Pairs an advantage with the outcome for one unit. A missing `blocked` means that the unit may
 * take it.
 */
export interface AdvantageChoice {
  advantage: HH3PrimeAdvantage
  /** Why the unit can't have the advantage now. */
  blocked?: string
}

/** The advantages for a unit in a prime slot. Leaves out those of other legions and of the other allegiance. */
export function primeAdvantageChoices(seat: UnitInSlot): AdvantageChoice[] {
  const { data, force, detachment, fill } = seat
  const legion = legionOfUnit(data, force, detachment, fill)
  const detachmentName = detachmentDef(data, detachment.defId)?.name
  // Advantages of another detachment are dropped as well, while those that fail any other
  // condition stay in the list with their reason. `primeAdvantageBlock` tests these three gates
  // again, so it also gives a reason for an advantage that didn't come from this list.
  return (data.forceSystem?.primeAdvantages ?? [])
    .filter(({ legionGate }) => !legionGate || (legion !== undefined && legionGate.includes(legion)))
    .filter(({ allegiance }) => !allegiance || allegiance === force.allegiance)
    .filter(({ detachmentGate }) => !detachmentGate || detachmentGate === detachmentName)
    .map((advantage) => ({
      advantage,
      blocked: primeAdvantageBlock(seat, advantage),
    }))
}

/** The unit with only those models that its configuration includes. */
const asFielded = (unit: HH3Unit, config: HH3FillConfig | undefined): HH3Unit => ({
  ...unit,
  models: unit.models.filter(({ name }) => modelCount(unit, config, name) > 0),
})

/** Why a unit may not hold the advantage. The text continues a sentence after "is". */
export function primeAdvantageBlock(
  { data, force, detachment, fill, unit }: UnitInSlot,
  advantage: HH3PrimeAdvantage,
): string | undefined {
  // The first condition that fails supplies the text, so the order of the checks decides which
  // reason is shown when several apply. Reaching the end without a return means that the advantage
  // is allowed.
  const { subFactionGate, legionGate, allegiance, slotRole, unitGate, modelTypeGate } = advantage
  const { allModelTypeGate, modelTypeBan, subTypeGate, subTypeBan, ruleGate, optionGate } = advantage
  const { oathBan, oathGate, name, onceBut } = advantage
  const { subFactions } = detSubFaction(data, force, detachment)
  const def = detachmentDef(data, detachment.defId)

  if (advantage.detachmentGate && advantage.detachmentGate !== def?.name) {
    return tr('the {unitGate} only', { unitGate: advantage.detachmentGate })
  }
  if (advantage.primaryOnly && def?.kind !== 'primary') {
    return tr('the primary detachment only')
  }
  if (subFactionGate && !subFactions.includes(subFactionGate)) {
    return tr('{subFactionGate} armies only', { subFactionGate })
  }
  const legion = legionOfUnit(data, force, detachment, fill)
  // A unit without a legion fails every legion gate.
  if (legionGate && !(legion && legionGate.includes(legion))) return tr('another legion’s benefit')
  if (allegiance && allegiance !== force.allegiance) return allegianceOnlyText(allegiance)
  if (slotRole && slotRole !== fill.role) return tr('{slotRole} prime slots only', { slotRole })
  if (name === SPECIAL_ASSIGNMENT && !unitFitsRole(unit, 'High Command')) {
    return tr('{join} units only', { join: 'High Command' })
  }

  if (unitGate && !unitGate.includes(unit.name)) {
    return unitGate.length === 1
      ? tr('the {unitGate} only', { unitGate: unitGate[0] })
      : tr('only {join}', { join: unitGate.join(', ') })
  }
  // Shared by the gate and the ban below: one matching type is enough to pass the first or to fail
  // the second.
  const hasType = (type: string) => unitHasModelType(unit, type)
  if (modelTypeGate && !modelTypeGate.some(hasType)) {
    return tr('{join} units only', { join: modelTypeGate.join(tr(' or ')) })
  }
  if (allModelTypeGate && !unitIsAllModelType(unit, allModelTypeGate)) {
    return tr('units of {allModelTypeGate} models only', { allModelTypeGate })
  }
  if (advantage.singleModel && unitModelCount(unit) !== 1) return tr('single-model units only')
  if (modelTypeBan?.some(hasType)) return tr('never a {join} unit', { join: modelTypeBan.join(tr(' or ')) })
  // The gate looks at fielded models, so a subtype found only on a model with a count of 0 doesn't
  // satisfy it. The ban after it is given the unit with all its models.
  if (subTypeGate && !unitHasSubType(asFielded(unit, fill.config), subTypeGate)) {
    return tr('{subTypeGate} models only', { subTypeGate })
  }
  if (subTypeBan && unitHasSubType(unit, subTypeBan)) return tr('never a {subTypeBan} unit', { subTypeBan })
  if (unitHasRule(unit, INDUCTII)) return tr('never for Inductii')
  // A unit can also have the required rule as an option: some Mechanicum units choose their Faction Trait that way.
  if (ruleGate && !unitHasRule(unit, ruleGate) && !fillHasOption(fill, ruleGate))
    return tr('{ruleGate} units only', { ruleGate })
  if (optionGate && !fillHasOption(fill, optionGate)) {
    return tr('the unit must take {optionGate}', { optionGate })
  }

  // The detachment and its oaths can each name a single permitted advantage. One that names none,
  // or names this very advantage, doesn't limit it; the first that names another blocks it and
  // lends its own name to the text.
  const { oaths, system } = detOaths(data, force, detachment)
  const limiting = [def, ...oaths.map((oath) => oathNamed(system, oath))].find(
    (limit) => ![undefined, name].includes(limit?.onlyAdvantage),
  )
  if (limiting) return tr('never under {oathBan}', { oathBan: limiting.name })
  // Such a detachment accepts only advantages gated to it, and only one kind at a time: several
  // units may hold the same one, but a different one in another slot blocks this.
  if (def?.ownAdvantage) {
    if (advantage.detachmentGate !== def.name) return tr('never under {oathBan}', { oathBan: def.name })
    const other = detachment.fills.find(
      ({ slotKey, advantage: held }) => slotKey !== fill.slotKey && held && held !== name,
    )
    if (other) return tr('never beside {rival}', { rival: other.advantage })
  }
  // An advantage with a fixed extra slot is blocked if the army-wide rules don't admit that role.
  // One that lets the player choose the role is blocked only when no role is left to choose.
  const terms = armyWideRulesOf(data, force)
  if (terms) {
    const addsClosed = advantage.grantsSlots
      ? !mayAddSlot(terms, advantage.grantsSlots.role)
      : slotChoiceOf(advantage) && !grantRoleChoices(data, force, advantage).length
    if (addsClosed) return tr('never under {oathBan}', { oathBan: terms.name })
  }
  if (oathBan && oaths.includes(oathBan)) return tr('never under {oathBan}', { oathBan })
  if (oathGate && !oaths.includes(oathGate)) return tr('{oathGate} only', { oathGate })
  // Lords of War can't have prime advantages, except knights, which can have those of their household.
  if (fill.role === 'Lord of War' && !legionGate?.includes(fill.factionId)) return tr('no household rank')
  if (isUnique(unit) && name !== SPECIAL_ASSIGNMENT && name !== LOGISTICAL_BENEFIT) {
    return tr('a unique unit may take only Special Assignment or Logistical Benefit')
  }

  // Both keys are compared because two detachments can use the same slot key. Without the
  // detachment key, a holder in the matching slot elsewhere would be overlooked.
  const heldIn = ({ key, fills }: HH3Detachment) =>
    fills.filter(
      (other) => other.advantage === name && !(key === detachment.key && other.slotKey === fill.slotKey),
    )
  // The ban works in both directions: it is enough that either of the two advantages names the
  // other.
  const rival = detachment.fills.find(
    (other) =>
      other.slotKey !== fill.slotKey &&
      other.advantage &&
      (other.advantage === advantage.neverBeside ||
        advantageNamed(data, other.advantage)?.neverBeside === name),
  )?.advantage
  if (rival) return tr('never beside {rival}', { rival })
  if (advantage.oncePerDetachment && heldIn(detachment).length) return tr('already taken in this detachment')
  // An empty object stands for a strict limit without exceptions, `onceBut` for a limit with
  // exceptions, and undefined for no limit. The sub-faction in `anyUnder` lifts the limit
  // altogether.
  const once = advantage.oncePerArmy ? {} : onceBut
  if (!once || (once.anyUnder && subFactions.includes(once.anyUnder))) return
  const bearers = force.detachments
    .flatMap((each) => each.fills.map((other) => unitOfFill(data, other)))
    .filter((other) => other && unitHasRule(other, once.moreFor ?? ''))
  // Each unit with the `moreFor` rule raises the limit by one. With no such unit, one other holder
  // blocks the advantage; with one such unit, it takes two.
  if (force.detachments.flatMap(heldIn).length > bearers.length) return tr('already taken in this army')
}

/** Removes the weapon that the unit has picked through the advantage. */
function withoutTrade(config: HH3FillConfig | undefined, advantage: string): HH3FillConfig | undefined {
  // Returns the same object if there is nothing to remove, and otherwise a copy, so the stored
  // configuration is never written to.
  const key = advantageSwapKey(advantage)
  if (!config?.choices || !Object.hasOwn(config.choices, key)) return config
  const { [key]: _trade, ...choices } = config.choices
  return { ...config, choices }
}

/**
 * Fields that end up undefined are deleted from the copy, so a cleared advantage leaves no key
 * behind in the stored fill.
 */
const change = (fill: HH3Fill, fields: Partial<HH3Fill>): HH3Fill => {
  const next = { ...fill, ...fields }
  for (const field of ['config', 'advantage', 'advantageRole'] as const) {
    if (next[field] === undefined) delete next[field]
  }
  return next
}

/** Sets or clears a unit's advantage. Slots that only the old advantage had added are removed, with their units. */
export const setFillAdvantage = (
  force: HH3Roster,
  detKey: string,
  slotKey: string,
  advantage?: string,
): HH3Roster =>
  withDetachment(force, detKey, (detachment) => {
    const fill = fillOfSlot(detachment, slotKey)
    if (!fill) return detachment
    const old = fill.advantage
    // Set only if the old advantage really goes. Choosing the same one again therefore keeps the
    // weapon taken through it and the slots it added.
    const given = old && old !== advantage ? old : undefined
    const config = given ? withoutTrade(fill.config, given) : fill.config
    const next = change(fill, { advantage: advantage || undefined, advantageRole: undefined, config })
    const fills = detachment.fills.map((entry) => (entry === fill ? next : entry))
    // Looks at the updated fills, where this unit no longer counts as a holder. The colon in
    // `Outriders:` keeps the match from catching an advantage whose name merely starts the same
    // way.
    const vacated = given && !fills.some((entry) => entry.advantage === given) ? `${given}:` : undefined
    return { ...detachment, fills: vacated ? without(fills, vacated) : fills }
  })

/**
 * Removing a fill takes its unit along. The key start can cover everything an advantage added or
 * just one role of it.
 */
const without = (fills: HH3Fill[], keyStart: string) =>
  fills.filter((fill) => !fill.slotKey.startsWith(keyStart))

/** Chooses the role of the slot that the advantage adds. */
export const setFillAdvantageRole = (
  force: HH3Roster,
  detKey: string,
  slotKey: string,
  role?: string,
): HH3Roster =>
  withDetachment(force, detKey, (detachment) => {
    const fill = fillOfSlot(detachment, slotKey)
    if (!fill) return detachment
    const { advantage, advantageRole: old } = fill
    const next = change(fill, { advantageRole: role || undefined })
    const fills = detachment.fills.map((entry) => (entry === fill ? next : entry))
    // Checked after the update, so choosing the same role again counts as still granting it, and
    // its slots stay.
    const stillGranted = fills.some((entry) => entry.advantage === advantage && entry.advantageRole === old)
    // For example, `Logistical Benefit:Transport#` matches `Logistical Benefit:Transport#0`. The
    // `#` ends the role name, so a longer role with the same beginning isn't removed.
    const vacated = advantage && old && !stillGranted ? `${advantage}:${old}#` : undefined
    return { ...detachment, fills: vacated ? without(fills, vacated) : fills }
  })
