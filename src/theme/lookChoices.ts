/*
 * Supplies the texts of the look choices and carries a choice out through the theme's setters. The
 * rows are built on each call, so tr runs anew each time.
 */
import { tr } from '@/i18n/tr'
import { type LookChoice, lookChoiceSets } from './appearance'
import type { ThemeState } from './ThemeProvider'

export interface LookChoiceRow {
  key: LookChoice
  label: string
  sub: string
}

export const lookChoiceRows = (): LookChoiceRow[] => [
  {
    key: 'default',
    label: tr('Default'),
    sub: tr('The console with its own art. Change any banner to a picture of yours whenever you like.'),
  },
  {
    key: 'minimalist',
    label: tr('Minimalist'),
    sub: tr('True black, no art, hairlines in place of panels.'),
  },
  {
    key: 'noart',
    label: tr('No Art'),
    sub: tr('The console without the art. You can still add pictures of your own whenever you like.'),
  },
]

export function applyLookChoice(
  choice: LookChoice,
  { setLookPref, setArtOn }: Pick<ThemeState, 'setLookPref' | 'setArtOn'>,
): void {
  const { look, artOn } = lookChoiceSets(choice)
  // Undefined leaves the player's art setting alone. A plain truth test would also skip false,
  // which has to turn it off.
  if (artOn !== undefined) setArtOn(artOn)
  setLookPref(look)
}
