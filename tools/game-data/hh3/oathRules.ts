import type { HH3ConditionalRule, HH3Model, HH3Rule } from '@/hh3/data/records'
import { CENTURIONS } from './advantages.ts'
import { more, type UnitWithoutName, withEachModelChanged } from './provenances.ts'

const LINE_OR_VANGUARD = /^(?:Line|Vanguard) \(/
const OATHS_REMOVING_LINE = [
  'The Broken Helix',
  'The Spoils of Victory',
  'The Blade of the Just',
  'Reapers of Lives',
]

/**
 * Types of the models that The Legacy of Nikaea makes Psykers, and whose characteristics The Broken Helix doesn't
 * change.
 */
export const LEADER_TYPES = /Sergeant|Champion|Specialist|Command/

const HELIX = 'The Broken Helix'
const FLESH = 'The Flesh is Weak'
const ALONE = 'Alone and Forgotten'

export const oathGateFor = (oathGate: string) => ({ legionGate: ['blackshields'], oathGate })

const typesOf = ({ statline, vehicle, variants = [] }: HH3Model): string[] =>
  [statline, vehicle, ...variants.map((variant) => variant.statline)].map((cells) => cells?.Type ?? '')

/** The rules that a warband's oaths give to a Legion unit, or take from it. */
export function oathRules(
  rules: readonly HH3Rule[],
  unit: string,
  models: readonly HH3Model[],
): HH3ConditionalRule[] {
  const lost = rules.filter(({ name }) => LINE_OR_VANGUARD.test(name))
  const nikaea = 'The Legacy of Nikaea'
  const types = models.flatMap(typesOf)
  const isInfantry = types.some((type) => /^Infantry/.test(type))
  const leaders = models.filter((model) => typesOf(model).some((type) => LEADER_TYPES.test(type)))
  const theirs = leaders.length < models.length && { models: leaders.map(({ name }) => name) }
  return [
    ...lost.map(({ name }) => ({
      name,
      hides: true as const,
      when: { any: OATHS_REMOVING_LINE.map((oath) => ({ oath })) },
    })),
    ...rules
      .filter(({ name }) => name === 'Fury of the Legion')
      .map(({ name }) => ({ name, hides: true as const, when: { oath: HELIX } })),
    { name: 'Hatred (Legiones Astartes)', when: { oath: 'The Eternal Vendetta' } },
    // Units that lose Line or Vanguard to The Broken Helix get Clone or Aberrant instead.
    ...(lost.length
      ? ['Clone', 'Aberrant'].map((choice) => ({ name: choice, when: { oath: HELIX, choice } }))
      : []),
    ...(leaders.length
      ? [
          { name: 'Psyker', kind: 'trait', ...theirs, when: { oath: nikaea } },
          { name: 'Malignant', ...theirs, when: { oath: nikaea } },
        ]
      : []),
    ...(isInfantry ? [{ name: 'Linked Cogitator Units', when: { oath: FLESH } }] : []),
    ...(types.some((type) => /Transport/.test(type))
      ? [{ name: 'Augmetic Transport Bay', when: { oath: FLESH } }]
      : []),
    // Centurions become Heedless, and so lose Doomed Heroics.
    ...(CENTURIONS.includes(unit)
      ? [
          { name: 'Heedless', when: { oath: ALONE } },
          { name: 'Doomed Heroics (3)', hides: true as const, when: { oath: ALONE } },
        ]
      : []),
  ]
}

const HELIX_PENALTIES = more({ LD: -1, CL: -1, WP: -1, IN: -1 }, { min: 1 })

/** A model that fights alone has one of these characteristics raised by 1. */
const RAISED = { WP: '+1 Willpower', CL: '+1 Cool', IN: '+1 Intelligence' }

/** The unit's models as changed by a warband's oaths, including the choices that the oaths require. */
export function changedByOaths(
  unit: string,
  body: UnitWithoutName,
  rules: readonly HH3Rule[],
): UnitWithoutName {
  const isAlone = CENTURIONS.includes(unit)
  const isBroken = rules.some(({ name }) => LINE_OR_VANGUARD.test(name))
  const choice = {
    name: ALONE,
    max: 1,
    ...oathGateFor(ALONE),
    options: Object.values(RAISED).map((name) => ({ name })),
  }
  return withEachModelChanged(body, (model) => {
    const types = typesOf(model)
    const changes: NonNullable<HH3Model['changes']> = [...(model.changes ?? [])]
    if (isBroken && model.statline && !types.some((type) => LEADER_TYPES.test(type))) {
      changes.push(
        { when: { oath: HELIX, choice: 'Clone' }, statMods: HELIX_PENALTIES },
        {
          when: { oath: HELIX, choice: 'Aberrant' },
          statMods: [...HELIX_PENALTIES, ...more({ S: 1, A: 1 })],
        },
      )
    }
    if (types.some((type) => type.startsWith('Infantry'))) {
      const statMods = [{ stat: 'Type', of: 'Infantry', becomes: 'Automata' }]
      changes.push({ when: { oath: FLESH }, statMods })
    }
    if (types.some((type) => /Transport/.test(type))) {
      changes.push({ when: { oath: FLESH }, statMods: more({ 'Transport Capacity': 3 }) })
    }
    if (isAlone) {
      changes.push(
        { when: { oath: ALONE }, statMods: more({ W: 1 }) },
        ...Object.entries(RAISED).map(([stat, option]) => ({
          when: { all: [{ oath: ALONE }, { option }] },
          statMods: more({ [stat]: 1 }),
        })),
      )
    }
    return {
      ...model,
      ...(changes.length && { changes }),
      ...(isAlone && { weaponGroups: [...(model.weaponGroups ?? []), choice] }),
    }
  })
}
