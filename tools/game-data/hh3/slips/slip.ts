import type { Condition, Modifier, Node } from '../../source/catalogue.ts'
import { POINTS_COST_ID } from '../conditionContext.ts'

/** Finds a node of the catalogues by its id. */
export type FindNode = (id: string) => Node | undefined

/** A mistake in a single place of the catalogues: the id of the faulty node, and how to correct it. */
export type NodeCorrection = readonly [id: string, mend: (node: Node, find: FindNode) => void]

export function eachNode(node: unknown, change: (node: Record<string, unknown>) => void): void {
  if (typeof node !== 'object' || node === null) return
  change(node as Record<string, unknown>)
  for (const inner of Object.values(node)) eachNode(inner, change)
}

/** Corrects characteristics of a model that differ from those of all similar ones. */
export const setCharacteristics =
  (cells: Readonly<Record<string, string>>): NodeCorrection[1] =>
  ({ characteristics = [] }) => {
    for (const cell of characteristics) if (cell.name && cell.name in cells) cell.$text = cells[cell.name]!
  }

/** Corrects a price, even if the catalogue has the item for free. */
export const setCost =
  (points: number): NodeCorrection[1] =>
  (thing) => {
    const price = thing.costs?.find(({ typeId }) => typeId === POINTS_COST_ID)
    if (price) price.value = points
    else thing.costs = [...(thing.costs ?? []), { typeId: POINTS_COST_ID, value: points }]
  }

/** Gives a unit or a model items that similar ones have, by the items' ids. */
export const addItemsById =
  (...ids: string[]): NodeCorrection[1] =>
  (bearer, find) => {
    const things = ids.flatMap((id) => structuredClone(find(id)) ?? [])
    bearer.entryLinks = [...(bearer.entryLinks ?? []), ...things.filter(({ targetId }) => targetId)]
    bearer.selectionEntryGroups = [
      ...(bearer.selectionEntryGroups ?? []),
      ...things.filter(({ targetId }) => !targetId),
    ]
  }

/** Allows `models` picks from a list for every five models of the unit. */
export function setLimitPerFiveModels({ constraints = [], modifiers = [] }: Node, models: number): void {
  for (const constraint of constraints) constraint.scope = 'unit'
  for (const modifier of modifiers) {
    Object.assign(modifier, { type: 'increment', value: models })
    for (const repeat of modifier.repeats ?? []) repeat.value = 5
  }
}

/** A modifier that hides a node while the condition holds. */
export const hiddenIf = (condition: Condition): Modifier => ({
  type: 'set',
  field: 'hidden',
  value: true,
  conditions: [condition],
})

/** Corrects a link inside the node that contains it, since links can't be looked up by id. */
export function inside(id: string, mend: (link: Node) => void): NodeCorrection[1] {
  return (node) =>
    eachNode(node, (each) => {
      if (each.id === id) mend(each as Partial<Node> as Node)
    })
}

/** Sets the minimum or maximum number of picks from a list. */
export function setLimit(list: Node, type: 'min' | 'max', value: number): void {
  const others = (list.constraints ?? []).filter((constraint) => constraint.type !== type)
  const id = `${list.id}-${type}`
  list.constraints = [...others, { id, type, value, field: 'selections', scope: 'parent' }]
}
