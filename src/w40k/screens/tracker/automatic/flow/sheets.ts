import type { Side } from '@/battle/sides'

/** When points of the primary mission are scored. `all` stands for the whole round. */
export type PrimaryScoringMoment = 'command' | 'turn' | 'endgame' | 'all'

/**
 * The sheets of the automatic tracker, of which one at a time is open. trackerSheets.tsx has the component for each
 * `kind`.
 */
export type TrackerSheet =
  /** `due` is the id of the score that the tracker asks for. Absent if the player opened the sheet. */
  | {
      kind: 'primary'
      side: Side
      round: number
      window: PrimaryScoringMoment
      adjust?: boolean
      due?: string
    }
  | { kind: 'card'; side: Side; name: string; round: number; due?: string }
  | { kind: 'fixedPick' }
  | { kind: 'missedStratagem' }
  /** Asks for the cards drawn at the table. Cards of an `earlierRound` can only be entered, not drawn by the app. */
  | { kind: 'draw'; side: Side; earlierRound?: number }
  | { kind: 'newOrders' }
  /** Shows the card drawn with New Orders. */
  | { kind: 'drawn'; side: Side; name: string }
  | { kind: 'cardChoice'; side: Side; name: string }
  | { kind: 'whenDrawn'; side: Side; name: string }
  | { kind: 'swap'; side: Side; name: string; choosing?: boolean }
  | { kind: 'armyChoice'; rule: string; side: Side; owner?: string; required?: boolean }
  | { kind: 'reminders' }
  | { kind: 'link' }

export type TrackerSheetOf<Kind extends TrackerSheet['kind']> = Extract<TrackerSheet, { kind: Kind }>
