/*
 * Builds miniature catalogue entries, runs them through the real conversion and prints the outcome
 * compactly. Builders nest: the result of one call is wrapped in a part of the next, and
 * `convertUnit` puts the finished entry in a one-catalogue tree for `datasheetOf`.
 * `describeModels` then flattens the resulting composition into strings that a test can compare.
 * Builders that number their results share one counter, so an id depends on how many were made
 * before it.
 */
import type { CompModel, Composition } from '../../../src/w40k/data/records.ts'
import { type Constraint, cataloguesOf, type Modifier, type Node } from './catalogue.ts'
import { type CatalogueSupplements, datasheetOf } from './datasheet.ts'
import type { PricedUnit } from './points.ts'
import { CatalogueTree } from './tree.ts'

// Small hand-made catalogues for the tests, and a short notation for compositions, one line for each kind of model.

type Part = Partial<Node>

let ids = 0
/**
 * Parts are merged shallowly, and later ones win. Two parts that both have `constraints` don't add
 * up: the last array replaces the first, so `weapon('Gun', limits(0, 2))` loses its usual 1-1
 * limits.
 */
const node = (name: string, parts: Part[], more: Part = {}): Node =>
  Object.assign({ id: `id${++ids}`, name }, more, ...parts)

export const model = (name: string, ...parts: Part[]): Node => node(name, [{ type: 'model' }, ...parts])
export const item = (name: string, ...parts: Part[]): Node => node(name, [{ type: 'upgrade' }, ...parts])
export const group = (name: string, ...parts: Part[]): Node => node(name, parts)

export const limit = (
  type: 'min' | 'max',
  value: number,
  scope = 'parent',
  id = `${type}${++ids}`,
): Constraint => ({
  id,
  type,
  value,
  scope,
  field: 'selections',
})
/**
 * Without `max` there is no upper constraint at all, which differs from a maximum of 0.
 */
export const limits = (min: number, max?: number): Part => ({
  constraints: [limit('min', min), ...(max === undefined ? [] : [limit('max', max)])],
})
export const atLeast = (value: number, childId: string) => [
  { type: 'atLeast', value, childId, field: 'selections', scope: 'unit' },
]
/**
 * `more` is spread last, so it can replace even the type `set`.
 */
export const change = (field: string, value: Modifier['value'], more: Partial<Modifier> = {}): Modifier => ({
  type: 'set',
  field,
  value,
  ...more,
})

/** Creates a weapon that its bearer always has. For an optional weapon, call `free`. */
export const weapon = (name: string, ...parts: Part[]): Node =>
  item(name, limits(1, 1), profile(name), ...parts)
export const free = (name: string, ...parts: Part[]): Node => item(name, profile(name), ...parts)
/**
 * The id derives from the name, so weapons with the same name share a profile id.
 */
const profile = (name: string): Part => ({
  profiles: [
    {
      id: `p-${name}`,
      name,
      typeName: 'Ranged Weapons',
      characteristics: Object.entries({ Range: '24"', A: 1, BS: '3+', S: 4, AP: 0, D: 1, Keywords: '-' }).map(
        ([key, $text]) => ({ name: key, $text }),
      ),
    },
  ],
})

/**
 * Neutral supplements: texts pass through unchanged and lookups find nothing. A test overrides
 * single ones through `told`.
 */
const aids: CatalogueSupplements = {
  spelled: (name) => name,
  baseOf: () => undefined,
  statsOf: () => undefined,
  usualFor: () => new Map(),
  carriersFor: () => new Map(),
  wording: (text) => text,
  aircraftMove: '-',
}

/**
 * Converts a catalogue entry into the datasheet of a unit with these sizes. `shared` are the entries to which its links
 * refer.
 */
export function convertUnit(
  entry: Node,
  sizes: number[],
  shared: Node[] = [],
  priced: Partial<PricedUnit> = {},
  told: Partial<CatalogueSupplements> = {},
) {
  const catalogue: Node = { id: 'cat', selectionEntries: [entry], sharedSelectionEntries: shared }
  const tree = new CatalogueTree([cataloguesOf(new Map([['cat', catalogue]]))], 'cat')
  // Sizes 5 and 10 become tiers of 50 and 100 points, unless `priced` brings its own `tiers`.
  const unit: PricedUnit = {
    name: entry.name!,
    legends: false,
    support: false,
    tiers: sizes.map((models) => ({ models, points: models * 10 })),
    addons: [],
    wargear: [],
    leads: [],
    ...priced,
  }
  return datasheetOf(tree, entry, unit, { ...aids, ...told }).sheet
}

/**
 * With min 1, max 4 and a rule that sets max 8 at 10 models, this gives "1-4, 10: -8". A side that
 * isn't set stays blank, except that a missing base minimum is 0.
 */
const counts = ({ min, max, fill, sizeRules = [] }: CompModel): string => {
  const later = sizeRules
    .map((rule) => `, ${rule.models}: ${rule.setMin ?? ''}-${rule.setMax ?? ''}`)
    .join('')
  return fill ? 'fill' : `${min ?? 0}-${max ?? ''}${later}`
}

/** Describes each kind of model in a line such as "Gunner 0-1: Gun, one(A | B)". */
export function describeModels(composition: Composition | undefined): string[] {
  const { models = [], sharedCaps = [], singleModel } = composition ?? {}
  const lines = models.map((kind) => {
    const groups = kind.weaponGroups.map(({ kind: how, options, defaults }) => {
      const names = options.map(
        (o) =>
          o.name +
          (o.clearsGroups ? ` (clears ${o.clearsGroups})` : '') +
          (o.excludes ? ` (not with ${o.excludes})` : ''),
      )
      return `${how}${defaults ? ` ${defaults.join('+')}` : ''}(${names.join(' | ')})`
    })
    const kit = [...kind.fixedWeapons.map((row) => row.name), ...groups].join(', ')
    return `${kind.name}${singleModel ? '' : ` ${counts(kind)}`}${kind.team ? ` with ${kind.team}` : ''}: ${kit}`
  })
  // Caps follow the models, as in "at most 1, 10: 2: Gunner, Fighter/Gun".
  const caps = sharedCaps.map(({ max, sizeRules = [], models: kinds = [], options = [] }) => {
    const later = sizeRules.map((rule) => `, ${rule.models}: ${rule.setMax}`).join('')
    return `at most ${max}${later}: ${[...kinds, ...options.map((o) => `${o.model}/${o.option}`)].join(', ')}`
  })
  return [...lines, ...caps]
}
