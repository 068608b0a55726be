import type { HH3ConditionalRule, HH3Rule } from '@/hh3/data/records'

const LOST = /^(?:Line|Vanguard) \(/
const LOSERS = ['The Broken Helix', 'The Spoils of Victory', 'The Blade of the Just', 'Reapers of Lives']

/** Whom an oath makes a Psyker. */
export const LEADERS = /Sergeant|Champion|Specialist|Command/

/** What the oaths of a warband change about the rules of a Legion unit. */
export function oathRules(rules: readonly HH3Rule[], types: readonly string[]): HH3ConditionalRule[] {
  const lost = rules.filter(({ name }) => LOST.test(name))
  const helix = 'The Broken Helix'
  const nikaea = 'The Legacy of Nikaea'
  const isInfantry = types.some((type) => /^Infantry/.test(type))
  return [
    ...lost.map(({ name }) => ({
      name,
      hides: true as const,
      when: { any: LOSERS.map((oath) => ({ oath })) },
    })),
    ...rules
      .filter(({ name }) => name === 'Fury of the Legion')
      .map(({ name }) => ({ name, hides: true as const, when: { oath: helix } })),
    { name: 'Hatred (Legiones Astartes)', when: { oath: 'The Eternal Vendetta' } },
    ...['Clone', 'Aberrant'].map((choice) => ({ name: choice, when: { oath: helix, choice } })),
    ...(types.some((type) => LEADERS.test(type))
      ? [
          { name: 'Psyker', kind: 'trait', when: { oath: nikaea } },
          { name: 'Malignant', when: { oath: nikaea } },
        ]
      : []),
    ...(isInfantry ? [{ name: 'Linked Cogitator Units', when: { oath: 'The Flesh is Weak' } }] : []),
    ...(types.some((type) => /Transport/.test(type))
      ? [{ name: 'Augmetic Transport Bay', when: { oath: 'The Flesh is Weak' } }]
      : []),
  ]
}
