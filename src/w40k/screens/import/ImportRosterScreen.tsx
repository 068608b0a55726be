/*
 * Takes a list from pasted text, a QR code or a file to a finished roster. The inputs all go
 * through useListImport, whose reading holds either a preview or possibly a message to show. A
 * preview is built into a roster at once, so that ImportPreview can show points before anything is
 * created. On creation, what is still open goes to FinishSheet first, and both ways end in finish.
 */
import { useMemo, useRef, useState } from 'react'
import type { ScrollView } from 'react-native'
import { tr } from '@/i18n/tr'
import { mayUseCamera } from '@/platform/qrCamera'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { Notice } from '@/ui/Notice'
import { PasteField } from '@/ui/PasteField'
import { QrScanner } from '@/ui/QrScanner'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import type { Roster } from '@/w40k/lists/records'
import { buildImportedRoster } from '@/w40k/sharing/import/importedRoster'
import { FinishSheet } from './FinishSheet'
import { dispositionsToChoose, unitsToAttach, withForcedAttachments } from './finishing'
import { ImportPreview } from './ImportPreview'
import { useListImport } from './useListImport'

/** Imports a list that was pasted, linked, scanned or picked as a file. */
export function ImportRosterScreen() {
  const { text, setText, reading, isReading, tell, dropProblem, scanned, pick, finish } = useListImport()
  const { accent } = useFactionTheme().faction
  const [scanning, setScanning] = useState(false)
  // The sheet carries the roster to be finished, so opening it and handing over the list are one
  // step.
  const unfinished = useSheetController<Roster>()
  const scroll = useRef<ScrollView>(null)
  // Undefined for any other kind of reading, which also removes the preview from the page.
  const shown = reading.kind === 'preview' ? reading : undefined
  // Built again only when there is a new reading, not when the scanner or the sheet opens. It can
  // be undefined even with a preview, which create has to handle.
  const built = useMemo(() => shown && buildImportedRoster(shown.army), [shown])

  const scan = async () => {
    // Clears an earlier problem first, so that an old message doesn't remain while the scanner is
    // open.
    dropProblem()
    // A failed permission request counts as a refusal, so both end in the same message instead of
    // an unhandled rejection.
    if (await mayUseCamera().catch(() => false)) setScanning(true)
    else tell(tr('Camera access is needed to scan a QR code.'))
  }
  const create = () => {
    if (!shown || !built) return tell(tr('Couldn’t match the faction, so the list can’t be imported.'))
    // Comes before the open questions are counted, so they are judged with these attachments in
    // place. This roster, not built, is the one that goes on.
    const roster = withForcedAttachments(built)
    // Adds up to a yes or no: no units but two dispositions give 2 and open the sheet, while none
    // of either gives 0 and finishes at once.
    const open = unitsToAttach(roster, shown.format).length || dispositionsToChoose(roster).length
    // The controller's way returns the props for a button; calling its onPress opens the sheet
    // without one.
    if (open) unfinished.way(roster).onPress()
    else finish(roster)
  }

  return (
    <Screen
      scrollViewRef={scroll}
      overlays={
        <>
          <QrScanner
            visible={scanning}
            onClose={() => setScanning(false)}
            onCode={scanned}
            hint={tr('Point at a Quorvel army-list QR code')}
          />
          <SheetHost of={unfinished}>
            {(roster, isOpen) => (
              <FinishSheet imported={roster} visible={isOpen} onClose={unfinished.close} onFinish={finish} />
            )}
          </SheetHost>
        </>
      }
    >
      <ScreenHeader title={tr('Import List')} />
      <Text variant="bodySm" tone="secondary">
        {tr(
          'Paste an army list from Quorvel (text export or share code), the official army app, New Recruit (WTC, WTC-Compact, or NR), ListForge, or War Organ. You can also import a BattleScribe or Rosterizer file below. The format is detected automatically.',
        )}
      </Text>
      <PasteField
        accessibilityLabel={tr('Army list')}
        onChangeText={setText}
        placeholder={tr('Paste your army list here and it parses automatically…')}
        value={text}
      />
      <AccentButton
        variant="outline"
        title={tr('Scan a Quorvel QR code')}
        left={<Icon name="qr" size={18} color={accent} />}
        onPress={scan}
      />
      <AccentButton
        variant="outline"
        title={tr('Import list file (.ros / .rosz / .regiztry)')}
        left={<Icon name="share" size={18} color={accent} />}
        onPress={pick}
      />
      <Notice tone="danger" text={'message' in reading ? reading.message : undefined} />
      {shown && (
        <ImportPreview
          {...shown}
          roster={built}
          scroll={scroll}
          // Disabled while a new text is being read, since the preview still shows the previous one.
          disabled={isReading}
          onCreate={create}
        />
      )}
    </Screen>
  )
}
