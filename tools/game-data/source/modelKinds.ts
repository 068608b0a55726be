import type { Node } from './catalogue.ts'
import { fold, normalizedSpelling, withoutLegends } from './names.ts'
import { NOT_WARGEAR } from './profiles.ts'
import type { CatalogueTree, LinkedNode, ListState } from './tree.ts'

/** The models of a unit as the catalogue nests them: single models, groups of them, and sets taken as a whole. */
interface Part {
  node: LinkedNode
  kind: 'model' | 'group' | 'set'
  min: number
  max: number
  parts: Part[]
  wide: { key: string; max: number }[]
  state: ListState
}

export interface Range {
  min: number
  max: number
}

/** A kind of model, with its minimum and maximum at every size of the unit. */
export interface ModelKind {
  key: string
  name: string
  node: LinkedNode
  /** The army list's state, for evaluating the catalogue's conditions on this model's wargear. */
  state: ListState
  groups: LinkedNode[]
  ranges: Range[]
  wide: { key: string; max: number }[][]
  isDefault: boolean
  /** Key of the other model in a two-model team. */
  team?: string
}

/** The minimum and maximum for several kinds of models together, at every size of the unit. */
export interface SharedModelLimit {
  name: string
  keys: string[]
  /** The shared minimum and maximum at each unit size. Undefined if there is no shared limit at that size. */
  ranges: (Range | undefined)[]
}

export interface ModelKindsAndLimits {
  kinds: ModelKind[]
  crowds: SharedModelLimit[]
  /** Wargear that the catalogue gives to the unit, not to a model. */
  loose: LinkedNode[]
  /** Sizes in the points document that the catalogue doesn't have. */
  misfits: number[]
}

const into = (state: ListState, node: Node): ListState => ({
  ...state,
  ancestors: new Set([...(state.ancestors ?? []), node.id, ...(node.linkId ? [node.linkId] : [])]),
})

function partsOf(tree: CatalogueTree, node: Node, state: ListState, loose: LinkedNode[]): Part[] {
  const out: Part[] = []
  for (const child of tree.children(node, state)) {
    if (NOT_WARGEAR.test(child.name)) continue
    const limits = tree.limits(child, state)
    const part = { node: child, ...limits, state: into(state, child) }
    if (!child.group && child.type === 'model') {
      if (limits.max > 0) out.push({ ...part, kind: 'model', parts: [] })
      continue
    }
    const inner: LinkedNode[] = []
    const parts = partsOf(tree, child, part.state, inner)
    if (!parts.length) loose.push(child)
    else {
      loose.push(...inner)
      out.push({ ...part, kind: child.group ? 'group' : 'set', parts })
    }
  }
  return out
}

/** Every composition that the unit can have, up to 64. */
function alternatives(parts: Part[]): Part[][] {
  let ways: Part[][] = [[]]
  for (const part of parts) {
    const own = waysOf(part)
    ways = ways.flatMap((way) => own.map((more) => [...way, ...more]))
  }
  return ways.slice(0, 64)
}

function waysOf(part: Part): Part[][] {
  if (part.kind === 'model') return [[part]]
  const sets = part.parts.filter((child) => child.kind === 'set')
  if (part.kind === 'group' && part.max === 1 && sets.length && sets.length === part.parts.length) {
    const chosen = sets.flatMap((set) => alternatives(set.parts))
    return part.min ? chosen : [...chosen, []]
  }
  if (part.kind === 'set') {
    const most = Math.min(part.max, 20)
    return alternatives(part.parts).map((parts) => [
      {
        ...part,
        min: 0,
        max: Number.POSITIVE_INFINITY,
        parts: parts.map((child) => ({ ...child, min: child.min * part.min, max: child.max * most })),
      },
    ])
  }
  return alternatives(part.parts).map((parts) => [{ ...part, parts }])
}

function rangeOf(part: Part): Range {
  if (part.kind === 'model') return part
  const inner = part.parts.map(rangeOf)
  return {
    min: Math.max(part.min, sum(inner.map((r) => r.min))),
    max: Math.min(part.max, sum(inner.map((r) => r.max))),
  }
}

