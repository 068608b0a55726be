import { memoize, memoizePair } from '@/basics/memoize'
import { ownPropertyOf } from '@/basics/ownPropertyOf'
import { tr } from '@/i18n/tr'
import type { HH3Data, HH3DetachmentDef, HH3Unit } from '../data/records'
import { allowance, auxiliaryCostOf, isTankDetachment, tankDetachmentsBrought } from './credits'
import {
  canHaveLinkedDetachments,
  detachmentOf,
  detLegion,
  detListOf,
  touch,
  unitOfFill,
  withDetachment,
} from './force'
import { chosenSubFactions, isDetachmentDoubled, ritePackageFor } from './muster'
import {
  advantageNamed,
  detachmentDef,
  detachmentDefs,
  drawsSharedAstartes,
  factionById,
  gateAdmits,
  LEGIONS_SHARED_LIST,
  MECHANICUM,
} from './pack'
import {
  type HH3Detachment,
  type HH3Fill,
  type HH3Roster,
  MAIN_CONTINGENT,
  PRIMARY_DETACHMENT_KEY,
  WARLORD_DETACHMENT_KEY,
} from './records'
import { PRIMARY_ONLY_UNLOCK_RULES, SPECIAL_ASSIGNMENT } from './ruleTables'
import { detSlots, expandSlots, grantedSlots, slotOf } from './slots'
import { armyWideRulesOf, maxDetachmentCopies } from './terms'
import { fillHasOption } from './unitTraits'

/* ---- What unlocks a detachment ---- */

/** What can unlock a detachment: the unit's own name, its roles and its rules. */
const unlockingNamesOf = memoize(
  ({ name, roles, rules }: HH3Unit): ReadonlySet<string> =>
    new Set([name, ...roles, ...rules.map((rule) => rule.name)]),
)

/** How many detachments are unlocked by units with one of these names, roles or rules. */
export function unitUnlockCount(data: HH3Data, force: HH3Roster, names: readonly string[]): number {
  if (names.length === 0) return 0
  const unlocks = ({ key }: HH3Detachment, fill: HH3Fill): number => {
    const unit = unitOfFill(data, fill)
    if (!unit || fill.advantage === SPECIAL_ASSIGNMENT) return 0
    const has = (name: string) => {
      const option = ownPropertyOf(unit.rolesByOption, name)
      const isHere = key === PRIMARY_DETACHMENT_KEY || !PRIMARY_ONLY_UNLOCK_RULES.includes(name)
      return isHere && (option === undefined || fillHasOption(fill, option))
    }
    return names.some((name) => unlockingNamesOf(unit).has(name) && has(name))
      ? tankDetachmentsBrought(unit)
      : 0
  }
  return force.detachments
    .flatMap((detachment) => detachment.fills.map((fill) => unlocks(detachment, fill)))
    .reduce((sum, count) => sum + count, 0)
}

const unlockersOf = ({ requiresRole = [], requiresAny = [] }: HH3DetachmentDef) => [
  ...requiresRole,
  ...requiresAny,
]
const unlockedByUnits = (def: HH3DetachmentDef) => unlockersOf(def).length > 0

/** How many copies of a detachment the fielded units unlock; undefined if units can't unlock it. */
export function unitUnlockCap(data: HH3Data, force: HH3Roster, defName: string): number | undefined {
  const def = detachmentDefs(data).find((entry) => entry.name === defName && unlockedByUnits(entry))
  return def && unitUnlockCount(data, force, def.requiresRole ?? [])
}

const present = (names: readonly (string | undefined)[]) => names.filter((name) => name !== undefined)

/** The names of all detachments that something can unlock. */
export const unlockNames = memoize((data: HH3Data): ReadonlySet<string> => {
  const { primeAdvantages = [], subFactions = [] } = data.forceSystem ?? {}
  return new Set([
    ...present(primeAdvantages.map((advantage) => advantage.unlocksDetachment)),
    ...present(subFactions.flatMap((system) => system.options.map((option) => option.unlocksDetachment))),
    ...detachmentDefs(data)
      .filter(unlockedByUnits)
      .map((def) => def.name),
  ])
})

/** Detachments unlocked by advantages and sub-factions, each listed as often as it is unlocked. */
function unlockedByChoice(data: HH3Data, force: HH3Roster): string[] {
  const fills = force.detachments.flatMap((detachment) => detachment.fills)
  return present([
    ...fills.map((fill) => advantageNamed(data, fill.advantage)?.unlocksDetachment),
    ...chosenSubFactions(data, force).map((chosen) => chosen.unlocksDetachment),
  ])
}

