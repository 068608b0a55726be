/*
 * Draws sample sections on one Screen: the single one named by `section`, or the whole map when
 * none is given. `Gallery` first settles three special names, two of which need a Screen of their
 * own, then merges `SECTIONS` with the caller's `more` and mounts each chosen value as a
 * component. A sample that returns a fragment puts its parts straight into the section's View,
 * whose gap then spaces them. `Appearance` sits above the sections and writes to the shared theme,
 * while the samples keep their state to themselves.
 */
import { type ReactNode, useRef, useState } from 'react'
import { type ScrollView, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { LOOKS, type ModePref } from '@/theme/appearance'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing } from '@/theme/tokens'
import { ChoiceToggle, Panel, Screen, ScreenHeader, Text } from '@/ui'
import { SplitView, useSplit } from '@/ui/SplitView'
import { StickyHeadCtx, useStickyHeadHost } from '@/ui/StickyHeads'
import { ArrangeSamples } from './arrange'
import {
  ChoiceSamples,
  DialogSamples,
  EmptyStateSamples,
  FieldSamples,
  HomeSamples,
  SmallButtonSamples,
  StepperSamples,
  SwitchSamples,
} from './controls'
import { CrusadeSheetSamples, ModelStepperSamples } from './crusade'
import {
  AttachmentSamples,
  ButtonSamples,
  CardSamples,
  DiceCostSamples,
  Icons,
  PanelSamples,
  SearchSamples,
  TagSamples,
  TextSamples,
} from './display'
import {
  CalendarSamples,
  ColourSamples,
  GroupSamples,
  QrCodeSamples,
  QuestionSamples,
  SheetSamples,
  WindowSamples,
  ZoomSample,
} from './interplay'
import { SimulatorSamples } from './simulator'

/**
 * Holds components, not finished elements, so a sample is not built until its section is mounted.
 * They get no props.
 */
type Sections = Readonly<Record<string, () => ReactNode>>

/**
 * A key is at once the `section` value that selects the entry, the heading and the tail of the
 * testID, as in `section-texts`, so renaming one changes all three. The page follows the order
 * written here, with new keys from `more` after it.
 */
const SECTIONS: Sections = {
  texts: TextSamples,
  icons: Icons,
  buttons: ButtonSamples,
  'small-buttons': SmallButtonSamples,
  choices: ChoiceSamples,
  switches: SwitchSamples,
  steppers: StepperSamples,
  fields: FieldSamples,
  empty: EmptyStateSamples,
  tags: TagSamples,
  dice: DiceCostSamples,
  panels: PanelSamples,
  cards: CardSamples,
  search: SearchSamples,
  attach: AttachmentSamples,
  groups: GroupSamples,
  calendars: CalendarSamples,
  colours: ColourSamples,
  codes: QrCodeSamples,
  zoom: ZoomSample,
  confirm: QuestionSamples,
  dialogs: DialogSamples,
  sheets: SheetSamples,
  windows: WindowSamples,
  'model-steppers': ModelStepperSamples,
  'crusade-sheets': CrusadeSheetSamples,
  simulators: SimulatorSamples,
  arrange: ArrangeSamples,
  home: HomeSamples,
}

/**
 * Shows every component of `ui`, and `more` from other folders, for people and for the browser tests; never part of the
 * product.
 */
export function Gallery({ section, more }: { section?: string; more?: Sections }) {
  // Settled before the map is built, so an entry of `more` under one of these names can't be
  // reached by naming it. Returning early is allowed because `Gallery` itself calls no hooks.
  if (section === 'split') return <SplitSample />
  if (section === 'sticky') return <StickySample />
  // Thrown while rendering, because a React error boundary catches render errors but not those of
  // event handlers.
  if (section === 'crash') throw new Error('A page that cannot be drawn')
  // The later spread wins: an entry of `more` replaces a built-in one of the same key and keeps
  // its place in the order.
  const sections = { ...SECTIONS, ...more }
  const names = section ? [section] : Object.keys(sections)
  return (
    <Screen>
      <ScreenHeader overline="Gallery" title={section ?? 'All components'} />
      <Appearance />
      {names.map((name) => {
        // The capital letter makes JSX treat the variable as a component. Mounting it, rather than
        // calling it, gives each sample its own hook state.
        const Section = sections[name]
        return (
          <View key={name} testID={`section-${name}`} style={{ gap: Spacing.three }}>
            <Text variant="heading">{name}</Text>
            {Section ? <Section /> : <Text tone="danger">No such section</Text>}
          </View>
        )
      })}
    </Screen>
  )
}

