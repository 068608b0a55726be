import { tr, trk } from '@/i18n/tr'
import { isPhaseId } from '@/w40k/data/phases'
import { KOTC } from '@/w40k/lists/formats/kotc'
import type { PhaseTrigger, TriggerSource } from '../../force'
import { phaseTitle } from './phaseTexts'

/** The tag of a row, by where its rule comes from; shown through `tr`. */
export const SOURCE_LABEL: Record<TriggerSource, string> = {
  army: trk('ARMY'),
  detachment: trk('DETACHMENT'),
  unit: trk('UNIT'),
  stratagem: trk('STRATAGEM'),
  'cp-ability': trk('CP'),
  twist: trk('TWIST'),
  format: KOTC.short,
  patrol: trk('Patrol'),
  crusade: trk('CRUSADE'),
  core: trk('CORE'),
}

export function triggerTimingLabel({ phase, timing }: Pick<PhaseTrigger, 'phase' | 'timing'>): string | null {
  if (!timing || phase === 'end' || !isPhaseId(phase)) return null
  const values = { phase: phaseTitle(phase) }
  return timing === 'start' ? tr('Beginning of {phase}', values) : tr('End of {phase}', values)
}

/**
 * Whether the rule makes stratagems cheaper. The player lowers the cost by hand, since only they know which stratagem
 * it is for.
 */
export const lowersStratagemCosts = ({ source, text }: Pick<PhaseTrigger, 'source' | 'text'>): boolean =>
  source !== 'stratagem' && /\bStratagems?\b[^.]*\bcosts? (?:you )?(?:0|\d ?CP less)/i.test(text)
