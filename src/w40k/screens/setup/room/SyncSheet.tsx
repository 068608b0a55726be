/*
 * Dialog that shows this phone's room until the armies have been exchanged. The room's phase
 * decides on the body: before the connection, it has the code as a picture and as text, a hint or
 * the seats of a doubles battle, and a field for another phone's code; afterwards, it sums up the
 * armies. The parts read the room and the setup themselves, so they change while the sheet is
 * open. Both the seats and the summary rely on `useSeats` for the size of each side.
 */
import { ScrollView, useWindowDimensions, View } from 'react-native'
import { tg } from '@/i18n/content'
import { joinWithColon, tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { CheckboxRow } from '@/ui/CheckboxRow'
import { Dialog } from '@/ui/Dialog'
import { Icon } from '@/ui/Icon'
import { Labelled } from '@/ui/Labelled'
import { SafeQRCode } from '@/ui/QrCode'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { useSheetHead } from '@/ui/useSheetHead'
import { teamRoomCaps } from '@/w40k/battle/room/doublesHandshake'
import type { RoomSeat } from '@/w40k/battle/room/messages'
import { encodeRoom } from '@/w40k/sharing/sharedArmy'
import { useChangeSetup, useSetup } from '../SetupProvider'
import { FormatClash } from './FormatClash'
import { RoomCodeEntry } from './RoomCodeEntry'
import { useRoom, useRoomSheet } from './RoomProvider'
import { SpinnerWithText } from './SpinnerWithText'

/**
 * Upper limit for the side of the QR code. In a window 360 high, half of the height is 180, so the
 * code is drawn at 180 instead of 216.
 */
const CODE_SIZE = 216
/** Share of the screen's height that the code may take, so that it fits above the button in landscape. */
const CODE_PART = 0.5

/** Shows the room's code to the others at the table until all armies have arrived. */
export function SyncSheet({ visible }: { visible: boolean }) {
  const { close, lacksOnlyList } = useRoomSheet()
  const phase = useRoom((room) => room.phase)
  // Decides what the button says, though it calls `close` either way. If only the list is missing,
  // `close` keeps the room's code in the setup, so the player is done for now. Otherwise, closing
  // before the connection gives up the room, and the button says "Cancel".
  const isDone = phase === 'connected' || lacksOnlyList
  const doubles = useSetup(({ choices }) => choices.doubles === true)
  // The header comes back as two parts: one stays fixed over the scrolling area, the other scrolls
  // with it.
  const { above, within } = useSheetHead(
    <SheetHeader eyebrow={tr('LINKED BATTLE')} title={tr('Auto Sync')} />,
  )
  return (
    <Dialog visible={visible} onClose={close} testID="auto-sync">
      {above}
      <ScrollView style={styles.page} contentContainerStyle={styles.body}>
        {within}
        {phase === 'connected' ? <Synced /> : <Code />}
        <FormatClash />
        {phase !== 'connected' && (doubles && phase === 'waiting' ? <Seats /> : <Scan />)}
        {phase !== 'connected' && <TheirCode />}
      </ScrollView>
      <AccentButton
        fullWidth
        variant={isDone ? 'solid' : 'outline'}
        title={isDone ? tr('Done') : tr('Cancel')}
        onPress={close}
      />
    </Dialog>
  )
}

function Code() {
  // The selector builds a new object each time, which is fine here: `useRoom` compares the fields,
  // so other changes in the room don't draw the QR code again.
  const { code, failing } = useRoom((room) => ({ code: room.code, failing: room.failing }))
  const { height } = useWindowDimensions()
  return (
    <View style={styles.code}>
      <View style={styles.frame}>
        <SafeQRCode value={encodeRoom(code)} size={Math.min(CODE_SIZE, height * CODE_PART)} tooLong={code} />
      </View>
      <Text variant="title" tone="accent" selectable style={styles.typed} testID="room-code">
        {code}
      </Text>
      {failing && (
        <Text variant="caption" tone="warning">
          {tr('Not connected to room {code} right now.', { code })}
        </Text>
      )}
    </View>
  )
}

/** Field for the other phone's code, in case both have opened a room. */
function TheirCode() {
  // Passed on so that the field refuses this phone's own code. Joining another room from here
  // gives up this one: in doubles, `join` resets it first and then asks for the side.
  const code = useRoom((room) => room.code)
  return (
    <Labelled tone="muted" label={tr('Or type another device’s code here. One device has to keep its own.')}>
      <RoomCodeEntry own={code} />
    </Labelled>
  )
}

/**
 * In doubles, this also takes the place of `Seats` in phases other than `waiting` and `connected`.
 */
function Scan() {
  const hasList = useSetup(({ list }) => list !== undefined)
  return (
    <SpinnerWithText
      text={
        hasList
          ? tr('Opponent scans this to sync, or types the code.')
          : tr('Pick your army first to swap both ways.')
      }
    />
  )
}

/** How many seats each side of a doubles battle has, and who sits there. */
function useSeats() {
  // `soloTeam` only counts while the battle is a doubles one.
  const solo = useSetup(({ choices }) => choices.doubles === true && choices.soloTeam === true)
  const { seats, myTeam } = useRoom((room) => ({ seats: room.seats, myTeam: room.myTeam }))
  // `mine` counts the seats for teammates and leaves out this player, while `theirs` counts the
  // whole other side. With 1 and 2 there are four players; with 0 and 2, or with 1 and 1, there
  // are three.
  const caps = teamRoomCaps(seats, myTeam, solo)
  return {
    solo,
    caps,
    isThree: caps.mine === 0 || caps.theirs === 1,
    mine: seats.filter(({ team }) => team === myTeam),
    theirs: seats.filter(({ team }) => team !== myTeam),
  }
}

function Synced() {
  const { caps } = useSeats()
  const { doubles, ...armies } = useSetup(({ choices }) => ({
    doubles: choices.doubles,
    partner: choices.myPartnerArmy,
    opponent: choices.opponentArmy,
    theirPartner: choices.opponentPartnerArmy,
  }))
  // Armies that haven't arrived are left out, and the rest keep the order of partner, opponent,
  // opponent's partner.
  const others = [armies.partner, armies.opponent, armies.theirPartner].flatMap((army) =>
    army ? tg(army.name) : [],
  )
  const join = others.join(', ')
  // This player's own army isn't among the names, so the totals are one higher than the list: two
  // names make three armies, and three names make four.
  const allArmies =
    others.length < 3
      ? tr('All three armies exchanged: {join}', { join })
      : tr('All four armies exchanged: {join}', { join })
  // Even in doubles, there may be only one player on each side.
  const hasPair = doubles && caps.mine + caps.theirs > 1
  return (
    <>
      <Text variant="subheading" tone="success">
        {tr('✓ Synced')}
      </Text>
      <Text tone="secondary">
        {hasPair ? allArmies : tr('Imported {v}', { v: armies.opponent?.name ?? tr('opponent') })}
      </Text>
    </>
  )
}

function Seats() {
  const change = useChangeSetup()
  const hasList = useSetup(({ list }) => list !== undefined)
  const { solo, caps, isThree, mine, theirs } = useSeats()
  const hint = isThree
    ? tr('The other two scan this, or type the code and pick their seat.')
    : tr('The other three scan this, or type the code and pick their seat.')
  // The rows follow the seats and not the devices, so a surplus device on this side has no row of
  // its own and only shows up in the warning. If `caps.mine` is 0, one device is enough for that;
  // if it is 1, it takes two.
  return (
    <>
      <View style={styles.seats}>
        {caps.mine > 0 && <SeatRow label={tr('Your teammate')} seat={mine[0]} />}
        <SeatRow label={tr('Opponent')} seat={theirs[0]} />
        {caps.theirs > 1 && <SeatRow label={tr('Their partner')} seat={theirs[1]} />}
      </View>
      <CheckboxRow
        on={solo}
        label={tr('Just me on this team')}
        onToggle={() => change({ soloTeam: solo ? undefined : true })}
      />
      {mine.length > caps.mine && (
        <Text variant="bodySm" tone="danger">
          {solo
            ? tr('Someone joined your side, but you play alone. They should rejoin as the other side.')
            : tr('Three devices joined as one team. Someone should rejoin as the other side.')}
        </Text>
      )}
      <Text variant="caption" tone="secondary">
        {hasList ? hint : tr('Pick your army first to swap all four ways.')}
      </Text>
    </>
  )
}

function SeatRow({ label, seat }: { label: string; seat: RoomSeat | undefined }) {
  // The result isn't needed. The call makes the row render again when the theme changes, as its
  // colours are read straight from `Palette`.
  useFactionTheme()
  // A free seat and a seat whose army hasn't arrived look the same: both are shown as waiting.
  const army = seat?.army
  return (
    <View style={styles.seat}>
      <Icon name={army ? 'check' : 'spark'} size={14} color={army ? Palette.success : Palette.textMuted} />
      <Text variant="bodySm" tone={army ? 'primary' : 'muted'} style={styles.seatText}>
        {army ? joinWithColon(label, seat.name ?? tg(army.name)) : tr('{label}: waiting', { label })}
      </Text>
    </View>
  )
}

const styles = themedSheet(() => ({
  page: { flexGrow: 0 },
  body: { gap: Spacing.three },
  code: { alignItems: 'center', gap: Spacing.two },
  frame: { borderRadius: Radius.sm, overflow: 'hidden', backgroundColor: '#FFFFFF' },
  /** Spaced out, as the code is read out across the table. */
  typed: { letterSpacing: 5 },
  seats: { gap: Spacing.one },
  seat: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  seatText: { flexShrink: 1 },
}))
