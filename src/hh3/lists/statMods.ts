import { memoizePair } from '@/basics/memoize'
import type {
  HH3Characteristics,
  HH3Model,
  HH3PrimeAdvantage,
  HH3RuleWhen,
  HH3StatMod,
  HH3Unit,
} from '../data/records'
import { legionOfUnit } from './force'
import { detOaths, detSubFaction, oathChoiceOf } from './muster'
import { advantageNamed, advantageOfSlot } from './pack'
import { ruleWhenHolds } from './rulesInEffect'
import type { UnitInSlot } from './unitInSlot'
import { allModels, modelTypeLine, typeLineOf } from './unitTraits'

// Applies the changes that prime advantages, provenances, oaths and traits make to models: to their characteristics and
// their types.

/** Returns `set`, or the old value plus `add`. The limits never make a bonus lower the value, or a penalty raise it. */
function changedValue(old: string, { set, add = 0, min = 0, max = Number.POSITIVE_INFINITY }: HH3StatMod) {
  if (set !== undefined) return set
  const number = Number.parseInt(old, 10)
  if (Number.isNaN(number)) return old
  const next = add < 0 ? Math.min(number, Math.max(number + add, min)) : Math.min(number + add, max)
  return next === number || (add > 0 && next < number) ? old : old.replace(/\d+/, String(next))
}

/** "Infantry (Sergeant)" becomes "Infantry (Sergeant, Champion)", or "Automata (Sergeant)". */
function changedType(old: string, { gains, loses, becomes }: HH3StatMod): string {
  const { type: printed, subTypes } = typeLineOf(old)
  const type = becomes ?? printed
  const kept = subTypes.filter((subType) => subType !== loses)
  const all = gains ? [...new Set([...kept, gains])] : kept
  return all.length ? `${type} (${all.join(', ')})` : type
}

function withMod(cells: HH3Characteristics, mod: HH3StatMod): HH3Characteristics {
  const { stat, gains, loses, becomes, of, notOf } = mod
  const old = Object.hasOwn(cells, stat) ? cells[stat] : undefined
  if (old === undefined) return cells
  const { type, subTypes } = typeLineOf(cells.Type ?? '')
  if ((of && type !== of) || (notOf && subTypes.includes(notOf))) return cells
  return { ...cells, [stat]: gains || loses || becomes ? changedType(old, mod) : changedValue(old, mod) }
}

function changedBy(model: HH3Model, mods: readonly HH3StatMod[]): HH3Model {
  const { statline, variants, vehicle } = model
  const changed = (cells: HH3Characteristics) => mods.reduce(withMod, cells)
  return {
    ...model,
    ...(statline && { statline: changed(statline) }),
    ...(variants && { variants: variants.map((row) => ({ ...row, statline: changed(row.statline) })) }),
    ...(vehicle && { vehicle: changed(vehicle) }),
  }
}

function reaches(model: HH3Model, at: number, { scope }: HH3StatMod): boolean {
  if (scope === 'all') return true
  if (scope !== 'sergeant' && scope !== 'command') return at === 0
  return modelTypeLine(model).subTypes.some((subType) => subType.toLowerCase() === scope)
}

/** Advantages that make a Sergeant a Champion. A Sergeant who already is one gets 1 more Leadership instead. */
const PROMOTIONS: ReadonlySet<string> = new Set(['Master Sergeant', 'Petty Warlord'])
const isPromoted = ({ statline }: HH3Model): boolean =>
  /Champion.*Sergeant|Sergeant.*Champion/.test(statline?.Type ?? '')

/** The models as the advantage changes them. Models that it doesn't affect stay the same objects. */
export function withAdvantageStats(
  models: readonly HH3Model[],
  advantage: HH3PrimeAdvantage | undefined,
): readonly HH3Model[] {
  if (!advantage?.statMods?.length) return models
  const { name, statMods: mods } = advantage
  const further = PROMOTIONS.has(name) ? [{ stat: 'LD', add: 1 }] : []
  return models.map((model, at) => {
    const own = mods.filter((mod) => reaches(model, at, mod))
    return own.length ? changedBy(model, isPromoted(model) ? [...own, ...further] : own) : model
  })
}

/**
 * Applies an advantage to a unit's models; `counts` tells how many there are of each. A change that isn't for all
 * models affects a single one, which is then listed apart from the others of its kind.
 */
