import { join } from 'node:path'
import {
  type Catalogues,
  type ConditionGroup,
  type Modifier,
  type Node,
  readCatalogues,
} from '../source/catalogue.ts'
import { Tree } from '../source/tree.ts'
import { LISTS, type ListId } from './lists.ts'
import { ARMY_SLIPS } from './slips/armies.ts'
import { LEGION_SLIPS } from './slips/legions.ts'
import { SHARED_SLIPS } from './slips/shared.ts'
import { eachNode, type Find } from './slips/slip.ts'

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
  const find: Find = (id) => newer.byId.get(id) ?? older.byId.get(id)
  for (const [id, mend] of [...SHARED_SLIPS, ...LEGION_SLIPS, ...ARMY_SLIPS]) {
    const node = find(id)
    if (node) mend(node, find)
  }
  for (const root of older.files.values()) {
    const openers = openersIn(root)
    eachNode(root, (list) => openForEach(list, openers))
  }
  for (const root of newer.files.values()) {
    eachNode(root, hover)
    eachNode(root, (unit) => bringOut(unit, newer.byId.get(PROVENANCES)))
  }
  return sourcesOf(newer, older)
}

const isOpener = ({ field, value }: Modifier): boolean => field === 'hidden' && String(value) === 'false'

/** What opens the weapons that only one Legion has, by their names. */
function openersIn(root: Node): ReadonlyMap<string, Modifier> {
  const openers = new Map<string, Modifier>()
  eachNode(root, ({ entryLinks = [] }: Partial<Node>) => {
    for (const { name = '', hidden, modifiers = [] } of entryLinks) {
      const opener = hidden && /^(?:Shrapnel|Fenrisian) /.test(name) && modifiers.find(isOpener)
      if (opener && !openers.has(name)) openers.set(name, opener)
    }
  })
  return openers
}

/**
 * Some lists are there only for Legions that have weapons of their own in them. The catalogue opens a few of these to the
 * first Legion alone, and then that one's weapons have no condition.
 */
function openForEach(list: Partial<Node>, openers: ReadonlyMap<string, Modifier>): void {
  const { hidden, entryLinks = [], modifiers = [] } = list
  const first = modifiers.find(isOpener)
  if (!hidden || !first || !entryLinks.some(({ name = '' }) => openers.has(name))) return
  for (const weapon of entryLinks) {
    const opener = openers.get(weapon.name ?? '')
    if (opener && !weapon.hidden) Object.assign(weapon, { hidden: true, modifiers: [opener] })
  }
  const openedBy = [first, ...entryLinks.flatMap((weapon) => weapon.modifiers?.filter(isOpener) ?? [])]
  const conditionGroups = openedBy.map(
    ({ conditions, conditionGroups: groups }): ConditionGroup => ({
      type: 'and',
      conditions,
      conditionGroups: groups,
    }),
  )
  for (const modifier of modifiers) {
    delete modifier.conditions
    modifier.conditionGroups = [{ type: 'or', conditionGroups }]
  }
}

const VOIDJUMPERS = '6f0c-cd4f-15fd-a798'

/** Who becomes one of these hovers. The catalogue changes the speed alone. */
function hover({ characteristics = [], modifierGroups = [] }: Partial<Node>): void {
  const type = characteristics.find(({ name }) => name === 'Type')
  const jumping = modifierGroups.find(({ conditions = [] }) =>
    conditions.some(({ childId }) => childId === VOIDJUMPERS),
  )
  const [kind, others] = String(type?.$text).split(/ \(|\)/)
  const value = `${kind} (${others ? `${others}, ` : ''}Antigrav)`
  if (type?.typeId) jumping?.modifiers?.push({ type: 'set', field: type.typeId, value })
}

const PROVENANCES = '681d-491f-d79b-1b81'

/**
 * What a provenance sells to a unit stands inside that provenance, in a list that the roster program fills by itself.
 * Here it stands beside the unit's own upgrades, unless it is a rule that the unit has anyway.
 */
function bringOut(unit: Partial<Node>, provenances: Node | undefined): void {
  if (!provenances || !unit.entryLinks?.some(({ targetId }) => targetId === provenances.id)) return
  const isNew = ({ infoLinks = [] }: Node) =>
    !infoLinks.some(({ targetId }) => unit.infoLinks?.some((rule) => rule.targetId === targetId))
  for (const provenance of provenances.selectionEntries ?? []) {
    const { selectionEntries = [], entryLinks = [] } = provenance
    const sold = (upgrades: Node[]) => upgrades.filter(isNew).map((upgrade) => soldBy(provenance, upgrade))
    unit.selectionEntries = [...(unit.selectionEntries ?? []), ...sold(selectionEntries)]
    unit.entryLinks = [...unit.entryLinks, ...sold(entryLinks)]
  }
}

/** An upgrade that is there only while the provenance is. */
function soldBy(provenance: Node, { modifiers = [], ...upgrade }: Node): Node {
  const openers = modifiers.filter(({ field }) => field === 'hidden')
  const always: Modifier = { type: 'set', field: 'hidden', value: false }
  return {
    ...upgrade,
    hidden: true,
    modifiers: modifiers.filter((modifier) => !openers.includes(modifier)),
    modifierGroups: (provenance.modifiers ?? [])
      .filter(({ field }) => field === 'hidden')
      .map(({ conditions, conditionGroups }) => ({
        ...(conditions && { conditions }),
        ...(conditionGroups && { conditionGroups }),
        modifiers: openers.length ? openers : [always],
      })),
  }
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
