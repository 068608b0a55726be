/*
 * Works out which units of a roster may be attached to which, whether a set of attachers fits
 * together, and what to tell a player whose unit finds no partner. The whole attachment state is
 * the `attachedToUid` on the joining unit; the code here reads it and leaves writing to callers.
 * Datasheets come from `unitData`, and clause helpers turn them into caps, allowances and join
 * rules. `candidateBodyguards` applies the datasheet rules, then `eligibleBodyguards` narrows its
 * result by enhancements and `seatingLegal`. Grouping helpers arrange attached units for display,
 * and the advice functions build translated sentences from the same rules.
 */
import { norm } from '@/basics/names'
import { tg } from '@/i18n/content'
import { tr, trc } from '@/i18n/tr'
import { CODEX_SUFFIX, codexBaseName, codexGameOf, shareCodexGame } from '@/w40k/data/codex'
import type { AttachExtension, AttachJoin, Datasheet, LeaderCap } from '@/w40k/data/records'
import { getFactionData, rosterEdition, rosterFaction } from '@/w40k/data/registry'
import { isPatrol } from '../formats/patrolLists'
import { loadoutSummary } from '../loadout/summary'
import { shapeOf, unitSizeAtTier } from '../loadout/tiers'
import { memoByRecord } from '../memo'
import type { Roster, RosterUnit } from '../records'
import { unitData } from '../unitData'
import {
  attachAllowanceOf,
  attachExtendsOf,
  canAttach,
  hasKeyword,
  isSupport,
  joinClauseOf,
  joinFor,
  leaderCapOf,
  matchesExclusion,
  matchesLeaderPhrase,
  proxyClauseOf,
  unitMatchesPhrase,
} from './attachClauses'
import { keywordCondHolds, keywordCondShown } from './keywordConditions'
import { subjectNamesUnit, subjectTokens } from './warlord'

export type AttachRole = 'Leader' | 'Support' | 'Joined'

// ---- A unit's place in its attached unit ----

export const canAttachUnit = (roster: Roster, unit: RosterUnit): boolean => canAttach(unitData(roster, unit))

export const isSupportUnit = (roster: Roster, unit: RosterUnit): boolean =>
  isSupport(unitData(roster, unit), roster)

/**
 * Support is tested before the join rule, so a datasheet with both counts as Support. Leader is
 * the fallback when neither applies; it is not checked on its own.
 */
export function attachRoleOf(roster: Roster, unit: RosterUnit): AttachRole {
  const datasheet = unitData(roster, unit)
  if (isSupport(datasheet, roster)) return 'Support'
  return joinFor(datasheet) ? 'Joined' : 'Leader'
}

export function attachVerbFor(role: AttachRole): string {
  if (role === 'Joined') return tr('Joined to')
  return role === 'Support' ? tr('Supporting') : tr('Leading')
}

export function attachRoleLabel(role: AttachRole | 'Bodyguard'): string {
  if (role === 'Bodyguard') return tr('Bodyguard')
  if (role === 'Joined') return trc('attach role', 'Joined')
  return role === 'Support' ? trc('attach role', 'Support') : trc('attach role', 'Leader')
}

/**
 * Gives undefined both for an unattached unit and for one whose `attachedToUid` no longer matches
 * a unit in the roster. Callers such as `isUnattachedSupport` therefore treat a dangling uid as
 * unattached.
 */
export const bodyguardOf = (roster: Roster, unit: RosterUnit): RosterUnit | undefined =>
  unit.attachedToUid ? roster.units.find((entry) => entry.uid === unit.attachedToUid) : undefined

const attachedTo = (roster: Roster, uid: string) => roster.units.filter((unit) => unit.attachedToUid === uid)

/**
 * The order matters: `attachersOf` sorts by position in this array and `attachedGroups` emits its
 * groups in the same sequence.
 */
const ROLES: readonly AttachRole[] = ['Leader', 'Support', 'Joined']

