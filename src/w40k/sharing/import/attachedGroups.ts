import { type AttachKind, nameKey, type ParsedUnit } from './parsedArmy'

/** A line that says by name who is attached to a unit. */
export interface AttachReference {
  bodyguard: ParsedUnit
  kind: Exclude<AttachKind, 'bodyguard'>
  name: string
}

/** Gives units that fight as one a common number. */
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
    /** Attaches the unit that is meant, else the first free one of the name. */
    attach({ bodyguard, kind, name }: AttachReference, meant?: ParsedUnit): void {
      const attached = meant ?? named(name, (unit) => unit !== bodyguard && !claimed.has(unit))
      if (attached && attached !== bodyguard) join(attached, bodyguard, kind)
    },
  }
}
