import { createContext, type ReactNode, use, useState } from 'react'
import type { Side } from '@/battle/sides'

/** What can lie over the manual tracker: where a side's points and cards are entered. */
export type ScoringSheet = { side: Side } & (
  | { kind: 'primary' | 'freePoints' }
  /** `id`: of the card's row. */
  | { kind: 'card'; id: string }
  | { kind: 'addCard'; drawnIn: number }
)

type OpenSheet = (sheet: ScoringSheet | undefined) => void

const SheetContext = createContext<ScoringSheet | undefined>(undefined)
const OpenContext = createContext<OpenSheet>(() => {})

/** Keeps which sheet is open. Only who draws it is drawn anew. */
export function SheetKeeper({ children }: { children: ReactNode }) {
  const [sheet, open] = useState<ScoringSheet>()
  return (
    <OpenContext value={open}>
      <SheetContext value={sheet}>{children}</SheetContext>
    </OpenContext>
  )
}

export const useSheet = () => use(SheetContext)
/** Opens a sheet; without one, closes what is open. */
export const useOpenSheet = () => use(OpenContext)
