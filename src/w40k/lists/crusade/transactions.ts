/*
 * Starts, edits and ends a Crusade force through functions that take a roster and return a changed
 * copy. Changes to the force go through changeForce and changes to a unit through changeCard, so
 * everything they don't touch is carried over by reference. Times and ids come from the caller, as
 * `now` or a clock. Starting a force, buying a requisition and adding an honour or scar also write
 * to the force's log, while later edits, removals and number changes leave the log alone.
 */
import { withFields } from '@/basics/fields'
import { BATTLE_SCARS, type RequisitionId, ruleNamed } from '@/w40k/data/crusadeTables'
import { defaultDp } from '../loadout/points'
import type { Roster, RosterUnit } from '../records'
import { cleanEffect } from '../stats/customEffect'
import { RP_CAP, STARTING_RP, STARTING_SUPPLY, SUPPLY_STEP } from './cards'
import {
  type BattleHonour,
  type BattleScar,
  type CrusadeCard,
  type CrusadeForce,
  type CrusadeLogEntry,
  campaignName,
  cardOf,
  isCrusadeForce,
  logEntry,
  type NewEntryTimeAndIds,
  newCard,
  unitLogFields,
  withCards,
} from './records'
import { requisitionCost } from './requisitionCosts'

// The changes that a player can make to a Crusade force. An impossible one returns the roster as it was.

const changeForce = (roster: Roster, change: (force: CrusadeForce) => CrusadeForce): Roster =>
  isCrusadeForce(roster) ? { ...roster, crusade: change(roster.crusade) } : roster

/**
 * A unit without a card gets a new one dated `now` before the change is applied. The unit is then
 * swapped by object identity, so the others keep their place and their references.
 */
function changeCard(
  roster: Roster,
  uid: string,
  now: string,
  change: (card: CrusadeCard) => CrusadeCard,
): Roster {
  const unit = roster.units.find((entry) => entry.uid === uid)
  if (!unit) return roster
  const changed = { ...unit, crusade: change(unit.crusade ?? newCard(now)) }
  return { ...roster, units: roster.units.map((entry) => (entry === unit ? changed : entry)) }
}

/**
 * Entries are appended, so the log stays in the order in which things happened.
 */
const withLog = (roster: Roster, entry: CrusadeLogEntry): Roster =>
  changeForce(roster, (force) => ({ ...force, log: [...force.log, entry] }))

/**
 * An undefined uid finds no unit, so a requisition for the whole force can use the same lookup.
 */
const unitOf = (roster: Roster, uid: string | undefined): RosterUnit | undefined =>
  roster.units.find((unit) => unit.uid === uid)

// ---- The force ----

export function startCrusadeTx(roster: Roster, clock: NewEntryTimeAndIds): Roster {
  // Starting again would reset the points, the tally and the log, so a running force is returned
  // untouched.
  if (isCrusadeForce(roster)) return roster
  const crusade: CrusadeForce = {
    v: 1,
    rp: STARTING_RP,
    battles: 0,
    wins: 0,
    draws: 0,
    losses: 0,
    startedAt: clock.now,
    log: [logEntry(clock, 'start')],
  }
  // A Crusade force is neither a tournament list nor an open play list, so both fields are
  // cleared. The former points limit is replaced by the starting supply.
  const fields = { crusade, tournament: undefined, openPlay: undefined }
  return withCards(withLimit(withFields<Roster>(roster, fields), STARTING_SUPPLY), clock.now)
}

/**
 * The supply limit of a force is the list's own pointsLimit. The dpLimit is derived from it, so
 * both have to change together.
 */
const withLimit = (roster: Roster, pointsLimit: number): Roster => ({
  ...roster,
  pointsLimit,
  dpLimit: defaultDp(pointsLimit),
})

/**
 * Drops the force, its log and the units' cards. The points limit stays where the supply had
 * brought it.
 */
export function endCrusadeTx(roster: Roster): Roster {
  if (!isCrusadeForce(roster)) return roster
  const units = roster.units.map((unit) => (unit.crusade ? withFields(unit, { crusade: undefined }) : unit))
  return withFields<Roster>(roster, { crusade: undefined, units })
}

