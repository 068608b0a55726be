import { trk } from '@/i18n/tr'
import { type HH3Roster, PARTNER_KEY_PREFIX } from '../lists/records'
import type { HH3BattleLink } from './battleLink'
import { type HH3BattleSession, type HH3Side, unitKey } from './records'
import { unitConditionOf } from './units'

// Connects the datasheets of a force with the running battle.

export const HH3_DESTROYED_ROLE = trk('Destroyed Units')

/** The side on which a force fights in the running battle, and whether this phone can change the force's units. */
export interface HH3SheetSide {
  side: HH3Side
  /** Prefix of the keys of the force's detachments; empty unless it is the second force of a doubles side. */
  detPrefix: '' | typeof PARTNER_KEY_PREFIX
  /** The side as it was mustered. */
  mustered?: HH3Roster
  /** False if this phone only watches. */
  writes: boolean
}

type Place = Pick<HH3SheetSide, 'side' | 'detPrefix'>
type LinkSeat = HH3BattleLink['seat'] | undefined

/** Splits the id of a doubles side into the ids of its two forces. */
function halvesOf(id: string): [string, string] | undefined {
  const at = id.indexOf('+', 1)
  return at < 0 ? undefined : [id.slice(0, at), id.slice(at + 1)]
}

const SIDES: readonly HH3Side[] = [0, 1]

const placesOf = ({ rosterIds }: HH3BattleSession, forceId: string): Place[] =>
  SIDES.flatMap((side): Place[] => {
    const id = rosterIds[side]
    const [first, second] = halvesOf(id) ?? []
    return [
      ...(id === forceId || first === forceId ? [{ side, detPrefix: '' } as const] : []),
      ...(second === forceId ? [{ side, detPrefix: PARTNER_KEY_PREFIX } as const] : []),
    ]
  })

const slotsOf = ({ detachments }: Pick<HH3Roster, 'detachments'>, prefix = ''): string[] =>
  detachments
    .flatMap(({ key, fills }) => fills.map((fill) => `${prefix}${key}:${fill.slotKey}:${fill.unitId}`))
    .sort()

/**
 * Whether both forces have the same units in the same slots: a force may have reached the other phone under a different
 * id.
 */
function isSameShape(force: HH3Roster, mustered: HH3Roster, prefix: Place['detPrefix']): boolean {
  const ofPartner = prefix !== ''
  const slots = slotsOf(force, prefix)
  const fighting = slotsOf({
    detachments: mustered.detachments.filter(({ key }) => key.startsWith(PARTNER_KEY_PREFIX) === ofPartner),
  })
  return (
    slots.length > 0 && slots.length === fighting.length && slots.every((slot, at) => slot === fighting[at])
  )
}

function placeByShape(session: HH3BattleSession, force: HH3Roster, side: HH3Side): Place | undefined {
  const mustered = session.linkedRosters?.[side]
  if (!mustered) return
  const prefixes = halvesOf(mustered.id) ? (['', PARTNER_KEY_PREFIX] as const) : ([''] as const)
  const detPrefix = prefixes.find((prefix) => isSameShape(force, mustered, prefix))
  return detPrefix === undefined ? undefined : { side, detPrefix }
}

function placeOf(session: HH3BattleSession, force: HH3Roster, seat: LinkSeat): Place | undefined {
  const places = placesOf(session, force.id)
  if (places.length === 1) return places[0]
  if (places.length) return places.find(({ side }) => side === seat)
  return seat === 0 || seat === 1 ? placeByShape(session, force, seat) : undefined
}

/**
 * Finds the force in the battle. Undefined if it doesn't fight there, or if it is on both sides and this phone plays
 * neither.
 */
export function hh3SheetBattle(
  session: HH3BattleSession | null | undefined,
  force: HH3Roster | undefined,
  seat: LinkSeat,
): HH3SheetSide | undefined {
  const place = session && force && placeOf(session, force, seat)
  if (!place) return
  const mustered = session.linkedRosters?.[place.side]
  return { ...place, ...(mustered && { mustered }), writes: seat !== 'watch' }
}

export const hh3SheetUnitKey = ({ side, detPrefix }: Place, detKey: string, slotKey: string): string =>
  unitKey(side, detPrefix + detKey, slotKey)

export interface HH3SheetMark {
  /** The unit's key in the battle. */
  key: string
  destroyed: boolean
}

/**
 * Whether the unit in a slot was destroyed, and its key in the battle. Undefined if the slot's unit has been changed
 * since the battle began.
 */
export function hh3SheetMark(
  session: HH3BattleSession | null | undefined,
  place: HH3SheetSide | undefined,
  row: { detKey: string; slotKey: string; unitId: string },
): HH3SheetMark | undefined {
  if (!session || !place) return
  const { detPrefix, mustered } = place
  if (mustered) {
    const detachment = mustered.detachments.find(({ key }) => key === detPrefix + row.detKey)
    const fighting = detachment?.fills.find(({ slotKey }) => slotKey === row.slotKey)
    if (fighting?.unitId !== row.unitId) return
  }
  const key = hh3SheetUnitKey(place, row.detKey, row.slotKey)
  return { key, destroyed: unitConditionOf(session, key).destroyed === true }
}

/** Moves the destroyed rows into a last group, and drops groups that are left empty. */
export function hh3SinkDestroyed<Row>(
  groups: readonly (readonly [role: string, rows: readonly Row[]])[],
  isDestroyed: (row: Row) => boolean,
): [role: string, rows: Row[]][] {
  const destroyed = groups.flatMap(([, rows]) => rows.filter(isDestroyed))
  const standing = groups.map(([role, rows]): [string, Row[]] => [
    role,
    rows.filter((row) => !isDestroyed(row)),
  ])
  return [
    ...standing.filter(([, rows]) => rows.length > 0),
    ...(destroyed.length ? [[HH3_DESTROYED_ROLE, destroyed] satisfies [string, Row[]]] : []),
  ]
}
