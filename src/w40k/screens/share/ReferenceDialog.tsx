/*
 * Offers the layouts of the battle reference and prints the one tapped, using the two settings
 * chosen below them. Tapping a layout queues the export and closes the dialog; the export runs
 * once the dialog reports its dismissal. Datasheets are prepared in idle time while the dialog is
 * open.
 */
import { useEffect, useState } from 'react'
import { ScrollView } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { tr } from '@/i18n/tr'
import { REFERENCE_LAYOUTS, type ReferenceLayoutId } from '@/paper/referenceLayouts'
import { eachWhenIdle } from '@/platform/idle'
import { themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { choiceListStyle } from '@/ui/ChoiceRow'
import { Dialog } from '@/ui/Dialog'
import { SheetHeader } from '@/ui/SheetHeader'
import { usePresentAfterModal } from '@/ui/usePresentAfterModal'
import { viewInList } from '@/w40k/datasheets/derived/viewInList'
import type { Roster } from '@/w40k/lists/records'
import { shareReferencePdf } from '@/w40k/sharing/paper/sharePdf'
import { tellFailure } from './handOver'
import { ShareRow } from './ShareRow'

interface ReferenceDialogProps {
  roster: Roster
  visible: boolean
  onClose: () => void
}

/** Prints the battle reference in a layout of the player's choice. */
export function ReferenceDialog({ roster, visible, onClose }: ReferenceDialogProps) {
  // Turns a null name into undefined, so the export sees a single form of "no name".
  const player = useAuth().profile?.displayName ?? undefined
  // Tasks given to schedule wait until flush, which the dialog calls through onDismiss.
  const { schedule, flush } = usePresentAfterModal()
  // Both settings are toggled by buttons whose titles name the current state: 'Printing black on
  // white' means that a tap switches to colour.
  const [themed, setThemed] = useState(false)
  const [sameOnce, setSameOnce] = useState(false)
  // The longest part of the work is done while the player chooses.
  useEffect(
    () => (visible ? eachWhenIdle(roster.units, (unit) => viewInList(roster, unit)) : undefined),
    [visible, roster],
  )
  // The settings are read from the render in which the layout was tapped, so closing the dialog
  // can't change them. A failed export is reported from its own catch, as nothing awaits it here.
  const print = (layout: ReferenceLayoutId) => {
    schedule(() => {
      shareReferencePdf(roster, { player, themed, layout, sameOnce }).catch((error) =>
        tellFailure(tr('Couldn’t Build The Reference'), error),
      )
    })
    // Comes after scheduling, so the task is already queued when the dismissal triggers flush.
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
      <AccentButton
        fullWidth
        variant="outline"
        title={themed ? tr('Printing in colour') : tr('Printing black on white')}
        onPress={() => setThemed(!themed)}
      />
      <AccentButton
        fullWidth
        variant="outline"
        title={sameOnce ? tr('Identical units printed once') : tr('Each unit printed on its own')}
        onPress={() => setSameOnce(!sameOnce)}
      />
      <AccentButton fullWidth variant="outline" title={tr('Cancel')} onPress={onClose} />
    </Dialog>
  )
}

/**
 * The rows shrink and scroll when space is short but don't grow, which keeps the buttons below
 * them in view.
 */
const styles = themedSheet(() => ({ rows: { flexShrink: 1, flexGrow: 0 } }))
