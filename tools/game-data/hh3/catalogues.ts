import { join } from 'node:path'
import { type Catalogues, type Node, readCatalogues } from '../source/catalogue.ts'
import { Tree } from '../source/tree.ts'
import { LISTS, type ListId } from './lists.ts'

/** The sources: the newer catalogues, and behind them the older ones, for what only they have. */
export interface Sources {
  tree: Tree
  all: Catalogues[]
  /** The root of each army list's catalogue. */
  roots: ReadonlyMap<ListId, Node>
}

export function readSources(dir: string): Sources {
  const newer = readCatalogues(join(dir, 'catalogues'))
  const older = readCatalogues(join(dir, 'legion'))
  return sourcesOf(newer, older)
}

function sourcesOf(newer: Catalogues, older: Catalogues): Sources {
  const roots = new Map<ListId, Node>()
  for (const [id, name] of LISTS) {
    const root = newer.files.get(name) ?? older.files.get(name)
    if (!root) throw new Error(`the sources lack the catalogue "${name}"`)
    roots.set(id, root)
  }
  return { tree: new Tree([newer, older], ''), all: [newer, older], roots }
}
