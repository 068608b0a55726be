import type { ComponentType } from 'react'
import type { PanelKey } from '@/w40k/battle/setup/steps'
import { BeforeFirstTurn } from './BeforeFirstTurn'
import { DefenderSection } from './DefenderSection'
import { FirstTurnSection } from './FirstTurnSection'
import { OpponentSection } from './OpponentSection'
import { YouSection } from './YouSection'

/** What each panel of a step shows, from top to bottom. */
export const SECTIONS: Partial<Record<PanelKey, readonly ComponentType[]>> = {
  you: [YouSection],
  opponent: [OpponentSection],
  defender: [DefenderSection],
  'first-turn': [FirstTurnSection, BeforeFirstTurn],
}