/**
 * Blank text removes the notes; other text is stored untrimmed.
 */
export const setForceNotesTx = (roster: Roster, text: string): Roster =>
  changeForce(roster, (force) => withFields(force, { notes: text.trim() ? text : undefined }))

export const setCampaignTx = (roster: Roster, text: string): Roster =>
  changeForce(roster, (force) => withFields(force, { campaign: campaignName(text) || undefined }))

/**
 * Drops fractions and keeps the result from 0 to RP_CAP, so -1 becomes 0. This correction by hand
 * isn't logged.
 */
export const setRpTx = (roster: Roster, rp: number): Roster =>
  changeForce(roster, (force) => ({ ...force, rp: Math.min(RP_CAP, Math.max(0, Math.floor(rp))) }))

/** Notes which army was mustered, so that the next muster begins with it. */
export const setMusterTx = (roster: Roster, armyRosterId: string, uids: readonly string[]): Roster =>
  changeForce(roster, (force) => ({ ...force, armyRosterId, mustered: [...uids] }))

/**
 * Pays for a requisition, and updates the force and the unit's card. Changes to the list, such as new wargear, are left
 * to the player.
 */
export function buyRequisitionTx(
  roster: Roster,
  req: RequisitionId,
  clock: NewEntryTimeAndIds,
  { uid, scarId }: { uid?: string; scarId?: string } = {},
): Roster {
  const unit = unitOf(roster, uid)
  // The cost depends on the honours and Enhancements in the list as it is now, so it is worked out
  // before anything changes. A repair for a unit with 2 honours costs min(5, 1 + 2) = 3; a force
  // with exactly 3 points can buy it and is left with 0.
  const cost = requisitionCost(roster, req, uid)
  if (!isCrusadeForce(roster) || roster.crusade.rp < cost) return roster
  const paid = changeForce(roster, (force) => ({ ...force, rp: force.rp - cost }))
  const logged = withLog(
    paid,
    logEntry(clock, 'requisition', { rp: -cost, req, ...(unit && unitLogFields(unit)) }),
  )
  // More supply concerns the whole force, so this returns before any unit's card is considered.
  if (req === 'supply') return withLimit(logged, logged.pointsLimit + SUPPLY_STEP)
  return uid === undefined
    ? logged
    : changeCard(logged, uid, clock.now, (card) => afterRequisition(card, req, scarId))
}

/**
 * The requisitions not named here leave the card as it is. 'renowned' uses up one honour that is
 * due, as addHonourTx does, and the count stops at 0.
 */
function afterRequisition(card: CrusadeCard, req: RequisitionId, scarId: string | undefined): CrusadeCard {
  if (req === 'veterans') return { ...card, legendaryVeterans: true }
  if (req === 'repair') return { ...card, scars: card.scars.filter(({ id }) => id !== scarId) }
  if (req === 'renowned') return { ...card, honoursDue: Math.max(0, card.honoursDue - 1) }
  return card
}

// ---- Honours and scars ----

type Written = Pick<BattleScar, 'name' | 'text' | 'effect'>
export type NewHonour = Omit<BattleHonour, 'id' | 'at'>

/** Trims the texts of an honour or scar, and removes an effect that changes nothing. */
const written = <T extends Written>(entry: T): T =>
  withFields<Written>(entry, {
    name: entry.name.trim(),
    text: entry.text?.trim() || undefined,
    effect: cleanEffect(entry.effect),
  }) as T

export function addHonourTx(
  roster: Roster,
  uid: string,
  taken: NewHonour,
  clock: NewEntryTimeAndIds,
): Roster {
  const unit = unitOf(roster, uid)
  if (!unit) return roster
  // Only a custom honour has its texts cleaned. The others are stored as given, since honourRule
  // looks up their rules by name or by modification. The new id and date are written last.
  const honour = { ...(taken.kind === 'custom' ? written(taken) : taken), id: clock.newId(), at: clock.now }
  const added = changeCard(roster, uid, clock.now, (card) => ({
    ...card,
    honours: [...card.honours, honour],
    honoursDue: Math.max(0, card.honoursDue - 1),
  }))
  return withLog(added, logEntry(clock, 'honour', { ...unitLogFields(unit), name: taken.name }))
}

