/** Rules of Crusade campaigns, looked up by name. */

export interface CrusadeRule {
  name: string
  text: string
}

export interface BattleTraitTable {
  id: string
  rows: CrusadeRule[]
}

export const BATTLE_TRAIT_TABLES: BattleTraitTable[] = []
export const WEAPON_MODIFICATIONS: CrusadeRule[] = []
export const CRUSADE_RELICS: CrusadeRule[] = []
export const BATTLE_SCARS: CrusadeRule[] = []
export const AGENDAS: CrusadeRule[] = []
export const CRUSADE_BLESSINGS: CrusadeRule[] = []
