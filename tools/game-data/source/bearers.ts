/*
 * Walks the options of each unit under a given set of detachments and collects the folded names of
 * the cards found in matching groups, then turns this round into a map from card to units.
 * Separately, restrictionFor describes a list of units as text, testing clauses against the words
 * of every unit's name and keywords.
 */
import type { Datasheet } from '../../../src/w40k/data/records.ts'
import type { Node } from './catalogue.ts'
import { fold, wordsOf } from './names.ts'
import type { CatalogueTree, ListState } from './tree.ts'

// Works out who may take an Enhancement or Upgrade if only the options in the catalogue show it.

export interface ListedUnit {
  sheet: Pick<Datasheet, 'name' | 'keywords'>
  entry: Node
}

const GROUP = /enhancements?/i

/** Names of the Enhancements and Upgrades that a unit is offered if these detachments have been taken. */
function offeredTo(tree: CatalogueTree, { entry }: ListedUnit, taken: ReadonlySet<string>): Set<string> {
  const state: ListState = {
    size: 1,
    taken,
    ancestors: new Set([entry.id, ...(entry.categoryLinks ?? []).map((link) => link.targetId ?? '')]),
  }
  const out = new Set<string>()
  const walk = (node: Node, inside: boolean, depth: number) => {
    // Bounds the recursion to levels 0 to 5, even if groups were to contain each other.
    if (depth > 5) return
    for (const child of tree.children(node, state)) {
      // Below a matching group, nested groups count whatever they are called.
      const within = inside || (child.group && GROUP.test(child.name))
      if (within && !child.group) out.add(fold(child.name))
      if (child.group && within) walk(child, true, depth + 1)
    }
  }
  walk(entry, false, 0)
  return out
}

export function bearersOf(
  tree: CatalogueTree,
  units: ListedUnit[],
  detachment: ReadonlySet<string>,
): Map<string, ListedUnit[]> {
  const out = new Map<string, ListedUnit[]>()
  for (const unit of units) {
    for (const card of offeredTo(tree, unit, detachment)) out.set(card, [...(out.get(card) ?? []), unit])
  }
  return out
}

const plain = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()

/** The shortest restriction that matches exactly these units: a keyword that they share, or their names. */
export function restrictionFor(allowed: ListedUnit[], all: ListedUnit[]): string[] | undefined {
  // Nobody and everybody both give undefined, so callers can't tell these cases apart.
  if (!allowed.length || allowed.length === all.length) return undefined
  const words = new Map(
    all.map((unit) => [unit, new Set([unit.sheet.name, ...unit.sheet.keywords].flatMap(wordsOf))]),
  )
  const meets = (unit: ListedUnit, clause: string) =>
    wordsOf(clause).every((word) => words.get(unit)!.has(word))
  // Units are compared by identity: `allowed` must hold the same objects as `all`.
  const exact = (clause: string) => all.every((unit) => meets(unit, clause) === allowed.includes(unit))
  const keyword = allowed[0]!.sheet.keywords.find((each) => exact(each))
  if (keyword) return [plain(keyword)]
  const names = allowed.map(({ sheet }) => {
    const others = all.filter((unit) => !allowed.includes(unit) && meets(unit, sheet.name))
    const own = new Set(wordsOf(sheet.name))
    // Each wrongly matched unit contributes the first word of its name that this name lacks, or
    // nothing if there is none.
    const vetoes = new Set(
      others.flatMap((unit) => wordsOf(unit.sheet.name).find((word) => !own.has(word)) ?? []),
    )
    return [plain(sheet.name), ...[...vetoes].map((word) => `-${word}`)].join(' ')
  })
  return [names.join('/')]
}
