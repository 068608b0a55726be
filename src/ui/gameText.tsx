import { createContext, type ReactNode, use, useLayoutEffect, useState } from 'react'
import { onTextsChanged, tg } from '@/i18n/content'

type Translate = typeof tg

const GameTextContext = createContext<Translate>(tg)

/**
 * Translates names and texts of the game that the surrounding pages belong to: `tg`, unless the game has its own
 * function.
 */
export const useGameText = () => use(GameTextContext)

/**
 * Provides the function for `useGameText`. Rules that are shown in English, for lack of a network, re-render once they
 * can be translated.
 */
export function GameTextProvider({ by: translate, children }: { by: Translate; children: ReactNode }) {
  const [present, setPresent] = useState(() => translate)
  useLayoutEffect(
    () => onTextsChanged(() => setPresent(() => (text: string) => translate(text))),
    [translate],
  )
  return <GameTextContext value={present}>{children}</GameTextContext>
}
