/*
 * Works out what one set of picks means for a character's tree of options: what is selected,
 * hidden, allowed and paid for, and which keywords result. The constructor indexes the tree and
 * then settles the keywords, and the other methods read that state. Selection climbs the tree,
 * since an entry counts only while the entry above it does. Conditions are evaluated by cond from
 * these counts, the keywords and the detachments, and they decide which modifiers change a limit,
 * a price, a text or the visibility of an option.
 */
import { norm } from '@/basics/names'
import type {
  CrucibleArchetype,
  CrucibleCondition,
  CrucibleConditionOperator,
  CrucibleConstraint,
  CrucibleCountSpec,
  CrucibleModifier,
  CrucibleNode,
} from '@/w40k/data/crucible'
import type { PickMap } from '../records'

export interface CrucibleContext {
  detachments?: readonly string[]
}

/** Stands for the whole character, instead of one of its options. */
const ROSTER = 'roster'
/**
 * Undefined means that a scope leads to no node; countSpec then counts 0 and examined finds
 * nothing.
 */
type Target = CrucibleNode | typeof ROSTER | undefined

/**
 * For counting, these scopes all lead to the root, even if the holder sits inside a model.
 * Conditions without a number treat ancestor differently, in examined.
 */
const ROOT_SCOPES = new Set(['root-entry', 'unit', 'model', 'model-or-unit', 'ancestor'])
/** Limits the passes, because some keywords that depend on each other never settle. */
const MAX_KEYWORD_PASSES = 6

const refOf = (node: CrucibleNode): string => node.ref ?? node.key
const numberOf = (modifier: CrucibleModifier): number => Number(modifier.value ?? 0)

/**
 * The instanceOf pair ignores n and only asks whether the value is above or equal to 0, so 3
 * instanceOf 5 holds.
 */
export function compare(value: number, op: CrucibleConditionOperator, n: number): boolean {
  switch (op) {
    case 'lessThan':
      return value < n
    case 'atMost':
      return value <= n
    case 'greaterThan':
      return value > n
    case 'atLeast':
      return value >= n
    case 'equalTo':
      return value === n
    case 'notEqualTo':
      return value !== n
    case 'instanceOf':
      return value > 0
    case 'notInstanceOf':
      return value === 0
    default:
      return false
  }
}

/** Tells what is selected, visible and allowed in one build. Create a new instance when a pick changes. */
export class CrucibleCharacter {
  /**
   * Depth first, so the root comes first and a parent precedes its children.
   */
  readonly order: CrucibleNode[] = []
  private readonly picks: ReadonlyMap<string, number>
  private readonly byKey = new Map<string, CrucibleNode>()
  private readonly parentOf = new Map<string, CrucibleNode>()
  /**
   * Never cleared. That works because the picks are copied on creation and the keywords are
   * settled before anything asks what is hidden.
   */
  private readonly hiddenMemo = new Map<string, boolean>()
  private kw = new Map<string, Set<string>>()

  constructor(
    readonly root: CrucibleArchetype,
    picks: PickMap,
    private readonly ctx: CrucibleContext = {},
  ) {
    this.picks = new Map(Object.entries(picks))
    const index = (node: CrucibleNode) => {
      this.order.push(node)
      this.byKey.set(node.key, node)
      for (const child of node.children) {
        this.parentOf.set(child.key, node)
        index(child)
      }
    }
    index(root)
    // Must follow the indexing, because it goes through order and climbs parentOf.
    this.computeKeywords()
  }

  node(key: string): CrucibleNode | undefined {
    return this.byKey.get(key)
  }

  /** The node's ancestors, from its parent up to the root, groups included. */
  private ancestors(node: CrucibleNode): CrucibleNode[] {
    const found: CrucibleNode[] = []
    // Nearest first; callers that use find rely on this to get the closest match.
    for (let up = this.parentOf.get(node.key); up; up = this.parentOf.get(up.key)) found.push(up)
    return found
  }

  /** The nearest parent that is an entry, not a group. */
  selParent(node: CrucibleNode): CrucibleNode | undefined {
    return this.ancestors(node).find((up) => up.kind === 'entry')
  }

  /** The name of the group that contains the option. */
  groupName(node: CrucibleNode): string | undefined {
    const up = this.parentOf.get(node.key)
    return up?.kind === 'group' ? up.name : undefined
  }

