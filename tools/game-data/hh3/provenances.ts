import type {
  HH3ConditionalRule,
  HH3Model,
  HH3Rule,
  HH3StatMod,
  HH3SubUnit,
  HH3UnitBody,
} from '@/hh3/data/records'
import { ruleStem, sameRule } from '@/hh3/lists/names'

/** What a provenance does to the units of its army, beside what it opens to them. */
interface Effect {
  provenance: string
  /** Whom it changes, by the rule that their unit has, by their type, and by their unit's name. */
  whose: string
  type?: RegExp
  units?: readonly string[]
  /** Units with one of these rules have no part in it. */
  but?: readonly string[]
  statMods?: (model: HH3Model) => HH3StatMod[]
  rules?: readonly string[]
}

const IRREGULARS = { whose: 'Irregulars' }
const INFANTRY = { ...IRREGULARS, type: /^Infantry/ }

const more =
  (changes: Record<string, number>, limits: Partial<HH3StatMod> = {}): Effect['statMods'] =>
  () =>
    Object.entries(changes).map(([stat, add]) => ({ stat, add, ...limits }))

const lighter = ({ statline }: HH3Model): HH3StatMod[] => [
  { stat: 'Type', ...(/\bHeavy\b/.test(statline?.Type ?? '') ? { loses: 'Heavy' } : { gains: 'Light' }) },
]

const EFFECTS: readonly Effect[] = [
  { provenance: 'Abhuman Muster', ...IRREGULARS, statMods: more({ S: 1, BS: -1 }), rules: ['Impact (LD)'] },
  {
    provenance: 'Armoury of Old Night',
    ...INFANTRY,
    statMods: more({ SAV: -1 }, { min: 3 }),
    rules: ['Slow and Purposeful'],
  },
  { provenance: 'Arms of the Omnissiah', ...INFANTRY, rules: ['Implacable Advance'] },
  { provenance: 'Augmented Levy', ...INFANTRY, rules: ['Rite of Pure Thought'] },
  { provenance: 'Cyber-augmetics', ...INFANTRY, statMods: more({ IN: 1 }), rules: ['Eternal Warrior (1)'] },
  { provenance: 'Debased Rabble', ...IRREGULARS, statMods: more({ CL: 1, IN: -1 }) },
  { provenance: 'Feral Warriors', ...IRREGULARS, rules: ['Impact (WS)'] },
  { provenance: 'Gene-crafted', ...INFANTRY, statMods: lighter },
  { provenance: 'Industrial Levy', ...IRREGULARS, rules: ['Move Through Cover'] },
  { provenance: 'Kinfolk Helots', ...INFANTRY, statMods: more({ T: 1, I: -1, M: -1 }) },
  {
    provenance: 'Legacy of the Great Crusade',
    ...IRREGULARS,
    but: ['expendable'],
    statMods: more({ BS: 1 }),
  },
  {
    provenance: 'Survivors of the Dark Age',
    whose: 'Imperialis Militia',
    type: /^Vehicle/,
    rules: ['Auto-Repair (5+)'],
  },
  { provenance: 'Tainted Flesh', ...IRREGULARS, rules: ['Aflame (1)', 'Impact (I)'] },
  {
    provenance: 'Unending Horde',
    ...IRREGULARS,
    units: ['Infantry Troop', 'Levy Troop'],
    rules: ['Endless Horde (4+)'],
  },
  { provenance: 'Voidbourne', ...IRREGULARS, but: ['bulky', 'expendable'], rules: ['Infiltrate (18)'] },
  { provenance: 'Warrior Elite', ...IRREGULARS, statMods: more({ LD: 1 }, { max: 9 }) },
]

/** Beasts and carriages stand among Irregulars, and are none. */
const THINGS = /^Militia (?:Caiman|Felidae|Mastiff|Raptor)$|^Gun Carriage$|^Rapier Carrier$/

const reaches = ({ type }: Effect, { name, statline, vehicle }: HH3Model): boolean =>
  !THINGS.test(name) && (!type || type.test(statline?.Type ?? vehicle?.Type ?? ''))

const effectsOn = (unit: string, rules: readonly HH3Rule[]): Effect[] => {
  const has = (stem: string) => rules.some(({ name }) => ruleStem(name) === stem)
  return EFFECTS.filter(
    ({ whose, units, but }) => has(ruleStem(whose)) && (!units || units.includes(unit)) && !but?.some(has),
  )
}

/** The unit's models with what each provenance changes about them. */
export function changedByProvenances<T extends Omit<HH3UnitBody, 'name'>>(
  body: T,
  unit: string,
  rules: readonly HH3Rule[],
): T {
  const effects = effectsOn(unit, rules)
  if (!effects.length) return body
  const changed = (model: HH3Model): HH3Model => {
    const more = effects
      .filter((effect) => effect.statMods && reaches(effect, model))
      .map(({ provenance, statMods }) => ({ when: { provenance }, statMods: statMods!(model) }))
    return more.length ? { ...model, changes: [...(model.changes ?? []), ...more] } : model
  }
  const ofSub = (sub: HH3SubUnit): HH3SubUnit => ({ ...sub, models: sub.models.map(changed) })
  return {
    ...body,
    models: body.models.map(changed),
    ...(body.subUnits && { subUnits: body.subUnits.map(ofSub) }),
  }
}

/** The rules that provenances bring to a unit. */
export function provenanceRules(
  { models, subUnits = [] }: Omit<HH3UnitBody, 'name'>,
  unit: string,
  rules: readonly HH3Rule[],
): HH3ConditionalRule[] {
  const all = [...models, ...subUnits.flatMap((sub) => sub.models)]
  return effectsOn(unit, rules)
    .filter((effect) => all.some((model) => reaches(effect, model)))
    .flatMap(({ provenance, rules: brought = [] }) =>
      brought
        .filter((name) => !rules.some((rule) => sameRule(rule.name, name)))
        .map((name) => ({ name, when: { provenance } })),
    )
}