/**
 * Each role is worked out once before sorting. The sort is stable, so attachers of the same role
 * keep their roster order.
 */
export const attachersOf = (roster: Roster, uid: string): RosterUnit[] =>
  attachedTo(roster, uid)
    .map((unit) => ({ unit, place: ROLES.indexOf(attachRoleOf(roster, unit)) }))
    .sort((a, b) => a.place - b.place)
    .map(({ unit }) => unit)

export const isUnattachedSupport = (roster: Roster, unit: RosterUnit): boolean =>
  isSupportUnit(roster, unit) && !bodyguardOf(roster, unit)

export const unattachedSupports = (roster: Roster): RosterUnit[] =>
  roster.units.filter((unit) => isUnattachedSupport(roster, unit))

// ---- Whom a unit may be attached to ----

/** What a datasheet says about its bodyguards, folded for comparison. */
const leads = memoByRecord((datasheet: Datasheet) => ({
  names: new Set((datasheet.attachTo ?? []).map(norm)),
  conds: (datasheet.attachToKeywords ?? []).map((cond) => cond.map(norm)),
}))

/**
 * Uses the same folding as the conditions in `leads`, so `keywordCondHolds` receives both sides in
 * one form.
 */
const foldedKeywords = memoByRecord((datasheet: Datasheet) => datasheet.keywords.map(norm))

/** `bodyguard` takes whoever can lead another unit, and that admits `leader`. */
function admittedByProxy(bodyguard: Datasheet, leader: Datasheet): boolean {
  const proxy = proxyClauseOf(bodyguard)
  // Only the leader's named bodyguards count here, not its keyword conditions. With `proxyOf`
  // holding INTERCESSOR SQUAD, a leader whose `attachTo` names that squad passes this step.
  if (!proxy?.proxyOf.some((name) => leads(leader).names.has(norm(name)))) return false
  // One matching subject phrase is enough, and a clause without a subject admits whoever passed
  // the name test. The exclusion below is applied last and overrides both.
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
  // A target that is itself attached to something is refused when the rule names no targets or
  // asks for a particular leader. Only a rule with targets and no `ledBy` can reach such a unit.
  if (bodyguardOf(roster, target) && (!targets.length || ledBy)) return false
  // An empty target list means no restriction by kind, so the check is skipped instead of failing
  // for everyone.
  if (targets.length && !targets.some((phrase) => unitMatchesPhrase(datasheet, phrase))) return false
  if (!ledBy) return true
  // The joiner is left out of the search, otherwise a unit already attached to the target could
  // satisfy the leader condition by itself.
  return attachedTo(roster, target.uid).some(
    (unit) => unit.uid !== joiner.uid && matchesLeaderPhrase(unitData(roster, unit), ledBy),
  )
}

/** The units of the list that this one could be attached to by its datasheet. */
export function candidateBodyguards(roster: Roster, unit: RosterUnit): RosterUnit[] {
  const datasheet = unitData(roster, unit)
  const extension = attachExtendsOf(roster, unit)
  // An extension can let a unit attach even if its datasheet has no such right, so both must be
  // missing before the search is given up.
  if (!canAttach(datasheet) && !extension) return []
  const join = joinFor(datasheet)
  const conds = datasheet ? leads(datasheet).conds : []
  const moreNames = (extension?.units ?? []).map(norm)
  const moreKeywords = extension?.keywords ?? []
  return roster.units.filter((target) => {
    const bodyguard = target.uid === unit.uid ? undefined : unitData(roster, target)
    // The unit itself, units without a datasheet and units of another codex game drop out before
    // any rule is tried. The game check needs both datasheets, so it is skipped when the joining
    // unit has none.
    if (!bodyguard || (datasheet && !shareCodexGame(bodyguard, datasheet))) return false
    // The routes from here on are alternatives. A join rule that fails does not reject the target;
    // names and keywords are still tried.
    if (join && joinTargetOk(roster, join, { joiner: unit, target })) return true
    if (datasheet && namedBy(bodyguard, datasheet)) return true
    if (moreNames.includes(norm(bodyguard.name))) return true
    // A character is no bodyguard by keyword, only by name.
    const keywords = foldedKeywords(bodyguard)
    // This must stay below the name checks: moved above them, it would also shut out characters
    // that a datasheet or an extension names explicitly.
    if (keywords.includes('character')) return false
    return (
      conds.some((cond) => keywordCondHolds(cond, keywords)) ||
      moreKeywords.some((keyword) => subjectNamesUnit(keyword, subjectTokens(bodyguard)))
    )
  })
}