function withAdvantage(
  models: readonly HH3Model[],
  counts: readonly number[],
  advantage: HH3PrimeAdvantage | undefined,
): readonly HH3Model[] {
  const forOne = advantage?.statMods?.filter(({ scope }) => scope !== 'all') ?? []
  if (!advantage || !forOne.length) return withAdvantageStats(models, advantage)
  const statMods = advantage.statMods!.filter((mod) => !forOne.includes(mod))
  const alike = withAdvantageStats(models, { ...advantage, statMods })
  const first = counts.findIndex((count) => count > 0)
  const chosen = models.findIndex(
    (model, at) => counts[at]! > 0 && forOne.some((mod) => reaches(model, at - first, mod)),
  )
  return alike.flatMap((model, at) => {
    if (at !== chosen) return model
    const [one] = withAdvantageStats([models[at]!], advantage)
    const others = counts[at]! - 1
    if (!others) return one!
    return [
      { ...model, min: others },
      { ...one!, name: `${model.name} (${advantage.name})`, min: 1, max: 1 },
    ]
  })
}

const changedWhere = (models: readonly HH3Model[], holds: (when: HH3RuleWhen) => boolean): HH3Model[] =>
  models.map((model) => {
    const mods = (model.changes ?? []).flatMap(({ when, statMods }) => (holds(when) ? statMods : []))
    return mods.length ? changedBy(model, mods) : model
  })

/** Applies the changes that depend on the army, the slot and the choices of the unit. */
function withOwnChanges(models: readonly HH3Model[], seat: UnitInSlot): readonly HH3Model[] {
  const own = changedWhere(models, (when) => ruleWhenHolds(seat, when))
  const { statMods } = advantageOfSlot(seat.data, seat.fill.slotKey)?.seated ?? {}
  return statMods ? own.map((model) => changedBy(model, statMods)) : own
}

/** Whether a unit fights as Thousand Sons, who are all psykers. */
export const isThousandSons = (legion: string | undefined): boolean => legion === 'thousand-sons'

const ARCANA: readonly HH3StatMod[] = [{ stat: 'WP', add: 1 }]

/** The models of a unit as they fight in its force; `counts` tells how many there are of each. */
export function modelsAsFielded(
  models: readonly HH3Model[],
  counts: readonly number[],
  seat: UnitInSlot,
): readonly HH3Model[] {
  const { data, force, detachment, fill } = seat
  const changed = withAdvantage(withOwnChanges(models, seat), counts, advantageNamed(data, fill.advantage))
  if (!isThousandSons(legionOfUnit(data, force, detachment, fill))) return changed
  // Guns have a Willpower of 1 that is never tested, so they don't get the bonus.
  return changed.map((model) => (Number(model.statline?.WP) > 1 ? changedBy(model, ARCANA) : model))
}

const armyChoices = ({ provenance, oath, choice }: HH3RuleWhen): string[] =>
  [provenance, oath, choice].filter((name) => name !== undefined)

/** Names of the army's choices that change the unit: provenances, oaths, and choices within oaths. */
export function choicesChangingUnit({ data, force, detachment, unit }: Omit<UnitInSlot, 'fill'>): string[] {
  const { subFactions } = detSubFaction(data, force, detachment)
  const { oaths, choices } = detOaths(data, force, detachment)
  const chosen = [
    ...subFactions,
    ...oaths.flatMap((oath) => [oath, oathChoiceOf(choices, oath) ?? []].flat()),
  ]
  const changes = allModels(unit).flatMap((model) => model.changes ?? [])
  return chosen.filter((name) => changes.some(({ when }) => armyChoices(when).includes(name)))
}

/** The unit as it is in an army that has made these choices. */
export const withArmyChoices = memoizePair((unit: HH3Unit, chosen: readonly string[]): HH3Unit => {
  const isChosen = (when: HH3RuleWhen) => {
    const asked = armyChoices(when)
    return asked.length > 0 && asked.every((name) => chosen.includes(name))
  }
  const subUnits = unit.subUnits?.map((sub) => ({ ...sub, models: changedWhere(sub.models, isChosen) }))
  return { ...unit, models: changedWhere(unit.models, isChosen), ...(subUnits && { subUnits }) }
})
