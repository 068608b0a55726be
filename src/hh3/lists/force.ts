import { withFields } from '@/basics/fields'
import { randomText } from '@/basics/ids'
import type { HH3Allegiance, HH3Data } from '../data/records'
import { defByKind, detachmentDef, drawsSharedAstartes, LEGIONS_SHARED_LIST, unitById } from './pack'
import {
  type HH3Detachment,
  type HH3Fill,
  type HH3FillConfig,
  type HH3Roster,
  MAIN_CONTINGENT,
  PRIMARY_DETACHMENT_KEY,
  WARLORD_DETACHMENT_KEY,
} from './records'

/** The sizes offered when a force is made or resized. */
export const HH3_POINTS_LIMITS: readonly number[] = [2000, 2500, 3000, 3500]
export const USUAL_POINTS_LIMIT = 3000

export interface NewForce {
  name: string
  /** Id of the army list; absent for the Legiones Astartes list, which all Legions share. */
  legion?: string
  allegiance: HH3Allegiance
  pointsLimit?: number
}

export const newForceId = (): string => `hh3-${Date.now().toString(36)}-${randomText(5)}`

export function newHH3Roster(data: HH3Data, request: NewForce): HH3Roster {
  const { name, allegiance, pointsLimit } = request
  const legion = request.legion === LEGIONS_SHARED_LIST ? undefined : request.legion
  const primary = defByKind(data, 'primary', legion)
  const warlord = defByKind(data, 'warlord', legion)
  if (!primary || !warlord) throw new Error('force system data missing the primary or warlord detachment')
  const now = new Date().toISOString()
  return {
    id: newForceId(),
    name,
    edition: 'hh3',
    ...(legion && { legion }),
    allegiance,
    pointsLimit: pointsLimit ?? USUAL_POINTS_LIMIT,
    detachments: [
      { key: PRIMARY_DETACHMENT_KEY, defId: primary.id, fills: [] },
      { key: WARLORD_DETACHMENT_KEY, defId: warlord.id, fills: [] },
    ],
    createdAt: now,
    updatedAt: now,
  }
}

/* ---- Reading ---- */

export const detachmentOf = (force: HH3Roster, key: string): HH3Detachment | undefined =>
  force.detachments.find((detachment) => detachment.key === key)

export const fillOfSlot = (detachment: HH3Detachment | undefined, slotKey: string): HH3Fill | undefined =>
  detachment?.fills.find((fill) => fill.slotKey === slotKey)

/**
 * The contingent whose oaths and credits apply to a detachment: the army itself, or an allied detachment by its key.
 */
export function contingentOf(data: HH3Data, detachment: HH3Detachment): string {
  if (detachmentDef(data, detachment.defId)?.kind === 'allied') return detachment.key
  return detachment.linkedTo ?? MAIN_CONTINGENT
}

export const detLegion = (force: HH3Roster, detachment?: HH3Detachment): string | undefined =>
  detachment?.legion ?? force.legion

/**
 * The army list whose rules a unit uses: the Legion's if the unit serves in a Legion, or else the unit's own, even if
 * another army has hired it.
 */
export function legionOfUnit(
  data: HH3Data,
  force: HH3Roster,
  detachment: HH3Detachment,
  { factionId }: HH3Fill,
): string | undefined {
  const legion = detLegion(force, detachment)
  const serves =
    factionId === LEGIONS_SHARED_LIST || detachmentDef(data, detachment.defId)?.kind !== 'lord-of-war'
  return serves && [legion, factionId].every((list) => drawsSharedAstartes(data, list)) ? legion : factionId
}

/** The army list that a detachment's units come from. */
export function detListOf(force: HH3Roster, detachment: HH3Detachment): string | undefined {
  if (detachment.legion) return detachment.legion
  const lists = new Set(detachment.fills.map((fill) => fill.factionId).filter(Boolean))
  return lists.size === 1 ? [...lists][0] : force.legion
}

/** Whether other detachments can extend this one: it must be an allied one, or Lords of War hired from another list. */
export function canHaveLinkedDetachments(
  data: HH3Data,
  force: HH3Roster,
  detachment: HH3Detachment,
): boolean {
  const kind = detachmentDef(data, detachment.defId)?.kind
  return kind === 'allied' || (kind === 'lord-of-war' && detListOf(force, detachment) !== force.legion)
}

/** The detachment of hired Lords of War that this detachment extends. */
export function linkedLordOfWarDetachment(
  data: HH3Data,
  force: HH3Roster,
  { linkedTo }: HH3Detachment,
): HH3Detachment | undefined {
  const leader = linkedTo === undefined ? undefined : detachmentOf(force, linkedTo)
  return leader && detachmentDef(data, leader.defId)?.kind === 'lord-of-war' ? leader : undefined
}

export const unitCount = (force: HH3Roster): number =>
  force.detachments.reduce((total, { fills }) => total + fills.length, 0)

/** The unit in a filled slot; undefined if the game data no longer has the unit. */
export const unitOfFill = (data: HH3Data, fill: HH3Fill) => unitById(data, fill.factionId, fill.unitId)

/* ---- Changes ---- */

export const touch = (force: HH3Roster): HH3Roster => ({ ...force, updatedAt: new Date().toISOString() })

/** Changes one detachment and updates the force's `updatedAt`. */
export const withDetachment = (
  force: HH3Roster,
  key: string,
  change: (detachment: HH3Detachment) => HH3Detachment,
): HH3Roster => ({
  ...touch(force),
  detachments: force.detachments.map((detachment) =>
    detachment.key === key ? change(detachment) : detachment,
  ),
})

/**
 * Changes what the force stores about the unit in one slot, and updates the force's `updatedAt`. Fields set to
 * undefined are removed.
 */
const withFill = (force: HH3Roster, detKey: string, slotKey: string, fields: Partial<HH3Fill>): HH3Roster =>
  withDetachment(force, detKey, (detachment) => ({
    ...detachment,
    fills: detachment.fills.map((fill) => (fill.slotKey === slotKey ? withFields(fill, fields) : fill)),
  }))

/** Removes a detachment, and those that extend it. */
export function removeDetachment(force: HH3Roster, key: string): HH3Roster {
  if (key === PRIMARY_DETACHMENT_KEY || key === WARLORD_DETACHMENT_KEY) {
    throw new Error('the primary and warlord detachments are fixed')
  }
  return {
    ...touch(force),
    detachments: force.detachments.filter(
      (detachment) => detachment.key !== key && detachment.linkedTo !== key,
    ),
  }
}

/** Units that only fight for the other allegiance stay, and are reported as issues. */
export const setAllegiance = (force: HH3Roster, allegiance: HH3Allegiance): HH3Roster =>
  force.allegiance === allegiance ? force : { ...touch(force), allegiance }

export const setHH3PointsLimit = (force: HH3Roster, pointsLimit: number): HH3Roster =>
  force.pointsLimit === pointsLimit ? force : { ...touch(force), pointsLimit }

export const setFillConfig = (
  force: HH3Roster,
  detKey: string,
  slotKey: string,
  config: HH3FillConfig,
): HH3Roster => withFill(force, detKey, slotKey, { config })

export const setFillNotes = (force: HH3Roster, detKey: string, slotKey: string, notes?: string): HH3Roster =>
  withFill(force, detKey, slotKey, { notes: notes || undefined })
