import { createContext, type ReactNode, use, useLayoutEffect, useState } from 'react'
import { onTextsChanged, tg } from '@/i18n/content'

type Translate = typeof tg

const GameTextContext = createContext<Translate>(tg)

/** Translates names and texts of the game whose pages are around: `tg`, unless it has its own. */
export const useGameText = () => use(GameTextContext)

/** Rules that are on the screen in English, for want of a network, are drawn anew once they can be translated. */
export function GameTexts({ by: translate, children }: { by: Translate; children: ReactNode }) {
  const [present, setPresent] = useState(() => translate)
  useLayoutEffect(
    () => onTextsChanged(() => setPresent(() => (text: string) => translate(text))),
    [translate],
  )
  return <GameTextContext value={present}>{children}</GameTextContext>
}
