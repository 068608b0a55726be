import { useState } from 'react'
import { ScrollView } from 'react-native'
import { memoize } from '@/basics/memoize'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { PrintReferenceDialog } from '@/paper/PrintReferenceDialog'
import { canPrint } from '@/platform/printing'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Dialog } from '@/ui/Dialog'
import { QrPicture } from '@/ui/QrPicture'
import { SheetHeader } from '@/ui/SheetHeader'
import { shareMessage } from '@/ui/shareMessage'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { showExportError, tryShare } from '@/ui/tryShare'
import { shareHH3ReferencePdf } from '../../battle/reference/battleReference'
import type { HH3Data } from '../../data/records'
import type { HH3Roster } from '../../lists/records'
import { hh3RosterToText } from '../../sharing/listText'
import { encodeHH3Share, HH3_SHARE_MAX } from '../../sharing/shareCode'

interface ForceExportsProps {
  data: HH3Data
  force: HH3Roster
}

/** The ways to export a force. */
export function ForceExports({ data, force }: ForceExportsProps) {
  // Whether the print dialog is open. It stays mounted to remember the choice of colour.
  const [isPrinting, setPrinting] = useState(false)
  const shareText = () =>
    void tryShare(
      () => shareMessage(hh3RosterToText(data, force)),
      (error) => showExportError(tr('Export Failed'), error),
    )
  return (
    <>
      <AccentButton fullWidth variant="outline" title={tr('Export List')} onPress={shareText} />
      {canPrint() && (
        <AccentButton
          fullWidth
          variant="outline"
          title={tr('Battle Reference')}
          onPress={() => setPrinting(true)}
        />
      )}
      <ForceCode force={force} title={tr('Quorvel QR code')} />
      <PrintReferenceDialog
        visible={isPrinting}
        onClose={() => setPrinting(false)}
        onPrint={(choices) => shareHH3ReferencePdf(data, force, choices)}
      />
    </>
  )
}

/** The button that shows the code with which another phone imports the force. */
export function ForceCode({ force, title }: { force: HH3Roster; title: string }) {
  const code = useSheetController<'code'>()
  return (
    <>
      <AccentButton fullWidth variant="outline" title={title} {...code.way('code')} />
      <SheetHost of={code}>
        {(_, isOpen) => (
          <Dialog visible={isOpen} onClose={code.close} testID="qr-sheet">
            <SheetHeader eyebrow={tr('EXPORT · QR')} title={tr('Share Force')} />
            <CodeOfForce force={force} />
            <AccentButton fullWidth variant="outline" title={tr('Done')} onPress={code.close} />
          </Dialog>
        )}
      </SheetHost>
    </>
  )
}

/** Computed once for each version of a force. */
const codeOf = memoize(encodeHH3Share)

function CodeOfForce({ force }: { force: HH3Roster }) {
  const code = codeOf(force)
  return (
    <ScrollView style={styles.scroll} contentContainerStyle={styles.content}>
      {code.length <= HH3_SHARE_MAX ? (
        <QrPicture
          value={code}
          name={tg(force.name)}
          hint={tr(
            'Another Quorvel player scans this (here or from a shared image), or pastes the code, to import the whole force.',
          )}
          fileName={`quorvel-${force.id}.png`}
        />
      ) : (
        <Text tone="secondary">
          {tr(
            'This force is too large for one QR code. Share the text export instead: it imports the same way.',
          )}
        </Text>
      )}
      <AccentButton
        fullWidth
        variant="outline"
        title={tr('Share Code')}
        onPress={() => void shareMessage(code).catch(() => {})}
      />
    </ScrollView>
  )
}

const styles = themedSheet(() => ({
  // Leaves room for the button's glow, which the scroll view would cut off.
  scroll: { flexShrink: 1, flexGrow: 0, margin: -Spacing.three, marginBottom: 0 },
  content: { gap: Spacing.three, padding: Spacing.three, paddingBottom: 0 },
}))
