import type { CrucibleBook, CrucibleNode } from '@/w40k/data/crucible'
import { packedDataFile } from '@/w40k/data/packedFactions'

/** A node as stored: empty lists are left out, and children are indices into the list of nodes. */
export interface PackedCrucibleNode extends Partial<Omit<CrucibleNode, 'children'>> {
  key: string
  name: string
  kind: CrucibleNode['kind']
  children?: number[]
}

/** A faction as stored in the data file. Archetypes share identical options. */
export interface PackedCrucibleBook {
  archetypes: number[]
  /** Children come before their parents. */
  nodes: PackedCrucibleNode[]
  rules: Record<string, string | null>
  texts: Record<string, string>
}

export function unpackBook({ archetypes, nodes: packed, rules, texts }: PackedCrucibleBook): CrucibleBook {
  const nodes: CrucibleNode[] = []
  const at = (places: readonly number[]) => places.flatMap((place) => nodes[place] ?? [])
  for (const { children = [], ...node } of packed) {
    nodes.push({
      constraints: [],
      modifiers: [],
      profiles: [],
      rules: [],
      keywords: [],
      ...node,
      children: at(children),
    })
  }
  return {
    archetypes: at(archetypes),
    rules: new Map(Object.entries(rules)),
    texts: new Map(Object.entries(texts)),
  }
}

const NO_BOOK: CrucibleBook = { archetypes: [], rules: new Map(), texts: new Map() }
const books = new Map<string, CrucibleBook>()

/** A faction's option trees and texts, parsed on first use. */
export function crucibleBook(factionId: string): CrucibleBook {
  const known = books.get(factionId)
  if (known) return known
  const [index = '[]', ...packed] = packedDataFile('crucible')
  const text = packed[(JSON.parse(index) as string[]).indexOf(factionId)]
  const book = text ? unpackBook(JSON.parse(text)) : NO_BOOK
  books.set(factionId, book)
  return book
}
