import { unitLine } from './listLines'
import { type AttachKind, nameKey, type ParsedUnit } from './parsedArmy'

/** A line that gives the name of a unit that is attached to another one. */
export interface AttachReference {
  bodyguard: ParsedUnit
  kind: Exclude<AttachKind, 'bodyguard'>
  name: string
}

/** Gives units that are attached to each other the same group number. */
export function attachedGroups(units: readonly ParsedUnit[]) {
  let made = 0
  const claimed = new Set<ParsedUnit>()

  const named = (name: string, suits: (unit: ParsedUnit) => boolean): ParsedUnit | undefined => {
    const key = nameKey(name)
    return key ? units.find((unit) => nameKey(unit.name) === key && suits(unit)) : undefined
  }
  const join = (attached: ParsedUnit, bodyguard: ParsedUnit, kind: AttachReference['kind']): void => {
    if (bodyguard.groupId === undefined) {
      bodyguard.groupId = ++made
      bodyguard.attachKind = 'bodyguard'
    }
    attached.groupId = bodyguard.groupId
    attached.attachKind = kind
    claimed.add(attached)
  }
  return {
    newGroup: (): number => ++made,
    claim: (unit: ParsedUnit) => claimed.add(unit),
    isClaimed: (unit: ParsedUnit) => claimed.has(unit),
    named,
    join,
    /** Attaches the unit `meant`, or else the first unattached unit called `name`. Returns false if there is none. */
    attach({ bodyguard, kind, name }: AttachReference, meant?: ParsedUnit): boolean {
      const attached = meant ?? named(name, (unit) => unit !== bodyguard && !claimed.has(unit))
      if (!attached || attached === bodyguard) return false
      join(attached, bodyguard, kind)
      return true
    },
  }
}

/** Matches "Leading Boyz[2]" under a character, and "Attached to Warboss" under a squad. */
const REFERENCE = /^(leading|supporting|joining|attached to)\s+(?=\S)(.*)$/i

interface NumberedReference {
  unit: ParsedUnit
  verb: string
  name: string
  /** The name as written, with its number: "Boyz[2]". */
  said: string
  nth: number
}

/** Reads attachments such as "Leading Boyz[2]", which means the second unit of Boyz in the list. */
export function numberedAttachments(
  lines: readonly string[],
  units: readonly ParsedUnit[],
  groups: ReturnType<typeof attachedGroups>,
) {
  const references: NumberedReference[] = []
  const listed = lines.map((line) => nameKey(unitLine(line)?.name ?? /^\s*\d+x?\s.*/.exec(line)?.[0] ?? ''))
  const nthNamed = ({ name, nth }: NumberedReference): ParsedUnit | undefined =>
    units.filter((unit) => nameKey(unit.name) === nameKey(name))[nth - 1]
  return {
    /** Reads a line below a unit. Returns whether it was an attachment. */
    read(unit: ParsedUnit, line: string): boolean {
      const [, verb = '', others = ''] = REFERENCE.exec(line) ?? []
      if (!verb || unitLine(line)) return false
      // Whether the list has a unit of that name. "Supporting Boyz" attaches a character to the Boyz, but "Supporting
      // Units" is only a heading.
      const isUnit = (name: string) => listed.some((unit) => unit.includes(nameKey(name)))
      if (!/\[\d+\]/.test(others) && !others.split(/[,&]/).some(isUnit)) return false
      for (const said of others.split(/[,&]/)) {
        // Names that occur only once have no number.
        const [number = '', nth = 1] = /\[(\d+)\]\s*$/.exec(said) ?? []
        const name = said.slice(0, said.length - number.length).trim()
        if (name) references.push({ unit, verb, name, said: said.trim(), nth: Number(nth) })
      }
      return true
    },
    /** Attaches the units once all of them have been read. Returns the references that match no unit. */
    attach(): string[] {
      const isSquads = ({ verb }: NumberedReference) => verb.toLowerCase() === 'attached to'
      // Apply "Leading Boyz" and "Supporting Boyz" before "Attached to Warboss", which doesn't say whether the
      // character is a Leader or a Support unit.
      const ordered = [...references.filter((row) => !isSquads(row)), ...references.filter(isSquads)]
      return ordered.flatMap((reference) => {
        const { unit, verb, said } = reference
        const other = nthNamed(reference)
        if (!other || other === unit) return [`${verb} ${said}`]
        if (!isSquads(reference)) groups.join(unit, other, /^supporting$/i.test(verb) ? 'support' : 'leader')
        else if (!groups.isClaimed(other)) groups.join(other, unit, 'leader')
        return []
      })
    },
  }
}
