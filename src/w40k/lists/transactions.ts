/*
 * Edits army lists by building new ones, and repairs what an edit makes invalid. Changes to units
 * mostly pass through `mapUnits`, which hands back the same list when nothing changed, so callers
 * can detect that by identity. An edit that may break an attachment is followed by a check of the
 * edited unit, of units that depend on a leader, or both. The Warlord is settled after a unit has
 * been added or removed. `compForTierChange` differs in that it returns a loadout and its cost
 * instead of a list.
 */
import { withFields } from '@/basics/fields'
import { withNonEditChangeTime } from '@/lists/stamps'
import { sameEnhancementCard } from '@/w40k/data/codex'
import type { Datasheet, Detachment } from '@/w40k/data/records'
import { KOTC, KOTC_TYPE } from './formats/kotc'
import { clampComp } from './loadout/clamp'
import { defaultComp } from './loadout/defaults'
import { wargearCost } from './loadout/kitCost'
import { defaultDp } from './loadout/points'
import { rosterShape } from './loadout/unitSizes'
import { detachmentPicking } from './playRules'
import type { Roster, RosterUnit, UnitComp, WargearPick } from './records'
import { eligibleBodyguards, lacksRequiredLeader } from './rules/attachment/attachTargets'
import { requiresWarlord } from './rules/cards/cardBans'
import { isCrusadeList } from './rules/openPlay'
import { namedWarlords } from './rules/roles'
import { unitData } from './unitData'

/** A unit entry before the list gives it a uid. */
export type UnitFields = Omit<RosterUnit, 'uid'>

// Every transaction takes a list and returns the changed one; unchanged parts are shared between the two.

/** Maps the units; returns the same list if no unit changes. */
function mapUnits(roster: Roster, change: (unit: RosterUnit) => RosterUnit): Roster {
  // `change` must return the unit itself when it has nothing to do, because the comparison below
  // is by identity and an equal copy would count as a change.
  const units = roster.units.map(change)
  return units.some((unit, at) => unit !== roster.units[at]) ? { ...roster, units } : roster
}

/**
 * Writes the fields as given, without checking attachments or the Warlord; callers in need of that
 * add the step themselves. An unknown uid returns the same list.
 */
export const updateUnitTx = (roster: Roster, uid: string, fields: Partial<UnitFields>): Roster =>
  mapUnits(roster, (unit) => (unit.uid === uid ? withFields<RosterUnit>(unit, fields) : unit))

function mustBeWarlord(roster: Roster, unit: RosterUnit): boolean {
  // An allied unit is never obliged to be the Warlord, whatever its datasheet says.
  const datasheet = unit.alliedFactionId ? undefined : unitData(roster, unit)
  if (!datasheet) return false
  // The obligation comes either from the unit's own datasheet or from the names that the list as a
  // whole prescribes.
  return requiresWarlord(datasheet).required || Boolean(namedWarlords(roster)?.names.includes(datasheet.name))
}

/**
 * Makes one unit the Warlord and takes the role from any other, so that no two units hold it.
 */
const warlordTo = (roster: Roster, uid: string) =>
  mapUnits(roster, (unit) => {
    if (unit.uid === uid) return { ...unit, warlord: true }
    return unit.warlord ? { ...unit, warlord: false } : unit
  })

/**
 * Expects `added` to be the very object in the list, since it is told apart from the others by
 * identity.
 */
function warlordAfterAdd(roster: Roster, added: RosterUnit): Roster {
  if (!mustBeWarlord(roster, added)) return roster
  // If a unit that must be Warlord already is, it keeps the role: a King added after a Lord
  // changes nothing. A Warlord without that obligation, such as a Captain, gives way.
  const settled = roster.units.some((unit) => unit !== added && unit.warlord && mustBeWarlord(roster, unit))
  return settled ? roster : warlordTo(roster, added.uid)
}

function warlordAfterRemove(roster: Roster): Roster {
  // The first obliged unit in list order inherits the role. If there is none, the list stays
  // without a Warlord.
  const heir = roster.units.find((unit) => mustBeWarlord(roster, unit))
  return heir ? warlordTo(roster, heir.uid) : roster
}

const detached = (unit: RosterUnit) => withFields(unit, { attachedToUid: undefined })

