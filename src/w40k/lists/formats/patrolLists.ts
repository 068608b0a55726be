/*
 * Builds a list from a Combat Patrol box and decides whether a list still agrees with it. The box
 * is looked up from the list's `patrolId`, expanded into single units, and merged with what the
 * player may choose: Enhancement, attachments and Warlord. Comparisons go through one set of unit
 * fields that leaves those choices out, so changing them never breaks the match. Nothing here
 * changes a roster in place.
 */
import { trk } from '@/i18n/tr'
import type { Datasheet, Enhancement } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import type { PlayRules } from '../editions/records'
import type { Roster, RosterUnit } from '../records'
import { type CombatPatrol, PATROL_EDITION, PATROL_TYPE, patrolById, patrolUnits } from './patrols'

export const PATROL = {
  edition: PATROL_EDITION,
  name: trk('Combat Patrol'),
  points: 500,
  /** How many of the box's Enhancements a list can have. */
  enhancements: 1,
  barredCoreStratagems: ['Crushing Impact', 'Explosives', 'Rapid Ingress'] as readonly string[],
  /** The terrain layout for a D6 roll. */
  layoutFor: (roll: number): 'A' | 'B' | 'C' => (roll <= 2 ? 'A' : roll <= 4 ? 'B' : 'C'),
  battleRounds: 5,
  boardInches: { width: 44, depth: 30 },
  reserveShare: 0.5,
  primaryMax: 45,
  primaryRoundMax: 15,
  battleReady: 10,
} as const

/**
 * Both parts are needed: a list with this game type in another edition counts as an ordinary list.
 */
export const isPatrol = (roster: Pick<Roster, 'gameType' | 'edition'> | null | undefined): boolean =>
  roster?.gameType === PATROL_TYPE && rosterEdition(roster) === PATROL.edition

/** The rules of an edition, as changed for Combat Patrol. */
export const patrolRules = (rules: PlayRules): PlayRules => ({
  ...rules,
  format: PATROL,
  units: 'fixed',
  detachments: { single: true, showDp: false, fixed: true },
  sizes: rules.sizes.map((size) => ({ ...size, enhancements: PATROL.enhancements })),
  coreStratagems: rules.coreStratagems.filter(({ name }) => !PATROL.barredCoreStratagems.includes(name)),
})

export const rosterPatrol = (roster: Roster): CombatPatrol | undefined =>
  isPatrol(roster) ? patrolById(PATROL.edition, roster.patrolId) : undefined

export const rosterPatrolUnits = (roster: Roster): Datasheet[] => patrolUnits(rosterPatrol(roster))

export const patrolEnhancements = (roster: Roster): Enhancement[] =>
  rosterPatrol(roster)?.detachment.enhancements ?? []

/**
 * A box entry with `count` 2 gives two units, each with its own uid. Entries without a datasheet
 * are left out.
 */
function patrolBoxUnits(box: CombatPatrol, newUid: () => string): RosterUnit[] {
  const names = new Map(patrolUnits(box).map((datasheet) => [datasheet.id, datasheet.name]))
  const units: RosterUnit[] = []
  for (const { unitId, count } of box.box) {
    const name = names.get(unitId)
    if (name === undefined) continue
    for (let copy = 0; copy < count; copy++) {
      units.push({ uid: newUid(), unitId, name, tierIndex: 0, points: 0 })
    }
  }
  const warlord = units.find((unit) => unit.unitId === box.warlord)
  // Compared by identity, so that only the first copy of the Warlord's datasheet is marked.
  return units.map((unit) => (unit === warlord ? { ...unit, warlord: true } : unit))
}

/**
 * Rebuilds the list from the box. If the list already had this box, its Enhancements, attachments and Warlord are kept.
 */
