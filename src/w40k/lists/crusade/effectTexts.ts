import { tr } from '@/i18n/tr'
import type { EditionId, StatKey } from '@/w40k/data/records'
import { applyStatDelta } from '../stats/characteristics'
import {
  type CustomEffect,
  cleanEffect,
  EFFECT_MOMENTS,
  EFFECT_STATS,
  EFFECT_TURNS,
  statDeltaOf,
} from '../stats/customEffect'
import type { Statline } from './unitCard'

interface StatStep {
  key: StatKey
  label: string
  step: number
  /** The characteristic before and after, as a datasheet prints it. */
  from?: string
  to?: string
}

/** The unit's characteristics before and after an effect written by the player. */
export function effectStatPreview(
  stats: Statline | undefined,
  steps: CustomEffect['stats'],
  edition: EditionId,
): StatStep[] {
  const statDelta = statDeltaOf(steps)
  if (!statDelta) return []
  const changed = stats && applyStatDelta(stats, [{ source: 'preview', statDelta }], edition).stats
  return EFFECT_STATS.flatMap(({ key, label }) => {
    const step = steps?.[key]
    return step ? [{ key, label: label(), step, from: stats?.[key], to: changed?.[key] }] : []
  })
}

const stepText = ({ label, step, from, to }: StatStep): string =>
  from && to ? `${label} ${from} → ${to}` : `${label} ${step > 0 ? '+' : ''}${step}`

/** An effect written by the player, as one line for each of its parts. */
export function effectLines(
  effect: CustomEffect | undefined,
  stats: Statline | undefined,
  edition: EditionId,
): string[] {
  const { stats: steps, invuln, fnp, moments = [], turn } = cleanEffect(effect) ?? {}
  const saves = [
    invuln && `${tr('Invulnerable Save')} ${invuln}+`,
    fnp && `${tr('Feel No Pain')} ${fnp}+`,
  ].filter(Boolean)
  const phases = EFFECT_MOMENTS.filter(({ id }) => moments.includes(id)).map(({ label }) => label())
  const turnLabel = EFFECT_TURNS.find(({ id }) => id === turn)?.label()
  return [
    effectStatPreview(stats, steps, edition).map(stepText).join(' · '),
    saves.join(' · '),
    phases.length
      ? [tr('Reminds in {phases}', { phases: phases.join(', ') }), turnLabel].filter(Boolean).join(' · ')
      : '',
  ].filter(Boolean)
}