/** Whether these attachers may all sit on the bodyguard together. */
export function seatingLegal(
  roster: Roster,
  bodyguard: RosterUnit,
  attachers: readonly RosterUnit[],
): boolean {
  // Collects for each attacher the facts that the checks below share. The bodyguard has no seat
  // here; it only supplies the leader cap at the end.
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
  // These bans look at all attachers, including those that later turn out to take no seat. The
  // counts include the unit itself, hence more than 1 for a duplicate. An exclusive pair such as
  // MEK and RUNTHERD is broken as soon as both phrases have a match.
  const forbids = ({ unit, allowance, pair }: Seat) =>
    (allowance?.noDuplicates && attachers.filter((other) => other.unitId === unit.unitId).length > 1) ||
    (allowance?.uniqueName && count(allowance.uniqueName) > 1) ||
    pair?.every((phrase) => count(phrase) > 0)
  if (seats.some(forbids)) return false

  /** Takes no seat. */
  const floats = ({ unit, datasheet, support, allowance }: Seat) => {
    // Without an allowance a unit takes a regular seat. A joining unit takes none unless it is
    // Support, in which case it still uses the Support seat.
    if (!allowance) return false
    if (allowance.joins) return !support
    const { alongside, maxOthers } = allowance
    const welcome = (other: Datasheet | undefined) =>
      alongside.some((phrase) => unitMatchesPhrase(other, phrase))
    // Peers are the other attachers of the same kind: Support is compared with Support, the rest
    // with the rest. A Leader therefore does not use up the `maxOthers` of a Support unit.
    const peers = seats.filter((other) => other.unit !== unit && other.support === support)
    // Take a Lieutenant with `alongside` CAPTAIN and `maxOthers` 1. Next to one Captain it floats,
    // so only the Captain is seated and a cap of 1 holds. Next to two Captains there are 2 peers,
    // it is seated as well, and three leaders meet the cap.
    if (peers.length > maxOthers) return false
    if (alongside.length && !peers.every((peer) => welcome(peer.datasheet))) return false
    // A Support unit floats only if its own datasheet matches one of the `alongside` phrases too.
    // With an empty list nothing matches, so a general permission does not free it from the single
    // Support seat.
    return !support || welcome(datasheet)
  }
  const seated = seats.filter((seat) => !floats(seat))
  // The bodyguard's cap covers leaders only; Support has a fixed limit of one seated unit.
  if (seated.filter((seat) => seat.support).length > 1) return false
  return leadersFit(
    capOf(unitData(roster, bodyguard), bodyguard),
    seated.filter((seat) => !seat.support),
  )
}

/**
 * A cap that depends on size falls back to a single leader below that size. With `{ max: 2,
 * minModels: 20 }`, a squad of 10 gets `{ max: 1 }` and a squad of 20 keeps the cap of 2. The size
 * is the one at the unit's chosen tier.
 */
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
  // The remaining conditions concern combinations. A lone leader passes even if the cap has
  // `requiresKeyword` CAPTAIN and the leader is no Captain.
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
  // Duplicates are recognised by `unitId`, not by `uid`: two leaders with the same `unitId` leave
  // a set of size 1 against a length of 2.
  return !noDuplicates || new Set(leaders.map((leader) => leader.unit.unitId)).size === leaders.length
}

