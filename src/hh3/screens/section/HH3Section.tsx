import type { ReactNode } from 'react'
import { RulesKeywordsProvider } from '@/datasheets/rulesKeywords'
import { tgHeresy } from '@/i18n/content'
import { whenIdle } from '@/platform/idle'
import { ThemeScope } from '@/theme/ThemeProvider'
import { GameTextProvider } from '@/ui/gameText'
import { usePageEffect } from '@/ui/pageOpening'
import { hh3Battle } from '../../battle/useHH3Battle'
import { getHH3, useHH3Swap } from '../../data/pack'
import { hh3KeywordSource, prepareKeywords } from '../../datasheets/keywordSource'
import { useHH3Rosters } from '../../lists/useHH3Rosters'
import { useHH3Theme } from '../useHH3Theme'

/** Wraps all pages of the section: provides the colours of the active force, and the game's own names and keywords. */
export function HH3Section({ children }: { children: ReactNode }) {
  const legion = useHH3Rosters(({ active }) => active?.legion)
  useHH3Swap()
  // The phone is only in the battle's room while this section is open, since other games have their own channels. The
  // battle itself stays on the device.
  usePageEffect(() => {
    hh3Battle.open()
    return hh3Battle.rest
  }, [])
  const data = getHH3()
  usePageEffect(() => data && whenIdle(() => prepareKeywords(data)), [data])
  return (
    <ThemeScope theme={useHH3Theme(legion)}>
      <GameTextProvider by={tgHeresy}>
        <RulesKeywordsProvider value={hh3KeywordSource(data)}>{children}</RulesKeywordsProvider>
      </GameTextProvider>
    </ThemeScope>
  )
}

/** Tells the tab bar whether there is a force. */
export const HH3HasForce = ({ children }: { children: (hasForce: boolean) => ReactNode }) =>
  children(useHH3Rosters(({ active }) => active !== undefined))
