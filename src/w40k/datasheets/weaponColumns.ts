import type { WeaponLabelKey } from '@/i18n/weaponStrip'
import type { WeaponKind, WeaponStatKey } from '@/w40k/data/records'

export interface WeaponColumn {
  key: WeaponStatKey
  /** The key of the column's heading for `weaponLabel`. */
  label: WeaponLabelKey
}

const columns = (skill: 'BS' | 'WS'): readonly WeaponColumn[] => [
  { key: 'range', label: 'RNG' },
  { key: 'a', label: 'A' },
  { key: 'skill', label: skill },
  { key: 's', label: 'S' },
  { key: 'ap', label: 'AP' },
  { key: 'd', label: 'D' },
]
const RANGED = columns('BS')
const MELEE = columns('WS')

/** The characteristics of a weapon, in the order in which a datasheet prints them. */
export const weaponColumns = (kind: WeaponKind): readonly WeaponColumn[] =>
  kind === 'ranged' ? RANGED : MELEE
