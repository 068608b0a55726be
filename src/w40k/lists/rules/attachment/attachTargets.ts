import { norm } from '@/basics/names'
import { shareCodexGame } from '@/w40k/data/codex'
import type { AttachJoin, Datasheet, LeaderCap } from '@/w40k/data/records'
import { unitSizeAtTier } from '../../loadout/unitSizes'
import { memoByRecord } from '../../memo'
import type { Roster, RosterUnit } from '../../records'
import { unitData } from '../../unitData'
import { keywordCondHolds, keywordCondShown } from '../keywordConditions'
import { hasKeyword, matchesExclusion, matchesLeaderPhrase, unitMatchesPhrase } from '../phraseMatch'
import { subjectNamesUnit, subjectTokens } from '../phrases'
import {
  attachAllowanceOf,
  attachExtendsOf,
  canAttach,
  isSupport,
  joinClauseOf,
  joinFor,
  leaderCapOf,
  proxyClauseOf,
} from './attachClauses'
import { attachedTo, bodyguardOf, conflictingEnhancements } from './attachment'

/** The units that a datasheet can lead: their names and keyword conditions, normalised. */
const leads = memoByRecord((datasheet: Datasheet) => ({
  names: new Set((datasheet.attachTo ?? []).map(norm)),
  conds: (datasheet.attachToKeywords ?? []).map((cond) => cond.map(norm)),
}))

const foldedKeywords = memoByRecord((datasheet: Datasheet) => datasheet.keywords.map(norm))

/**
 * Whether the bodyguard has a rule for this leader: "If a model can lead a Cultist Mob, it can also lead this unit."
 */
function admittedByProxy(bodyguard: Datasheet, leader: Datasheet): boolean {
  const proxy = proxyClauseOf(bodyguard)
  if (!proxy?.proxyOf.some((name) => leads(leader).names.has(norm(name)))) return false
  if (proxy.subject && !proxy.subject.some((phrase) => unitMatchesPhrase(leader, phrase))) return false
  return !(proxy.excluding && matchesExclusion(leader, proxy.excluding))
}

const namedBy = (bodyguard: Datasheet, leader: Datasheet) =>
  admittedByProxy(bodyguard, leader) || leads(leader).names.has(norm(bodyguard.name))

/** Whether the joiner's own rule lets it join the target. */
function joinTargetOk(
  roster: Roster,
  { targets, ledBy }: AttachJoin,
  { joiner, target }: { joiner: RosterUnit; target: RosterUnit },
): boolean {
  const datasheet = unitData(roster, target)
  if (bodyguardOf(roster, target) && (!targets.length || ledBy)) return false
  if (targets.length && !targets.some((phrase) => unitMatchesPhrase(datasheet, phrase))) return false
  if (!ledBy) return true
  return attachedTo(roster, target.uid).some(
    (unit) => unit.uid !== joiner.uid && matchesLeaderPhrase(unitData(roster, unit), ledBy),
  )
}

/** The units in the list that this unit can lead or join, whether or not they have a place left. */
export function candidateBodyguards(roster: Roster, unit: RosterUnit): RosterUnit[] {
  const datasheet = unitData(roster, unit)
  const extension = attachExtendsOf(roster, unit)
  if (!canAttach(datasheet) && !extension) return []
  const join = joinFor(datasheet)
  const conds = datasheet ? leads(datasheet).conds : []
  const moreNames = (extension?.units ?? []).map(norm)
  const moreKeywords = extension?.keywords ?? []
  return roster.units.filter((target) => {
    const bodyguard = target.uid === unit.uid ? undefined : unitData(roster, target)
    if (!bodyguard || (datasheet && !shareCodexGame(bodyguard, datasheet))) return false
    if (join && joinTargetOk(roster, join, { joiner: unit, target })) return true
    if (datasheet && namedBy(bodyguard, datasheet)) return true
    // If the bodyguard is an ally, also check the character's datasheet in the ally's faction: it may be the only one
    // that names the bodyguard.
    const { alliedFactionId } = target
    const twin = alliedFactionId && unitData(roster, { unitId: unit.unitId, alliedFactionId })
    if (twin && namedBy(bodyguard, twin)) return true
    if (moreNames.includes(norm(bodyguard.name))) return true
    // Leaders can't join a Character just because it has the right keywords.
    const keywords = foldedKeywords(bodyguard)
    if (keywords.includes('character')) return false
    return (
      conds.some((cond) => keywordCondHolds(cond, keywords)) ||
      moreKeywords.some((keyword) => subjectNamesUnit(keyword, subjectTokens(bodyguard)))
    )
  })
}

