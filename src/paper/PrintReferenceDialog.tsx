/*
 * Offers the page layouts as rows, and starts an export as soon as one is pressed. The press
 * doesn't print straight away: it schedules the job and asks the owner to close the dialog, whose
 * dismissal then flushes the job. The colour switch is the only choice kept here, and it is read
 * at the moment of the press, so it has to be set before a layout is chosen.
 */
import { type ReactNode, useState } from 'react'
import { ScrollView } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { tr } from '@/i18n/tr'
import { themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { choiceListStyle } from '@/ui/ChoiceRow'
import { Dialog } from '@/ui/Dialog'
import { ShareRow } from '@/ui/ShareRow'
import { SheetHeader } from '@/ui/SheetHeader'
import { SwitchRow } from '@/ui/SwitchRow'
import { showExportError } from '@/ui/tryShare'
import { usePresentAfterModal } from '@/ui/usePresentAfterModal'
import { REFERENCE_LAYOUTS, type ReferenceOptions } from './referenceLayouts'

/**
 * What the dialog itself decides. Everything else in `ReferenceOptions`, such as the accent
 * colours, has to be added by whoever handles `onPrint`.
 */
export type ReferenceChoices = Pick<ReferenceOptions, 'player' | 'themed' | 'layout'>

interface PrintReferenceDialogProps {
  visible: boolean
  onClose: () => void
  /** Called once the dialog has closed, since printing opens a system sheet. */
  onPrint: (choices: ReferenceChoices) => Promise<void>
  /** Further choices that the game adds. */
  children?: ReactNode
}

/** Prints a battle reference in a layout of the player's choice. */
export function PrintReferenceDialog({ visible, onClose, onPrint, children }: PrintReferenceDialogProps) {
  // Turns a null name into undefined, as `player` is an optional field that doesn't accept null.
  const player = useAuth().profile?.displayName ?? undefined
  const { schedule, flush } = usePresentAfterModal()
  const [themed, setThemed] = useState(false)
  const print = (layout: ReferenceChoices['layout']) => {
    schedule(() => {
      onPrint({ player, themed, layout }).catch((error) =>
        showExportError(tr('Couldn’t Build The Reference'), error),
      )
    })
    // Comes after `schedule`, so that the job is already waiting when the dismissal calls `flush`.
    onClose()
  }
  return (
    <Dialog visible={visible} onClose={onClose} onDismiss={flush} testID="reference-sheet">
      <SheetHeader eyebrow={tr('EXPORT · REFERENCE')} title={tr('Battle Reference')} />
      <ScrollView style={styles.rows} contentContainerStyle={choiceListStyle}>
        {REFERENCE_LAYOUTS.map(({ id, label, hint }) => (
          <ShareRow key={id} label={tr(label)} hint={tr(hint)} onPress={() => print(id)} />
        ))}
      </ScrollView>
      <SwitchRow
        icon="palette"
        title={tr('Colour')}
        caption={themed ? tr('Printing in colour') : tr('Printing black on white')}
        value={themed}
        onChange={setThemed}
      />
      {children}
      <AccentButton fullWidth variant="outline" title={tr('Cancel')} onPress={onClose} />
    </Dialog>
  )
}

const styles = themedSheet(() => ({ rows: { flexShrink: 1, flexGrow: 0 } }))
