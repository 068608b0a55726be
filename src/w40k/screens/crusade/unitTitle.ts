import { tg } from '@/i18n/content'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { unitName } from '../army/armyFigures'

/** What tells the unit from its equals: the name that it was given, or else its number. */
export const unitTitle = (force: Roster, unit: RosterUnit): string =>
  unit.nickname || tg(unitName(force, unit))