/** The number of models that a composition contains by default, before any are exchanged. */
function printedFloor({ node, parts, min }: Part): number {
  const floors = (node.constraints ?? []).filter(({ type, scope }) => type === 'min' && scope === 'parent')
  return Math.max(min, sum(parts.map(printedFloor)), ...floors.map(({ value }) => value))
}

const sum = (numbers: number[]) => numbers.reduce((total, n) => total + n, 0)

interface Placed {
  part: Part
  range: Range
  groups: LinkedNode[]
  key: string
}

/** The minimum and maximum of each kind and group if the unit has `total` models. */
function spread(
  parts: Part[],
  total: Range,
  groups: LinkedNode[],
  out: { models: Placed[]; crowds: Map<string, SharedModelLimit> },
) {
  const ranges = parts.map(rangeOf)
  const least = sum(ranges.map((r) => r.min))
  const most = sum(ranges.map((r) => r.max))
  const keys: string[] = []
  parts.forEach((part, i) => {
    const own = ranges[i]!
    const range = {
      min: Math.max(own.min, most === Number.POSITIVE_INFINITY ? own.min : total.min - (most - own.max)),
      max: Math.min(own.max, total.max - (least - own.min)),
    }
    if (part.kind === 'model') {
      const name = fold(part.node.name)
      const twins = out.models.filter((other) => fold(other.part.node.name) === name).length
      const key = twins ? `${name}#${twins + 1}` : name
      out.models.push({ part, range, groups, key })
      keys.push(key)
      return
    }
    const inner = spread(part.parts, range, [...groups, part.node], out)
    keys.push(...inner)
    const id = [...inner].sort().join()
    const outer = out.crowds.get(id)?.ranges[0]
    const both = outer ? { min: Math.max(outer.min, range.min), max: Math.min(outer.max, range.max) } : range
    out.crowds.set(id, { name: part.node.name, keys: inner, ranges: [both] })
  })
  return keys
}

/** The compositions with the number of models in `state`, or all if none has that number. */
function waysAt(
  tree: CatalogueTree,
  entry: Node,
  state: ListState,
): { ways: Part[][]; found: LinkedNode[]; fits: boolean } {
  const found: LinkedNode[] = []
  const fitting = (ways: Part[][]) =>
    ways.filter((parts) => {
      const ranges = parts.map(rangeOf)
      return sum(ranges.map((r) => r.min)) <= state.size && sum(ranges.map((r) => r.max)) >= state.size
    })
  const parts = partsOf(tree, entry, state, found)
  const all = alternatives(parts)
  let ways = fitting(all)
  // Prefer compositions whose printed minimum fits into the unit. "Nine troopers, less one for every gunner" needs nine
  // models, so it isn't meant for a unit of five.
  const sized = ways.filter((way) => sum(way.map(printedFloor)) <= state.size)
  if (sized.length) ways = sized
  // If no composition fits, try again with each set of models taken: this can change the unit's limits.
  if (!ways.length) {
    ways = setsIn(parts).flatMap((id) =>
      fitting(alternatives(partsOf(tree, entry, { ...state, taken: new Set([id]) }, []))),
    )
  }
  return { ways: ways.length ? ways : all, found, fits: ways.length > 0 }
}

const setsIn = (parts: Part[]): string[] =>
  parts.flatMap((part) => [...(part.kind === 'set' ? [part.node.id] : []), ...setsIn(part.parts)])

