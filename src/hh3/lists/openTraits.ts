import { distinctBy } from '@/basics/grouping'
import type { HH3Allegiance, HH3Data, HH3Rule, HH3Unit } from '../data/records'
import { legionOfUnit, linkedLordOfWarDetachment } from './force'
import { type DetachmentSubFactions, detSubFaction } from './muster'
import { allegiancesOf, factionById, LEGIONES_ASTARTES_TRAIT, LEGIONS_SHARED_LIST } from './pack'
import { DOMINIONS, MECHANICUM_TRAITS, RULE_SLOT_GRANTS, SKITARII_TRAITS } from './ruleTables'
import { isThousandSons } from './statMods'
import type { UnitInSlot } from './unitInSlot'
import { unitIsAllModelType } from './unitTraits'

// Datasheets leave some traits open, in brackets: "[Legiones Astartes]" stands for the name of the unit's Legion.
// Rules, checks and searches use the printed form; this only finds what to show in its place.

/**
 * Datasheets print placeholders such as "[Crew]" for some traits. Each placeholder stands for whichever of these traits
 * the unit has.
 */
const ONE_OF: ReadonlyMap<string, readonly string[]> = new Map([
  ['[Mechanicum]', [...MECHANICUM_TRAITS, ...RULE_SLOT_GRANTS.map(({ trait }) => trait.to)]],
  ['[Skitarii]', SKITARII_TRAITS],
  ['[Ætheric Dominion]', DOMINIONS],
  ['[Crew]', ['Minoris', 'Senioris', 'Majoris']],
])

const SIDES: Readonly<Record<HH3Allegiance, string>> = { loyalist: 'Loyalist', traitor: 'Traitor' }

interface Army {
  unit: HH3Unit
  legion?: string
  allegiance?: HH3Allegiance
  chosen?: readonly DetachmentSubFactions[]
}

function settled<T extends HH3Rule>(data: HH3Data, rules: readonly T[], army: Army): T[] {
  const { unit, legion, allegiance, chosen = [] } = army
  const legionTraits = isThousandSons(legion) && !unitIsAllModelType(unit, 'Vehicle') ? ['Psyker'] : []
  const settledNames = (open: string): readonly string[] => {
    if (open === '[Allegiance]') return allegiance ? [SIDES[allegiance]] : []
    if (open === LEGIONES_ASTARTES_TRAIT) {
      const list = legion === LEGIONS_SHARED_LIST ? undefined : factionById(data, legion)
      return list ? [list.name, ...legionTraits] : []
    }
    const choice = chosen.find(({ system }) => system?.placeholder === open)
    if (choice) return choice.subFactions
    return ONE_OF.get(open)?.filter((trait) => rules.some(({ name }) => name === trait)) ?? []
  }
  const shown = rules.flatMap((rule) => {
    const names = rule.kind === 'trait' ? settledNames(rule.name) : []
    return names.length ? names.map((name) => ({ ...rule, name })) : rule
  })
  return distinctBy(shown, ({ kind, name }) => `${kind} ${name}`)
}

/** Replaces placeholders such as "[Allegiance]" with the traits that apply in the force. */
export const rulesWithForceTraits = <T extends HH3Rule>(seat: UnitInSlot, rules: readonly T[]): T[] => {
  const { data, force, detachment, fill, unit } = seat
  // A detachment linked to hired Lords of War also has their sub-faction.
  const choosers = [detachment, linkedLordOfWarDetachment(data, force, detachment), undefined]
  return settled(data, rules, {
    unit,
    legion: legionOfUnit(data, force, detachment, fill),
    allegiance: force.allegiance,
    chosen: choosers.map((chooser) => detSubFaction(data, force, chooser)),
  })
}

/** The rules of a unit that isn't in a force. "[Allegiance]" stays if both allegiances are possible. */
export function rulesWithListTraits(data: HH3Data, unit: HH3Unit, list: string | undefined): HH3Rule[] {
  const [side, ...others] = allegiancesOf(data, list)
  return settled(data, unit.rules, {
    unit,
    legion: list,
    allegiance: unit.allegiance ?? (others.length ? undefined : side),
  })
}
