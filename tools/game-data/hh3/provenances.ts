import type {
  HH3Characteristics,
  HH3ConditionalRule,
  HH3Model,
  HH3Rule,
  HH3RuleWhen,
  HH3StatMod,
  HH3SubUnit,
  HH3UnitOrSubUnit,
} from '@/hh3/data/records'
import { overridesRule, ruleStem, sameRule } from '@/hh3/lists/names'
import { allModels } from '@/hh3/lists/unitTraits'
import { weaponsIn } from './texts.ts'

/** The changes that a provenance makes to units of its army, apart from the options that it makes available to them. */
interface Effect {
  provenance: string
  /** A rule that the affected models have. `type` and `units` narrow them down further. */
  whose: string
  type?: string
  units?: readonly string[]
  /** Another rule that the affected models must have. */
  having?: string
  /** Only models that can have a weapon with all these rules. */
  armed?: readonly string[]
  /** Models with one of these rules aren't affected. */
  but?: readonly string[]
  /** Models of this sub-type aren't affected. */
  notOf?: string
  /** Only models of this sub-type are affected. */
  subType?: string
  /** Only units whose models are all affected get `rules` and `traits`. */
  whole?: true
  statMods?: readonly HH3StatMod[]
  rules?: readonly string[]
  traits?: readonly string[]
}

/** With one of these rules each model fights as a unit of its own. */
const RULES_SPLITTING_UNIT: readonly string[] = ['among the ranks', 'medicae support']

const IRREGULARS = { whose: 'Irregulars' }
const INFANTRY = { ...IRREGULARS, type: 'Infantry' }

export const more = (changes: Record<string, number>, limits: Partial<HH3StatMod> = {}): HH3StatMod[] =>
  Object.entries(changes).map(([stat, add]) => ({ stat, add, ...limits }))

const LIGHTER: readonly HH3StatMod[] = [
  { stat: 'Type', gains: 'Light', notOf: 'Heavy' },
  { stat: 'Type', loses: 'Heavy' },
]

const EFFECTS: readonly Effect[] = [
  { provenance: 'Abhuman Muster', ...IRREGULARS, statMods: more({ S: 1, BS: -1 }), rules: ['Impact (LD)'] },
  { provenance: 'Alchem-jackers', ...IRREGULARS, whole: true, rules: ['Alchem-jackers'] },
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
  { provenance: 'Feral Warriors', ...IRREGULARS, rules: ['Impact (WS)', 'Feral Warriors'] },
  { provenance: 'Gene-crafted', ...INFANTRY, statMods: LIGHTER },
  { provenance: 'Imperialis Provosts', ...IRREGULARS, but: ['expendable'], rules: ['Imperialis Provosts'] },
  { provenance: 'Industrial Levy', ...IRREGULARS, rules: ['Move Through Cover'] },
  { provenance: 'Kinfolk Helots', ...INFANTRY, statMods: more({ T: 1, I: -1, M: -1 }) },
  {
    provenance: 'Legacy of the Great Crusade',
    ...IRREGULARS,
    but: ['expendable'],
    statMods: more({ BS: 1 }),
  },
  {
    provenance: 'Mechanised Pattern Cohort',
    whose: 'Solar Auxilia',
    type: 'Vehicle',
    notOf: 'Flyer',
    rules: ['Mechanised Pattern Cohort'],
  },
  {
    provenance: 'Fateweaver Cohort',
    whose: 'Solar Auxilia',
    traits: ['Tzeentch'],
    rules: ['Servants of the Empyrean', 'Convocators'],
  },
  {
    provenance: 'Fateweaver Cohort',
    whose: 'Solar Auxilia',
    subType: 'Command',
    traits: ['Psyker', 'Fateweaver'],
    rules: ['Fateweaving', 'Master of Fates'],
  },
  {
    provenance: 'Fateweaver Cohort',
    whose: 'Solar Auxilia',
    subType: 'Sergeant',
    units: [
      'Line Command Section',
      'Veletaris Command Section',
      'Hermes Command Section',
      'Artillery Command Section',
    ],
    rules: ['Master of Fates'],
  },
  {
    provenance: 'Oblitum Pattern Cohort',
    whose: 'Solar Auxilia',
    traits: ['Talons of the Emperor'],
    rules: ['Psycho-Conditioned'],
  },
  {
    provenance: 'Ogryn Conscripts',
    whose: 'Imperialis Militia',
    units: ['Ogryn Brute Troop'],
    rules: ['Ogryn Conscripts'],
  },
  {
    provenance: 'Reconnaissance Pattern Cohort',
    whose: 'Solar Auxilia',
    type: 'Cavalry',
    rules: ['Reconnaissance Pattern Cohort'],
  },
  {
    provenance: 'Siege Pattern Cohort',
    whose: 'Solar Auxilia',
    armed: ['Barrage', 'Pinning'],
    rules: ['Siege Pattern Cohort'],
  },
  {
    provenance: 'Solar Pattern Cohort',
    whose: 'Solar Auxilia',
    type: 'Infantry',
    having: 'Vanguard',
    rules: ['Solar Pattern Cohort'],
  },
  { provenance: 'Sublime Cohort', whose: 'Solar Auxilia', traits: ['Slaanesh'], rules: ['Fast (1)'] },
  {
    provenance: 'Sublime Cohort',
    whose: 'Solar Auxilia',
    subType: 'Command',
    traits: ['Psyker', 'Whisperer'],
    rules: ['Enraptura'],
  },
  {
    provenance: 'Survivors of the Dark Age',
    whose: 'Imperialis Militia',
    type: 'Vehicle',
    rules: ['Auto-Repair (5+)'],
  },
  { provenance: 'Tainted Flesh', ...IRREGULARS, rules: ['Aflame (1)', 'Impact (I)'] },
  {
    provenance: 'Ultima Pattern Cohort',
    whose: 'Solar Auxilia',
    units: ['Lasrifle Section'],
    rules: ['Ultima Pattern Cohort'],
  },
  {
    provenance: 'Unending Horde',
    ...IRREGULARS,
    units: ['Infantry Troop', 'Levy Troop'],
    rules: ['Endless Horde (4+)'],
  },
  {
    provenance: 'Voidbourne',
    ...IRREGULARS,
    but: ['bulky', 'expendable'],
    whole: true,
    rules: ['Infiltrate (18)'],
  },
  { provenance: 'Warrior Elite', ...IRREGULARS, statMods: more({ LD: 1 }, { max: 9 }) },
]

