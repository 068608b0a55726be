import type { StoredEffect } from '@/w40k/threat/effects/stored'
import type { RuleKind } from './found'

/** A hand-written entry that tells the simulator what a rules text does. */
export interface Row {
  /** A simpler wording that is read instead of the text, or a list of the rule's effects. */
  effects?: string | StoredEffect[]
  /** Why the rule changes no number. */
  notSimulated?: string
}

export interface HandWrittenRows {
  rowFor(kind: RuleKind, text: string): Row | undefined
  unused(): string[]
}

interface Written {
  kind: string
  names: readonly string[]
  file: string
  row?: Row
}

/** Collects the hand-written entries, so that each can be found by the rules text that it explains. */
export function rowsOf<Entry extends Written>(
  entries: readonly Entry[],
  textOf: (entry: Entry) => string,
): HandWrittenRows {
  const rows = new Map<string, { row: Row; place: string; used: boolean }>()
  for (const entry of entries) {
    const { kind, row, file, names } = entry
    if (row) rows.set(`${kind}|${textOf(entry)}`, { row, place: `${file} ${names[0]}`, used: false })
  }
  return {
    rowFor(kind, text) {
      const found = rows.get(`${kind}|${text}`)
      if (found) found.used = true
      return found?.row
    },
    unused: () => [...rows.values()].filter(({ used }) => !used).map(({ place }) => place),
  }
}