/**
 * Uses each value as its own label, so `['art', 'no art']` becomes two options that read as they
 * are stored. `T` keeps the literal types, so `onChange` receives one of the given values and not
 * just a string.
 */
const options = <T extends string>(values: readonly T[]) => values.map((value) => ({ value, label: value }))

function Appearance() {
  // There is no local state: the toggles show what the theme hook returns and write back through
  // its setters. `artOn` is a boolean, so it is turned into one of two words for the toggle, and
  // comparing with 'art' turns it back.
  const { mode, setModePref, look, setLookPref, artOn, setArtOn } = useFactionTheme()
  return (
    <View style={{ gap: Spacing.two }}>
      <ChoiceToggle options={options<ModePref>(['dark', 'light'])} value={mode} onChange={setModePref} />
      <ChoiceToggle options={options(LOOKS)} value={look} onChange={setLookPref} />
      <ChoiceToggle
        options={options(['art', 'no art'])}
        value={artOn ? 'art' : 'no art'}
        onChange={(value) => void setArtOn(value === 'art')}
      />
    </View>
  )
}

/**
 * Index 0 gives 'Unit 1' and index 29 gives 'Unit 30'. The names are unique, so they also serve as
 * React keys and as the chosen value.
 */
const ROWS = Array.from({ length: 30 }, (_, index) => `Unit ${index + 1}`)

function SplitSample() {
  // Decides who scrolls: when split, the Screen's own scrolling is turned off and its content gets
  // `flex: 1` to fill the height; otherwise the page scrolls as one.
  const split = useSplit()
  // Undefined until a row is pressed, which leaves `detail` undefined too, next to the
  // placeholder.
  const [chosen, setChosen] = useState<string>()
  const list = ROWS.map((row) => (
    <Panel key={row} title={row} onPress={() => setChosen(row)} padded={false} />
  ))
  return (
    <Screen wide scroll={!split} contentStyle={split && { flex: 1 }}>
      <ScreenHeader title="Side by side" />
      <SplitView
        list={list}
        detail={chosen && <Text testID="detail">{chosen}</Text>}
        placeholder={<Text tone="muted">Pick a unit from the list.</Text>}
      />
    </Screen>
  )
}

function StickySample() {
  // Null until the Screen has mounted its scroll view, hence the optional call in `scrollTo`.
  const scrollView = useRef<ScrollView>(null)
  const { top } = useSafeAreaInsets()
  // The host and the Screen must be wired both ways: `onScroll` reports the position of the same
  // scroll view that `scrollTo` moves, and `bar` is laid over it. The panels get `ctx` from the
  // provider around the Screen. Three panels of 30 rows make the page long enough to scroll.
  const { ctx, onScroll, bar } = useStickyHeadHost({
    line: top,
    scrollTo: (y) => scrollView.current?.scrollTo({ y, animated: true }),
  })
  return (
    <StickyHeadCtx value={ctx}>
      <Screen scrollViewRef={scrollView} onScroll={onScroll} overlays={bar}>
        <ScreenHeader title="Pinned heads" />
        {['Characters', 'Battleline', 'Other'].map((title) => (
          <Panel key={title} title={title} collapsible collapsedSummary={<Text>{`${title} away`}</Text>}>
            {ROWS.map((row) => (
              <Text key={row}>{row}</Text>
            ))}
          </Panel>
        ))}
      </Screen>
    </StickyHeadCtx>
  )
}