/** Changes an honour, but only one that the player has written. */
export function editHonourTx(roster: Roster, uid: string, id: string, next: Written, now: string): Roster {
  if (!next.name.trim()) return roster
  return changeCard(roster, uid, now, (card) => ({
    ...card,
    honours: card.honours.map((honour) =>
      honour.id === id && honour.kind === 'custom' ? written({ ...honour, ...textsOf(next) }) : honour,
    ),
  }))
}

/**
 * Picks just these three fields, because an object with more properties also passes as Written.
 * Spread whole, it could overwrite the id, date or kind of the stored entry.
 */
const textsOf = ({ name, text, effect }: Written): Written => ({ name, text, effect })

/**
 * The removed honour doesn't become due again; honoursDue has to be raised separately with
 * patchCardTx.
 */
export const removeHonourTx = (roster: Roster, uid: string, id: string, now: string): Roster =>
  changeCard(roster, uid, now, (card) => ({
    ...card,
    honours: card.honours.filter((honour) => honour.id !== id),
  }))

export function addScarTx(roster: Roster, uid: string, taken: Written, clock: NewEntryTimeAndIds): Roster {
  const unit = unitOf(roster, uid)
  if (!unit || !taken.name.trim()) return roster
  // Unlike a scar from settleBattleTx, this one is logged without a battleId.
  const scar = written({ ...textsOf(taken), id: clock.newId(), at: clock.now })
  const added = changeCard(roster, uid, clock.now, (card) => ({ ...card, scars: [...card.scars, scar] }))
  return withLog(added, logEntry(clock, 'scar', { ...unitLogFields(unit), name: scar.name }))
}

/** Whether the scar comes from the table, which then supplies its rule. */
export const isScarFromTable = (name: string): boolean => ruleNamed(BATTLE_SCARS, name) !== undefined

/**
 * The stored name decides whether a scar can be edited, not the new one. A custom scar that is
 * renamed to one in the table therefore takes its rule from there and can't be edited afterwards.
 */
export function editScarTx(roster: Roster, uid: string, id: string, next: Written, now: string): Roster {
  if (!next.name.trim()) return roster
  return changeCard(roster, uid, now, (card) => ({
    ...card,
    scars: card.scars.map((scar) =>
      scar.id === id && !isScarFromTable(scar.name) ? written({ ...scar, ...textsOf(next) }) : scar,
    ),
  }))
}

/**
 * Costs nothing, unlike the 'repair' requisition, which also removes a scar by its id.
 */
export const removeScarTx = (roster: Roster, uid: string, id: string, now: string): Roster =>
  changeCard(roster, uid, now, (card) => ({ ...card, scars: card.scars.filter((scar) => scar.id !== id) }))

// ---- Numbers on a unit's Crusade card, such as XP and battles ----

export const CRUSADE_CARD_NUMBERS = ['xp', 'battles', 'survived', 'destroyed', 'honoursDue'] as const
export type CrusadeCardNumbers = Pick<CrusadeCard, (typeof CRUSADE_CARD_NUMBERS)[number]>

export const crusadeCardNumbersOf = (unit: Pick<RosterUnit, 'crusade'>): CrusadeCardNumbers => {
  const { xp, battles, survived, destroyed, honoursDue } = cardOf(unit)
  return { xp, battles, survived, destroyed, honoursDue }
}

export const patchCardTx = (
  roster: Roster,
  uid: string,
  numbers: Partial<CrusadeCardNumbers>,
  now: string,
): Roster =>
  changeCard(roster, uid, now, (card) => {
    const patched = { ...card }
    for (const key of CRUSADE_CARD_NUMBERS) {
      const number = numbers[key]
      // Skips numbers that are left out, NaN or infinite, so the card keeps its old value.
      // Otherwise 3.9 becomes 3 and -2 becomes 0. The cast is needed because Number.isFinite
      // doesn't narrow the type.
      if (Number.isFinite(number)) patched[key] = Math.max(0, Math.floor(number as number))
    }
    return patched
  })