/** The candidates that the unit may join now. An attached unit holds one Enhancement or Upgrade at most. */
export function eligibleBodyguards(roster: Roster, unit: RosterUnit): RosterUnit[] {
  return candidateBodyguards(roster, unit).filter((bodyguard) => {
    // The unit is removed first and added back below, so one that already sits on this bodyguard
    // is not counted twice, neither for its enhancement nor for its seat.
    const others = attachedTo(roster, bodyguard.uid).filter((other) => other.uid !== unit.uid)
    return (
      enhancementsHeldBy([bodyguard, ...others, unit]).length <= 1 &&
      seatingLegal(roster, bodyguard, [...others, unit])
    )
  })
}

/** A unit that joined under a condition on who leads its target, and the condition has gone. */
export function joinTargetLost(roster: Roster, unit: RosterUnit): boolean {
  // Joins without a `ledBy` condition are not examined, nor are ordinary leaders. For the rest the
  // candidate rules run again, so the result is also true if the target has left the roster.
  // Seating and enhancements play no part.
  if (!unit.attachedToUid || !joinFor(unitData(roster, unit))?.ledBy) return false
  return !candidateBodyguards(roster, unit).some((target) => target.uid === unit.attachedToUid)
}

/** A unit that must join another and finds none. */
export function isUnjoinedMandatory(roster: Roster, unit: RosterUnit): boolean {
  // Uses the eligible units, not just the candidates, so a unit whose possible targets are all
  // full is reported too. As long as one eligible target exists the answer is false, even while
  // the unit stands alone.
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
  /**
   * The same conditions folded for comparison, one inner array per condition. Missing when the
   * leader has neither names nor keyword conditions.
   */
  conds?: string[][]
}

/** Whom a leader can lead among the datasheets of a faction or a box. */
export function leadTargets(datasheets: readonly Datasheet[], leader: Datasheet): LeadTargets {
  const { names, conds } = leads(leader)
  if (!names.size && !conds.length) return { names: [], phrases: [] }
  const ownName = norm(leader.name)
  // Collects targets by name or proxy clause only. Keyword conditions are not expanded into
  // datasheets; they are returned as phrases and `conds`. Other datasheets bearing the leader's
  // own name are skipped along with the leader itself.
  const targets = datasheets.filter(
    (datasheet) =>
      datasheet !== leader &&
      norm(datasheet.name) !== ownName &&
      shareCodexGame(datasheet, leader) &&
      namedBy(datasheet, leader),
  )
  return {
    names: targets.map((datasheet) => datasheet.name).sort((a, b) => a.localeCompare(b)),
    phrases: (leader.attachToKeywords ?? []).map((cond) => keywordCondShown(cond, 'Any')),
    conds,
  }
}

// ---- What an attached unit holds together ----

export interface HeldEnhancement {
  unit: string
  name: string
  kind: 'Enhancement' | 'Upgrade'
}

/**
 * A unit carrying both an Enhancement and an Upgrade yields two entries, which is why
 * `eligibleBodyguards` can compare the plain length with 1.
 */
export function enhancementsHeldBy(units: readonly RosterUnit[]): HeldEnhancement[] {
  return units.flatMap(({ name: unit, enhancementName, upgradeName }) => [
    ...(enhancementName ? [{ unit, name: enhancementName, kind: 'Enhancement' as const }] : []),
    ...(upgradeName ? [{ unit, name: upgradeName, kind: 'Upgrade' as const }] : []),
  ])
}

/**
 * Starts from the bodyguard, whether given the bodyguard or one of its attachers, and collects it
 * with everything attached directly to it. The given unit is part of the result if it is in the
 * roster.
 */
const attachedUnit = (roster: Roster, unit: RosterUnit) => {
  const root = unit.attachedToUid ?? unit.uid
  return roster.units.filter((member) => member.uid === root || member.attachedToUid === root)
}

export const enhancementsElsewhereInUnit = (roster: Roster, unit: RosterUnit): HeldEnhancement[] =>
  enhancementsHeldBy(attachedUnit(roster, unit).filter((member) => member.uid !== unit.uid))

