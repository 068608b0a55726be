import { tg, tgModel, tgRule } from '@/i18n/content'
import { decimalsLocal, paired, tr, trk, trn } from '@/i18n/tr'
import type { StatBlock } from '@/w40k/lists/stats/statBlocks'
import type { AttackResult } from '@/w40k/threat/records'

/** "25%", and "0.4%" below a tenth. */
export const chance = (share: number): string =>
  `${decimalsLocal((share * 100).toFixed(share >= 0.1 ? 0 : 1))}%`

/** "Soul Sight (Psychic)": an ability's name, where a condition would be a piece of a sentence. */
const TELLS_ITS_KIND = / \([A-Z][^()]*\)$/

/**
 * "Dark Pacts: Lethal Hits": a rule, and what is chosen or holds, each as the reader's cards have it. Of another unit it
 * is the unit and its ability. "Damaged: 1-4 Wounds Remaining" is the name of one rule.
 */
export function switchText(name: string): string {
  const [rule = '', ...more] = name.split(': ')
  const whole = more.length ? tg(name) : name
  const parts = more.map((part) => (TELLS_ITS_KIND.test(part) ? tgRule(part) : tg(part)))
  return whole === name ? [tgRule(rule), ...parts].reduce(paired) : whole
}

export const modelsText = (n: number): string => trn(n, '{n} model', '{n} models')

export const joined = (parts: readonly (string | false | undefined)[]): string =>
  parts.filter(Boolean).join(' · ')

/** What stands above a row of characteristics: nothing where the unit has but one. */
export function blockTitle({ label, count, notes }: StatBlock, unit: string, several: boolean) {
  if (!several && !notes.length) return undefined
  const models = count > 0 ? `${count}× ` : ''
  return models + [tgModel(label ?? unit), ...notes.map(tg)].join('  ·  ')
}

export const pointsText = (points: number): string => tr('{points} pts', { points })

export const METRICS = [
  { key: 'damage', label: trk('Damage') },
  { key: 'slain', label: trk('Slain') },
  { key: 'wipe', label: trk('Wipe') },
] as const

export type Metric = (typeof METRICS)[number]['key']

/** What an attack comes to, with how much of the most possible that is; zeros where nothing fires. */
export function comparedFigure(metric: Metric, result: AttackResult | null) {
  if (metric === 'wipe') {
    const share = result?.pUnitDestroyed ?? 0
    return { figure: chance(share), share }
  }
  const damage = metric === 'damage'
  const most = ((damage ? result?.effectiveDamage : result?.modelsSlain)?.length ?? 1) - 1
  const expected = (damage ? result?.expEffectiveDamage : result?.expModelsSlain) ?? 0
  return {
    figure: decimalsLocal(expected.toFixed(1)) + (!damage && most > 0 ? `/${most}` : ''),
    share: most > 0 ? expected / most : 0,
  }
}
