import { memoize } from '@/basics/memoize'
import { wordsWithoutPunctuation } from '@/basics/names'
import {
  HH3_ALLEGIANCES,
  type HH3Allegiance,
  type HH3AllowedArmies,
  type HH3Data,
  type HH3DetachmentDef,
  type HH3DetachmentKind,
  type HH3Faction,
  type HH3PrimeAdvantage,
  type HH3Unit,
} from '../data/records'

/** Id of the army list whose units all Legions can use. */
export const LEGIONS_SHARED_LIST = 'legiones-astartes'
/** The one list that may ally with itself. */
export const MECHANICUM = 'mechanicum'
export const DAEMONS = 'daemons-of-the-ruinstorm'
export const SHATTERED_LEGIONS = 'shattered-legions'
/** If a faction has a unit with this trait, its armies can also use the units that all Legions share. */
export const LEGIONES_ASTARTES_TRAIT = '[Legiones Astartes]'

/** Maps the items by key. If two have the same key, the first one is used. */
function firstBy<T>(items: readonly T[] | undefined, keyOf: (item: T) => string): ReadonlyMap<string, T> {
  const found = new Map<string, T>()
  for (const item of items ?? []) if (!found.has(keyOf(item))) found.set(keyOf(item), item)
  return found
}

const factionsById = memoize((data: HH3Data) => firstBy(data.factions, (faction) => faction.id))
const unitsById = memoize((faction: HH3Faction) => firstBy(faction.units, (unit) => unit.id))
const defsById = memoize((data: HH3Data) => firstBy(data.forceSystem?.detachments, (def) => def.id))
const advantagesByName = memoize((data: HH3Data) =>
  firstBy(data.forceSystem?.primeAdvantages, (advantage) => advantage.name),
)

export const factionById = (data: HH3Data, id: string | undefined): HH3Faction | undefined =>
  id === undefined ? undefined : factionsById(data).get(id)

export function unitById(data: HH3Data, factionId: string, unitId: string): HH3Unit | undefined {
  const faction = factionById(data, factionId)
  return faction && unitsById(faction).get(unitId)
}

export const detachmentDefs = (data: HH3Data): readonly HH3DetachmentDef[] =>
  data.forceSystem?.detachments ?? []

export const detachmentDef = (data: HH3Data, defId: string): HH3DetachmentDef | undefined =>
  defsById(data).get(defId)

export const advantageNamed = (data: HH3Data, name: string | undefined): HH3PrimeAdvantage | undefined =>
  name ? advantagesByName(data).get(name) : undefined

/** The prime advantage that added a slot, recognised by the slot's key. */
export const advantageOfSlot = (data: HH3Data, slotKey: string): HH3PrimeAdvantage | undefined =>
  slotKey.includes(':') ? advantageNamed(data, slotKey.split(':', 1)[0]) : undefined

/** The names of all factions, in lower case and without punctuation, such as "solar auxilia". */
export const armyNamesOf = memoize(
  (data: HH3Data): ReadonlySet<string> =>
    new Set(data.factions.map((faction) => wordsWithoutPunctuation(faction.name))),
)

const sharedListDrawers = memoize((data: HH3Data): ReadonlySet<string> => {
  const draws = (unit: HH3Unit) =>
    unit.rules.some((rule) => rule.kind === 'trait' && rule.name === LEGIONES_ASTARTES_TRAIT)
  return new Set(data.factions.filter((faction) => faction.units.some(draws)).map((faction) => faction.id))
})

/** Whether an army of this Legion or other faction can use the units that all Legions share. */
export const drawsSharedAstartes = (data: HH3Data, legion: string | undefined): boolean =>
  !legion || legion === LEGIONS_SHARED_LIST || sharedListDrawers(data).has(legion)

/** The allegiances that armies of a list can have. */
export function allegiancesOf(data: HH3Data, listId: string | undefined): readonly HH3Allegiance[] {
  const units = drawsSharedAstartes(data, listId) ? [] : (factionById(data, listId)?.units ?? [])
  if (!units.length) return HH3_ALLEGIANCES
  return HH3_ALLEGIANCES.filter((side) => units.some(({ allegiance = side }) => allegiance === side))
}

export function gateAdmits(
  data: HH3Data,
  gate: HH3AllowedArmies | undefined,
  legion: string | undefined,
): boolean {
  if (!gate) return true
  if (gate.legion && gate.legion !== legion) return false
  if (gate.astartes && !drawsSharedAstartes(data, legion)) return false
  return !(legion && gate.notArmies?.includes(legion))
}

const defsOfKind = (data: HH3Data, kind: HH3DetachmentKind) =>
  detachmentDefs(data).filter((def) => def.kind === kind)

function admittedDef(
  data: HH3Data,
  kind: HH3DetachmentKind,
  legion: string | undefined,
): HH3DetachmentDef | undefined {
  const defs = defsOfKind(data, kind)
  const isOwn = ({ gate, riteGate, requiredWarlord }: HH3DetachmentDef) =>
    gate?.legion === legion && !riteGate && !requiredWarlord
  const own = legion && defs.find(isOwn)
  const open = (def: HH3DetachmentDef) =>
    !def.gate?.legion && gateAdmits(data, def.gate, legion) && !def.gateUnresolved && !def.riteGate
  return own || defs.find(open)
}

/** The detachment of this kind, such as "primary", that a new force of the legion starts with. */
export const defByKind = (
  data: HH3Data,
  kind: HH3DetachmentKind,
  legion: string | undefined,
): HH3DetachmentDef | undefined => admittedDef(data, kind, legion) ?? defsOfKind(data, kind)[0]

/** Whether an army list can be used for a force of its own. Assassins, for example, only serve in other armies. */
export const canFormForce = (data: HH3Data, listId: string): boolean =>
  admittedDef(data, 'primary', listId === LEGIONS_SHARED_LIST ? undefined : listId) !== undefined
