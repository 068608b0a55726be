import { tg, tgModel, tgRule } from '@/i18n/content'
import { joinWithColon, tr, trk, trn, withLocalDecimals } from '@/i18n/tr'
import type { StatBlock } from '@/w40k/lists/stats/statBlocks'
import type { AttackResult } from '@/w40k/threat/records'

/** A chance as a percentage: "25%", or "0.4%" with one decimal below 10%. */
export const chanceText = (share: number): string =>
  `${withLocalDecimals((share * 100).toFixed(share >= 0.1 ? 0 : 1))}%`

/** Matches an ability such as "Soul Sight (Psychic)". Conditions such as "in cover" don't end like this. */
const ENDS_WITH_KIND = / \([A-Z][^()]*\)$/

/**
 * Translates the name of a rule that the player can switch on or off. "Damaged: 1-4 Wounds Remaining" is translated as
 * a whole. Other names are translated part by part: a rule and its choice or condition, such as "Dark Pacts: Lethal
 * Hits", or another unit and its ability.
 */
export function ruleSwitchText(name: string): string {
  const [rule = '', ...more] = name.split(': ')
  const whole = more.length ? tg(name) : name
  const parts = more.map((part) => (ENDS_WITH_KIND.test(part) ? tgRule(part) : tg(part)))
  return whole === name ? [tgRule(rule), ...parts].reduce(joinWithColon) : whole
}

export const modelsText = (n: number): string => trn(n, '{n} model', '{n} models')

export const joinedWithDots = (parts: readonly (string | false | undefined)[]): string =>
  parts.filter(Boolean).join(' · ')

/** Title above a row of characteristics. Undefined for a unit with a single row and no notes. */
export function statBlockTitle({ label, count, notes }: StatBlock, unit: string, several: boolean) {
  if (!several && !notes.length) return undefined
  const models = count > 0 ? `${count}× ` : ''
  return models + [tgModel(label ?? unit), ...notes.map(tg)].join('  ·  ')
}

export const pointsText = (points: number): string => tr('{points} pts', { points })

export const COMPARED_METRICS = [
  { key: 'damage', label: trk('Damage') },
  { key: 'slain', label: trk('Slain') },
  { key: 'wipe', label: trk('Wipe') },
] as const

export type ComparedMetric = (typeof COMPARED_METRICS)[number]['key']

/**
 * The figure by which attackers are compared, with its share of the highest possible result. Both are zero if nothing
 * fires.
 */
export function attackMetricValue(metric: ComparedMetric, result: AttackResult | null) {
  if (metric === 'wipe') {
    const share = result?.pUnitDestroyed ?? 0
    return { figure: chanceText(share), share }
  }
  const damage = metric === 'damage'
  const most = ((damage ? result?.effectiveDamage : result?.modelsSlain)?.length ?? 1) - 1
  const expected = (damage ? result?.expEffectiveDamage : result?.expModelsSlain) ?? 0
  return {
    figure: withLocalDecimals(expected.toFixed(1)) + (!damage && most > 0 ? `/${most}` : ''),
    share: most > 0 ? expected / most : 0,
  }
}
