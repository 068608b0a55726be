import { trk } from '@/i18n/tr'
import type { SecondaryMission } from './missions'

// The secondary-mission cards. `tg` translates all their texts: the printed ones with the game data, and the questions
// that the app adds, such as whether to swap the card, with the app's catalogs.

export interface SecondaryCard {
  /** An instruction that applies when the card is drawn. */
  whenDrawn?: string
  note?: string
  action?: string
  swap?: CardSwap
  choice?: CardChoice
  /** How the card scores in each mode. A mode without a variant of its own uses the other one. */
  fixed?: SecondaryVariant
  tactical?: SecondaryVariant
}

/** Lets the player exchange the card for another one when it is drawn. */
export interface CardSwap {
  /** Question shown when the card is drawn. If the answer is yes, the player may swap the card for another one. */
  condition: string
  firstRoundOnly?: true
  /** The drawn card can be swapped only if the player also holds this one. */
  ifCardActive?: SecondaryMission
  /**
   * The card can't be swapped if any enemy model has at least this many Wounds, or any enemy unit at least this
   * Starting Strength.
   */
  unlessEnemy?: { wounds: number } | { strength: number }
  /** This card is discarded instead of going back into the deck. */
  discards?: true
}

/** A choice that the card asks a player to make. */
export interface CardChoice {
  label: string
  prompt: string
  kind: 'objective' | 'units' | 'guardians'
  scope?: 'no-mans-land' | 'any'
  /** Whose units are picked: `owner` if those of the card's holder, absent if those of the other player. */
  from?: 'owner'
  /** Number of units to pick; any number if absent. */
  count?: number
  by: 'owner' | 'opponent'
  /** The choice is made again at the start of each later turn of the card's holder. */
  renews?: 'own-turn'
}

export interface SecondaryVariant {
  /** When the card scores, as printed. The app parses this text to know when to ask for the card's points. */
  when: string
  /** The most VP that the card gives in one turn. */
  max?: number
  /** The lines add up; otherwise the best one counts. */
  additive?: true
  scoring: ScoringLine[]
}

export interface ScoringLine {
  label: string
  vp: number
  /** Scores `vp` for each item counted. */
  per?: true
  /** Scored in addition to the line above, and at most as often as that line. */
  cumulative?: true
  /**
   * The player whose turn has to end for this line to score; only for cards with separate lines for each player's
   * turns.
   */
  end?: TurnEnd
}

/** The player whose turn ends, as seen by the card's holder. */
export type TurnEnd = 'own' | 'opponent'

const FIRST_ROUND_SWAP = {
  whenDrawn:
    'During the first battle round, you may shuffle this card back into your Secondary Mission deck after drawing a new one.',
  swap: {
    condition: trk('It’s the first battle round. Shuffle this card back and draw a replacement?'),
    firstRoundOnly: true,
  },
} as const

const OPPONENT_TURN_END =
  "End of your opponent's turn or the end of the fifth battle round (whichever comes first)"

const NOT_COUNTED = 'AIRCRAFT and battle-shocked units don’t count.'

