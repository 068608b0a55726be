import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { HH3Side } from '../../../battle/records'

/** The name of a side's force, or "Side One" while it has none. */
export const sideName = (side: HH3Side, force?: string): string =>
  force === undefined ? tr('Side {v}', { v: side === 0 ? tr('One') : tr('Two') }) : tg(force)
