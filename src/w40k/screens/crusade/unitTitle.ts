import { tg } from '@/i18n/content'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { unitName } from '../army/armyFigures'

/** A name that tells the unit from identical ones: its nickname, or else its name with a number. */
export const unitTitle = (force: Roster, unit: RosterUnit): string =>
  unit.nickname || tg(unitName(force, unit))
