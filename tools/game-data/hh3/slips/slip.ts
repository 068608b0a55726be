import type { Node } from '../../source/catalogue.ts'

/** Finds a node of the catalogues by its id. */
export type Find = (id: string) => Node | undefined

/** What is wrong in the catalogues in a single place: the id of what is put right, and how. */
export type Slip = readonly [id: string, mend: (node: Node, find: Find) => void]

export function eachNode(node: unknown, change: (node: Record<string, unknown>) => void): void {
  if (typeof node !== 'object' || node === null) return
  change(node as Record<string, unknown>)
  for (const inner of Object.values(node)) eachNode(inner, change)
}

/** Gives a unit or a model what its brothers have, by the ids of those things. */
export const alsoHas =
  (...ids: string[]): Slip[1] =>
  (bearer, find) => {
    const things = ids.flatMap((id) => structuredClone(find(id)) ?? [])
    bearer.entryLinks = [...(bearer.entryLinks ?? []), ...things.filter(({ targetId }) => targetId)]
    bearer.selectionEntryGroups = [
      ...(bearer.selectionEntryGroups ?? []),
      ...things.filter(({ targetId }) => !targetId),
    ]
  }
