import { tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'

/** Asks before deleting a battle from the log. */
export const askToDelete = (
  onYes: () => void,
  message: string = tr('This battle report will be removed.'),
): void =>
  confirm({
    title: tr('Delete Battle?'),
    message,
    buttons: [
      { text: tr('Cancel'), style: 'cancel' },
      { text: tr('Delete'), style: 'destructive', onPress: onYes },
    ],
  })
