import { createContext, type ReactNode, use } from 'react'
import type { Side } from '@/battle/sides'
import { type SheetController, useSheetController } from '@/ui/sheetController'

/** The sheets of the manual tracker, on which a side's points and cards are entered. */
export type ScoringSheet = { side: Side } & (
  | { kind: 'primary' | 'freePoints' }
  /** `id`: id of the card's row. */
  | { kind: 'card'; id: string }
  | { kind: 'addCard'; drawnIn: number }
)

const SheetsContext = createContext<SheetController<ScoringSheet> | null>(null)

/** Keeps track of the open sheet. Only the component that shows it re-renders. */
export const ScoringSheetsProvider = ({ children }: { children: ReactNode }) => (
  <SheetsContext value={useSheetController<ScoringSheet>()}>{children}</SheetsContext>
)

export function useScoringSheets(): SheetController<ScoringSheet> {
  const sheets = use(SheetsContext)
  if (!sheets) throw new Error('useScoringSheets must be used within a ScoringSheetsProvider')
  return sheets
}
