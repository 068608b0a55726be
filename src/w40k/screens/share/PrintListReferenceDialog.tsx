/*
 * Adds a switch for combining identical units to the general print dialog and passes the result to
 * the PDF export. While the dialog is visible, the units' datasheets are worked out in idle time;
 * hidden, it prepares nothing.
 */
import { useState } from 'react'
import { tr } from '@/i18n/tr'
import { PrintReferenceDialog as Dialog } from '@/paper/PrintReferenceDialog'
import { eachWhenIdle } from '@/platform/idle'
import { usePageEffect } from '@/ui/pageOpening'
import { SwitchRow } from '@/ui/SwitchRow'
import { unitViewInList } from '@/w40k/datasheets/derived/unitViewInList'
import type { Roster } from '@/w40k/lists/records'
import { shareReferencePdf } from '@/w40k/sharing/paper/sharePdf'

interface PrintListReferenceDialogProps {
  roster: Roster
  visible: boolean
  onClose: () => void
}

/** Prints the battle reference of a list. */
export function PrintListReferenceDialog({ roster, visible, onClose }: PrintListReferenceDialogProps) {
  // Lives outside the dialog's own choices and is merged in last when printing, so this value wins
  // over a choice of the same name. The caption always describes the current setting, not what a
  // tap would do.
  const [sameOnce, setSameOnce] = useState(false)
  // Prepare the units' datasheets, the slowest part of printing, while the player chooses the options.
  usePageEffect(
    () => (visible ? eachWhenIdle(roster.units, (unit) => unitViewInList(roster, unit)) : undefined),
    [visible, roster],
  )
  return (
    <Dialog
      visible={visible}
      onClose={onClose}
      onPrint={(choices) => shareReferencePdf(roster, { ...choices, sameOnce })}
    >
      <SwitchRow
        icon="copy"
        title={tr('Combine Identical Units')}
        caption={sameOnce ? tr('Identical units printed once') : tr('Each unit printed on its own')}
        value={sameOnce}
        onChange={setSameOnce}
      />
    </Dialog>
  )
}
