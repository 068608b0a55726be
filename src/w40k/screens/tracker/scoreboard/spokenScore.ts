import { tr } from '@/i18n/tr'
import type { SideScore } from '@/w40k/battle/records'

/** One side's score as a screen reader announces it. */
export function spokenScore(
  name: string,
  { primary, secondary, cp }: SideScore,
  secondaries: boolean,
): string {
  const parts = [name, `${tr('Primary')} ${primary}`]
  if (secondaries) parts.push(`${tr('Secondary')} ${secondary}`)
  return [...parts, `${tr('CP')} ${cp}`].join(', ')
}
