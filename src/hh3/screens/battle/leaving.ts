import { paired, tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'
import { useGoBack } from '@/ui/ScreenHeader'
import { endEarly } from '../../battle/session'
import { hh3Battle } from '../../battle/useHH3Battle'
import { leadOn } from './TurnSection'
import type { RoundView } from './view'

const notSaved = () => tr('This game will not be saved to your Battle Log.')

/** Asks before a battle goes that nobody has recorded. */
export const askToGiveUp = (onYes: () => void): void =>
  confirm({
    title: tr('Abandon Battle?'),
    message: notSaved(),
    buttons: [
      { text: tr('Cancel'), style: 'cancel' },
      { text: tr('Abandon'), style: 'destructive', onPress: onYes },
    ],
  })

/** Asks how a battle ends that isn't over: it can be recorded as it stands. */
function askHowItEnds(view: Pick<RoundView, 'data' | 'forces' | 'page'>, abandon: () => void): void {
  const [end, giveUp] = [tr('End Battle'), tr('Abandon')]
  const saved = tr('The game will be saved to your Battle Log with the current scores.')
  confirm({
    title: tr('How does this game end?'),
    message: `${paired(end, saved)}\n${paired(giveUp, notSaved())}`,
    buttons: [
      { text: tr('Keep Playing'), style: 'cancel' },
      {
        text: end,
        onPress() {
          // The verdict stands there.
          view.page.current?.scrollTo({ y: 0, animated: false })
          leadOn(view, endEarly, end)
        },
      },
      { text: giveUp, style: 'destructive', onPress: abandon },
    ],
  })
}

/** The ways out of the tracker before a battle is recorded. */
export function useLeave() {
  const goBack = useGoBack()
  const leave = () => {
    hh3Battle.end()
    goBack()
  }
  return {
    stopWatching: leave,
    askToAbandon: () => askToGiveUp(leave),
    askToEnd: (view: Parameters<typeof askHowItEnds>[0]) => askHowItEnds(view, leave),
  }
}
