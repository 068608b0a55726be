import { useRouter } from 'expo-router'
import { tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'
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
  const router = useRouter()
  const leave = () => {
    hh3Battle.end()
    if (router.canGoBack()) router.back()
    else router.replace('/hh3')
  }
  return { stopWatching: leave, askToAbandon: () => askToGiveUp(leave) }
}
