/*
 * Finds the single weapon that an Enhancement or a Crusade honour changes, and reads and names the
 * weapons of the Enhancement's bearer. `pickedWeapons` keeps only the unit's changes that are
 * limited to one weapon, then chooses a model for the Enhancement and one for each modified
 * weapon. A choice counts only if that model has exactly one fitting weapon; otherwise nothing is
 * listed for it. `bearerLoadout` and `bearerRowName` work independently of that search.
 */
import type { StatMod } from '@/w40k/data/records'
import { type ModelInstance, modelInstances } from '@/w40k/lists/loadout/instances'
import { weaponKey } from '@/w40k/lists/loadout/nameKeys'
import { compositionAndSizeOf } from '@/w40k/lists/loadout/unitSizes'
import type { RosterUnit } from '@/w40k/lists/records'
import { characterModels, enhancementBearer } from './bearer'
import { honoursOf } from './crusadeEffects'
import { type UnitStatsInput, unitMods } from './unitMods'
import type { OneWeaponChangeSource } from './weaponBuffs'
import { PROFILE_SEPARATOR, weaponMatches } from './weaponScope'

export interface PickedWeapon {
  key: string
  /**
   * How many of this weapon the chosen model itself carries, not the total in the unit.
   */
  copies: number
  /** The name of the Enhancement, or "Weapon Modifications" for an honour. */
  source: string
  by: OneWeaponChangeSource
}

/** The weapons of which only one copy is changed, by the unit's Enhancement or by an honour. */
export function pickedWeapons(args: UnitStatsInput): PickedWeapon[] {
  const { data, roster, rosterUnit: unit } = args
  if (!roster || !unit) return []
  const { composition, size } = compositionAndSizeOf(data, unit)
  const modified = honoursOf(unit.crusade).flatMap(({ kind, weapon }) =>
    kind === 'weapon-mod' && weapon ? weapon : [],
  )
  if (!composition || !(unit.enhancementName || modified.length)) return []

  const mods = unitMods(args, { withoutUpgrade: true }).filter((mod) => mod.oneWeapon && mod.weaponDelta)
  if (!mods.length) return []
  const models = modelInstances(data, unit, size)
  const isCharacter = characterModels(data)
  const onlyOne = (kind: string) => models.filter(({ model }) => model === kind).length === 1

  const pickFor = (by: OneWeaponChangeSource, changes: readonly StatMod[]): PickedWeapon[] => {
    // A weapon must match the scope of every change in the group. With no changes all weapons
    // would fit, which is why an empty group is turned away below.
    const fits = new Set(
      data.weapons
        .filter((weapon) => changes.every((mod) => weaponMatches(mod.weaponScope, weapon)))
        .map((weapon) => weaponKey(weapon.name)),
    )
    const fitting = (model: ModelInstance) => [...model.weapons].filter(([key]) => fits.has(key))
    const bearer = enhancementBearer(data, unit)
    const alone = models.length === 1 ? models[0] : undefined
    // The Enhancement goes to the first model of the bearer's type. Without a known bearer it can
    // be placed only in a unit of one model.
    const ofCard = bearer ? models.find(({ model }) => model === bearer.model) : alone
    const armed = models.filter((model) => fitting(model).length > 0)
    // An honour prefers an armed Character, then an armed model that is the only one of its type,
    // then the first armed model.
    const foremost =
      armed.find(({ model }) => isCharacter(model)) ?? armed.find(({ model }) => onlyOne(model)) ?? armed[0]
    const chosen = by === 'card' ? ofCard : foremost
    // A second fitting weapon makes the choice ambiguous. A bearer with a sword and an axe that
    // both match gets no entry, while two copies under one key are one weapon with `n` 2.
    const [weapon, second] = chosen ? fitting(chosen) : []
    if (!changes[0] || !weapon || second) return []
    const [key, { n }] = weapon
    const source = by === 'card' ? (changes[0].source ?? '') : 'Weapon Modifications'
    return [{ key, copies: n, source, by }]
  }
  const ofHonour = (name: string) => mods.filter((mod) => mod.crusade && mod.weaponScope?.names?.[0] === name)
  const ofCard = mods.filter((mod) => !mod.crusade)
  // The Enhancement comes first, so that its entry is the one kept when an honour picks the same
  // key.
  const picked = [
    pickFor('card', ofCard),
    ...modified.map((name) => pickFor('honour', ofHonour(name))),
  ].flat()
  // An Enhancement and a Crusade honour may change the same weapon: list it once.
  return picked.filter(({ key }, at) => picked.findIndex((other) => other.key === key) === at)
}

export interface BearerLoadout {
  model: string
  weapons: Map<string, number>
}

export function bearerLoadout(
  datasheet: UnitStatsInput['data'],
  unit: RosterUnit | undefined,
): BearerLoadout | undefined {
  const bearer = enhancementBearer(datasheet, unit)
  const model =
    unit && bearer && modelInstances(datasheet, unit, bearer.size).find((one) => one.model === bearer.model)
  return model && { model: model.model, weapons: new Map([...model.weapons].map(([key, { n }]) => [key, n])) }
}

/** The name of the bearer's weapon, with `tag` before its profile: "Plasma pistol (Bearer) - supercharge". */
export function bearerRowName(name: string, tag: string): string {
  // The separator stays with the second part, so the tag lands between weapon and profile. A name
  // without a profile gets the tag at its end.
  const at = name.search(PROFILE_SEPARATOR)
  return at < 0 ? `${name} (${tag})` : `${name.slice(0, at)} (${tag})${name.slice(at)}`
}