/** Detaching one unit can invalidate another's attachment, so repeat until every attachment is valid. */
function detachStrandedJoins(roster: Roster): Roster {
  // The recursion ends only if `lacksRequiredLeader` is false for a unit once it is detached;
  // otherwise the same unit would be found again and again.
  const lost = roster.units.find((unit) => lacksRequiredLeader(roster, unit))
  return lost
    ? detachStrandedJoins(mapUnits(roster, (unit) => (unit === lost ? detached(unit) : unit)))
    : roster
}

/**
 * Call this after a change to the unit that may have made its current target ineligible.
 */
function detachIfIneligible(roster: Roster, uid: string): Roster {
  const unit = roster.units.find((entry) => entry.uid === uid)
  if (!unit?.attachedToUid) return roster
  if (eligibleBodyguards(roster, unit).some((target) => target.uid === unit.attachedToUid)) return roster
  // The detached unit may have been the leader that another attachment needs, so the whole list is
  // checked next.
  return detachStrandedJoins(updateUnitTx(roster, uid, { attachedToUid: undefined }))
}

export function addUnitTx(roster: Roster, fields: UnitFields, uid: string): Roster {
  const added = { ...fields, uid }
  return warlordAfterAdd({ ...roster, units: [...roster.units, added] }, added)
}

/** Removes the unit, and detaches the units that were attached to it. */
export function removeUnitTx(roster: Roster, uid: string): Roster {
  // The unit is kept at hand because its Warlord role is needed after it has left the list.
  const removed = roster.units.find((unit) => unit.uid === uid)
  if (!removed) return detachStrandedJoins(roster)
  const units = roster.units
    .filter((unit) => unit !== removed)
    .map((unit) => (unit.attachedToUid === uid ? detached(unit) : unit))
  // Direct attachments are gone by now; this step finds units that lost their leader instead, such
  // as Servitors whose Techmarine was removed from the Squad.
  const left = detachStrandedJoins({ ...roster, units })
  // An heir is sought only if the Warlord itself left. A player's choice of Warlord survives the
  // removal of other units.
  return removed.warlord ? warlordAfterRemove(left) : left
}

/** Fields that a copy of the unit doesn't take over. */
const NOT_COPIED: Partial<UnitFields> = {
  warlord: undefined,
  characterUpgrade: undefined,
  enhancementName: undefined,
  enhancementPoints: undefined,
  enhancementDetachment: undefined,
  upgradeName: undefined,
  upgradePoints: undefined,
  attachedToUid: undefined,
  split: undefined,
  crusade: undefined,
}

export function duplicateUnitTx(roster: Roster, uid: string, newUid: string): Roster {
  // For an unknown uid this is -1, which finds no unit, and the list is returned as it is.
  const at = roster.units.findIndex((unit) => unit.uid === uid)
  const unit = roster.units[at]
  if (!unit) return roster
  // The new uid comes last, because the copy would otherwise keep the uid of the original.
  const copy = withFields<RosterUnit>(unit, { ...NOT_COPIED, uid: newUid })
  return { ...roster, units: [...roster.units.slice(0, at + 1), copy, ...roster.units.slice(at + 1)] }
}

export function setWarlordTx(roster: Roster, uid: string): Roster {
  return mapUnits(roster, (unit) => {
    // True just for the chosen unit, and false even there if it already is the Warlord, so a
    // second choice clears the role.
    const warlord = unit.uid === uid && !unit.warlord
    // A missing flag counts as false, which keeps units without the role untouched.
    return Boolean(unit.warlord) === warlord ? unit : { ...unit, warlord }
  })
}

/**
 * The three fields are cleared together, so that no price or source outlives the name. Upgrades
 * aren't affected.
 */
const NO_ENHANCEMENT: Partial<UnitFields> = {
  enhancementName: undefined,
  enhancementPoints: undefined,
  enhancementDetachment: undefined,
}

export function setCharacterUpgradeTx(roster: Roster, uid: string, on: boolean): Roster {
  if (on) return updateUnitTx(roster, uid, { characterUpgrade: true })
  // Without the upgrade the unit may neither lead the army nor carry an Enhancement, so both go in
  // the same step.
  const off = updateUnitTx(roster, uid, { ...NO_ENHANCEMENT, characterUpgrade: false, warlord: false })
  // The attachment may have rested on being a Character, so it is checked against the changed
  // unit.
  return detachIfIneligible(off, uid)
}

/**
 * Sets the unit's keyword choice. A different choice removes the Enhancement, which may have depended on the old one.
 */
