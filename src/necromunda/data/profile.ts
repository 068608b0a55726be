/** A fighter's thirteen characteristics, as whole numbers. */
export type NecroStat = 'M' | 'WS' | 'BS' | 'S' | 'T' | 'W' | 'I' | 'A' | 'Sv' | 'Ld' | 'Cl' | 'Wil' | 'Int'

export type NecroProfile = Record<NecroStat, number>

/** Of a new fighter. */
export const BLANK_PROFILE: Readonly<NecroProfile> = {
  M: 5,
  WS: 4,
  BS: 4,
  S: 3,
  T: 3,
  W: 1,
  I: 3,
  A: 1,
  Sv: 6,
  Ld: 6,
  Cl: 6,
  Wil: 6,
  Int: 6,
}