/** The names of the detachments that this force has unlocked. */
export const unlockedNames = memoizePair(
  (data: HH3Data, force: HH3Roster): ReadonlySet<string> =>
    new Set([
      ...unlockedByChoice(data, force),
      ...detachmentDefs(data)
        .filter((def) => unlockedByUnits(def) && unitUnlockCount(data, force, unlockersOf(def)) > 0)
        .map((def) => def.name),
    ]),
)

/** How many copies of a detachment the force has unlocked. */
function unlockedCopies(data: HH3Data, force: HH3Roster, defName: string): number {
  const byUnits = unitUnlockCap(data, force, defName)
  if (byUnits === undefined) {
    return unlockedByChoice(data, force).filter((name) => name === defName).length
  }
  return isDetachmentDoubled(data, force, defName) ? byUnits * 2 : byUnits
}

const countNamed = (data: HH3Data, force: HH3Roster, defName: string): number =>
  force.detachments.filter(({ defId }) => detachmentDef(data, defId)?.name === defName).length

const isOfOtherSide = (force: HH3Roster, { allegiance }: HH3DetachmentDef): boolean =>
  !!allegiance && !!force.allegiance && allegiance !== force.allegiance

/** How many copies of an unlockable detachment the force may have now. */
function unlockedCap(data: HH3Data, force: HH3Roster, def: HH3DetachmentDef): number {
  const { name, maxPerArmy, requiresAny = [], forEach } = def
  if (!unlockedNames(data, force).has(name) || isOfOtherSide(force, def)) return 0
  if (forEach) return countNamed(data, force, forEach)
  if (unitUnlockCount(data, force, requiresAny) > 0) return Number.POSITIVE_INFINITY
  return maxPerArmy || unlockedCopies(data, force, name)
}

const copiesOf = (force: HH3Roster, { id }: HH3DetachmentDef): number =>
  force.detachments.filter((detachment) => detachment.defId === id).length

/** Detachments that the force still has although nothing unlocks them any more. */
export const noLongerUnlocked = (data: HH3Data, force: HH3Roster): HH3DetachmentDef[] =>
  detachmentDefs(data).filter((def) => {
    const copies = copiesOf(force, def)
    return copies > 0 && unlockNames(data).has(def.name) && copies > unlockedCap(data, force, def)
  })

/* ---- What a force may add ---- */

export interface DetachmentChoice {
  def: HH3DetachmentDef
  /** Why the detachment can't be added now. */
  blocked?: string
}

export interface DetachmentChoiceOptions {
  /** Key of the detachment that is to be extended: an allied one, or one of hired Lords of War. */
  forAlly?: string
}

/** Not translated, since the plural is made by adding "s". */
const shortfall = (count: number, kind: string) => `needs ${count} ${kind}${count === 1 ? '' : 's'}`