export function setKeywordChoiceTx(roster: Roster, uid: string, choice: string | undefined): Roster {
  const chosen = mapUnits(roster, (unit) =>
    unit.uid !== uid || unit.keywordChoice === choice
      ? unit
      : withFields(unit, { ...NO_ENHANCEMENT, keywordChoice: choice }),
  )
  // The same list means the same choice or an unknown uid, and the attachment needs no check.
  return chosen === roster ? roster : detachIfIneligible(chosen, uid)
}

export function toggleUnitWargearTx(roster: Roster, uid: string, item: WargearPick): Roster {
  return mapUnits(roster, (unit) => {
    if (unit.uid !== uid) return unit
    const wargear = unit.wargear ?? []
    // Wargear is matched by name alone. If the list gets shorter the item was there and is now
    // removed; with Icon at 5 points, toggling Icon at 10 removes it rather than changing the
    // price.
    const others = wargear.filter((entry) => entry.name !== item.name)
    return { ...unit, wargear: others.length < wargear.length ? others : [...wargear, item] }
  })
}

/** An Enhancement or Upgrade chosen for a unit. */
export interface ChosenEnhancement {
  name: string
  points?: number
  /** The detachment that the Enhancement or Upgrade belongs to. */
  from?: string
}

/** Gives the unit an Enhancement; without `card`, removes the one that it has. */
export function setUnitEnhancementTx(roster: Roster, uid: string, card?: ChosenEnhancement): Roster {
  // A card replaces all three fields, so one without `from` also clears the source of the previous
  // Enhancement.
  const fields = card
    ? { enhancementName: card.name, enhancementPoints: card.points, enhancementDetachment: card.from }
    : NO_ENHANCEMENT
  return detachIfIneligible(updateUnitTx(roster, uid, fields), uid)
}

/**
 * Without a card both fields are removed. The check follows because an Upgrade can be what allows
 * the unit to join its target, as Escort does in the tests.
 */
export const setUnitUpgradeTx = (roster: Roster, uid: string, card?: ChosenEnhancement): Roster =>
  detachIfIneligible(updateUnitTx(roster, uid, { upgradeName: card?.name, upgradePoints: card?.points }), uid)

/** Attaches the unit; without a target, detaches it. The caller must have checked that the target is eligible. */
export const setUnitAttachmentTx = (roster: Roster, uid: string, targetUid: string | undefined): Roster =>
  detachStrandedJoins(updateUnitTx(roster, uid, { attachedToUid: targetUid }))

/** The unit's loadout adapted to another size; undefined for a datasheet without composition. */
export function compForTierChange(
  datasheet: Datasheet | undefined,
  unit: RosterUnit,
  tierIndex: number,
): { comp: UnitComp; wargearPoints: number } | undefined {
  const allied = Boolean(unit.alliedFactionId)
  const { composition, size } = rosterShape(datasheet, tierIndex, allied)
  if (!composition) return undefined
  // A unit without a stored loadout has the default one of its present size, so that is built
  // first and then fitted to the new size.
  const old = rosterShape(datasheet, unit.tierIndex, allied)
  const comp = clampComp(
    composition,
    size,
    unit.comp ?? defaultComp(old.composition ?? composition, old.size),
  )
  // The cost is taken from the fitted loadout, since clamping may have removed paid weapons.
  return { comp, wargearPoints: wargearCost(composition, comp, datasheet?.wargear) }
}

export function setPointsLimitTx(roster: Roster, points: number, gameType?: Roster['gameType']): Roster {
  // The format's own limit wins over `points`, so 2000 with this game type becomes 600.
  const pointsLimit = gameType === KOTC_TYPE ? KOTC.points : points
  if (!Number.isFinite(pointsLimit) || pointsLimit <= 0) return roster
  if (pointsLimit === roster.pointsLimit && gameType === roster.gameType) return roster
  // An omitted `gameType` is written as undefined, which takes the list out of its format. The
  // detachment points follow from the new limit.
  return withFields(roster, { gameType, pointsLimit, dpLimit: defaultDp(pointsLimit) })
}

/** The names selected after a tap on one detachment. */
function nextDetachmentNames(roster: Roster, name: string): string[] {
  const { detachmentNames } = roster
  // Deselecting comes before the single-choice rule, so a tap on the sole selected detachment
  // leaves none.
  if (detachmentNames.includes(name)) return detachmentNames.filter((chosen) => chosen !== name)
  return detachmentPicking(roster).single ? [name] : [...detachmentNames, name]
}

/**
 * Selects or deselects a detachment. Units lose Enhancements and Upgrades that no selected detachment offers any more.
 */
