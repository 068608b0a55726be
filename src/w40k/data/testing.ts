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

/** Short forms of game records for tests. */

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

/** A text stands for an option that gives the weapon of that name. */
export const option = (name: string, more: Partial<WeaponOption> = {}): WeaponOption => ({
  name,
  weapons: [weapon(name)],
  ...more,
})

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

/** Gives the 10th edition these factions, as they are today. */
export function stageTenth(...ids: string[]): void {
  const factions = ids.map((id) => ({ ...getFactionData('11e', id)!, edition: '10e' as const }))
  installEdition({ id: '10e', label: '', source: '', factions })
}
