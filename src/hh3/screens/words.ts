import { tr } from '@/i18n/tr'
import type { HH3Allegiance } from '../data/records'

export const sideOf = (allegiance: HH3Allegiance): string =>
  allegiance === 'loyalist' ? tr('Loyalist') : tr('Traitor')