export function attachedUnitHasKeyword(roster: Roster, unit: RosterUnit, keyword: string): boolean {
  const wanted = keyword.toLowerCase()
  // The unit is put in front explicitly, so its own keywords count even when it is not among the
  // roster's units. Testing it twice does not change the result.
  return [unit, ...attachedUnit(roster, unit)].some((member) =>
    unitData(roster, member)?.keywords.some((own) => own.toLowerCase() === wanted),
  )
}

/** The attached units among `units`: in each group the attachers first, the bodyguard last. */
export function clusterByAttachment(_roster: Roster, units: readonly RosterUnit[]): RosterUnit[][] {
  // Only the given units are looked up, so the walk stops at a parent outside `units` and the last
  // unit reached heads the group.
  const given = new Map(units.map((unit) => [unit.uid, unit]))
  const groups = new Map(units.map((unit): [string, { unit: RosterUnit; depth: number }[]] => [unit.uid, []]))
  for (const unit of units) {
    // Units that are attached to each other in a ring end the walk too.
    const met = new Set([unit.uid])
    let base = unit
    for (;;) {
      const parent = given.get(base.attachedToUid ?? '')
      if (!parent || met.has(parent.uid)) break
      met.add(parent.uid)
      base = parent
    }
    // The depth is the number of units on the walk, starting at 1 for the base. For a leader on a
    // joiner on a squad the depths are 3, 2 and 1, so sorting downwards gives leader, joiner,
    // squad.
    groups.get(base.uid)?.push({ unit, depth: met.size })
  }
  return [...groups.values()]
    .filter((group) => group.length > 0)
    .map((group) => group.sort((a, b) => b.depth - a.depth).map(({ unit }) => unit))
}

export interface AttachedGroup {
  label: string
  units: RosterUnit[]
}

/**
 * Roles without attachers are dropped, and within a role the order of `attachers` is kept.
 */
export function attachedGroups(roster: Roster, attachers: readonly RosterUnit[]): AttachedGroup[] {
  const labels = { Leader: tr('Led by'), Support: tr('Supported by'), Joined: tr('Joined by') }
  return ROLES.map((role) => ({
    label: labels[role],
    units: attachers.filter((unit) => attachRoleOf(roster, unit) === role),
  })).filter((group) => group.units.length > 0)
}

/** What a unit carries, in short, for choosing among bodyguards. */
export function unitLoadout(roster: Roster, unit: RosterUnit): { weapons: string[]; upgrade?: string } {
  const datasheet = unitData(roster, unit)
  const { composition } = shapeOf(datasheet, unit)
  const size = unitSizeAtTier(datasheet, unit.tierIndex)
  // Without a composition the weapons come back as an empty list, while the upgrade is still
  // reported.
  return {
    weapons: composition ? loadoutSummary(composition, size, unit.comp, true) : [],
    upgrade: unit.upgradeName,
  }
}

// ---- Advice for a unit that finds nobody to join ----

const article = (text: string) => (/^[aeio]/i.test(text) ? 'an' : 'a')

const NAMES_SHOWN = 6

/**
 * With 8 names the first 6 are shown, followed by an ellipsis; phrases are never cut. An empty
 * name list is left out of the join, so the text cannot begin with a separator.
 */
function addOneOf(names: readonly string[], phrases: readonly string[]): string {
  const shown = names.slice(0, NAMES_SHOWN).map(tg).join(', ') + (names.length > NAMES_SHOWN ? '…' : '')
  const options = [...(shown ? [shown] : []), ...phrases].join(tr(', or '))
  return tr('No eligible unit in this list yet. Add one of: {options}', { options })
}

/**
 * Names and keyword phrases take precedence; the join clause is consulted only when both lists are
 * empty. Undefined means the datasheet offers nothing to advise on.
 */