  /**
   * An explicit pick wins over the automatic count, even a pick of 0. The result isn't multiplied
   * by the parent's count: 3 axes picked under 2 guards count as 3, and under no guard as 0.
   */
  count(node: CrucibleNode): number {
    if (node === this.root) return 1
    if (node.kind === 'group') return 0
    const wanted = this.picks.get(node.key) ?? this.autoCount(node)
    if (wanted <= 0) return 0
    const parent = this.selParent(node)
    return parent && this.count(parent) > 0 ? wanted : 0
  }

  /**
   * How many of this entry come automatically with the model or option that contains it. The character's own options
   * must be picked.
   */
  private autoCount(entry: CrucibleNode): number {
    const parent = this.selParent(entry)
    if (!parent || (parent === this.root && !this.isUnitModel(entry))) return 0
    // Reads the minimum as printed. constraintValue would ask whether other nodes are present,
    // which leads back to count and could loop.
    const minima = entry.constraints.filter(({ type, scope }) => type === 'min' && scope === 'parent')
    return Math.max(0, ...minima.map(({ value }) => value))
  }

  /**
   * A group has no count of its own, so it is present whenever the nearest entry above it is.
   */
  present(node: CrucibleNode): boolean {
    if (node.kind === 'entry') return this.count(node) > 0
    const parent = this.selParent(node)
    return parent !== undefined && this.present(parent)
  }

  scopeNode(scope: string | undefined, holder: CrucibleNode): Target {
    if (!scope || scope === 'self') return holder
    if (scope === 'parent') return this.selParent(holder) ?? this.root
    if (ROOT_SCOPES.has(scope)) return this.root
    if (scope === 'roster' || scope === 'force') return ROSTER
    if (scope === 'upgrade') {
      const line = [holder, ...this.ancestors(holder)]
      return line.find((node) => node.kind === 'entry' && node.type === 'upgrade') ?? this.root
    }
    if (!scope.startsWith('node:')) return undefined
    const id = scope.slice('node:'.length)
    // An enclosing node wins, because several nodes can share a ref. After that comes an exact
    // key, then the first node in tree order with that ref.
    return (
      this.ancestors(holder).find((node) => refOf(node) === id) ??
      this.byKey.get(id) ??
      this.order.find((node) => node.ref === id)
    )
  }

  /** The entries selected directly below `target`. `deep` adds nested entries that the player has picked. */
  within(target: CrucibleNode | typeof ROSTER, deep = false): CrucibleNode[] {
    // The root is in this list too, and deep makes no difference.
    if (target === ROSTER) return this.order.filter((node) => this.count(node) > 0)
    const found: CrucibleNode[] = []
    const walk = (node: CrucibleNode, firstLevel: boolean) => {
      for (const child of node.children) {
        // Groups are transparent: their entries belong to the same level as the group itself.
        if (child.kind === 'group') walk(child, firstLevel)
        else if (this.count(child) > 0 && (firstLevel || this.picks.has(child.key))) {
          found.push(child)
          // Entries that come automatically aren't in picks, so below the first level they are
          // neither added nor searched. A picked guard with its automatic axe gives only the
          // guard.
          if (deep) walk(child, false)
        }
      }
    }
    walk(target, true)
    return found
  }

  private matches(entry: CrucibleNode, spec: CrucibleCountSpec): boolean {
    const { any, node, keyword } = spec
    if (any) return true
    if (node !== undefined) {
      // Matching an ancestor as well lets a condition name a group and count the entries inside
      // it.
      return refOf(entry) === node || this.ancestors(entry).some((up) => up.key === node || up.ref === node)
    }
    return keyword !== undefined && this.keywordsOf(entry).has(keyword)
  }

  countSpec(spec: CrucibleCountSpec, holder: CrucibleNode): number {
    const target = this.scopeNode(spec.scope, holder)
    if (!target) return 0
    // The entries found below a target don't include the target, so its own copies are added here
    // if it is the option being counted.
    let total = target !== ROSTER && refOf(target) === spec.node ? this.count(target) : 0
    for (const entry of this.within(target, spec.deep)) {
      if (this.matches(entry, spec)) total += this.count(entry)
    }
    return total
  }

