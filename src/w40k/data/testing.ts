/*
 * Builds small game records for tests, with neutral values in the required fields. The builders
 * nest: options go into a group, groups into a model, models into a unit. Where a builder takes
 * `more`, it is spread last, so a test can override any default.
 */
import type {
  CompModel,
  Composition,
  Datasheet,
  WeaponGroup,
  WeaponKind,
  WeaponOption,
  WeaponProfile,
} from './records'
import { getFactionData, installEdition } from './registry'

// Shorthand for building game records in tests.

export const weapon = (name: string, kind: WeaponKind = 'ranged'): WeaponProfile => ({
  name,
  kind,
  range: '',
  a: '1',
  skill: '3+',
  s: '4',
  ap: '0',
  d: '1',
  keywords: [],
})

/** An option that gives the weapon of the same name. */
export const option = (name: string, more: Partial<WeaponOption> = {}): WeaponOption => ({
  name,
  weapons: [weapon(name)],
  ...more,
})

/**
 * A plain string becomes an option with one ranged weapon of that name; a ready option is kept as
 * it is.
 */
export const group = (
  name: string,
  options: (string | WeaponOption)[],
  more: Partial<WeaponGroup> = {},
): WeaponGroup => ({
  name,
  options: options.map((entry) => (typeof entry === 'string' ? option(entry) : entry)),
  ...more,
})

export const model = (
  name: string,
  weaponGroups: WeaponGroup[] = [],
  more: Partial<CompModel> = {},
): CompModel => ({ name, fixedWeapons: [], weaponGroups, ...more })

export const unit = (models: CompModel[], more: Partial<Composition> = {}): Composition => ({
  models,
  ...more,
})

export const datasheet = (id: string, more: Partial<Datasheet> = {}): Datasheet => ({
  id,
  name: id,
  keywords: [],
  statlines: [],
  weapons: [],
  abilities: [],
  ruleRefs: [],
  pricing: [],
  ...more,
})

/** Installs a 10th edition with the current data of these factions. */
export function stubTenthEdition(...ids: string[]): void {
  // The factions must exist in the 11e data: `!` only quiets the type checker. The copy is
  // shallow, so nested records are shared with the faction that was read.
  const factions = ids.map((id) => ({ ...getFactionData('11e', id)!, edition: '10e' as const }))
  installEdition({ id: '10e', label: '', source: '', factions })
}