/** The detachments to choose from, including some that are `blocked` for now. */
export function detachmentChoices(
  data: HH3Data,
  force: HH3Roster,
  { forAlly }: DetachmentChoiceOptions = {},
): DetachmentChoice[] {
  const ally = forAlly === undefined ? undefined : detachmentOf(force, forAlly)
  if (forAlly !== undefined && !(ally && canHaveLinkedDetachments(data, force, ally))) return []
  const isHired = ally !== undefined && detachmentDef(data, ally.defId)?.kind === 'lord-of-war'
  const legion = ally ? detListOf(force, ally) : force.legion
  const credits = allowance(data, force, forAlly ?? MAIN_CONTINGENT)
  const unlockable = unlockNames(data)
  const rite = ritePackageFor(force, legion)
  const defs = detachmentDefs(data)
  const hasOwnLords =
    !!legion && defs.some((def) => def.kind === 'lord-of-war' && def.gate?.legion === legion)

  const unlimited = (def: HH3DetachmentDef): DetachmentChoice | undefined => {
    if (ally || def.gateUnresolved || !gateAdmits(data, def.gate, legion)) return
    if (def.kind === 'lord-of-war' && !def.gate && hasOwnLords) return
    const { maxPerArmy } = def
    if (maxPerArmy === undefined || copiesOf(force, def) < maxPerArmy) return { def }
    const blocked =
      maxPerArmy === 1 ? tr('already taken') : tr('already taken {maxPerArmy} times', { maxPerArmy })
    return { def, blocked }
  }

  const bought = (def: HH3DetachmentDef): DetachmentChoice | undefined => {
    const { auxCost = 0, apexCost = 0 } = def
    if (auxCost + apexCost === 0) return
    if (isTankDetachment(def) && auxiliaryCostOf(data, force, def) <= credits.tanksPaid) return { def }
    if (auxCost > credits.auxAvailable) return { def, blocked: shortfall(auxCost, 'auxiliary') }
    if (apexCost > credits.apexAvailable) return { def, blocked: shortfall(apexCost, 'apex') }
    return { def }
  }

  const terms = armyWideRulesOf(data, force)
  const choiceOf = (def: HH3DetachmentDef): DetachmentChoice | undefined => {
    const most = maxDetachmentCopies(terms, def)
    if (!most) return
    const choice = freeChoiceOf(def)
    return choice && copiesOf(force, def) >= most ? { def, blocked: tr('already taken') } : choice
  }

  const freeChoiceOf = (def: HH3DetachmentDef): DetachmentChoice | undefined => {
    if ((def.riteGate && def.riteGate !== rite) || (isHired && !def.followsLords)) return
    if (ally && def.neverAllied) return
    if (def.kind === 'allied' || def.kind === 'lord-of-war') return unlimited(def)
    if (def.kind !== 'auxiliary' && def.kind !== 'apex') return
    if (def.gateUnresolved || !gateAdmits(data, def.gate, legion)) return
    const canUnlock = unlockable.has(def.name)
    if (def.free) return unlimited(def)
    if (!def.gate?.legion && def.disabledByDefault && !canUnlock) return
    const cap = canUnlock ? unlockedCap(data, force, def) : Number.POSITIVE_INFINITY
    if (cap === Number.POSITIVE_INFINITY) return bought(def)
    const copies = copiesOf(force, def)
    if (copies >= cap) return
    // If two copies cost as much as one, every second copy is already paid for.
    const isPaid = isDetachmentDoubled(data, force, def.name) && copies % 2 === 1
    return (isPaid ? undefined : bought(def)) ?? { def }
  }

  return defs.flatMap((def) => choiceOf(def) ?? [])
}

export const availableDetachments = (
  data: HH3Data,
  force: HH3Roster,
  options?: DetachmentChoiceOptions,
): HH3DetachmentDef[] =>
  detachmentChoices(data, force, options)
    .filter((choice) => choice.blocked === undefined)
    .map((choice) => choice.def)

/** Whether an allied detachment may be of this legion. */
export const alliedLegionAllowed = (force: HH3Roster, legion: string): boolean =>
  legion !== LEGIONS_SHARED_LIST && (legion !== force.legion || legion === MECHANICUM)

export interface NewDetachment {
  /** The legion of an allied detachment. */
  legion?: string
  /** Key of the detachment that the new one extends. */
  linkedTo?: string
}

/**
 * A key with the next number for this kind of detachment. Skips numbers that are still in use after an earlier
 * detachment was removed.
 */
function freeKey(force: HH3Roster, defId: string): string {
  let number = force.detachments.filter((detachment) => detachment.defId === defId).length + 1
  while (detachmentOf(force, `${defId}-${number}`)) number++
  return `${defId}-${number}`
}

export function addDetachment(
  data: HH3Data,
  force: HH3Roster,
  defId: string,
  { legion, linkedTo }: NewDetachment = {},
): HH3Roster {
  const def = detachmentDef(data, defId)
  if (!def) throw new Error(`unknown detachment ${defId}`)
  const added: HH3Detachment = { key: freeKey(force, defId), defId, fills: [] }
  if (linkedTo !== undefined) {
    const ally = detachmentOf(force, linkedTo)
    if (!ally || !canHaveLinkedDetachments(data, force, ally)) {
      throw new Error('a linked detachment must extend an allied detachment')
    }
    if (!availableDetachments(data, force, { forAlly: linkedTo }).includes(def)) {
      throw new Error(`detachment "${def.name}" is not available to this contingent`)
    }
    const list = detListOf(force, ally)
    if (list) added.legion = list
    added.linkedTo = linkedTo
  } else {
    if (!availableDetachments(data, force).includes(def)) {
      throw new Error(`detachment "${def.name}" is not available to this force`)
    }
    if (def.kind === 'allied') {
      if (!legion) throw new Error('an allied detachment must name its legion')
      if (!alliedLegionAllowed(force, legion)) {
        throw new Error('an allied detachment must come from a different legion')
      }
      added.legion = legion
    }
  }
  return { ...touch(force), detachments: [...force.detachments, added] }
}

/* ---- The lists that a detachment draws from ---- */

