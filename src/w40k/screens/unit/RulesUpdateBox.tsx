/*
 * Fills a `LinkBox` from two places: the title takes its date from `LATEST_UPDATE`, put in
 * capitals after formatting, and the lines are looked up by faction and unit id.
 */
import { printedDateLocal, tr } from '@/i18n/tr'
import { useWayToPage } from '@/ui/wayTo'
import { LATEST_UPDATE } from '@/w40k/data/latestUpdate'
import { unitUpdateLines } from '../update/updateView'
import { LinkBox } from './LinkBox'
import type { SectionProps } from './sheet'

/** What the latest update changed for the unit. A tap opens the whole update. */
export function RulesUpdateBox({ sheet: { factionId, unit }, hold }: SectionProps) {
  const wayTo = useWayToPage()
  return (
    <LinkBox
      title={tr('LATEST UPDATE · {date}', { date: printedDateLocal(LATEST_UPDATE.date).toUpperCase() })}
      lines={unitUpdateLines(factionId, unit.id)}
      accessibilityLabel={tr('Open the latest update')}
      hold={hold}
      {...wayTo('/latest-update')}
    />
  )
}