export const SECONDARY_INFO: Readonly<Record<SecondaryMission, SecondaryCard>> = {
  'A Grievous Blow': {
    whenDrawn:
      'If no enemy unit on the battlefield has a Starting Strength of 13 or more, you may discard this card and draw a new one.',
    swap: {
      condition: trk('Is there no enemy unit on the battlefield with a Starting Strength of 13 or more?'),
      unlessEnemy: { strength: 13 },
      discards: true,
    },
    fixed: {
      when: 'End of a turn',
      scoring: [
        {
          label: 'Per enemy unit with a Starting Strength of 13 or more destroyed this turn',
          vp: 4,
          per: true,
        },
      ],
    },
    tactical: {
      when: 'End of a turn',
      scoring: [
        {
          label: 'An enemy unit with a Starting Strength of 13 or more was destroyed this turn',
          vp: 5,
        },
      ],
    },
  },
  'A Tempting Target': {
    whenDrawn:
      'Your opponent picks one objective in No Man’s Land that is no home objective: it becomes your tempting target.',
    choice: {
      label: trk('Tempting target'),
      prompt: trk(
        'Tap the objective on the map that becomes the tempting target. It stays until the card is scored.',
      ),
      kind: 'objective',
      scope: 'no-mans-land',
      by: 'opponent',
    },
    tactical: {
      when: 'End of your turn',
      scoring: [{ label: 'Your tempting target is under your control', vp: 5 }],
    },
  },
  Assassination: {
    fixed: {
      when: 'While this card is active',
      scoring: [
        { label: 'Per enemy CHARACTER model destroyed this turn', vp: 3, per: true },
        { label: 'Per such model with 4 or more Wounds', vp: 1, per: true, cumulative: true },
      ],
    },
    tactical: {
      when: "End of either player's turn",
      max: 5,
      additive: true,
      scoring: [
        { label: 'An enemy CHARACTER model was destroyed this turn', vp: 5 },
        { label: 'All enemy CHARACTER models have been destroyed in this battle', vp: 5 },
      ],
    },
  },
  Beacon: {
    whenDrawn:
      'Pick one unit of yours as your beacon: it must be on the battlefield, or embarked in a TRANSPORT there. If it is destroyed, no other unit takes its place.',
    choice: {
      label: trk('Beacon unit'),
      prompt: trk('Pick the unit that carries the beacon. It scores by where it ends up.'),
      kind: 'units',
      from: 'owner',
      count: 1,
      by: 'owner',
    },
    tactical: {
      when: OPPONENT_TURN_END,
      scoring: [
        { label: 'Your beacon unit is on the battlefield, outside your deployment zone', vp: 3 },
        { label: 'Your beacon unit is on the battlefield, outside your territory', vp: 5 },
      ],
    },
  },
  'Behind Enemy Lines': {
    ...FIRST_ROUND_SWAP,
    note: NOT_COUNTED,
    tactical: {
      when: 'End of your turn',
      max: 5,
      scoring: [
        { label: 'Per unit of yours wholly within your opponent’s deployment zone', vp: 3, per: true },
      ],
    },
  },
  'Bring it Down': {
    whenDrawn:
      'If no enemy model on the battlefield has 10 or more Wounds, you may discard this card and draw a new one.',
    swap: {
      condition: trk('Are there no enemy models with 10 or more Wounds left on the battlefield?'),
      unlessEnemy: { wounds: 10 },
      discards: true,
    },
    fixed: {
      when: 'End of a turn',
      scoring: [{ label: 'Per enemy model with 10 or more Wounds destroyed this turn', vp: 4, per: true }],
    },
    tactical: {
      when: 'End of a turn',
      scoring: [{ label: 'An enemy model with 10 or more Wounds was destroyed this turn', vp: 5 }],
    },
  },
  'Burden of Trust': {
    whenDrawn:
      'Now and at the start of each of your turns, you may set one unit of yours to guard each objective. Until your next turn, the objective counts as guarded while that unit is within range of it and you control it.',
    choice: {
      label: trk('Guarded objectives'),
      prompt: trk(
        'Tap an objective, then pick the unit that guards it. Repeat for others and finish with Done. You can reassign the guards at the start of each of your turns.',
      ),
      kind: 'guardians',
      scope: 'any',
      from: 'owner',
      by: 'owner',
      renews: 'own-turn',
    },
    tactical: {
      when: OPPONENT_TURN_END,
      max: 5,
      scoring: [{ label: 'Per objective that your army guards', vp: 2, per: true }],
    },
  },
  'Centre Ground': {
    note: 'Your own AIRCRAFT and battle-shocked units don’t count.',
    tactical: {
      when: 'End of your turn',
      scoring: [
        {
          label:
            'A unit of yours is within 3" of the centre of the battlefield, and no enemy unit is within 3" of it',
          vp: 3,
        },
        {
          label:
            'A unit of yours is within 3" of the centre of the battlefield, and no enemy unit is within 6" of it',
          vp: 5,
        },
      ],
    },
  },
  Cleanse: {
    whenDrawn:
      'While your Plunder is active, you may shuffle this card back into your deck after drawing another.',
    action:
      'CLEANSE (Objective Action). STARTS: Your Shooting phase. UNITS: One unit of yours within range of an objective other than your home objective. USE LIMIT: Unlimited, but units that start it in the same phase must each be within range of a different objective. COMPLETES: End of your turn, if the unit controls that objective. EFFECT: Your army cleanses that objective.',
    swap: { condition: trk('Your Plunder mission is active. Swap this card?'), ifCardActive: 'Plunder' },
    tactical: {
      when: 'End of your turn',
      scoring: [
        { label: 'Your army cleansed one objective this turn', vp: 2 },
        { label: 'Your army cleansed two or more objectives this turn', vp: 5 },
      ],
    },
  },
  'Defend Stronghold': {
    whenDrawn:
      'During the first battle round, shuffle this card back into your Secondary Mission deck and draw a new one.',
    tactical: {
      when: "Second battle round onwards: end of your opponent's turn or the end of the fifth battle round (whichever comes first)",
      max: 5,
      additive: true,
      scoring: [
        { label: 'Your home objective is under your control', vp: 3 },
        { label: 'Your deployment zone is free of enemy units (cumulative)', vp: 2, cumulative: true },
      ],
    },
  },
  'Display of Might': {
    note: NOT_COUNTED,
    tactical: {
      when: "End of your turn, or end of your opponent's turn",
      scoring: [
        {
          label: 'End of your turn: you have more units wholly within No Man’s Land than your opponent',
          vp: 2,
          end: 'own',
        },
        {
          label:
            'End of your opponent’s turn: you have more units wholly within No Man’s Land than your opponent',
          vp: 5,
          end: 'opponent',
        },
      ],
    },
  },
  'Engage on All Fronts': {
    note: 'You have a presence in a table quarter while a unit of yours is wholly within it and more than 6" from the centre of the battlefield. AIRCRAFT and battle-shocked units don’t count.',
    fixed: {
      when: 'End of your turn',
      scoring: [
        { label: 'You have a presence in three table quarters', vp: 2 },
        { label: 'You have a presence in all four table quarters', vp: 4 },
      ],
    },
    tactical: {
      when: 'End of your turn',
      scoring: [
        { label: 'You have a presence in three table quarters', vp: 3 },
        { label: 'You have a presence in all four table quarters', vp: 5 },
      ],
    },
  },
  'Forward Position': {
    ...FIRST_ROUND_SWAP,
    tactical: {
      when: 'End of your turn',
      scoring: [
        { label: 'You control your opponent’s home objective, or every expansion objective, or both', vp: 5 },
      ],
    },
  },
  'No Prisoners': {
    tactical: {
      when: 'End of a turn',
      max: 5,
      scoring: [{ label: 'Per enemy unit destroyed this turn', vp: 2, per: true }],
    },
  },
  Outflank: {
    note: 'Opposite battlefield edges are parallel to each other. AIRCRAFT and battle-shocked units don’t count.',
    tactical: {
      when: 'End of your turn',
      scoring: [
        { label: 'A unit of yours is within 6" of a battlefield edge and outside your territory', vp: 3 },
        {
          label:
            'Units of yours are within 6" of two opposite battlefield edges, at least one of them outside your territory',
          vp: 5,
        },
      ],
    },
  },
  'Overwhelming Force': {
    tactical: {
      when: 'End of a turn',
      max: 5,
      scoring: [
        {
          label: 'Per enemy unit destroyed this turn that began the turn within range of an objective',
          vp: 3,
          per: true,
        },
      ],
    },
  },
  Plunder: {
    whenDrawn:
      'While your Cleanse is active, you may shuffle this card back into your deck after drawing another.',
    action:
      'PLUNDER (Objective Action). STARTS: Your Shooting phase. UNITS: One unit within a terrain area outside your territory. USE LIMIT: Once per turn. COMPLETES: At once. EFFECT: That terrain area is plundered.',
    swap: { condition: trk('Your Cleanse mission is active. Swap this card?'), ifCardActive: 'Cleanse' },
    tactical: {
      when: 'End of your turn',
      scoring: [{ label: 'A terrain area was plundered this turn', vp: 5 }],
    },
  },
  'Secure No Man’s Land': {
    tactical: {
      when: 'End of your turn',
      scoring: [
        {
          label: 'You control two or more objectives in No Man’s Land, your home objective not counted',
          vp: 5,
        },
      ],
    },
  },
}

export const SECONDARY_COUNT = Object.keys(SECONDARY_INFO).length
