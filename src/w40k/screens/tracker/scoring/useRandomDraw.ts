/*
 * Connects the engine's random draw to the screen: the returned function draws for the given side,
 * closes the scoring sheets and then shows the card's tactical text in a dialog with a single
 * button.
 */
import type { Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { secondaryCardLines } from '@/w40k/battle/rules/cards/secondaryHand'
import type { TrackerView } from '../view'
import { cardEyebrow } from './AddCardSheet'
import { useScoringSheets } from './ScoringSheetsProvider'

/** Returns a function that draws a card at random and shows its text. */
export function useRandomDraw(side: Side, view: TrackerView) {
  const { close } = useScoringSheets()
  const draw = useBattleEngine((engine) => engine.drawRandomSecondary)
  return () => {
    const name = draw(side)
    // If the engine returns no card, the open sheet stays as it is and no dialog appears.
    if (name === null) return
    close()
    confirm({
      eyebrow: cardEyebrow(side, view, tr('CARD DRAWN')),
      title: tg(name),
      message: secondaryCardLines(name, 'tactical').join('\n'),
      buttons: [{ text: tr('OK'), style: 'cancel' }],
    })
  }
}
