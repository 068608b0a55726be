import { useAuth } from '@/account/AuthProvider'
import { tr } from '@/i18n/tr'
import { ANON } from '@/sync/signedOut'
import { Palette } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { useGoBack } from '@/ui/ScreenHeader'
import { shareMessage } from '@/ui/shareMessage'

interface ItemActionsProps {
  name: string
  /** Name of the game, shown above the question before deleting. */
  eyebrow: string
  shareLabel: string
  /** Returns the text to share. */
  text: () => string
  deleteLabel: string
  /** Tells what is lost by deleting: on this device alone, or in the account too. */
  losses: { here: string; everywhere: string }
  /** Whether deleting also ends an unfinished battle. */
  isInBattle: () => boolean
  onDelete: () => void
}

/** Buttons for sharing and deleting, at the foot of the page of a roster or gang. */
export function RosterOrGangActions(props: ItemActionsProps) {
  const { name, eyebrow, shareLabel, text, deleteLabel, losses, isInBattle, onDelete } = props
  const { identity } = useAuth()
  const goBack = useGoBack()
  const ask = () => {
    const message = identity && identity !== ANON ? losses.everywhere : losses.here
    confirm({
      eyebrow,
      title: tr('Delete {name}?', { name }),
      message: isInBattle() ? `${message} ${tr('Its unfinished battle is deleted too.')}` : message,
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        {
          text: tr('Delete'),
          style: 'destructive',
          onPress() {
            goBack()
            onDelete()
          },
        },
      ],
    })
  }
  return (
    <>
      <AccentButton
        fullWidth
        variant="outline"
        title={shareLabel}
        onPress={() => void shareMessage(text()).catch(() => {})}
      />
      <AccentButton
        fullWidth
        variant="outline"
        accentColor={Palette.danger}
        title={deleteLabel}
        onPress={ask}
      />
    </>
  )
}
