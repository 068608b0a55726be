import { memoize } from '@/basics/memoize'
import { toggled } from '@/basics/toggled'
import { type FighterBattleCondition, type FighterBattleStatus, mayBottleOut } from '../data/statuses'
import type { NecroBattle, NecroCrewEntry, NecroFighter, NecroWeapon } from '../lists/records'

// The crew of a battle: changes to one fighter at a time.

/** The gang's fighters by their ids. */
export type FightersById = ReadonlyMap<string, NecroFighter>

export const fightersById = memoize(
  (fighters: readonly NecroFighter[]): FightersById =>
    new Map(fighters.map((fighter) => [fighter.id, fighter])),
)

export const isOutOfAction = ({ status }: NecroCrewEntry): boolean => status === 'ooa'

/** Whether a fighter is no longer on the table: Out of Action or fled. */
export const isOffTable = (entry: NecroCrewEntry): boolean => isOutOfAction(entry) || entry.fled === true

/** Whether a fighter has no wounds left, or was marked as Injured by hand. Its skills then do nothing. */
export const isInjured = ({ wounds, conditions }: NecroCrewEntry): boolean =>
  wounds === 0 || conditions.includes('injured')

export function changeCrewEntry(
  battle: NecroBattle,
  fighterId: string,
  next: (entry: NecroCrewEntry) => NecroCrewEntry,
): NecroBattle {
  const before = battle.crew.find((entry) => entry.fighterId === fighterId)
  const after = before && next(before)
  if (after === before) return battle
  return { ...battle, crew: battle.crew.map((entry) => (entry === before ? after! : entry)) }
}

/** Sets a fighter's status. If it goes Out of Action, also records the round. */
export const setStatus = (battle: NecroBattle, fighterId: string, status: FighterBattleStatus): NecroBattle =>
  changeCrewEntry(battle, fighterId, (entry) => {
    if (entry.status === status) return entry
    const { ooaRound: _, ...rest } = entry
    return { ...rest, status, ...(status === 'ooa' && { ooaRound: battle.round }) }
  })

/** Adds `by` to a fighter's wounds. At 0 the fighter becomes Injured, and above 0 it no longer is. */
export const changeWounds = (battle: NecroBattle, fighterId: string, by: number, most: number): NecroBattle =>
  changeCrewEntry(battle, fighterId, (entry) => {
    const wounds = Math.min(most, Math.max(0, entry.wounds + by))
    if (wounds === entry.wounds) return entry
    const others = entry.conditions.filter((id) => id !== 'injured')
    return { ...entry, wounds, conditions: wounds ? others : ['injured', ...others] }
  })

export const toggleActivated = (battle: NecroBattle, fighterId: string): NecroBattle =>
  changeCrewEntry(battle, fighterId, (entry) => ({ ...entry, activated: !entry.activated }))

export const toggleFled = (battle: NecroBattle, fighterId: string): NecroBattle =>
  changeCrewEntry(battle, fighterId, (entry) => ({ ...entry, fled: !entry.fled }))

export const toggleCondition = (
  battle: NecroBattle,
  fighterId: string,
  condition: FighterBattleCondition,
): NecroBattle =>
  changeCrewEntry(battle, fighterId, (entry) => ({
    ...entry,
    conditions: [...toggled(new Set(entry.conditions), condition)],
  }))

// ---- Ammunition ----

/** Whether a weapon can run out of ammunition: no melee weapon does. */
export const tracksAmmo = ({ melee, ammo, traits = '' }: NecroWeapon): boolean =>
  !melee && (Boolean(ammo) || /rapid fire/i.test(traits))

export type AmmoState = 'loaded' | 'out' | 'jammed'

export const ammoState = ({ out, jammed }: NecroCrewEntry, weaponId: string): AmmoState =>
  jammed.includes(weaponId) ? 'jammed' : out.includes(weaponId) ? 'out' : 'loaded'

/** Changes a weapon from loaded to out of ammunition, then to jammed, then back to loaded. */
export const cycleAmmo = (battle: NecroBattle, fighterId: string, weaponId: string): NecroBattle =>
  changeCrewEntry(battle, fighterId, (entry) => {
    const state = ammoState(entry, weaponId)
    const others = (ids: string[]) => ids.filter((id) => id !== weaponId)
    return {
      ...entry,
      out: state === 'loaded' ? [...entry.out, weaponId] : others(entry.out),
      jammed: state === 'out' ? [...entry.jammed, weaponId] : others(entry.jammed),
    }
  })

/** The crew still on the table, without fighters that were removed from the gang. */
export const fightersOnTable = ({ crew }: NecroBattle, fighters: FightersById): NecroFighter[] =>
  crew.flatMap((entry) => (isOffTable(entry) ? [] : (fighters.get(entry.fighterId) ?? [])))

// ---- Bottling out ----

export const totalFallen = ({ crew }: NecroBattle): number => crew.filter(isOutOfAction).length

export const fallenThisRound = ({ crew, round }: NecroBattle): number =>
  crew.filter((entry) => isOutOfAction(entry) && entry.ooaRound === round).length

/**
 * Number of fighters that began the battle, and how many of them have fallen. This decides whether the gang may bottle
 * out, so later arrivals don't count.
 */
export function startingCrew({ crew, first }: NecroBattle): { size: number; fallen: number } {
  const began = first ? crew.filter(({ fighterId }) => first.includes(fighterId)) : crew
  return { size: began.length, fallen: began.filter(isOutOfAction).length }
}

export function canBottleOut(battle: NecroBattle): boolean {
  const { size, fallen } = startingCrew(battle)
  return mayBottleOut(size, fallen)
}

/** The fighter that takes the Bottle check: of those still on the table, the first with the best Leadership. */
export function fighterForBottleCheck(battle: NecroBattle, fighters: FightersById): NecroFighter | undefined {
  const standing = fightersOnTable(battle, fighters)
  const best = Math.max(...standing.map(({ profile }) => profile.Ld))
  return standing.find(({ profile }) => profile.Ld === best)
}
