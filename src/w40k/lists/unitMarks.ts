import { groupBy } from '@/basics/grouping'
import { memoize } from '@/basics/memoize'
import { wordsWithoutPunctuation } from '@/basics/names'

/** Marks a unit as destroyed: "name::uid::list", "name::uid", or "name" for all units of that name. */
export type UnitMark = string

export interface MarkedUnit {
  name: string
  uid?: string
  list?: string
}

const SEPARATOR = '::'

/** Normalises a unit's name, so that marks of destroyed units match it whatever its case and punctuation. */
export const markKey = wordsWithoutPunctuation

export interface ParsedMark extends MarkedUnit {
  /** Set if the mark has a missing or extra part, as other phones may send. It then marks no unit, but is kept. */
  malformed?: true
}

export function parseMark(mark: unknown): ParsedMark | undefined {
  if (typeof mark !== 'string' || !mark) return undefined
  const [name = '', uid, list, ...more] = mark.split(SEPARATOR)
  return uid === '' || list === '' || more.length ? { name, malformed: true } : { name, uid, list }
}

/**
 * The text that marks a unit as destroyed, such as "Boyz::u1::list1". Removes colons from the name that would look like
 * the separator.
 */
export const markToken = ({ name, uid, list }: MarkedUnit): UnitMark =>
  [name.replace(/:+(?=:|$)/g, ''), uid, list].filter(Boolean).join(SEPARATOR)

export const listsAgree = (a: string | undefined, b: string | undefined) => !a || !b || a === b

/** The marks by normalised name. Cached, because the lists of a battle look up every unit at each change. */
const marksByName = memoize((marks: readonly UnitMark[]) =>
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