  /**
   * A missing condition holds. The kinds of condition are told apart by the fields they have, so
   * the order of these checks matters.
   */
  cond(condition: CrucibleCondition | undefined, holder: CrucibleNode): boolean {
    if (condition === undefined || typeof condition === 'boolean') return condition ?? true
    const holds = (part: CrucibleCondition) => this.cond(part, holder)
    if ('all' in condition) return condition.all.every(holds)
    // The list check is needed because any is also a plain flag in a count, where it means that
    // every entry matches.
    if ('any' in condition && Array.isArray(condition.any)) return condition.any.some(holds)
    if ('count' in condition) {
      // With min 1 and max 1, exactly one part must hold; without max there is no upper bound.
      const held = condition.count.filter(holds).length
      return held >= condition.min && held <= (condition.max ?? Number.POSITIVE_INFINITY)
    }
    if ('detachment' in condition) {
      const wanted = norm(condition.detachment)
      const taken = this.ctx.detachments?.some((name) => norm(name) === wanted)
      return compare(taken ? 1 : 0, condition.op, condition.n)
    }
    if (!('op' in condition)) return false
    // A condition with n compares a count. One without n asks what the examined nodes are.
    if ('n' in condition) return compare(this.countSpec(condition, holder), condition.op, condition.n)
    const { keyword, node: id, scope } = condition
    const found = this.examined(scope, holder).some((node) =>
      keyword ? this.keywordsOf(node).has(keyword) : refOf(node) === id,
    )
    // If there is nothing to examine, instanceOf fails and its opposite holds.
    return found === (condition.op === 'instanceOf')
  }

  private examined(scope: string | undefined, holder: CrucibleNode): CrucibleNode[] {
    if (scope === 'ancestor') {
      // Here ancestor means the real chain of entries, starting with the holder, and one match in
      // it is enough.
      return [holder, ...this.ancestors(holder)].filter((node) => node.kind === 'entry')
    }
    const target = this.scopeNode(scope, holder)
    return target && target !== ROSTER ? [target] : []
  }

  /**
   * Several repeats add up. Seven copies with every 3 and times 2 give 2 × 2 = 4, or 3 × 2 = 6
   * when rounded up.
   */
  times(modifier: CrucibleModifier, holder: CrucibleNode): number {
    if (!modifier.repeats?.length) return 1
    let total = 0
    for (const { count, every, roundUp, times } of modifier.repeats) {
      if (every <= 0) continue
      const share = this.countSpec(count, holder) / every
      total += (roundUp ? Math.ceil(share) : Math.floor(share)) * times
    }
    return total
  }

  keywordsOf(node: CrucibleNode): ReadonlySet<string> {
    return this.kw.get(node.key) ?? new Set(node.keywords)
  }

  private computeKeywords(): void {
    const printed = () => new Map(this.order.map((node) => [node.key, new Set(node.keywords)]))
    this.kw = printed()
    // Presence depends on picks and printed minima, not on keywords, so this selection stays valid
    // through all passes.
    const changing = this.order.filter(
      (node) => node.modifiers.some(({ field }) => field === 'category') && this.present(node),
    )
    for (let pass = 0; pass < MAX_KEYWORD_PASSES; pass++) {
      // Each pass starts from the printed keywords and tests its conditions against the previous
      // pass. A keyword whose condition no longer holds therefore disappears again.
      const next = printed()
      for (const node of changing) {
        for (const modifier of node.modifiers) this.changeKeyword(next, modifier, node)
      }
      const before = this.kw
      this.kw = next
      // Equal size plus every keyword found in the old set means that the sets are equal. If that
      // never happens, the result of the last pass stays.
      const settled = this.order.every(({ key }) => {
        const [old, now] = [before.get(key), next.get(key)]
        return old?.size === now?.size && [...(now ?? [])].every((keyword) => old?.has(keyword))
      })
      if (settled) return
    }
  }

  private changeKeyword(
    keywords: Map<string, Set<string>>,
    modifier: CrucibleModifier,
    node: CrucibleNode,
  ): void {
    const { field, type, value, scope, when } = modifier
    if (field !== 'category' || value === undefined) return
    // An option changes the keywords of its character, a weapon only its own.
    const ofCharacter = (!scope || scope === 'self') && node.kind === 'entry' && !this.isWeaponNode(node)
    const target = ofCharacter ? this.root : this.scopeNode(scope, node)
    if (!target || target === ROSTER || !this.cond(when, node)) return
    if (type === 'add' || type === 'set-primary') keywords.get(target.key)?.add(String(value))
    if (type === 'remove') keywords.get(target.key)?.delete(String(value))
  }

  /**
   * The root must be the direct parent, so a model inside a group doesn't qualify.
   */
  isUnitModel(node: CrucibleNode): boolean {
    return node.kind === 'entry' && node.type === 'model' && this.parentOf.get(node.key) === this.root
  }

