import { tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'
import { useGoBack } from '@/ui/ScreenHeader'
import { hh3Battle } from '../../battle/useHH3Battle'

/** Asks before a battle goes that nobody has recorded. */
export const askToGiveUp = (onYes: () => void): void =>
  confirm({
    title: tr('Abandon Battle?'),
    message: tr('This game will not be saved to your Battle Log.'),
    buttons: [
      { text: tr('Cancel'), style: 'cancel' },
      { text: tr('Abandon'), style: 'destructive', onPress: onYes },
    ],
  })

/** The ways out of the tracker that leave no record. */
export function useLeave() {
  const goBack = useGoBack()
  const leave = () => {
    hh3Battle.end()
    goBack()
  }
  return { stopWatching: leave, askToAbandon: () => askToGiveUp(leave) }
}
