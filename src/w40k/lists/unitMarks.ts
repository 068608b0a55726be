import { groupBy } from '@/basics/grouping'
import { plainWords } from '@/basics/names'
import { remember } from '@/basics/remember'

/**
 * The marks of a side's destroyed units. A mark is a unit's name, alone for every unit of that name, or with the unit's
 * id and perhaps its list's: "name::uid::list".
 */
export type UnitMark = string

export interface MarkedUnit {
  name: string
  uid?: string
  list?: string
}

const SEPARATOR = '::'

/** Names are compared by their letters and digits. */
export const markKey = plainWords

export interface ParsedMark extends MarkedUnit {
  /** Cut short or too long, as marks of other phones may be: it marks nothing, but is kept. */
  malformed?: true
}

export function parseMark(mark: unknown): ParsedMark | undefined {
  if (typeof mark !== 'string' || !mark) return undefined
  const [name = '', uid, list, ...more] = mark.split(SEPARATOR)
  return uid === '' || list === '' || more.length ? { name, malformed: true } : { name, uid, list }
}

/** Names of a player's own may hold colons, which must not be taken for the separator. */
export const markToken = ({ name, uid, list }: MarkedUnit): UnitMark =>
  [name.replace(/:+(?=:|$)/g, ''), uid, list].filter(Boolean).join(SEPARATOR)

export const listsAgree = (a: string | undefined, b: string | undefined) => !a || !b || a === b

/** The marks by folded name: lists of a battle ask for each of their units at every change. */
const marksByName = remember((marks: readonly UnitMark[]) =>
  groupBy(
    marks.flatMap((token) => parseMark(token) ?? []).filter(({ malformed }) => !malformed),
    ({ name }) => markKey(name),
  ),
)

export function isMarkedDead(marks: readonly UnitMark[] | undefined, unit: MarkedUnit): boolean {
  if (!marks?.length) return false
  const named = marksByName(marks).get(markKey(unit.name)) ?? []
  return named.some(
    (mark) => mark.uid === undefined || (mark.uid === unit.uid && listsAgree(mark.list, unit.list)),
  )
}