/** A unit while it is being read: its printed rules, and those given by its options and its army. */
interface UnitDraft {
  body: HH3UnitOrSubUnit
  rules: readonly HH3Rule[]
  conditional: readonly HH3ConditionalRule[]
}

const isOfType = (
  { type = '', notOf, subType = '' }: Effect,
  { Type = '' }: HH3Characteristics = {},
): boolean => Type.startsWith(type) && Type.includes(subType) && !(notOf && Type.includes(notOf))

const isArmed = (model: HH3Model, wanted: readonly string[]): boolean =>
  weaponsIn({ name: model.name, models: [model] })
    .flatMap(({ modes }) => modes)
    .some(({ special = '' }) => wanted.every((rule) => special.includes(`${rule} (`)))

/** Options that exempt the model from the effect. Undefined if the effect never applies to the model. */
function barredBy(effect: Effect, model: HH3Model, { body, rules, conditional }: UnitDraft) {
  const { whose, units, having, armed, but = [] } = effect
  const has = (stem: string) =>
    rules.some(({ name, models }) => ruleStem(name) === stem && (models?.includes(model.name) ?? true))
  if (units && !units.includes(body.name)) return undefined
  if (!has(ruleStem(whose)) || but.some(has)) return undefined
  if (having && !has(ruleStem(having))) return undefined
  if (armed && !isArmed(model, armed)) return undefined
  if (!isOfType(effect, model.statline ?? model.vehicle)) return undefined
  const picks = conditional.flatMap(({ name, hides, when }) =>
    !hides && but.includes(ruleStem(name)) ? (when.option ?? []) : [],
  )
  if (picks.includes(model.name)) return undefined
  return picks.filter((pick) => !allModels(body).some(({ name }) => name === pick))
}

const under = ({ provenance }: Effect, without: readonly string[]): HH3RuleWhen => ({
  provenance,
  ...(without.length && { without: [...new Set(without)] }),
})

export type UnitWithoutName = Omit<HH3UnitOrSubUnit, 'name'>

export function withEachModelChanged(
  body: UnitWithoutName,
  changed: (model: HH3Model) => HH3Model,
): UnitWithoutName {
  const { models, subUnits } = body
  const ofSub = (sub: HH3SubUnit): HH3SubUnit => ({ ...sub, models: sub.models.map(changed) })
  return { ...body, models: models.map(changed), ...(subUnits && { subUnits: subUnits.map(ofSub) }) }
}

/** The unit's models, with the changes that each provenance makes to them. */
export function changedByProvenances(read: UnitDraft): UnitWithoutName {
  const changed = (model: HH3Model): HH3Model => {
    const more = EFFECTS.flatMap((effect) => {
      const { type, statMods } = effect
      const without = statMods && barredBy(effect, model, read)
      if (!without) return []
      // A mounted commander is no longer Infantry, so limit the change to models that still are.
      const limit = type && model.variants ? { of: type } : {}
      return { when: under(effect, without), statMods: statMods.map((mod) => ({ ...mod, ...limit })) }
    })
    return more.length ? { ...model, changes: [...(model.changes ?? []), ...more] } : model
  }
  return withEachModelChanged(read.body, changed)
}

/** The rules that provenances give to a unit, and to which of its models. */
export function provenanceRules(read: UnitDraft): HH3ConditionalRule[] {
  const all = allModels(read.body)
  const isApart = read.rules.some(({ name }) => RULES_SPLITTING_UNIT.includes(ruleStem(name)))
  return EFFECTS.flatMap((effect) => {
    const whole = effect.whole && !isApart
    const reached = all.flatMap((model) => {
      const barred = barredBy(effect, model, read)
      const others = (model.variants ?? []).filter(({ statline }) => !isOfType(effect, statline))
      return barred ? { name: model.name, without: [...barred, ...others.map(({ label }) => label)] } : []
    })
    const [first, ...more] = reached
    const rest = all.filter((model) => !reached.some(({ name }) => name === model.name))
    if (!first || (whole && rest.some(({ min }) => min))) return []
    const without = first.without.filter((pick) => more.every((other) => other.without.includes(pick)))
    if (whole) without.push(...rest.map(({ name }) => name))
    const models = !whole && rest.length > 0 && { models: reached.map(({ name }) => name) }
    const { rules = [], traits = [] } = effect
    return [
      ...traits.map((name) => ({ name, kind: 'trait' as const, ...models, when: under(effect, without) })),
      ...rules
        .filter(
          (name) => !read.rules.some((rule) => sameRule(rule.name, name) && !overridesRule(name, rule.name)),
        )
        .map((name) => ({ name, ...models, when: under(effect, without) })),
    ]
  })
}
