import { tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'

/** Asks the player to confirm a removal. `message` says what else it changes. */
export const askToRemove = (name: string, onYes: () => void, message?: string): void =>
  confirm({
    eyebrow: tr('NECROMUNDA'),
    title: tr('Remove {name}?', { name }),
    message,
    buttons: [
      { text: tr('Cancel'), style: 'cancel' },
      { text: tr('Remove'), style: 'destructive', onPress: onYes },
    ],
  })