  unitModels(): CrucibleNode[] {
    return this.root.children.filter((node) => this.isUnitModel(node))
  }

  modelFor(node: CrucibleNode): CrucibleNode | undefined {
    return [node, ...this.ancestors(node)].find((up) => this.isUnitModel(up))
  }

  within1(node: CrucibleNode, target: CrucibleNode, recursive: boolean): boolean {
    // The direct case looks through groups to the nearest entry; the recursive one also accepts a
    // group as the target.
    return recursive ? this.ancestors(node).includes(target) : this.selParent(node) === target
  }

  isWeaponNode(node: CrucibleNode): boolean {
    return node.profiles.some(({ type }) => type === 'Ranged Weapons' || type === 'Melee Weapons')
  }

  hidden(node: CrucibleNode): boolean {
    const known = this.hiddenMemo.get(node.key)
    if (known !== undefined) return known
    const parent = this.parentOf.get(node.key)
    // A hidden parent hides everything below it, whatever the modifiers there say. count doesn't
    // look at this, so a hidden option that is picked still counts.
    const hidden = (parent !== undefined && this.hidden(parent)) || this.itemHidden(node, node)
    this.hiddenMemo.set(node.key, hidden)
    return hidden
  }

  /** Whether a profile or a rule is hidden. Its conditions are evaluated at the node that holds it. */
  itemHidden(item: { hidden?: boolean; modifiers?: CrucibleModifier[] }, holder: CrucibleNode): boolean {
    let hidden = item.hidden ?? false
    // Modifiers apply in order, so the last one whose condition holds decides.
    for (const { field, type, value, when } of item.modifiers ?? []) {
      if (field === 'hidden' && type === 'set' && this.cond(when, holder)) hidden = value === 'true'
    }
    return hidden
  }

  /**
   * The order of modifiers matters: from 10, setting 3 and then adding 5 gives 8, while adding 5
   * first and then setting 3 gives 3.
   */
  private changed(start: number, field: string, holder: CrucibleNode): number {
    let result = start
    for (const modifier of holder.modifiers) {
      if (modifier.field !== field || !this.cond(modifier.when, holder)) continue
      const value = numberOf(modifier)
      if (modifier.type === 'set') result = value
      if (modifier.type === 'increment') result += value * this.times(modifier, holder)
      if (modifier.type === 'decrement') result -= value * this.times(modifier, holder)
    }
    return result
  }

  constraintValue(constraint: CrucibleConstraint, node: CrucibleNode): number {
    const field = `constraint:${constraint.id}`
    // The node's own modifiers apply even if it isn't selected. Those of other nodes follow in
    // tree order, and only while these are present.
    let value = this.changed(constraint.value, field, node)
    for (const other of this.order) {
      if (other === node || !other.modifiers.some((modifier) => modifier.field === field)) continue
      if (this.present(other)) value = this.changed(value, field, other)
    }
    return value
  }

  limitsOf(node: CrucibleNode): { min: number; max: number } {
    let min = 0
    let max = Number.POSITIVE_INFINITY
    for (const constraint of node.constraints) {
      const { scope, type } = constraint
      // For an entry, limits with a wider scope than its parent are left out of the result; for a
      // group, all its constraints count.
      if (node.kind === 'entry' && scope !== 'parent' && scope !== 'self') continue
      const value = this.constraintValue(constraint, node)
      // The strictest limits win: the highest minimum and the lowest maximum. Without constraints
      // the range is 0 to infinity.
      if (type === 'min') min = Math.max(min, value)
      else max = Math.min(max, value)
    }
    return { min, max }
  }

  /** Points of one copy. */
  ptsOf(entry: CrucibleNode): number {
    // Only the entry's own modifiers change its price, unlike limits, which other options can
    // change too.
    return this.changed(entry.pts ?? 0, 'pts', entry)
  }

  applyText(
    text: string,
    modifiers: readonly CrucibleModifier[] | undefined,
    field: string,
    holder: CrucibleNode,
  ): string {
    let result = text
    for (const { field: changes, type, value, when, join = ' ' } of modifiers ?? []) {
      if (changes !== field || value === undefined || !this.cond(when, holder)) continue
      // Setting a text discards what earlier modifiers appended, while later ones append to the
      // new text.
      if (type === 'set') result = String(value)
      if (type === 'append') result += join + value
    }
    return result
  }
}
