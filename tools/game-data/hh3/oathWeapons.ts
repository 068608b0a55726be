import type { HH3Option, HH3OptionGroup, HH3Weapon } from '@/hh3/data/records'
import type { OptionContext } from './gates.ts'
import { LEADER_TYPES, oathGateFor } from './oathRules.ts'
import { groupsOf } from './options.ts'
import { weaponOf } from './profiles.ts'

// The weapons that a warband's oaths give to its models.

const RECLAIMED_WEAPONS = 'e1d9-d2ce-e0fe-4f54'
const MALIGNANT = '7c9f-29fc-0fe6-41ee'

const BOLTER = /^(?:(?:Pintle Mounted )?bolt(?:er| pistol)|Two bolt pistols)$/i

const desperate = oathGateFor('The Weapons of Desperation')

/**
 * Makes a limit such as "one in three" count all models of the unit, whatever their kind and whatever they exchange.
 */
const inAll = ({ unitPer, max: _, ...option }: HH3Option): HH3Option =>
  unitPer ? { ...option, capKey: option.name, capPer: unitPer } : option

/**
 * Option groups with the reclaimed weapons that can replace a model's bolter or bolt pistol. A model with two bolt
 * pistols gets two groups, one for each pistol.
 */
function listsFor({ name, weapon }: HH3Option, reclaimed: HH3Option[], exchangeSlot?: string) {
  const first: HH3OptionGroup = {
    name: `Weapons of Desperation - ${name}`,
    default: name,
    max: 1,
    ...(exchangeSlot && { exchangeSlot }),
    ...desperate,
    options: [{ name, ...(weapon && { weapon }) }, ...reclaimed],
  }
  if (!name.startsWith('Two ')) return [first]
  const capFromPicks = Object.fromEntries(reclaimed.map((each) => [each.name, 1]))
  const second = { name: `${first.name} (2 of 2)`, min: 1, max: 1, capFromPicks, ...desperate }
  return [first, { ...second, options: reclaimed }]
}

/**
 * Gives each bolter a list of reclaimed weapons, since The Weapons of Desperation requires a warband to exchange all
 * its bolters.
 */
export function withReclaimedWeapons(
  groups: readonly HH3OptionGroup[],
  fixed: readonly HH3Weapon[],
  place: OptionContext,
): HH3OptionGroup[] {
  const node = place.tree.target(RECLAIMED_WEAPONS)
  const [list] =
    node && place.lists.includes('blackshields') ? groupsOf([{ ...node, group: true }], place) : []
  if (!list) return [...groups]
  const reclaimed = list.options.map(inAll)
  const lists = fixed
    .filter(({ name }) => BOLTER.test(name))
    .flatMap((weapon) => listsFor({ name: weapon.name, weapon }, reclaimed))
  const out = groups.map((group): HH3OptionGroup => {
    const { default: usual = '', exchangeSlot, exchangeOwner, requiresOption, legionGate } = group
    const isExchangedElsewhere =
      requiresOption ||
      legionGate ||
      (exchangeSlot && !exchangeOwner) ||
      fixed.some(({ name }) => name === usual)
    if (!BOLTER.test(usual) || isExchangedElsewhere) return group
    const slot = exchangeSlot ?? group.name.replace(/:$/, '')
    const bolter = group.options.find(({ name }) => name === usual) ?? { name: usual }
    lists.push(...listsFor(bolter, reclaimed, slot))
    return { ...group, exchangeSlot: slot, exchangeOwner: true }
  })
  return [...out, ...lists]
}

/**
 * An option group that only contains Warp Torrent, the weapon that leaders get from the oath "The Legacy of Nikaea".
 */
export function psychicWeaponGroups(type: string, { tree, world, lists }: OptionContext): HH3OptionGroup[] {
  const node = tree.target(MALIGNANT)
  if (!node || !lists.includes('blackshields') || !LEADER_TYPES.test(type)) return []
  const name = 'Warp Torrent'
  const options = [{ name, weapon: weaponOf(tree, node, name, world)! }]
  const oath = 'The Legacy of Nikaea'
  return [{ name: oath, default: name, max: 1, ...oathGateFor(oath), options }]
}
