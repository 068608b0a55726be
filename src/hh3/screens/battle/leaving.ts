import { tgHeresy } from '@/i18n/content'
import { joinWithColon, tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'
import { useGoBack } from '@/ui/ScreenHeader'
import type { HH3BattleSession } from '../../battle/records'
import { endEarly } from '../../battle/session'
import { hh3Battle } from '../../battle/useHH3Battle'
import { advanceOrAskToScore } from './TurnSection'
import type { RoundView } from './view'

const notSaved = () => tr('This game will not be saved to your Battle Log.')

/** Asks before a battle that hasn't been recorded is discarded. */
const askToGiveUp = (onYes: () => void, message = notSaved()): void =>
  confirm({
    title: tr('Abandon Battle?'),
    message,
    buttons: [
      { text: tr('Cancel'), style: 'cancel' },
      { text: tr('Abandon'), style: 'destructive', onPress: onYes },
    ],
  })

/** Asks before another battle replaces this one, and says which of the two is discarded. */
export function askToReplaceBattle({ linkedRosters }: HH3BattleSession, onYes: () => void): void {
  const names = linkedRosters?.map(({ name }) => tgHeresy(name))
  const v = names && tr('{mine} vs {theirs}', { mine: names[0], theirs: names[1] })
  askToGiveUp(onYes, v && tr('The earlier battle, {v}, will not be saved to your Battle Log.', { v }))
}

/** Asks how to end a battle that isn't over: it can be recorded as it stands. */
function askHowItEnds(view: Pick<RoundView, 'data' | 'forces' | 'page'>, abandon: () => void): void {
  const [end, giveUp] = [tr('End Battle'), tr('Abandon')]
  const verdict = tr('The verdict comes next. Record the game there to keep it in your Battle Log.')
  confirm({
    title: tr('How does this game end?'),
    message: `${joinWithColon(end, verdict)}\n${joinWithColon(giveUp, notSaved())}`,
    buttons: [
      { text: tr('Keep Playing'), style: 'cancel' },
      {
        text: end,
        onPress() {
          // Scroll to the top, where the verdict is shown.
          view.page.current?.scrollTo({ y: 0, animated: false })
          advanceOrAskToScore(view, endEarly, end)
        },
      },
      { text: giveUp, style: 'destructive', onPress: abandon },
    ],
  })
}

/** Functions that leave or end a battle that hasn't been recorded yet. */
export function useLeaveBattle() {
  const goBack = useGoBack()
  const leave = () => {
    goBack()
    hh3Battle.end()
  }
  return {
    stopWatching: leave,
    askToAbandon: () => askToGiveUp(leave),
    askToEnd: (view: Parameters<typeof askHowItEnds>[0]) => askHowItEnds(view, leave),
  }
}