export function detachmentDraw(
  data: HH3Data,
  force: HH3Roster,
  detachment?: HH3Detachment,
): readonly string[] {
  const def = detachment && detachmentDef(data, detachment.defId)
  if (def?.kind === 'lord-of-war') {
    const first = detachment?.fills.find((fill) => fill.factionId)
    return first ? [first.factionId] : data.factions.map((faction) => faction.id)
  }
  const legion = detLegion(force, detachment)
  const ofAnother = detachment?.legion !== undefined && detachment.legion !== force.legion
  const own = (!ofAnother && def?.gate?.legion) || legion
  // An army with its own list, such as the Mechanicum, doesn't use the Legions' shared list. An unknown army falls back
  // to the shared list.
  if (own && !drawsSharedAstartes(data, own) && factionById(data, own)) return [own]
  return legion && legion !== LEGIONS_SHARED_LIST ? [LEGIONS_SHARED_LIST, legion] : [LEGIONS_SHARED_LIST]
}

/** Units that don't come from the detachment's army lists, unless their slot has lists of its own. */
export function fillsFromForeignLists(data: HH3Data, force: HH3Roster, detachment: HH3Detachment): HH3Fill[] {
  const draw = detachmentDraw(data, force, detachment)
  const others = detachment.fills.filter(({ factionId }) => !draw.includes(factionId))
  if (!others.length) return others
  const slots = detSlots(data, force, detachment)
  return others.filter(({ slotKey }) => {
    const slot = slotOf(slots, slotKey)
    return !slot?.factionOnly && !slot?.fillFactions
  })
}

/* ---- Primary detachments ---- */

export const primaryDetachmentDefs = (data: HH3Data, force: HH3Roster): HH3DetachmentDef[] =>
  detachmentDefs(data).filter(
    (def) => def.kind === 'primary' && !def.gateUnresolved && gateAdmits(data, def.gate, force.legion),
  )

/** Removes units from the primary detachment if their slots no longer exist. */
function keptInPrimary(data: HH3Data, force: HH3Roster): HH3Roster {
  const detachment = detachmentOf(force, PRIMARY_DETACHMENT_KEY)!
  const slots = detSlots(data, force, detachment)
  const fills = detachment.fills.filter(({ slotKey }) => slotOf(slots, slotKey))
  return fills.length === detachment.fills.length
    ? force
    : keptInPrimary(
        data,
        withDetachment(force, PRIMARY_DETACHMENT_KEY, (old) => ({ ...old, fills })),
      )
}

/** Changes the primary detachment. Other detachments that it doesn't allow stay, and are reported as issues. */
export function swapPrimaryDetachment(data: HH3Data, force: HH3Roster, defId: string): HH3Roster {
  const def = primaryDetachmentDefs(data, force).find(({ id }) => id === defId)
  if (!def) throw new Error(`${detachmentDef(data, defId)?.name ?? defId} is not open to this army`)
  return keptInPrimary(
    data,
    withDetachment(force, PRIMARY_DETACHMENT_KEY, (detachment) => ({ ...detachment, defId })),
  )
}

/* ---- Warlord courts ---- */

export function warlordDefsFor(data: HH3Data, force: HH3Roster): HH3DetachmentDef[] {
  const rite = ritePackageFor(force)
  return detachmentDefs(data).filter(
    (def) =>
      def.kind === 'warlord' &&
      !def.gateUnresolved &&
      gateAdmits(data, def.gate, force.legion) &&
      (!def.riteGate || def.riteGate === rite),
  )
}

/**
 * Keeps only units that still have a slot in the new warlord detachment, called a court. Removing a unit can also
 * remove slots that the unit had added, so this repeats until nothing changes.
 */
function keptUnder(data: HH3Data, court: HH3DetachmentDef, detachment: HH3Detachment): HH3Detachment {
  const slots = new Set(expandSlots(court, grantedSlots(data, detachment)).map((slot) => slot.slotKey))
  const fills = detachment.fills.filter((fill) => slots.has(fill.slotKey))
  return fills.length === detachment.fills.length
    ? detachment
    : keptUnder(data, court, { ...detachment, fills })
}

/** Replaces the force's warlord detachment with another one, and removes units whose slots the new one lacks. */
export function swapWarlordDef(data: HH3Data, force: HH3Roster, defId: string): HH3Roster {
  const court = detachmentDef(data, defId)
  if (court?.kind !== 'warlord') throw new Error(`${court?.name ?? defId} is not a warlord court`)
  if (!warlordDefsFor(data, force).includes(court)) {
    throw new Error(`${court.name} is not open to this army`)
  }
  return withDetachment(force, WARLORD_DETACHMENT_KEY, (detachment) =>
    keptUnder(data, court, { ...detachment, defId }),
  )
}
