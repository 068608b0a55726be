import { asRecord } from '@/basics/readers'

// Recovers the intact entries of a damaged JSON array.

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** The entries before the damage, and the position after the last of them. */
function leading(text: string): { entries: unknown[]; end: number } {
  const entries: unknown[] = []
  let [end, start, depth, inString] = [1, 1, 0, false]
  for (let at = 1; at < text.length; at++) {
    const sign = text[at]
    if (inString) {
      if (sign === '\\') at += 1
      else if (sign === '"') inString = false
    } else if (sign === '"') inString = true
    else if (sign === '{' || sign === '[') {
      if (depth === 0) start = at
      depth += 1
    } else if (sign === '}' || sign === ']') {
      depth -= 1
      const entry = depth === 0 ? parsed(text.slice(start, at + 1)) : undefined
      if (depth < 0 || (depth === 0 && entry === undefined)) break
      if (depth > 0) continue
      entries.push(entry)
      end = at + 1
    }
  }
  return { entries, end }
}

/** Every synced item has an id and `updatedAt`; the records nested in one don't. */
const isItem = (entry: unknown): boolean => {
  const { id, updatedAt } = asRecord(entry) ?? {}
  return typeof id === 'string' && typeof updatedAt === 'string'
}

/** The intact items after the damaged one. */
function trailing(text: string, from: number): unknown[] {
  if (!text.endsWith(']')) return []
  for (let at = text.indexOf(',{', from); at >= 0; at = text.indexOf(',{', at + 1)) {
    const rest = parsed(`[${text.slice(at + 1)}`)
    if (Array.isArray(rest)) return rest.every(isItem) ? rest : []
  }
  return []
}

export function intactEntries(text: string): unknown[] {
  if (!text.startsWith('[')) return []
  const { entries, end } = leading(text)
  // Start after the comma at `end`: it belongs to the damaged entry.
  return [...entries, ...trailing(text, end + 1)]
}
