import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { type Catalogues, cataloguesOf, type Node, readCatalogues } from '../source/catalogue.ts'
import { CatalogueTree } from '../source/tree.ts'
import { ARMY_LISTS, type ListId } from './lists.ts'
import { ARMY_CORRECTIONS } from './slips/armies.ts'
import { correctRepeatedMistakes } from './slips/everywhere.ts'
import { addMissingUnits } from './slips/lacking.ts'
import { LEGION_CORRECTIONS } from './slips/legions.ts'
import { MILITIA_CORRECTIONS } from './slips/militia.ts'
import { SHARED_CORRECTIONS } from './slips/shared.ts'
import { eachNode, type FindNode } from './slips/slip.ts'

/** The sources: the newer catalogues, and the older ones for anything that is only in them. */
export interface HeresySources {
  tree: CatalogueTree
  all: Catalogues[]
  /** The root of each army list's catalogue. */
  roots: ReadonlyMap<ListId, Node>
  /**
   * Ids of corrections that are no longer needed, because newer catalogues have fixed the mistake or removed the node.
   */
  mended: readonly string[]
}

/** Catalogues of which we only have an older version, in a separate folder. */
const COMMON = ['Legiones Astartes', 'Horus Heresy 3rd Edition']

/** Reads the newer and the older catalogues. They are either in separate folders, or all in `dir`. */
function readFiles(dir: string): [newer: Catalogues, older: Catalogues] {
  if (existsSync(join(dir, 'legion')))
    return [readCatalogues(join(dir, 'catalogues')), readCatalogues(join(dir, 'legion'))]
  const files = [...readCatalogues(dir).files]
  const part = (common: boolean) =>
    cataloguesOf(new Map(files.filter(([name]) => COMMON.includes(name) === common)))
  return [part(false), part(true)]
}

export function readHeresySources(dir: string): HeresySources {
  const [newer, older] = readFiles(dir)
  const roots = [...older.files.values(), ...newer.files.values()]
  const links = linksIn(roots)
  const find: FindNode = (id) => newer.byId.get(id) ?? older.byId.get(id) ?? links.get(id)
  const mended = [...mendSlips(find), ...addMissingUnits(older, find)]
  correctRepeatedMistakes(newer, older, find)
  return {
    tree: new CatalogueTree([newer, older], ''),
    all: [newer, older],
    roots: rootsOf(newer, older),
    mended,
  }
}

/** Applies all corrections, and returns the ids of those that had nothing to correct. */
function mendSlips(find: FindNode): string[] {
  return [...SHARED_CORRECTIONS, ...LEGION_CORRECTIONS, ...ARMY_CORRECTIONS, ...MILITIA_CORRECTIONS].flatMap(
    ([id, mend]) => {
      const node = find(id)
      const before = JSON.stringify(node)
      if (node) mend(node, find)
      return JSON.stringify(node) === before ? id : []
    },
  )
}

function linksIn(roots: readonly Node[]): ReadonlyMap<string, Node> {
  const links = new Map<string, Node>()
  eachNode(roots, (node: Partial<Node>) => {
    if (node.id && node.targetId) links.set(node.id, node as Node)
  })
  return links
}

/** Links to wargear that isn't in any catalogue. Units would lose it, and so would saved forces. */
export function deadLinks({ tree, all }: HeresySources): string[] {
  const dead = new Set<string>()
  eachNode(
    all.flatMap(({ files }) => [...files.values()]),
    ({ name, type, targetId }: Partial<Node>) => {
      if (targetId && /^selectionEntry/.test(type ?? '') && !tree.target(targetId))
        dead.add(`no catalogue has "${name}" (${targetId})`)
    },
  )
  return [...dead]
}

function rootsOf(newer: Catalogues, older: Catalogues): ReadonlyMap<ListId, Node> {
  const roots = new Map<ListId, Node>()
  for (const [id, name] of ARMY_LISTS) {
    const root = newer.files.get(name) ?? older.files.get(name)
    if (!root) throw new Error(`the sources lack the catalogue "${name}"`)
    roots.set(id, root)
  }
  return roots
}
