/*
 * Samples of the parts that need interplay: groups that fold, calendars, a colour wheel, zooming,
 * questions, sheets and windows. Several write their state into a Text with a testID, so the
 * outcome of a gesture or the order of callbacks can be read from the page. The questions go
 * through the imperative `confirm`, which is called from handlers, whereas sheets and windows are
 * shown by a `visible` flag. Some samples open two things at once on purpose, to show how they
 * stack or queue.
 */
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import Svg, { Circle, Line } from 'react-native-svg'
import { Palette, Spacing } from '@/theme/tokens'
import {
  AccentButton,
  ChoiceCheck,
  ChoiceRow,
  CollapsibleGroup,
  ColorWheel,
  choiceListStyle,
  confirm,
  DayCalendar,
  PinchZoom,
  RangeCalendar,
  SheetHeader,
  Text,
  useCollapsedGroups,
} from '@/ui'
import { BottomSheet } from '@/ui/BottomSheet'
import type { DateRange } from '@/ui/dates'
import { Modal } from '@/ui/Modal'
import { Overlay } from '@/ui/Overlay'
import { SafeQRCode } from '@/ui/QrCode'
import { SheetScrollView } from '@/ui/SwipeSheet'

export function GroupSamples() {
  // The hook takes a group's default along with its name: 'Characters' starts open and 'Legends'
  // closed. `isOpen` and `toggle` must be given the same default, or a first press could start
  // from another state than the one shown.
  const { isOpen, toggle } = useCollapsedGroups()
  return ['Characters', 'Legends'].map((name) => (
    <CollapsibleGroup
      key={name}
      label={name}
      count={2}
      open={isOpen(name, name !== 'Legends')}
      onToggle={() => toggle(name, name !== 'Legends')}
    >
      <Text>{`First of ${name}`}</Text>
      <Text>{`Second of ${name}`}</Text>
    </CollapsibleGroup>
  ))
}

export function CalendarSamples() {
  const [day, setDay] = useState('2026-02-14')
  // Begins half chosen, with `from` but no `to`. The text prints a missing end as nothing, so it
  // starts as the first date followed by a space.
  const [range, setRange] = useState<DateRange>({ from: '2026-03-10' })
  return (
    <>
      <View testID="day-calendar">
        <DayCalendar value={day} onChange={setDay} />
      </View>
      <Text testID="day">{day}</Text>
      <View testID="range-calendar">
        <RangeCalendar value={range} onChange={setRange} />
      </View>
      <Text testID="range">{`${range.from ?? ''} ${range.to ?? ''}`}</Text>
    </>
  )
}

export function ColourSamples() {
  const [colour, setColour] = useState('#37C6E8')
  // Kept apart from the colour so that the start and end of a drag can be seen: the text gains '
  // …' while the drag lasts and loses it when `onDragEnd` arrives.
  const [dragging, setDragging] = useState(false)
  return (
    <>
      <ColorWheel
        color={colour}
        onChange={setColour}
        onDragStart={() => setDragging(true)}
        onDragEnd={() => setDragging(false)}
      />
      <Text testID="colour">{`${colour}${dragging ? ' …' : ''}`}</Text>
    </>
  )
}

/**
 * One short text and one of 2400 characters, both with the `tooLong` message at hand. The
 * background is plain white and not a theme colour, so the code keeps its light ground in dark
 * mode as well.
 */
export const QrCodeSamples = () => (
  <View style={{ alignItems: 'center', gap: Spacing.three }}>
    {['https://example.org/l/abc', 'x'.repeat(2400)].map((text) => (
      <View key={text} style={{ padding: Spacing.two, borderRadius: 12, backgroundColor: '#FFFFFF' }}>
        <SafeQRCode value={text} tooLong="This list is too long for one QR code." />
      </View>
    ))}
  </View>
)

/**
 * The fixed height matters: the drawing is sized at 100% and needs a bounded parent. In its 100 by
 * 100 units the circle spans 30 to 70 around the centre, and the diagonal runs from corner to
 * corner, so shifts and changes of scale are easy to see.
 */
export const ZoomSample = () => (
  <View testID="zoom" style={{ height: 300, borderWidth: 1, borderColor: Palette.lineStrong }}>
    <PinchZoom>
      <Svg width="100%" height="100%" viewBox="0 0 100 100">
        <Line x1={0} y1={0} x2={100} y2={100} stroke={Palette.text} />
        <Circle cx={50} cy={50} r={20} stroke={Palette.text} fill="none" />
      </Svg>
    </PinchZoom>
  </View>
)

