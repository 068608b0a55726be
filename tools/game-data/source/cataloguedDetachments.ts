import { ENTRY_FIELDS, type Node } from './catalogue.ts'
import { fold, normalizedSpelling } from './names.ts'
import { conditionsOf, POINTS_COST_ID } from './tree.ts'

interface Catalogued {
  name: string
  items: { name: string; points: number }[]
}

/** The detachments in the catalogues with their Enhancements, which are hidden until the detachment is taken. */
export function cataloguedDetachments(catalogues: Node[]): Catalogued[] {
  const found = new Map<string, Catalogued>()
  const all = catalogues.flatMap((catalogue) => entriesOf(catalogue))
  for (const { node, above } of all) {
    const { id, name = '', targetId = id } = node
    if (!name || !/^detachments?( choice)?$/i.test(above.at(-1)?.name?.trim() ?? '')) continue
    for (const key of [id, targetId])
      if (!found.has(key)) found.set(key, { name: normalizedSpelling(name), items: [] })
  }
  for (const { node, above } of all) {
    const groups = above.filter(({ name = '' }) => /enhancement/i.test(name))
    const points = node.costs?.find(({ typeId }) => typeId === POINTS_COST_ID)?.value
    if (!points) continue
    const name = normalizedSpelling(node.name ?? '')
    for (const key of groups.length ? [...groups, node].flatMap(neededBy) : broughtBy(node)) {
      const items = found.get(key)?.items
      if (items && !items.some((item) => item.name === name)) items.push({ name, points })
    }
  }
  return [...new Map([...found.values()].map((each) => [fold(each.name), each])).values()]
}

const entriesOf = (node: Node, above: Node[] = []): { node: Node; above: Node[] }[] => [
  { node, above },
  ...ENTRY_FIELDS.flatMap((key) => node[key] ?? []).flatMap((child) => entriesOf(child, [...above, node])),
]

const askedBy = ({ modifiers = [], modifierGroups = [] }: Node) =>
  [...modifiers, ...modifierGroups].flatMap(conditionsOf)

/** Ids of what must be taken before the node is shown. */
const neededBy = (node: Node): string[] =>
  askedBy(node).flatMap(({ type, value, childId }) =>
    (type === 'lessThan' && value === 1) || (type === 'equalTo' && value === 0) ? [childId] : [],
  )

/** Ids of the detachments that unlock this node, if it is hidden at first. */
const broughtBy = (node: Node): string[] =>
  node.hidden
    ? askedBy(node).flatMap(({ type, value, childId }) =>
        type === 'atLeast' && value === 1 ? [childId] : [],
      )
    : []
