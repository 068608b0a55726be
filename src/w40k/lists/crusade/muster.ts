import { withFields } from '@/basics/fields'
import { groupBy } from '@/basics/grouping'
import { clampPointsLimit } from '@/basics/pointsLimit'
import { tg } from '@/i18n/content'
import { joinWithColon, tr, trk } from '@/i18n/tr'
import { rosterEdition } from '@/w40k/data/registry'
import { defaultDp, rosterPoints, unitPointsInRoster } from '../loadout/points'
import type { Roster, RosterUnit } from '../records'
import { bodyguardOf } from '../rules/attachment/attachment'
import { isBattleline } from '../rules/roles'
import { battleSizeFor } from '../rules/sizes'
import { rosterWarlord } from '../rules/warlord'
import { removeUnitTx, setUnitAttachmentTx } from '../transactions'
import { unitData } from '../unitData'
import { hasAnyKeyword, hasScar, isCharacterKeywords } from './cards'
import { type CrusadeList, cardOf, unitLabel, withCards } from './records'
import { unitKeywords } from './unitCard'

// Picks the units of a Crusade force that go to a battle, and makes an army of them.

interface MusterSize {
  /** The English name, which is translated only when it is shown. */
  name: string
  points: number
}

export interface MusterDraft {
  size: MusterSize
  uids: readonly string[]
}

const INCURSION: MusterSize = { name: trk('Incursion'), points: 1000 }

export const MUSTER_SIZES: readonly MusterSize[] = [
  INCURSION,
  { name: trk('Strike Force'), points: 2000 },
  { name: trk('Onslaught'), points: 3000 },
]

const unitsOf = ({ units }: Roster, uids: readonly string[]): RosterUnit[] =>
  units.filter(({ uid }) => uids.includes(uid))

/** The force with only the chosen units. The others mustn't raise prices: later copies of a datasheet can cost more. */
const choiceOf = (force: Roster, uids: readonly string[]): Roster => ({
  ...force,
  units: unitsOf(force, uids),
})

export const musterTotal = (force: Roster, uids: readonly string[]): number =>
  rosterPoints(choiceOf(force, uids))

export const customMusterSize = (force: Roster, typed: number): MusterSize => {
  const points = clampPointsLimit(typed, INCURSION.points)
  return { name: battleSizeFor(points, rosterEdition(force)).name, points }
}

/** The units of the last muster, if they still fit; otherwise whatever fits, in the order of the list. */
export function startMuster(force: CrusadeList, size: MusterSize = INCURSION): MusterDraft {
  const there = new Set(force.units.map(({ uid }) => uid))
  const last = (force.crusade.mustered ?? []).filter((uid) => there.has(uid))
  if (last.length && musterTotal(force, last) <= size.points) return { size, uids: last }
  const picked: RosterUnit[] = []
  let total = 0
  for (const unit of force.units) {
    const next = total + unitPointsInRoster({ ...force, units: [...picked, unit] }, unit)
    if (next > size.points) continue
    picked.push(unit)
    total = next
  }
  return { size, uids: picked.map(({ uid }) => uid) }
}

/** The price of the unit as part of the chosen army, even if it isn't chosen yet. */
export const musterPrice = (force: Roster, uids: readonly string[], unit: RosterUnit): number =>
  unitPointsInRoster(choiceOf(force, [...uids, unit.uid]), unit)

const MANY = 6
const FEW = 3

/** How many of one datasheet an army may hold. */
function copyLimit(force: Roster, unit: RosterUnit): number {
  const keywords = unitKeywords(force, unit)
  if (hasAnyKeyword(keywords, 'epic hero')) return 1
  if (hasAnyKeyword(keywords, 'battleline', 'dedicated transport')) return MANY
  if (unit.alliedFactionId) return FEW
  const context = {
    factionId: force.factionId,
    edition: rosterEdition(force),
    warlord: rosterWarlord(force),
  }
  return isBattleline(unitData(force, unit), force.detachmentNames, context) ? MANY : FEW
}

/** The first reason why the chosen units aren't a legal army. */
export function musterProblem(force: Roster, { size, uids }: MusterDraft): string | undefined {
  const units = unitsOf(force, uids)
  if (!units.length) return tr('Pick the units for this battle.')
  const over = musterTotal(force, uids) - size.points
  if (over > 0) return tr('Over the battle size by {n} points.', { n: over })
  if (!units.some((unit) => isCharacterKeywords(unitKeywords(force, unit))))
    return tr('A Crusade army needs at least one CHARACTER.')
  for (const [, copies] of groupBy(units, ({ unitId }) => unitId)) {
    const [first] = copies as [RosterUnit]
    const limit = copyLimit(force, first)
    if (copies.length <= limit) continue
    const values = { name: tg(first.name), n: limit }
    return limit === 1
      ? tr('{name} is an EPIC HERO: once per army.', values)
      : tr('{name}: at most {n} in one army.', values)
  }
  return undefined
}

const MARK = 'Mark of Shame'

/** Attachments that the Mark of Shame forbids: its bearer can neither join a unit nor be joined. */
const barredPairs = (army: Roster) =>
  army.units.flatMap((unit) => {
    const host = bodyguardOf(army, unit)
    return host && [unit, host].some((one) => hasScar(cardOf(one), MARK)) ? [{ unit, host }] : []
  })

/** Tells which units will be separated in the army, though they are attached in the force. */
export function separatedUnitsNote(force: Roster, { uids }: MusterDraft): string | undefined {
  const lines = barredPairs(choiceOf(force, uids)).map(({ unit, host }) => {
    const names = { name: tg(unitLabel(unit)), name2: tg(unitLabel(host)) }
    return joinWithColon(tr('{name} cannot join {name2}', names), tg(MARK))
  })
  return lines.join('\n') || undefined
}

/** The army as a locked list of its own. Its units keep the uids that they have in the force. */
export function musterArmy(
  force: CrusadeList,
  { size, uids }: MusterDraft,
  { id, now }: { id: string; now: string },
): Roster {
  const left = force.units.filter(({ uid }) => !uids.includes(uid))
  const together = left.reduce((list, { uid }) => removeUnitTx(list, uid), withCards(force, now))
  const army = barredPairs(together).reduce(
    (list, { unit }) => setUnitAttachmentTx(list, unit.uid, undefined),
    together,
  )
  return withFields<Roster>(army, {
    id,
    name: `${force.name} · ${size.name}`,
    pointsLimit: size.points,
    dpLimit: defaultDp(size.points),
    crusadeArmyOf: force.id,
    locked: true,
    createdAt: now,
    updatedAt: now,
    crusade: undefined,
    editedAt: undefined,
    submittedTo: undefined,
    lockedBySubmission: undefined,
    tournament: undefined,
    openPlay: undefined,
    folder: undefined,
  })
}