/** Finds the kinds of models in a unit, and how many of each the unit can have at each of the given sizes. */
export function modelKindsAndLimits(
  tree: CatalogueTree,
  entry: Node,
  sizes: number[],
  base: ListState,
): ModelKindsAndLimits {
  const kinds = new Map<string, ModelKind>()
  const crowds = new Map<string, SharedModelLimit>()
  const loose: LinkedNode[] = []
  const misfits: number[] = []
  const absent = (): Range => ({ min: 0, max: 0 })
  sizes.forEach((size, at) => {
    const { ways, found, fits } = waysAt(tree, entry, { ...base, size })
    if (!fits) misfits.push(size)
    for (const item of found) if (!loose.some((other) => other.id === item.id)) loose.push(item)
    const seen = new Set<string>()
    for (const [nth, parts] of ways.entries()) {
      const out = { models: [] as Placed[], crowds: new Map<string, SharedModelLimit>() }
      spread(parts, { min: size, max: size }, [], out)
      for (const { part, range, groups, key } of out.models) {
        let kind = kinds.get(key)
        if (!kind) {
          const parent = groups.at(-1)
          const ids = [part.node.id, part.node.linkId]
          kind = {
            key,
            name:
              normalizedSpelling(withoutLegends(part.node.name)) +
              (key.includes('#') ? ` (${key.split('#')[1]})` : ''),
            node: part.node,
            state: part.state,
            groups,
            ranges: sizes.map(absent),
            wide: sizes.map(() => []),
            isDefault: Boolean(
              parent?.defaultSelectionEntryId && ids.includes(parent.defaultSelectionEntryId),
            ),
          }
          kinds.set(key, kind)
        }
        const before = kind.ranges[at]!
        const first = !seen.has(key)
        seen.add(key)
        kind.ranges[at] = first
          ? { min: nth ? 0 : range.min, max: range.max }
          : { min: Math.min(before.min, range.min), max: Math.max(before.max, range.max) }
        kind.wide[at] = part.wide
      }
      for (const kind of kinds.values()) {
        if (!out.models.some((model) => model.key === kind.key)) kind.ranges[at]!.min = 0
      }
      for (const part of parts) markTeams(part, out.models, kinds)
      for (const [id, crowd] of out.crowds) {
        const known = crowds.get(id) ?? { ...crowd, ranges: sizes.map(() => undefined) }
        crowds.set(id, known)
        const now = crowd.ranges[0]!
        const before = known.ranges[at] ?? now
        known.ranges[at] = { min: Math.min(before.min, now.min), max: Math.max(before.max, now.max) }
      }
    }
  })
  for (const kind of kinds.values()) {
    // If a limit only concerns this kind of model, apply it to the kind's maximum.
    for (const [i, range] of kind.ranges.entries()) {
      for (const { key, max } of kind.wide[i]!) {
        const shared = [...kinds.values()].some(
          (other) => other !== kind && other.wide[i]!.some((w) => w.key === key),
        )
        if (!shared) range.max = Math.min(range.max, max)
      }
      range.min = Math.min(range.min, range.max)
    }
  }
  return { kinds: [...kinds.values()], crowds: [...crowds.values()], loose, misfits }
}

/** Every number of models that the catalogue lets the unit have. */
export function sizesOf(tree: CatalogueTree, entry: Node, state: ListState): number[] {
  const sizes = new Set<number>()
  for (const size of [1, 40]) {
    for (const parts of alternatives(partsOf(tree, entry, { ...state, size }, []))) {
      const ranges = parts.map(rangeOf)
      const most = Math.min(40, sum(ranges.map((r) => r.max)))
      for (let n = Math.max(1, sum(ranges.map((r) => r.min))); n <= most; n++) sizes.add(n)
    }
  }
  return sizes.size ? [...sizes].sort((a, b) => a - b) : [1]
}

/** Marks weapons teams: sets of exactly two models in the catalogue. */
function markTeams(part: Part, models: Placed[], kinds: Map<string, ModelKind>): void {
  if (part.kind === 'set' && part.parts.length === 2 && part.parts.every((child) => child.kind === 'model')) {
    const [a, b] = part.parts.map((child) => models.find((model) => model.part === child)?.key)
    const mate = kinds.get(b ?? '')
    if (a && mate && part.parts[0]!.max === part.parts[1]!.max) mate.team = a
  }
  for (const child of part.parts) markTeams(child, models, kinds)
}
