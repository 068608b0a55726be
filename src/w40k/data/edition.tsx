import { createContext, type ReactNode, useContext, useMemo, useState } from 'react'
import { gameSystem, lastSystem, offeredSystem } from '@/prefs/gameSystems'
import { EditionSwitch } from '@/ui/home/editionSwitch'
import type { EditionId } from '@/w40k/data/records'

interface EditionChoice {
  edition: EditionId
  setEdition: (edition: EditionId) => void
}

/** The edition that the tabs show while no other is chosen. */
const AT_START: EditionId = '11e'

const EditionContext = createContext<EditionChoice | null>(null)

/** Holds which edition the 40k tabs show. The choice is not stored: the last game system is. */
export function EditionProvider({ children }: { children?: ReactNode }) {
  const [edition, setEdition] = useState(() => gameSystem(offeredSystem(lastSystem())).edition ?? AT_START)
  const choice = useMemo(() => ({ edition, setEdition }), [edition])
  return (
    <EditionContext value={choice}>
      <EditionSwitch value={setEdition}>{children}</EditionSwitch>
    </EditionContext>
  )
}

export function useEdition(): EditionChoice {
  const choice = useContext(EditionContext)
  if (!choice) throw new Error('useEdition must be used within an EditionProvider')
  return choice
}

export const useEditionId = (): EditionId => useContext(EditionContext)?.edition ?? AT_START
