/*
 * Lists the ways to export an army list and carries out the one tapped. Most rows build their text
 * first, while the sheet is still open, then hand a task to `present`, which queues it and closes
 * the sheet; the dismissal runs the task. Build errors take the same route, so a message doesn't
 * compete with a closing sheet. Copying is the exception: it works in place and leaves the sheet
 * open. A Discord export of several messages continues in a second sheet.
 */
import { type ReactNode, useState } from 'react'
import { ScrollView } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { tr } from '@/i18n/tr'
import { copyToClipboard } from '@/platform/clipboard'
import { shareTextFile } from '@/platform/share'
import { listLanguage } from '@/prefs/commonPrefs'
import { usePref } from '@/prefs/usePref'
import { themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { choiceListStyle } from '@/ui/ChoiceRow'
import { confirm } from '@/ui/confirm'
import { Dialog } from '@/ui/Dialog'
import { IconButton } from '@/ui/IconButton'
import { usePageEffect } from '@/ui/pageOpening'
import { ShareRow } from '@/ui/ShareRow'
import { SheetHeader } from '@/ui/SheetHeader'
import { shareMessage } from '@/ui/shareMessage'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { showExportError, tryShare, tryShareText } from '@/ui/tryShare'
import { usePresentAfterModal } from '@/ui/usePresentAfterModal'
import type { Roster } from '@/w40k/lists/records'
import {
  discordParts,
  type ExportFormat,
  exportFileName,
  exportRoster,
  SHARE_FORMATS,
} from '@/w40k/sharing/export/exportRoster'
import {
  requestYellowscribeCode,
  YELLOWSCRIBE_CODE_TTL_MINUTES,
  YELLOWSCRIBE_HOST,
} from '@/w40k/sharing/export/yellowscribe'
import { ARE_LIST_LINKS_OFFERED, shareLinkFor } from '@/w40k/sharing/listLinks'
import { DiscordPartsSheet } from './DiscordPartsSheet'
import { FriendsShareRow } from './FriendsShareRow'
import { ListLanguageToggle } from './ListLanguageToggle'

const COPIED_MS = 1500

type Task = () => void

/** Further rows, added by the page that opens the sheet. */
export type ExtraShareRows = (sheet: { schedule: (task: Task) => void; close: () => void }) => ReactNode

interface ShareListSheetProps {
  roster: Roster
  visible: boolean
  onClose: () => void
  /** Opens the QR code. Called once this sheet has closed. */
  onQr: () => void
  /**
   * Receives schedule and close separately, so unlike `present`, scheduling alone doesn't close
   * the sheet.
   */
  extraRows?: ExtraShareRows
}

/** All formats in which a list can be shared. Anything that a row opens appears after the sheet has closed. */
export function ShareListSheet({ roster, visible, onClose, onQr, extraRows }: ShareListSheetProps) {
  const { schedule, flush } = usePresentAfterModal()
  // Holds the Discord messages while their sheet is open. That sheet is rendered beside the main
  // dialog, not inside it, so it can appear after the main one has closed.
  const messages = useSheetController<string[]>()
  const present = (task: Task) => {
    // Queue first, then close: the dismissal runs what is queued by then.
    schedule(task)
    onClose()
  }
  return (
    <>
      <Dialog visible={visible} onClose={onClose} onDismiss={flush} testID="share-sheet">
        <SheetHeader eyebrow={tr('EXPORT')} title={tr('Share As')} />
        <ScrollView style={styles.rows} contentContainerStyle={choiceListStyle}>
          <FriendsShareRow roster={roster} />
          <ListLanguageToggle />
          <FormatRows roster={roster} present={present} onParts={(parts) => messages.way(parts).onPress()} />
          {YELLOWSCRIBE_HOST !== '' && <YellowscribeCodeRow roster={roster} present={present} />}
          {extraRows?.({ schedule, close: onClose })}
          <ShareRow
            label={tr('Quorvel QR code')}
            hint={tr('Another Quorvel user scans the whole list, loadouts included')}
            icon="qr"
            onPress={() => present(onQr)}
          />
          {ARE_LIST_LINKS_OFFERED && <WebLinkRow roster={roster} present={present} />}
        </ScrollView>
        <AccentButton fullWidth variant="outline" title={tr('Cancel')} onPress={onClose} />
      </Dialog>
      <SheetHost of={messages}>
        {(parts, isOpen) => <DiscordPartsSheet visible={isOpen} parts={parts} onClose={messages.close} />}
      </SheetHost>
    </>
  )
}

interface RowProps {
  roster: Roster
  /** Closes the sheet, and runs the task once it has closed. */
  present: (task: Task) => void
}

const tellNotBuilt = (error: unknown) => showExportError(tr('Couldn’t Build The List'), error)

/** Returns the result of `make`. If that fails, tells the player and returns undefined. */
function built<T>(make: () => T, tell: (task: Task) => void): T | undefined {
  // Catches only what `make` throws directly. If it returns a promise, a later rejection has to be
  // handled by the caller, as the web link row does.
  try {
    return make()
  } catch (error) {
    // The caller decides when the message appears: `present` shows it after closing the sheet,
    // while copying shows it straight away.
    tell(() => tellNotBuilt(error))
    return undefined
  }
}

/**
 * Text and file name are made together, so the file row and the code row send the same content
 * under the same name.
 */
const rosterFile = (roster: Roster) => ({
  text: exportRoster(roster, 'yellowscribe'),
  fileName: exportFileName(roster, 'yellowscribe'),
})

function FormatRows({ roster, present, onParts }: RowProps & { onParts: (parts: string[]) => void }) {
  const player = useAuth().profile?.displayName ?? undefined
  const [language] = usePref(listLanguage)
  const localized = language === 'local'
  const [copied, markCopied] = useCopiedMark()
  // Only the 'quorvel' format receives the player's name; for the others the spread of false adds
  // nothing.
  const textIn = (format: ExportFormat) =>
    exportRoster(roster, format, { localized, ...(format === 'quorvel' && { player }) })

  const share = (format: ExportFormat) => {
    // This format goes out as an XML file, not as message text, and ignores the language setting.
    if (format === 'yellowscribe') {
      const file = built(() => rosterFile(roster), present)
      if (file) present(() => void tryShare(() => shareRosterFile(roster, file)))
      return
    }
    const texts = built(
      () => (format === 'discord' ? discordParts(roster, { localized }) : [textIn(format)]),
      present,
    )
    if (!texts) return
    // One text goes straight to the share sheet; with three, for example, onParts opens the sheet
    // that shares them one by one.
    present(() => (texts.length > 1 ? onParts(texts) : void tryShareText(texts[0]!)))
  }
  const copy = async (format: ExportFormat) => {
    // Copies the whole text even for Discord, without splitting it into parts.
    const text = built(
      () => textIn(format),
      (tell) => tell(),
    )
    // Compares with undefined because an empty text would be a valid result, not a failed build.
    if (text === undefined) return
    if (await copyToClipboard(text)) markCopied(format)
    else confirm({ eyebrow: tr('EXPORT'), title: tr('Couldn’t Copy The List') })
  }

  return SHARE_FORMATS.map(({ id, label, hint }) => (
    <ShareRow
      key={id}
      label={tr(label)}
      hint={
        id === 'yellowscribe' && YELLOWSCRIBE_HOST
          ? tr('Upload it at {host} to spawn the army in Tabletop Simulator', { host: YELLOWSCRIBE_HOST })
          : tr(hint)
      }
      onPress={() => share(id)}
    >
      {id !== 'yellowscribe' && (
        <IconButton
          icon={copied === id ? 'check' : 'copy'}
          label={tr('Copy as text')}
          onPress={() => void copy(id)}
        />
      )}
    </ShareRow>
  ))
}

const shareRosterFile = ({ name }: Roster, { text, fileName }: ReturnType<typeof rosterFile>) =>
  shareTextFile(text, { fileName, mimeType: 'application/xml', title: name, uti: 'public.xml' })

/** The format that was just copied; cleared after a moment. */
function useCopiedMark() {
  // The format is wrapped in an object so that copying the same one again still counts as a
  // change. With copies at 0 and 1000 ms, the first timer is cancelled and the mark goes at 2500
  // ms, not 1500.
  const [mark, setMark] = useState<{ format: ExportFormat }>()
  usePageEffect(() => {
    if (!mark) return
    const timer = setTimeout(() => setMark(undefined), COPIED_MS)
    return () => clearTimeout(timer)
  }, [mark])
  return [mark?.format, (format: ExportFormat) => setMark({ format })] as const
}

function YellowscribeCodeRow({ roster, present }: RowProps) {
  const request = () => {
    // A failed build has already been reported through `present`, so nothing is requested then.
    const file = built(() => rosterFile(roster), present)
    if (file) present(() => void requestYellowscribeCode(file.text, file.fileName).then(tellCode))
  }
  return (
    <ShareRow
      label={tr('Yellowscribe code')}
      hint={tr('Sends the list to {host} and brings back the code the Tabletop Simulator mod asks for', {
        host: YELLOWSCRIBE_HOST,
      })}
      onPress={request}
    />
  )
}

/**
 * Shows either the refusal with the service's own message, or the code with a button to share it.
 * Failure to share the code is ignored, as the code can be read in the dialog's title.
 */
function tellCode(reply: Awaited<ReturnType<typeof requestYellowscribeCode>>): void {
  if ('error' in reply) {
    confirm({
      eyebrow: tr('EXPORT'),
      title: tr('Yellowscribe Refused The List'),
      message: reply.error,
    })
    return
  }
  const { code } = reply
  confirm({
    eyebrow: tr('EXPORT'),
    title: tr('Yellowscribe Code: {code}', { code }),
    message: tr(
      'Paste it into the Yellowscribe mod in Tabletop Simulator. It lasts about {minutes} minutes.',
      { minutes: YELLOWSCRIBE_CODE_TTL_MINUTES },
    ),
    buttons: [
      { text: tr('Share Code'), onPress: () => void shareMessage(code).catch(() => {}) },
      { text: tr('OK'), style: 'cancel' },
    ],
  })
}

function WebLinkRow({ roster, present }: RowProps) {
  const share = () => {
    // Request the link now, so that it is ready when the sheet has closed.
    const link = built(() => shareLinkFor(roster), present)
    // The second argument handles a link that couldn't be made. It doesn't cover errors from
    // sharing, since both handlers sit in the same `then`.
    if (link) present(() => void link.then(tryShareText, tellNotBuilt))
  }
  return (
    <ShareRow
      label={tr('Web link')}
      hint={tr('Anyone can open the list in a browser, ready to post on Discord')}
      onPress={share}
    />
  )
}

/**
 * The list of rows scrolls when it is too tall, so the Cancel button keeps its place below it.
 */
const styles = themedSheet(() => ({ rows: { flexShrink: 1, flexGrow: 0 } }))
