/*
 * Decides whether one more copy of a datasheet may join a list and, if not, gives the short reason
 * shown to the player. `addLimitFor` asks one rule after another and returns the first answer that
 * settles the matter, so the order of its checks matters. Allied Knights and Agents get their
 * answer early and skip the later checks, other allies end at a points cap, and the army's own
 * datasheets end at the copy limits. Prices are found with a trial unit in a new roster record,
 * which leaves the list itself unchanged.
 */
import { tg, tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { Datasheet } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import { CRUCIBLE_MAX_PER_ARMY, isCrucibleId } from '../formats/crucibleIds'
import { isKotc } from '../formats/kotc'
import { kotcAddBar } from '../formats/kotcAddBar'
import { isPatrol } from '../formats/patrolLists'
import { editionAndFactionOf, unitAsAdded } from '../loadout/initialLoadout'
import { rosterPoints, unitPointsInRoster } from '../loadout/points'
import { memoByRecord } from '../memo'
import type { Roster, RosterUnit } from '../records'
import { unitData } from '../unitData'
import {
  AGENT_CATEGORIES,
  AGENTS_FACTION_ID,
  agentAllowanceOpen,
  agentCategory,
  agentCountForLimit,
} from './allies/agents'
import { allyAdmitsArmy } from './allies/allies'
import {
  isSmallKnight,
  KNIGHT_ALLY_FACTIONS,
  knightTally,
  SMALL_KNIGHTS_MAX,
  smallKnightName,
} from './allies/knights'
import { detachmentAllyRule, detachmentAllyTally, summonedDetachmentMissing } from './allies/listAllies'
import { armyRuleBanning, detachmentBanning, exclusionBarring } from './bans'
import { liftedMaxCopies } from './cards/cardBans'
import {
  allyCopyLimitContext,
  copyCountOf,
  copyLimitContext,
  copyLimitLabel,
  datasheetMax,
} from './copyLimits'
import { chapterBarring, isOpenPlay } from './openPlay'
import { rosterBattleSize } from './sizes'

/** Whether one more copy of a datasheet may go into a list. */
export interface AddLimit {
  /**
   * True for a barred datasheet too, so callers that only need a yes or no can read this field
   * alone.
   */
  atMax: boolean
  /** Set if the datasheet is excluded from the list as it is now, not just at its limit. */
  barred?: true
  /** Why no more copies can be added, as a short translated text such as "max 3". */
  label?: string
}

/**
 * One shared object for every open answer, so callers must not change it.
 */
const OPEN: AddLimit = { atMax: false }
const full = (label: string): AddLimit => ({ atMax: true, label })
const barred = (label: string): AddLimit => ({ atMax: true, barred: true, label })

/**
 * Allows either one Titanic Knight or a few small ones. With one small Knight in the list, a
 * Titanic one is refused, but a second small one is still open.
 */
function knightLimit(roster: Roster, datasheet: Datasheet, factionId: string): AddLimit {
  const { big, small } = knightTally(roster, factionId)
  if (!isSmallKnight(datasheet)) return big + small > 0 ? full(tr('1 Titanic max')) : OPEN
  if (big > 0) return full(tr('1 Titanic taken'))
  if (small < SMALL_KNIGHTS_MAX) return OPEN
  return full(tr('max 3 {small3}', { small3: smallKnightName(factionId) }))
}

function agentLimit(roster: Roster, datasheet: Datasheet): AddLimit {
  const category = agentCategory(datasheet)
  const row = AGENT_CATEGORIES.find((entry) => entry.category === category)
  // A datasheet without a category has no limit here, and neither has one whose exemption still
  // has room.
  if (!row || agentAllowanceOpen(roster, datasheet)) return OPEN
  const cap = row.cap(rosterBattleSize(roster))
  if (agentCountForLimit(roster, row.category) < cap) return OPEN
  return full(tr('{label} max {cap}', { label: tg(row.name), cap }))
}

/** The price of the datasheet if it joined the list. */
function priceIfAdded(roster: Roster, datasheet: Datasheet, alliedFactionId?: string) {
  // The unit goes into a copy of the roster because its points are worked out in the context of a
  // list that contains it.
  const unit: RosterUnit = {
    ...unitAsAdded(datasheet, alliedFactionId, editionAndFactionOf(roster, alliedFactionId)),
    uid: 'trial',
  }
  return unitPointsInRoster({ ...roster, units: [...roster.units, unit] }, unit)
}

const crucibleCount = (roster: Roster) => roster.units.filter((unit) => isCrucibleId(unit.unitId)).length

const isTitanicCharacter = (datasheet: Datasheet | undefined) =>
  Boolean(datasheet?.keywords.includes('Titanic') && datasheet.keywords.includes('Character'))

/**
 * Remembered by roster record, which works because an edit makes a new record. Allied units are
 * counted too.
 */
export const titanicCharacters = memoByRecord((roster: Roster) =>
  roster.units.filter((unit) => isTitanicCharacter(unitData(roster, unit))),
)

/** The limit for allied daemons, unless the list's ally rule sets one. */
function daemonLimit(roster: Roster): AddLimit | undefined {
  // Undefined sends the caller on to the later checks, where the points cap of the detachment's
  // rule applies. OPEN, by contrast, ends them.
  const rule = detachmentAllyRule(roster.factionId, roster.detachmentNames, rosterEdition(roster))
  if (rule?.factionId === 'chaos-daemons') return undefined
  return allyAdmitsArmy('chaos-daemons', roster.factionId) ? OPEN : full(tr('Not in this army'))
}

function barredBy(roster: Roster, datasheet: Datasheet, alliedFactionId?: string): AddLimit | undefined {
  const notWith = (name: string) => barred(tr('not with {detachment}', { detachment: tg(name) }))
  // The bans of detachments, army rules and chapters concern the army's own datasheets only.
  // Exclusions between two units also hold for allies.
  if (!alliedFactionId) {
    const detachment = detachmentBanning(roster, datasheet)
    if (detachment) return notWith(detachment)
    const rule = armyRuleBanning(roster, datasheet)
    if (rule) return barred(tr('barred by {rule}', { rule: tgRule(rule) }))
    const chapter = chapterBarring(roster, datasheet)
    if (chapter) return notWith(chapter)
  }
  const unit = exclusionBarring(roster, datasheet, alliedFactionId)
  return unit === undefined ? undefined : notWith(unit)
}

function allyPointsLimit(
  roster: Roster,
  datasheet: Datasheet,
  alliedFactionId: string,
): AddLimit | undefined {
  const tally = detachmentAllyTally(roster)
  if (tally?.rule.factionId !== alliedFactionId) return undefined
  // Reaching the cap exactly is allowed: with 300 points taken and a cap of 500, a unit of 200
  // fits and one of 205 doesn't.
  if (tally.pts + priceIfAdded(roster, datasheet, alliedFactionId) <= tally.limit) return undefined
  return full(tr('{label} max {limit} pts', { label: tg(tally.rule.label), limit: tally.limit }))
}

/** Whether one more copy may be added; with `alliedFactionId`, as an ally from that faction. */
export function addLimitFor(roster: Roster, datasheet: Datasheet, alliedFactionId?: string): AddLimit {
  // Must come before Open Play, whose answer would otherwise open the fixed box of a patrol.
  if (isPatrol(roster)) return barred(tr('A Combat Patrol keeps the units in its box.'))
  if (isOpenPlay(roster)) return OPEN
  // Passing the format's own bar isn't enough: the normal limits below still apply. Allies get a
  // copy limit here because the later checks hold none for them.
  if (isKotc(roster)) {
    const bar = kotcAddBar(roster, datasheet)
    if (bar) return bar
    if (alliedFactionId) {
      const max = datasheetMax(datasheet, allyCopyLimitContext(roster, alliedFactionId))
      if (copyCountOf(roster, datasheet, alliedFactionId) >= max) return full(copyLimitLabel(max))
    }
  }
  if (alliedFactionId && KNIGHT_ALLY_FACTIONS.includes(alliedFactionId)) {
    return knightLimit(roster, datasheet, alliedFactionId)
  }
  if (alliedFactionId === AGENTS_FACTION_ID) return agentLimit(roster, datasheet)
  if (alliedFactionId === 'chaos-daemons') {
    const limit = daemonLimit(roster)
    if (limit) return limit
  }
  const admitting = summonedDetachmentMissing(roster, datasheet)
  if (admitting) return full(tr('{admitting} only', { admitting }))
  if (isCrucibleId(datasheet.id) && crucibleCount(roster) >= CRUCIBLE_MAX_PER_ARMY) {
    return full(tr('max {CRUCIBLE_MAX_PER_ARMY} Crucible', { CRUCIBLE_MAX_PER_ARMY }))
  }
  const bar = barredBy(roster, datasheet, alliedFactionId)
  if (bar) return bar
  const { titanicCharacters: max } = rosterBattleSize(roster)
  // An undefined maximum means that this battle size sets no such limit.
  if (max !== undefined && isTitanicCharacter(datasheet) && titanicCharacters(roster).length >= max) {
    return full(tr('Titanic Character max {max}', { max }))
  }
  if (alliedFactionId) {
    // The remaining allies are limited by points, not by copies.
    return allyPointsLimit(roster, datasheet, alliedFactionId) ?? OPEN
  }
  // Infinity stands for no printed maximum, so that `Math.min` then leaves the normal limit. With
  // a normal limit of 3 and a printed one of 1, the label is "max 1".
  const printed = liftedMaxCopies(roster, datasheet) ?? Number.POSITIVE_INFINITY
  const most = Math.min(datasheetMax(datasheet, copyLimitContext(roster)), printed)
  return copyCountOf(roster, datasheet) >= most ? full(copyLimitLabel(most)) : OPEN
}

/** Returns a check for datasheets: whether one more may be added and costs no more than the points left. */
export function stillFits(roster: Roster): (datasheet: Datasheet, alliedFactionId?: string) => boolean {
  // Worked out once for all datasheets that the returned check is asked about, so a changed roster
  // needs a new check. A list above its limit gives a negative number, which no price of zero or
  // more fits.
  const left = roster.pointsLimit - rosterPoints(roster)
  return (datasheet, alliedFactionId) =>
    !addLimitFor(roster, datasheet, alliedFactionId).atMax &&
    priceIfAdded(roster, datasheet, alliedFactionId) <= left
}

export const crucibleStillFits = (roster: Roster, points: number): boolean =>
  crucibleCount(roster) < CRUCIBLE_MAX_PER_ARMY && points <= roster.pointsLimit - rosterPoints(roster)