export function patrolRosterTx(roster: Roster, box: CombatPatrol, newUid: () => string): Roster {
  // A list with a discontinued box has another id than its replacement, so nothing is kept from
  // its units.
  const sameBox = roster.gameType === PATROL_TYPE && roster.patrolId === box.id
  const unmatched = sameBox ? [...roster.units] : []
  const rebuilt = patrolBoxUnits(box, newUid).map(({ warlord: boxWarlord, ...fresh }) => {
    const at = unmatched.findIndex((unit) => unit.unitId === fresh.unitId)
    // Each old unit is taken out once used. Two units of the same datasheet, such as u3 and u4,
    // therefore keep their own uids instead of both becoming u3.
    const old = at < 0 ? undefined : unmatched.splice(at, 1)[0]
    const unit: RosterUnit = {
      ...fresh,
      ...(old && { uid: old.uid }),
      ...(old?.enhancementName && { enhancementName: old.enhancementName, enhancementPoints: 0 }),
    }
    return { unit, old, boxWarlord }
  })
  // Attachments need a second pass, because the full set of uids is known only now. An attachment
  // to a unit that is gone is dropped.
  const uids = new Set(rebuilt.map(({ unit }) => unit.uid))
  // The old Warlord comes first if its unit survived, then the box's usual one, then the first
  // unit.
  const lord =
    rebuilt.find((entry) => entry.old?.warlord) ?? rebuilt.find((entry) => entry.boxWarlord) ?? rebuilt[0]
  const units = rebuilt.map((entry): RosterUnit => {
    const target = entry.old?.attachedToUid
    return {
      ...entry.unit,
      ...(target && uids.has(target) && { attachedToUid: target }),
      ...(entry === lord && { warlord: true }),
    }
  })
  // The disposition is dropped; other fields, such as the list's name, stay unless set below.
  const { disposition: _, dispositionAuto: __, ...kept } = roster
  return {
    ...kept,
    edition: box.edition,
    factionId: box.factionId,
    gameType: PATROL_TYPE,
    patrolId: box.id,
    pointsLimit: PATROL.points,
    dpLimit: Math.max(1, box.detachment.dp ?? 1),
    detachmentNames: [box.detachment.name],
    units,
  }
}

/** The fields in which a unit must match the Combat Patrol box. */
const boxShape = (unit: RosterUnit) => [
  unit.unitId,
  unit.alliedFactionId,
  unit.tierIndex,
  unit.comp,
  unit.wargear,
  unit.upgradeName,
  unit.characterUpgrade,
  unit.keywordChoice,
]

/**
 * Sorting makes the order of units irrelevant, while duplicates still count. A missing field is
 * written as null, so it differs from an empty array.
 */
const sortedShapes = (units: readonly RosterUnit[]) =>
  units.map((unit) => JSON.stringify(boxShape(unit))).sort()

export function matchesBox(roster: Roster): boolean {
  const box = rosterPatrol(roster)
  if (!box) return false
  const boxed = sortedShapes(patrolBoxUnits(box, () => ''))
  return JSON.stringify(boxed) === JSON.stringify(sortedShapes(roster.units))
}

/**
 * Unlike the match with the box, this includes each uid, so replacing a unit with an identical one
 * counts as a change.
 */
const boxSignature = (roster: Roster) =>
  JSON.stringify([
    roster.gameType,
    roster.patrolId,
    roster.edition,
    roster.factionId,
    roster.detachmentNames,
    roster.pointsLimit,
    roster.units.map((unit) => JSON.stringify([unit.uid, ...boxShape(unit)])).sort(),
  ])

/** Whether an edit is allowed: a Combat Patrol list must still match its box afterwards. */
export function patrolEditAllowed(before: Roster, after: Roster): boolean {
  if (!isPatrol(before) && !isPatrol(after)) return true
  if (isPatrol(before) !== isPatrol(after)) return false
  // An unchanged signature is allowed even if the list no longer matches its box, so its
  // Enhancements and Warlord can still be edited.
  if (boxSignature(before) === boxSignature(after)) return true
  // This lets a list that has drifted from its box be rebuilt, as long as its `patrolId` stays the
  // same.
  return before.patrolId === after.patrolId && matchesBox(after)
}
