/*
 * Turns a matched army into a new roster object, which is returned and not stored here. Matched
 * units first become roster units with fresh uids, while a map from uid to matched unit keeps the
 * parsed data that roster units don't carry. Attachments are then worked out from that map, and a
 * known patrol finally passes the roster through the patrol transformation.
 */
import { withFields } from '@/basics/fields'
import { groupBy } from '@/basics/grouping'
import { randomText } from '@/basics/ids'
import { PATROL, patrolRosterTx } from '@/w40k/lists/formats/patrolLists'
import { PATROL_TYPE, patrolById } from '@/w40k/lists/formats/patrols'
import { defaultDp } from '@/w40k/lists/loadout/points'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { candidateBodyguards } from '@/w40k/lists/rules/attachment/attachTargets'
import type { MatchedArmy } from './matchArmy'
import type { MatchedUnit } from './matchUnits'

/**
 * Shared by all imports in this session, so uids made within the same millisecond still differ.
 */
let uidsMade = 0

export const genUid = (): string => `imp-${Date.now().toString(36)}-${(uidsMade++).toString(36)}`

/** Builds a new list without storing it. Undefined if the faction isn't known. */
export function buildImportedRoster(matched: MatchedArmy): Roster | undefined {
  const { factionId, patrolId } = matched
  if (!factionId) return undefined
  const sources = new Map<string, MatchedUnit>()
  const warlord = matched.units.find((unit) => unit.unitId && unit.parsed.warlord)
  const units = matched.units.flatMap((unit): RosterUnit[] => {
    // Takes out what belongs to the parsing only; everything left in `choices` is copied to the
    // roster unit.
    const { parsed: _, unread: __, surplus: ___, matched: known, unitId, unitName = '', ...choices } = unit
    if (!known || !unitId) return []
    const uid = genUid()
    sources.set(uid, unit)
    return [
      withFields({ uid, unitId, name: unitName, ...choices, ...(unit === warlord && { warlord: true }) }),
    ]
  })

  const now = new Date().toISOString()
  // Stays undefined for an unknown patrol too; the roster then gets no game type instead of a
  // patrol type without its patrol.
  const patrol = matched.gameType === PATROL_TYPE ? patrolById(PATROL.edition, patrolId) : undefined
  const roster = withFields<Roster>({
    id: `imp-${Date.now().toString(36)}-${randomText(5)}`,
    name: matched.name,
    edition: matched.edition,
    factionId,
    factionName: matched.factionName ?? factionId,
    detachmentNames: matched.detachmentNames,
    dpLimit: defaultDp(matched.pointsLimit),
    pointsLimit: matched.pointsLimit,
    gameType: matched.gameType === PATROL_TYPE && !patrol ? undefined : matched.gameType,
    patrolId: patrol?.id,
    openPlay: matched.openPlay,
    units,
    disposition: matched.disposition,
    createdAt: now,
    updatedAt: now,
  })
  // Must come before the patrol step: every unit's uid is looked up in `sources`, which holds only
  // the uids made above.
  const attached = withAttachments(roster, sources)
  return patrol ? patrolRosterTx(attached, patrol, genUid) : attached
}

/** The unit that most members of the group may join. */
function mostJoined(roster: Roster, members: readonly RosterUnit[]): RosterUnit | undefined {
  // A unit appears here once for each member that may join it. With two leaders that may both join
  // one squad, the squad counts 2 and wins. Ties go to the earlier member, as the sort is stable.
  const targets = members.flatMap((unit) => candidateBodyguards(roster, unit))
  const joiners = (unit: RosterUnit) => targets.filter((target) => target === unit).length
  const [first] = [...members].sort((a, b) => joiners(b) - joiners(a))
  return first && joiners(first) > 0 ? first : undefined
}

/**
 * Attaches the units that the list groups together: each to the squad or, if it can't join that, to another unit of the
 * group.
 */
function withAttachments(roster: Roster, sources: ReadonlyMap<string, MatchedUnit>): Roster {
  const parsedOf = (unit: RosterUnit) => sources.get(unit.uid)!.parsed
  const targets = new Map<string, string>()
  const withTargets = (): Roster => ({
    ...roster,
    units: roster.units.map((unit) => {
      const target = targets.get(unit.uid)
      return target ? { ...unit, attachedToUid: target } : unit
    }),
  })
  for (const members of groupBy(roster.units, (unit) => parsedOf(unit).groupId).values()) {
    const kindOf = (unit: RosterUnit) => parsedOf(unit).attachKind
    const named = members.find((unit) => kindOf(unit) === 'bodyguard')
    const bodyguard = named ?? mostJoined(roster, members)
    if (!bodyguard) continue
    // If the list doesn't say which unit is the bodyguard, all other units of the group join the likeliest one.
    const joining = members.filter(
      (unit) => unit !== bodyguard && (named ? kindOf(unit) && kindOf(unit) !== 'bodyguard' : true),
    )
    // Set the whole group's targets first, so that each check below sees the other attachments.
    for (const unit of joining) targets.set(unit.uid, bodyguard.uid)
    for (const unit of joining) {
      const now = withTargets()
      // Look the unit up by uid, since `withTargets` copies units that have a target.
      const candidates = candidateBodyguards(now, now.units.find(({ uid }) => uid === unit.uid)!)
      const suits = (target: RosterUnit) => candidates.some(({ uid }) => uid === target.uid)
      // Rules out the unit itself and any unit already attached to it, so that two units never
      // point at each other.
      const free = (target: RosterUnit) => target !== unit && targets.get(target.uid) !== unit.uid
      // If nothing else suits either, the unit stays attached to the bodyguard.
      const other = suits(bodyguard) ? undefined : joining.find((target) => free(target) && suits(target))
      if (other) targets.set(unit.uid, other.uid)
    }
  }
  return withTargets()
}
