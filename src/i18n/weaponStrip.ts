import { tg } from './content'
import { type WeaponStripLabels, type WeaponStripProfile, weaponProfileStrip } from './naming'
import { trc } from './tr'

const WEAPON_LABELS = new Map([
  ['RANGE', () => trc('stat-abbr', 'RANGE')],
  ['RNG', () => trc('stat-abbr', 'RNG')],
  ['A', () => trc('stat-abbr', 'A')],
  ['BS', () => trc('stat-abbr', 'BS')],
  ['WS', () => trc('stat-abbr', 'WS')],
  ['S', () => trc('stat-abbr', 'S')],
  ['AP', () => trc('stat-abbr', 'AP')],
  ['D', () => trc('stat-abbr', 'D')],
])

const PROFILE_LABELS = new Map([
  ['M', () => trc('stat-abbr', 'M')],
  ['T', () => trc('stat-abbr', 'T')],
  ['SV', () => trc('stat-abbr', 'SV')],
  ['INV', () => trc('stat-abbr', 'INV')],
  ['W', () => trc('stat-abbr', 'W')],
  ['LD', () => trc('stat-abbr', 'LD')],
  ['OC', () => trc('stat-abbr', 'OC')],
  ['FNP', () => trc('stat-abbr', 'FNP')],
])

export type WeaponLabelKey = 'RANGE' | 'RNG' | 'A' | 'BS' | 'WS' | 'S' | 'AP' | 'D'
export type ProfileLabelKey = 'M' | 'T' | 'SV' | 'INV' | 'W' | 'LD' | 'OC' | 'FNP'

/** The abbreviation of a weapon's characteristic, in the language of the app. */
export function weaponLabel(key: WeaponLabelKey): string
export function weaponLabel(key: string): string | undefined
export function weaponLabel(key: string): string | undefined {
  return WEAPON_LABELS.get(key)?.()
}

/** The abbreviation of a unit's characteristic, in the language of the app. */
export function profileLabel(key: ProfileLabelKey): string
export function profileLabel(key: string): string | undefined
export function profileLabel(key: string): string | undefined {
  return PROFILE_LABELS.get(key)?.()
}

export function weaponStripLabels(): WeaponStripLabels {
  return {
    a: weaponLabel('A'),
    bs: weaponLabel('BS'),
    ws: weaponLabel('WS'),
    s: weaponLabel('S'),
    ap: weaponLabel('AP'),
    d: weaponLabel('D'),
  }
}

/** A weapon's profile on one line, in the player's language: in German `18"  A W6  BF3+  S5  DS-1  SW1`. */
export function weaponStrip(weapon: WeaponStripProfile): string {
  const figures = (['range', 'a', 'skill', 's', 'ap', 'd'] as const).map((key) => [
    key,
    tg(weapon[key] ?? ''),
  ])
  return weaponProfileStrip(
    { kind: weapon.kind, ...Object.fromEntries(figures) },
    tg('Melee'),
    weaponStripLabels(),
  )
}
