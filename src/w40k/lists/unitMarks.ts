import { plainWords } from '@/basics/names'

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

export const markToken = ({ name, uid, list }: MarkedUnit): UnitMark =>
  [name, uid, list].filter(Boolean).join(SEPARATOR)

export const listsAgree = (a: string | undefined, b: string | undefined) => !a || !b || a === b

export function isMarkedDead(marks: readonly UnitMark[] | undefined, unit: MarkedUnit): boolean {
  if (!marks?.length) return false
  const key = markKey(unit.name)
  return marks.some((token) => {
    const mark = parseMark(token)
    if (!mark || mark.malformed || markKey(mark.name) !== key) return false
    return mark.uid === undefined || (mark.uid === unit.uid && listsAgree(mark.list, unit.list))
  })
}