export function QuestionSamples() {
  const [log, setLog] = useState<string[]>([])
  // Returns a handler instead of logging at once. The updater form appends to the latest log; with
  // the captured `log`, a button and `onEnd` firing before the next render would leave only the
  // later entry.
  const note = (entry: string) => () => setLog((entries) => [...entries, entry])
  // Logs the pressed button and the end separately, so the log shows whether both callbacks ran
  // and in which order.
  const ask = () =>
    confirm({
      title: 'Delete this list?',
      message: 'It is gone from all your devices.',
      buttons: [
        { text: 'Cancel', style: 'cancel', onPress: note('cancel') },
        { text: 'Delete', style: 'destructive', onPress: note('delete') },
      ],
      onEnd: note('end'),
    })
  // Asks the second question without waiting for an answer to the first, so both are pending at
  // once. The log then tells in which order they were settled.
  const askTwice = () => {
    ask()
    confirm({
      title: 'The second question',
      buttons: [{ text: 'Close', style: 'cancel', onPress: note('second') }],
    })
  }
  // 'Tell' passes neither message nor buttons, the smallest call. 'Tell much' repeats a sentence
  // of 25 characters 60 times, 1500 in all, to show what a text longer than the window does.
  return (
    <>
      <AccentButton title="Ask" onPress={ask} />
      <AccentButton title="Ask twice" variant="outline" onPress={askTwice} />
      <AccentButton title="Tell" variant="outline" onPress={() => confirm({ title: 'Saved' })} />
      <AccentButton
        title="Tell much"
        variant="outline"
        onPress={() => confirm({ title: 'A long story', message: 'And then there was more. '.repeat(60) })}
      />
      <Text testID="log">{log.join(' ')}</Text>
    </>
  )
}

/**
 * Enough rows to make the sheet scroll. The chip in its header has '24' written out, so change
 * both together.
 */
const CHOICES = Array.from({ length: 24 }, (_, index) => `Choice ${index + 1}`)

export function SheetSamples() {
  const [open, setOpen] = useState(false)
  const [chosen, setChosen] = useState(CHOICES[0])
  const [closed, setClosed] = useState(0)
  // Shared by the overlay and the sheet, and it counts its calls, so a closing reported by both
  // would show as 2. That needs the updater form: two calls in one batch that each set `closed +
  // 1` from 0 would end at 1.
  const close = () => {
    setOpen(false)
    setClosed((count) => count + 1)
  }
  // Choosing a row only moves the check mark and leaves the sheet open, so scrolling and choosing
  // can be tried together.
  return (
    <>
      <AccentButton title="Open sheet" onPress={() => setOpen(true)} />
      <Text testID="closed">{closed}</Text>
      <Overlay visible={open} onRequestClose={close}>
        <BottomSheet onClose={close} testID="sheet">
          <SheetHeader
            eyebrow="Pick one"
            title="A long list"
            icon="spark"
            chip="24"
            caption="Scrolls by itself"
          />
          <SheetScrollView contentContainerStyle={choiceListStyle} testID="choices">
            {CHOICES.map((choice) => (
              <ChoiceRow key={choice} selected={choice === chosen} onPress={() => setChosen(choice)}>
                <Text style={{ flex: 1 }}>{choice}</Text>
                <ChoiceCheck on={choice === chosen} />
              </ChoiceRow>
            ))}
          </SheetScrollView>
        </BottomSheet>
      </Overlay>
    </>
  )
}

export function WindowSamples() {
  const [first, setFirst] = useState(false)
  const [second, setSecond] = useState(false)
  // React batches the two updates into one render, so both windows turn visible at the same
  // moment. Each has its own flag and closes without touching the other.
  const openBoth = () => {
    setFirst(true)
    setSecond(true)
  }
  return (
    <>
      <AccentButton title="Open two windows" onPress={openBoth} />
      <Sample name="first" visible={first} onClose={() => setFirst(false)} />
      <Sample name="second" visible={second} onClose={() => setSecond(false)} />
    </>
  )
}

function Sample({ name, visible, onClose }: { name: string; visible: boolean; onClose: () => void }) {
  // Outlives a closing, since `WindowSamples` keeps both `Sample`s mounted and only changes
  // `visible`: an answer given before is still there when the window opens again.
  const [answer, setAnswer] = useState('')
  // Asks while the window is open, so the question has to appear above it. Only 'Good' writes an
  // answer; 'Cancel' has no handler and leaves the old one.
  const ask = () =>
    confirm({
      title: 'Asked over a window',
      buttons: [
        { text: 'Good', onPress: () => setAnswer('good') },
        { text: 'Cancel', style: 'cancel' },
      ],
    })
  return (
    <Modal visible={visible} transparent animationType="fade" onRequestClose={onClose}>
      <View style={[StyleSheet.absoluteFill, styles.centre, { backgroundColor: Palette.veil }]}>
        <View style={[styles.card, { backgroundColor: Palette.surface }]} testID={`window-${name}`}>
          <Text variant="heading">{`The ${name} window`}</Text>
          <Text>{answer}</Text>
          <AccentButton title="Ask here" variant="outline" onPress={ask} />
          <AccentButton title={`Close ${name}`} onPress={onClose} />
        </View>
      </View>
    </Modal>
  )
}

const styles = StyleSheet.create({
  centre: { alignItems: 'center', justifyContent: 'center' },
  card: { gap: 12, padding: 24, borderRadius: 14 },
})