export function attachAdviceFor(
  datasheet: Datasheet | undefined,
  extension: AttachExtension | undefined,
): string | undefined {
  const names = [...new Set([...(datasheet?.attachTo ?? []), ...(extension?.units ?? [])])]
  const phrases = [
    ...(datasheet?.attachToKeywords ?? []).map((cond) => keywordCondShown(cond)),
    ...(extension?.keywords ?? []).map((keyword) =>
      tr('any {keywords} unit', { keywords: tg(keyword).toUpperCase() }),
    ),
  ]
  if (names.length || phrases.length) return addOneOf(names, phrases)
  const join = joinClauseOf(datasheet)
  if (!join) return undefined
  const { ledBy: leader } = join
  const target = join.targets.join(tr(' or '))
  const words = { article: article(target), target, article2: article(leader ?? ''), leader }
  if (leader && target) {
    return tr(
      'No eligible unit in this list yet. Add {article} {target} unit led by {article2} {leader} model.',
      words,
    )
  }
  if (leader)
    return tr('No eligible unit in this list yet. Add a unit led by {article2} {leader} model.', words)
  if (target) return tr('No eligible unit in this list yet. Add {article} {target} unit.', words)
  return tr('No eligible unit in this list yet. Add a unit.')
}

const printingOf = (datasheet: Datasheet) =>
  codexGameOf(datasheet) === 'codex' ? tr('the codex printing') : tr('the current printing')

/** The squad is there, but in the other printing of the rules. */
function printingAdvice(roster: Roster, unit: RosterUnit, datasheet: Datasheet): string | undefined {
  const extension = attachExtendsOf(roster, unit)
  const baseName = (name: string) => norm(codexBaseName(name))
  const wanted = new Set([...(datasheet.attachTo ?? []), ...(extension?.units ?? [])].map(baseName))
  for (const other of roster.units) {
    const squad = other.uid === unit.uid ? undefined : unitData(roster, other)
    // Only a squad of the other game whose base name is wanted counts. The first one in roster
    // order decides the message.
    if (!squad || shareCodexGame(squad, datasheet) || !wanted.has(baseName(squad.name))) continue
    const otherName =
      codexGameOf(datasheet) === 'codex' ? codexBaseName(datasheet.name) : datasheet.name + CODEX_SUFFIX
    const faction = getFactionData(rosterEdition(roster), unit.alliedFactionId ?? roster.factionId)
    // The counterpart is recommended by name only if the faction has a datasheet called exactly
    // that; otherwise a general wording is used.
    const exists = faction?.units.some((datasheet) => datasheet.name === otherName)
    return tr(
      'This {leader} is {printing} and your {squad} {squadPrinting}. A list plays one game, so it cannot lead them: take {take} to lead them, or the other printing of the squad.',
      {
        leader: datasheet.name,
        printing: printingOf(datasheet),
        squad: other.name,
        squadPrinting: printingOf(squad),
        take: exists ? otherName : tr('the other printing of this leader'),
      },
    )
  }
  return undefined
}

/** What to add to the list so that a unit without any candidate can be attached. */
export function attachAdviceForUnit(roster: Roster, unit: RosterUnit): string | undefined {
  const datasheet = unitData(roster, unit)
  const extension = attachExtendsOf(roster, unit)
  if (!datasheet) return attachAdviceFor(undefined, extension)
  const mismatch = printingAdvice(roster, unit, datasheet)
  // A patrol list gets the printing advice or nothing, since the steps below suggest units to add.
  if (mismatch || isPatrol(roster)) return mismatch
  // The faction-wide search also finds bodyguards that accept the leader by proxy. It is limited
  // to units of the roster's own faction without an extension; others are advised from their
  // datasheet and extension alone.
  if (!unit.alliedFactionId && !extension) {
    const faction = rosterFaction(roster)
    const { names } = leadTargets(faction?.units ?? [], datasheet)
    const phrases = (datasheet.attachToKeywords ?? []).map((cond) => keywordCondShown(cond))
    if (names.length || phrases.length) return addOneOf(names, phrases)
  }
  return attachAdviceFor(datasheet, extension)
}
