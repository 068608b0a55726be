/*
 * Lists what is wrong with a list and lets the player leave anyway, keep editing or go to the unit
 * at fault. It only reports the choice: the parent closes the dialog and moves on.
 */
import { ScrollView, View } from 'react-native'
import { tr, trn } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Dialog } from '@/ui/Dialog'
import { SheetHeader } from '@/ui/SheetHeader'
import type { ValidationIssue } from '@/w40k/lists/records'
import { IssueRow, withoutRepeatedExplanations } from './IssueRow'

interface LeavePromptProps {
  visible: boolean
  /**
   * The title counts them. Their order matters, because a shared explanation is dropped only
   * between neighbours. Id and message together form the row key, so that pair must be unique.
   */
  blockers: readonly ValidationIssue[]
  /**
   * Runs for "Keep editing" as well as when the dialog is dismissed.
   */
  onClose: () => void
  onLeave: () => void
  onUnit: (uid: string) => void
}

/** Shows the list's errors to a player who is about to leave it. */
export function LeavePrompt({ visible, blockers, onClose, onLeave, onUnit }: LeavePromptProps) {
  return (
    <Dialog visible={visible} onClose={onClose}>
      <SheetHeader
        danger
        eyebrow={tr('LIST CHECK')}
        title={trn(blockers.length, '{n} Thing To Fix', '{n} Things To Fix')}
        caption={tr(
          'This list can’t be played as it stands. You can leave and come back to it. Nothing is lost.',
        )}
      />
      <ScrollView style={styles.list} contentContainerStyle={styles.issues}>
        {withoutRepeatedExplanations(blockers).map((issue) => (
          <IssueRow key={`${issue.id} ${issue.message}`} issue={issue} onUnit={onUnit} />
        ))}
      </ScrollView>
      <View style={styles.buttons}>
        <AccentButton fullWidth variant="outline" title={tr('Leave anyway')} onPress={onLeave} />
        <AccentButton fullWidth title={tr('Keep editing')} onPress={onClose} />
      </View>
    </Dialog>
  )
}

/**
 * The issues scroll beyond a height of 260, so a long list doesn't push the buttons away.
 */
const styles = themedSheet(() => ({
  list: { maxHeight: 260, flexGrow: 0 },
  issues: { gap: Spacing.three, paddingVertical: Spacing.two },
  buttons: { gap: Spacing.two },
}))
