import { type ModelInstance, modelInstances } from '@/w40k/lists/loadout/instances'
import { weaponKey } from '@/w40k/lists/loadout/nameKeys'
import { shapeOf } from '@/w40k/lists/loadout/unitSizes'
import type { RosterUnit } from '@/w40k/lists/records'
import { characterModels, enhancementBearer } from './bearer'
import { honoursOf } from './crusadeEffects'
import { type SheetUnit, unitMods } from './unitMods'
import { PROFILE, weaponMatches } from './weaponScope'

export interface PickedWeapon {
  key: string
  copies: number
  /** The name under which the pick is shown. */
  source: string
}

export function pickedWeapon(args: SheetUnit): PickedWeapon | undefined {
  const { data, roster, rosterUnit: unit } = args
  if (!roster || !unit) return undefined
  const { composition, size } = shapeOf(data, unit)
  const modified = honoursOf(unit.crusade).find(({ kind, weapon }) => kind === 'weapon-mod' && weapon)?.weapon
  if (!composition || !(unit.enhancementName || modified)) return undefined

  const mods = unitMods(args, { withoutUpgrade: true }).filter((mod) => mod.oneWeapon && mod.weaponDelta)
  const cards = mods.filter((mod) => !mod.crusade)
  const picked = cards.length
    ? cards
    : mods.filter((mod) => mod.crusade && mod.weaponScope?.names?.[0] === modified)
  const [first] = picked
  if (!first) return undefined

  const fits = new Set(
    data.weapons
      .filter((weapon) => picked.every((mod) => weaponMatches(mod.weaponScope, weapon)))
      .map((weapon) => weaponKey(weapon.name)),
  )
  const fitting = (model: ModelInstance) => [...model.weapons].filter(([key]) => fits.has(key))
  const models = modelInstances(data, unit, size)
  const bearer = enhancementBearer(data, unit)
  const alone = models.length === 1 ? models[0] : undefined
  const ofCard = bearer ? models.find(({ model }) => model === bearer.model) : alone
  const armed = models.filter((model) => fitting(model).length > 0)
  const isCharacter = characterModels(data)
  const onlyOne = (kind: string) => models.filter(({ model }) => model === kind).length === 1
  const foremost =
    armed.find(({ model }) => isCharacter(model)) ?? armed.find(({ model }) => onlyOne(model)) ?? armed[0]
  const chosen = cards.length ? ofCard : foremost
  const [weapon, second] = chosen ? fitting(chosen) : []
  if (!weapon || second) return undefined
  const [key, { n }] = weapon
  return { key, copies: n, source: cards.length ? (first.source ?? '') : 'Weapon Modifications' }
}

export interface BearerLoadout {
  model: string
  weapons: Map<string, number>
}

export function bearerLoadout(
  datasheet: SheetUnit['data'],
  unit: RosterUnit | undefined,
): BearerLoadout | undefined {
  const bearer = enhancementBearer(datasheet, unit)
  const model =
    unit && bearer && modelInstances(datasheet, unit, bearer.size).find((one) => one.model === bearer.model)
  return model && { model: model.model, weapons: new Map([...model.weapons].map(([key, { n }]) => [key, n])) }
}

/** "Plasma pistol (Bearer) - supercharge". */
export function bearerRowName(name: string, tag: string): string {
  const at = name.search(PROFILE)
  return at < 0 ? `${name} (${tag})` : `${name.slice(0, at)} (${tag})${name.slice(at)}`
}
