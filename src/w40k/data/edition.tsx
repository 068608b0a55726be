import { createContext, type ReactNode, useContext, useMemo, useState } from 'react'
import { tr, trk, trn } from '@/i18n/tr'
import { EDITION_NAMES } from '@/prefs/editions'
import { gameSystem, lastSystem, offeredSystem } from '@/prefs/gameSystems'
import { EditionSwitchContext } from '@/ui/home/editionSwitch'
import { PRESENT_EDITION } from '@/w40k/data/editionIds'
import type { EditionId } from '@/w40k/data/records'

/** Labels of the buttons that switch to an edition. */
export const GO_TO_EDITION_LABELS: Readonly<Record<EditionId, string>> = {
  '11e': trk('Back to 11th Edition'),
  '10e': trk('Go to 10th Edition'),
}

/** Tells players without lists in the current edition where their lists are. */
export const listsInOtherEditionText = ({ edition, count }: { edition: EditionId; count: number }): string =>
  trn(count, 'Your {n} list is in {edition}.', 'Your {n} lists are in {edition}.', {
    edition: tr(EDITION_NAMES[edition]),
  })

interface EditionChoice {
  edition: EditionId
  setEdition: (edition: EditionId) => void
}

const EditionContext = createContext<EditionChoice | null>(null)

/**
 * Provides the edition that the 40k tabs show. It isn't stored: the app starts with the edition of the game system used
 * last.
 */
export function EditionProvider({ children }: { children?: ReactNode }) {
  const [edition, setEdition] = useState(
    () => gameSystem(offeredSystem(lastSystem())).edition ?? PRESENT_EDITION,
  )
  const choice = useMemo(() => ({ edition, setEdition }), [edition])
  return (
    <EditionContext value={choice}>
      <EditionSwitchContext value={setEdition}>{children}</EditionSwitchContext>
    </EditionContext>
  )
}

export function useEdition(): EditionChoice {
  const choice = useContext(EditionContext)
  if (!choice) throw new Error('useEdition must be used within an EditionProvider')
  return choice
}

export const useEditionId = (): EditionId => useContext(EditionContext)?.edition ?? PRESENT_EDITION
