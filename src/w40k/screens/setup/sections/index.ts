import type { ComponentType } from 'react'
import type { PanelKey } from '@/w40k/battle/setup/steps'
import { BattlefieldSection } from './BattlefieldSection'
import { BeforeFirstTurn } from './BeforeFirstTurn'
import { CrusadeSection } from './CrusadeSection'
import { DefenderSection } from './DefenderSection'
import { FirstTurnSection } from './FirstTurnSection'
import { GameSizeSection } from './GameSizeSection'
import { DeploymentMoves, FirstTurnMoves } from './MovesSections'
import { OpponentSection } from './OpponentSection'
import { PrimarySection } from './PrimarySection'
import { SecondarySection } from './SecondarySection'
import { TrackingSection } from './TrackingSection'
import { TwistSection } from './TwistSection'
import { YouSection } from './YouSection'

/** The sections in each panel of a step, from top to bottom. */
export const SETUP_SECTIONS: Record<PanelKey, readonly ComponentType[]> = {
  tracking: [TrackingSection],
  size: [GameSizeSection],
  you: [YouSection],
  opponent: [OpponentSection],
  primary: [PrimarySection],
  twist: [TwistSection],
  terrain: [BattlefieldSection],
  defender: [DefenderSection],
  secondaries: [SecondarySection],
  'first-turn': [BeforeFirstTurn, DeploymentMoves, CrusadeSection, FirstTurnSection, FirstTurnMoves],
}
