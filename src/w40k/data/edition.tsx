import { createContext, type ReactNode, useContext, useMemo, useState } from 'react'
import type { EditionId } from '@/w40k/data/records'

interface EditionChoice {
  edition: EditionId
  setEdition: (edition: EditionId) => void
}

const EditionContext = createContext<EditionChoice | null>(null)

/** Holds which edition the 40k tabs show. The choice is not stored: the last game system is. */
export function EditionProvider({ children }: { children?: ReactNode }) {
  const [edition, setEdition] = useState<EditionId>('11e')
  const choice = useMemo(() => ({ edition, setEdition }), [edition])
  return <EditionContext value={choice}>{children}</EditionContext>
}

export function useEdition(): EditionChoice {
  const choice = useContext(EditionContext)
  if (!choice) throw new Error('useEdition must be used within an EditionProvider')
  return choice
}

export const useEditionId = (): EditionId => useContext(EditionContext)?.edition ?? '11e'
