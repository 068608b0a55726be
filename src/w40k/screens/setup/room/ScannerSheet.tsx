/*
 * Full-screen modal for linking with another phone by its code. The kind of the room sheet decides
 * between three pages: the camera with a field for typing a code, the wait for a connection, and
 * this phone's own army as a QR code. A scanned text is tried as an event, a room, an army and a
 * link to a list, in that order. Armies are written into the setup and rooms go to `join`; the
 * next page then follows from the sheet that is set, not from state in the modal.
 */
import { useRouter } from 'expo-router'
import { useRef, useState } from 'react'
import { KeyboardAvoidingView, ScrollView, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { parseEventScan } from '@/events/codes'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { mayUseCamera, QrCamera } from '@/platform/qrCamera'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { CameraRefused } from '@/ui/CameraRefused'
import { confirm } from '@/ui/confirm'
import { Modal } from '@/ui/Modal'
import { usePageEffect } from '@/ui/pageOpening'
import { SafeQRCode } from '@/ui/QrCode'
import { useCodeSize } from '@/ui/QrPicture'
import { Text } from '@/ui/Text'
import { ownArmy, withArmyFromRoom } from '@/w40k/battle/room/linkedSetup'
import { rosterEdition } from '@/w40k/data/registry'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { opponentListProblem } from '@/w40k/sharing/import/opponentList'
import { readListPointer } from '@/w40k/sharing/listLinks'
import { decodeArmy, decodeRoom, encodeArmy } from '@/w40k/sharing/sharedArmy'
import { showLeftOutUnits } from '../../import/tellLeftOut'
import { readOpponentArmy } from '../../shared/readOpponentArmy'
import { useChangeSetup, useSetup, useSetupStore } from '../SetupProvider'
import { FormatClash } from './FormatClash'
import { RoomCodeEntry } from './RoomCodeEntry'
import { type ScanTarget, useRoom, useRoomSheet } from './RoomProvider'
import { SpinnerWithText } from './SpinnerWithText'

/**
 * Milliseconds that `Joining` waits before it adds advice on what to check, so 8 seconds.
 */
const SLOW_MS = 8000

/** Scans the code of a room or an army. A room's code can also be typed. */
export function ScannerSheet() {
  const { sheet, close } = useRoomSheet()
  const { top, bottom } = useSafeAreaInsets()
  // One modal covers all three kinds, so going on from the scan to the connection or to the own
  // army only swaps the page inside it.
  const isOpen = sheet?.kind === 'scan' || sheet?.kind === 'joining' || sheet?.kind === 'show'
  return (
    <Modal visible={isOpen} animationType="slide" statusBarTranslucent onRequestClose={close}>
      <KeyboardAvoidingView
        behavior="padding"
        style={[styles.page, { paddingTop: top, paddingBottom: bottom }]}
      >
        {sheet?.kind === 'scan' && <Scan target={sheet.target} />}
        {sheet?.kind === 'joining' && <Joining />}
        {sheet?.kind === 'show' && <OwnArmy />}
      </KeyboardAvoidingView>
    </Modal>
  )
}

// ---- Scanning ----

function Scan({ target }: { target: ScanTarget }) {
  const { join, open, close } = useRoomSheet()
  const router = useRouter()
  const change = useChangeSetup()
  const { data } = useSetupStore()
  const { accent } = useFactionTheme().faction
  // False until the permission has been granted, so `CameraRefused` is also what shows while the
  // answer is still pending.
  const [mayScan, setMayScan] = useState(false)
  const [isReading, setReading] = useState(false)
  // A ref and not state, since `scanned` must see the new value at once: the camera may report the
  // code again before the next render.
  const isDone = useRef(false)
  // Tells `takeList` after its wait whether the page is still there. Without it, a list that loads
  // after the player has cancelled would still change the setup and open or close sheets.
  const isOpen = useRef(false)
  // Runs when the page opens and again from the button of `CameraRefused`. A failed request counts
  // as a refusal.
  const ask = () => {
    mayUseCamera()
      .then(setMayScan)
      .catch(() => setMayScan(false))
  }
  usePageEffect(ask, [])
  usePageEffect(() => {
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])

  // Stores the army under the player who was scanned. The names in `ScanTarget` are also the names
  // of the fields in `choices`, so a partner's army can be written with `[target]`; an opponent's
  // army goes through `withArmyFromRoom` instead.
  const take = (army: SharedArmy) => {
    change(({ choices }) =>
      target === 'opponentArmy' ? withArmyFromRoom(choices, army) : { ...choices, [target]: army },
    )
    // The exchange goes on only with an opponent, and only if this player has a list to show in
    // return. In the other cases, the sheet closes.
    open(target === 'opponentArmy' && data.getState().list ? { kind: 'show' } : undefined)
  }
  /** Reads the army list behind the link or share code that the other phone shows. */
  const takeList = async (text: string) => {
    // `scanned` has just set this to false, because the text was neither a room nor an army. It
    // has to be true before the wait begins, or the next report of the same code would start a
    // second read.
    isDone.current = true
    setReading(true)
    const read = await readOpponentArmy(text, rosterEdition(data.getState().list))
    if (!isOpen.current) return
    if (read.kind === 'army') {
      take(read.army)
      showLeftOutUnits(read.unmatched)
    } else {
      // Closing also removes this page, so `isDone` needn't be reset: the next scan starts with
      // new refs. The message comes after it, since only one window is shown at a time.
      close()
      confirm({ title: tr('No List Here'), message: opponentListProblem(read) ?? undefined })
    }
  }

  /** Handles a scanned code, but only once: the camera reports the same code many times. */
  const scanned = (text: string) => {
    if (isDone.current) return
    // An event's code has nothing to do with this setup, so the sheet closes and the router goes
    // to the page of the event.
    const event = parseEventScan(text)
    if (event) {
      isDone.current = true
      close()
      router.push({ pathname: '/events/[code]', params: { code: event } })
      return
    }
    const room = decodeRoom(text)
    const army = room ? null : decodeArmy(text)
    // Stays false for a text that is of no use, so the camera goes on looking. `join` returns
    // false only for a code that is too short; for the code of an old battle it returns true, as
    // it has already closed the sheet and shown a message.
    isDone.current = army !== null || (room !== null && join(room))
    if (army) take(army)
    else if (!room && readListPointer(text)) void takeList(text)
  }
  return (
    <>
      <View style={styles.middle}>
        {mayScan ? (
          <>
            <QrCamera onCode={scanned} />
            <View style={[styles.frame, { borderColor: accent }]} />
          </>
        ) : (
          <CameraRefused reason={tr('Camera access is needed to scan a Quorvel QR code.')} onAsk={ask} />
        )}
      </View>
      <View style={styles.bar}>
        {isReading ? (
          <SpinnerWithText text={tr('Opening the list…')} />
        ) : (
          <Text variant="bodySm" style={styles.centred}>
            {tr('Point at your opponent’s Quorvel QR code')}
          </Text>
        )}
        <RoomCodeEntry />
        <AccentButton variant="outline" title={tr('CANCEL')} onPress={close} />
      </View>
    </>
  )
}

// ---- After a scan ----

function Joining() {
  const { close, lacksOnlyList } = useRoomSheet()
  const { code, failing } = useRoom((room) => ({ code: room.code, failing: room.failing }))
  const name = useSetup(({ choices }) => choices.opponentArmy?.name ?? '')
  const [isSlow, setSlow] = useState(false)
  // The time counts from the opening of this page. The timer is cleared when the page goes, so it
  // can't set state afterwards.
  usePageEffect(() => {
    const timer = setTimeout(() => setSlow(true), SLOW_MS)
    return () => clearTimeout(timer)
  }, [])
  // The opponent's army is here, but this player has no list to send back. `close` then saves the
  // room's code in the setup instead of giving up the room, which is why the button says "Done"
  // and not "Cancel".
  if (lacksOnlyList)
    return (
      <View style={styles.middle}>
        <Text variant="subheading" tone="success">
          {tr('✓ Imported {name}', { name })}
        </Text>
        <Text tone="secondary" style={styles.centred}>
          {tr('Pick your army first to swap both ways.')}
        </Text>
        <AccentButton title={tr('Done')} onPress={close} />
      </View>
    )
  // Nothing here handles success: once the room is connected, `RoomProvider` turns the sheet from
  // `joining` into `sync`, and this page goes away.
  return (
    <View style={styles.middle}>
      <SpinnerWithText
        text={
          failing
            ? tr('Not connected to room {code} right now.', { code })
            : tr('Connecting to room {code}…', { code })
        }
      />
      <FormatClash />
      {isSlow && !failing && (
        <>
          <Text variant="bodySm" tone="secondary" style={styles.centred}>
            {tr('Still connecting. Keep the QR code open on the other device until both lists arrive.')}
          </Text>
          <Text variant="bodySm" tone="warning" style={styles.centred}>
            {tr('Does the other device show the code {code}? If not, cancel and type it again.', { code })}
          </Text>
        </>
      )}
      <AccentButton variant="outline" title={tr('Cancel')} onPress={close} />
    </View>
  )
}

/** Shows this phone's army as a code, for the other phone to scan. */
function OwnArmy() {
  // The exchange without a room: the opponent's army is already in this setup, and the other phone
  // gets this one's by scanning it.
  const { open } = useRoomSheet()
  const setup = useSetup((whole) => whole)
  const codeSize = useCodeSize()
  const army = ownArmy(setup)
  if (!army) return null
  return (
    <ScrollView contentContainerStyle={[styles.middle, styles.long]}>
      <Text variant="subheading" tone="success">
        {tr('✓ Imported {name}', { name: setup.choices.opponentArmy?.name ?? '' })}
      </Text>
      <Text tone="secondary">{tr('Now show this to your opponent')}</Text>
      <View style={styles.code}>
        <SafeQRCode
          value={encodeArmy(army)}
          ecl="L"
          size={codeSize}
          tooLong={tr('This army is too long for one QR code. Link the two phones with Auto Sync instead.')}
        />
      </View>
      <Text variant="subheading">{tg(army.name)}</Text>
      <AccentButton title={tr('Done')} onPress={() => open(undefined)} />
    </ScrollView>
  )
}

/**
 * `frame` is only a guide drawn over the camera picture, so it lets touches through.
 */
const styles = themedSheet(() => ({
  page: { flex: 1, backgroundColor: Palette.background },
  middle: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: Spacing.three,
    padding: Spacing.four,
  },
  // Lets the page scroll: in landscape, the QR code leaves no room for the "Done" button below it.
  long: { flexShrink: 0, flexBasis: 'auto' },
  frame: { width: 240, height: 240, borderWidth: 3, borderRadius: Radius.lg, pointerEvents: 'none' },
  centred: { textAlign: 'center' },
  bar: { gap: Spacing.three, padding: Spacing.three, backgroundColor: Palette.background },
  code: { borderRadius: Radius.sm, overflow: 'hidden', backgroundColor: '#FFFFFF' },
}))