export function toggleDetachmentTx(roster: Roster, name: string, offered: readonly Detachment[]): Roster {
  const detachmentNames = nextDetachmentNames(roster, name)
  const next = { ...roster, detachmentNames }
  // Adding a detachment can't take a card away, so the units are cleaned only when one was
  // deselected.
  const dropped = roster.detachmentNames.some((chosen) => !detachmentNames.includes(chosen))
  if (!dropped || isCrusadeList(roster)) return next
  const selected = offered.filter((detachment) => detachmentNames.includes(detachment.name))
  const upgrades = new Set(
    selected.flatMap((detachment) => detachment.upgrades ?? []).map((item) => item.name),
  )
  const cleaned = mapUnits(next, (unit) => {
    const fields = {
      ...enhancementAfter(unit, selected, offered),
      ...(unit.upgradeName &&
        !upgrades.has(unit.upgradeName) && { upgradeName: undefined, upgradePoints: undefined }),
    }
    // A unit with nothing to change must be returned itself, or `mapUnits` would see a change.
    return Object.keys(fields).length ? withFields(unit, fields) : unit
  })
  // Each check works on the result of the one before, and goes by uid because earlier rounds may
  // have replaced unit objects.
  return cleaned.units.reduce((list, unit) => detachIfIneligible(list, unit.uid), cleaned)
}

/** Changes to a unit's Enhancement when only the detachments in `selected` remain. */
function enhancementAfter(
  unit: RosterUnit,
  selected: readonly Detachment[],
  offered: readonly Detachment[],
): Partial<UnitFields> {
  const { enhancementName, enhancementDetachment: source } = unit
  // Nothing to do without an Enhancement, or while its source is still selected.
  if (!enhancementName || selected.some((detachment) => detachment.name === source)) return {}
  const cardIn = (detachment: Detachment | undefined) =>
    detachment?.enhancements?.find((item) => item.name === enhancementName)
  // Undefined if the unit has no recorded source or the source no longer has the card; then a
  // matching name is enough below.
  const card = source ? cardIn(offered.find((detachment) => detachment.name === source)) : undefined
  // Takes the first selected detachment with the same card. Moving from A to B in the tests, Crown
  // at 20 points finds a home, while Sword at 20 doesn't match the one at 25.
  const home = selected.find((detachment) => {
    const same = cardIn(detachment)
    return same && (!card || sameEnhancementCard(same, card))
  })
  if (!home) return NO_ENHANCEMENT
  // Only a recorded source is rewritten; a unit without one keeps its fields as they are.
  return source ? { enhancementDetachment: home.name } : {}
}

/**
 * Unlocking removes the field instead of storing false. The time is recorded as a change that
 * isn't an edit.
 */
export const setLockedTx = (roster: Roster, locked: boolean, time: string): Roster =>
  withNonEditChangeTime(withFields(roster, { locked: locked || undefined }), time)

/**
 * Copies the nested counts and weapons as well, so that the two lists don't share them.
 */
const copyComp = (comp: UnitComp | undefined): UnitComp | undefined =>
  comp && JSON.parse(JSON.stringify(comp))

/** An editable copy: unlocked, submitted nowhere, with uids of its own. */
export function duplicateRosterTx(
  roster: Roster,
  { id, name }: Pick<Roster, 'id' | 'name'>,
  newUid: () => string,
): Roster {
  const now = new Date().toISOString()
  // An army mustered from a Crusade force keeps its uids: by them, the force recognises the units that fought.
  const uids = new Map(roster.units.map(({ uid }) => [uid, roster.crusadeArmyOf ? uid : newUid()]))
  // A uid that isn't in the list gives undefined, which drops references to units that are gone.
  const renamed = (uid: string | undefined) => (uid === undefined ? undefined : uids.get(uid))
  return withFields(roster, {
    id,
    name,
    createdAt: now,
    updatedAt: now,
    editedAt: undefined,
    locked: undefined,
    submittedTo: undefined,
    lockedBySubmission: undefined,
    unitOrder: roster.unitOrder?.flatMap((uid) => renamed(uid) ?? []),
    units: roster.units.map((unit) =>
      withFields(unit, {
        uid: renamed(unit.uid) as string,
        attachedToUid: renamed(unit.attachedToUid),
        comp: copyComp(unit.comp),
        wargear: unit.wargear?.map((item) => ({ ...item })),
      }),
    ),
  })
}