/** Whether all these units may be attached to the bodyguard together. */
export function seatingLegal(
  roster: Roster,
  bodyguard: RosterUnit,
  attachers: readonly RosterUnit[],
): boolean {
  const seats = attachers.map((unit) => {
    const datasheet = unitData(roster, unit)
    return {
      unit,
      datasheet,
      support: isSupport(datasheet, roster),
      allowance: attachAllowanceOf(datasheet),
      pair: joinClauseOf(datasheet)?.exclusivePair,
    }
  })
  type Seat = (typeof seats)[number]
  const count = (phrase: string) => seats.filter((seat) => unitMatchesPhrase(seat.datasheet, phrase)).length
  const forbids = ({ unit, allowance, pair }: Seat) =>
    (allowance?.noDuplicates && attachers.filter((other) => other.unitId === unit.unitId).length > 1) ||
    (allowance?.uniqueName && count(allowance.uniqueName) > 1) ||
    pair?.every((phrase) => count(phrase) > 0)
  if (seats.some(forbids)) return false

  const host = unitData(roster, bodyguard)
  const standsFor = new Set(proxyClauseOf(host)?.proxyOf.map(norm))
  const isHost = (phrase: string) => unitMatchesPhrase(host, phrase) || standsFor.has(norm(phrase))

  /** Whether the unit can join without using up one of the bodyguard's places. */
  const takesNoPlace = ({ unit, datasheet, support, allowance }: Seat) => {
    if (!allowance) return false
    if (allowance.joins) return !support
    const { alongside, maxOthers, bodyguards } = allowance
    if (bodyguards && !bodyguards.some(isHost)) return false
    const welcome = (other: Datasheet | undefined) =>
      alongside.some((phrase) => unitMatchesPhrase(other, phrase))
    const peers = seats.filter((other) => other.unit !== unit && other.support === support)
    if (peers.length > maxOthers) return false
    if (alongside.length && !peers.every((peer) => welcome(peer.datasheet))) return false
    return !support || welcome(datasheet)
  }
  const seated = seats.filter((seat) => !takesNoPlace(seat))
  if (seated.filter((seat) => seat.support).length > 1) return false
  return leadersFit(
    capOf(host, bodyguard),
    seated.filter((seat) => !seat.support),
  )
}

function capOf(datasheet: Datasheet | undefined, bodyguard: RosterUnit): LeaderCap {
  const cap = leaderCapOf(datasheet)
  return cap.minModels && unitSizeAtTier(datasheet, bodyguard.tierIndex) < cap.minModels ? { max: 1 } : cap
}

function leadersFit(
  cap: LeaderCap,
  leaders: readonly { unit: RosterUnit; datasheet: Datasheet | undefined }[],
): boolean {
  const { max, requiresKeyword, maxOneWithKeyword, noDuplicates } = cap
  if (leaders.length > max) return false
  if (leaders.length < 2) return true
  const sheets = leaders.map((leader) => leader.datasheet)
  if (requiresKeyword && !sheets.some((datasheet) => unitMatchesPhrase(datasheet, requiresKeyword)))
    return false
  if (
    maxOneWithKeyword &&
    sheets.filter((datasheet) => datasheet && hasKeyword(datasheet, maxOneWithKeyword)).length > 1
  ) {
    return false
  }
  return !noDuplicates || new Set(leaders.map((leader) => leader.unit.unitId)).size === leaders.length
}

/** The bodyguards that the unit may be attached to now. */
export function eligibleBodyguards(roster: Roster, unit: RosterUnit): RosterUnit[] {
  return candidateBodyguards(roster, unit).filter((bodyguard) => {
    const others = attachedTo(roster, bodyguard.uid).filter((other) => other.uid !== unit.uid)
    return (
      !conflictingEnhancements(roster, [bodyguard, ...others, unit]).length &&
      seatingLegal(roster, bodyguard, [...others, unit])
    )
  })
}

/** Whether the unit has joined another that no longer has the leader required for that. */
export function lacksRequiredLeader(roster: Roster, unit: RosterUnit): boolean {
  if (!unit.attachedToUid || !joinFor(unitData(roster, unit))?.ledBy) return false
  return !candidateBodyguards(roster, unit).some((target) => target.uid === unit.attachedToUid)
}

/** Whether a unit is attached to another that its datasheet doesn't allow, as in lists made with an older book. */
export function isWronglyAttached(roster: Roster, unit: RosterUnit): boolean {
  const target = bodyguardOf(roster, unit)
  if (!target || !unitData(roster, unit) || !unitData(roster, target)) return false
  return !candidateBodyguards(roster, unit).includes(target)
}

/** Whether the unit must join another, but there is none that it can join. */
export function isUnjoinedMandatory(roster: Roster, unit: RosterUnit): boolean {
  return (
    Boolean(joinFor(unitData(roster, unit))?.mandatory) &&
    !bodyguardOf(roster, unit) &&
    !eligibleBodyguards(roster, unit).length
  )
}

export interface LeadTargets {
  names: string[]
  /** Keyword conditions, worded for display. */
  phrases: string[]
  conds?: string[][]
}

/** The units among these datasheets that the leader can lead. */
export function leadTargets(datasheets: readonly Datasheet[], leader: Datasheet): LeadTargets {
  const { names, conds } = leads(leader)
  if (!names.size && !conds.length) return { names: [], phrases: [] }
  const ownName = norm(leader.name)
  const targets = datasheets.filter(
    (datasheet) =>
      datasheet !== leader &&
      norm(datasheet.name) !== ownName &&
      shareCodexGame(datasheet, leader) &&
      namedBy(datasheet, leader),
  )
  return {
    // A Combat Patrol box can have two units with the same name.
    names: [...new Set(targets.map((datasheet) => datasheet.name))].sort((a, b) => a.localeCompare(b)),
    phrases: (leader.attachToKeywords ?? []).map((cond) => keywordCondShown(cond, 'Any')),
    conds,
  }
}
