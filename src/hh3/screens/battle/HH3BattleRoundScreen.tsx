/*
 * Runs the tracker for a battle in progress. The screen builds one round view from the store and
 * puts it in a context, from which the head, the sections, the foot, the spoken announcement and
 * the sheets each read. Memoised layers in between keep a battle change from redrawing the whole
 * page, and most sections may be drawn from a slightly older view so that the tapped part responds
 * first. When there is no view, a fallback explains why, using the last view that a spectator saw.
 */
import { memo, useDeferredValue, useRef, useState } from 'react'
import { View } from 'react-native'
import { BattleStepAnnouncer } from '@/battle/BattleStepAnnouncer'
import { TrackerSections } from '@/battle/TrackerSections'
import { usePanelCollapsed } from '@/battle/usePanelCollapsed'
import { tgHeresy as tg } from '@/i18n/content'
import { tr, trk } from '@/i18n/tr'
import { usePref } from '@/prefs/usePref'
import { ThemeScope, useThemeRepaint } from '@/theme/ThemeProvider'
import { normalizeArrangement } from '@/ui/arrange/arrangement'
import { trackerOrder } from '@/ui/arrange/arrangementPrefs'
import { LayoutLockButton } from '@/ui/arrange/LayoutLockButton'
import { TRACKER_SECTIONS_HH3 } from '@/ui/arrange/trackerSections'
import { FactionBanner } from '@/ui/FactionBanner'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { SheetHost } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import type { HH3TurnState } from '../../battle/records'
import { isInSubPhase, position } from '../../battle/turns'
import { useHH3Battle } from '../../battle/useHH3Battle'
import { useHH3Data } from '../../data/pack'
import { HH3DataState } from '../DataState'
import { useHH3Theme } from '../useHH3Theme'
import { ArmiesSection } from './ArmiesSection'
import { ChallengeSheet } from './ChallengeSheet'
import { ChallengesSection } from './ChallengesSection'
import { DeclareReactionSheet, ReactionCheckSheet } from './DeclareSheets'
import { LinkedBattleSection } from './LinkedBattleSection'
import { LeaveBattleButton, LogSection } from './LogSection'
import { ObjectivesSection } from './ObjectivesSection'
import { PsychicSection, psykersNow } from './PsychicSection'
import { ReactionsSection } from './ReactionsSection'
import { RememberSection, remindersOf } from './RememberSection'
import { ReservesSection, usableFlyers } from './ReservesSection'
import { Score } from './Score'
import { StatusesSection } from './StatusesSection'
import { TurnSection } from './TurnSection'
import { UnitSheet } from './UnitSheet'
import { VerdictSection, winnerLine } from './VerdictSection'
import { VictorySection } from './VictorySection'
import {
  type RoundSheets,
  type RoundView,
  RoundViewContext,
  type SectionProps,
  useRoundSheets,
  useRoundView,
  useRoundViewContext,
} from './view'

/**
 * The union comes from the list of section keys, so a key added there fails the type check until
 * SECTIONS has an entry for it.
 */
type SectionKey = (typeof TRACKER_SECTIONS_HH3)[number]

/**
 * The turn entry uses a wrapper that reads the context, while the others take the view handed to
 * them, which may lag behind. The satisfies check demands an entry for each key without widening
 * the types of the bodies.
 */
const SECTIONS = {
  linked: { title: trk('Linked Battle'), Body: LinkedBattleSection },
  verdict: { title: trk('The Verdict'), Body: VerdictSection },
  turn: { title: trk('Turn'), Body: TurnNow },
  reactions: { title: trk('Reactions'), Body: ReactionsSection },
  remember: { title: trk('Remember'), Body: RememberSection },
  objectives: { title: trk('Objectives'), Body: ObjectivesSection },
  victory: { title: trk('Victory Sub-Phase'), Body: VictorySection },
  reserves: { title: trk('Aerial Reserves'), Body: ReservesSection },
  psychic: { title: trk('Psychic'), Body: PsychicSection },
  challenges: { title: trk('Challenges'), Body: ChallengesSection },
  statuses: { title: trk('Status Checks'), Body: StatusesSection },
  armies: { title: trk('Armies'), Body: ArmiesSection },
  log: { title: trk('Log'), Body: LogSection },
} satisfies Record<SectionKey, unknown>

/** The sections that have nothing to show now. */
function absentNow(view: RoundView, isLinked: boolean): SectionKey[] {
  const { place, session } = view
  const { over, battleTurn } = session.turn
  // Once the battle is over, reactions, reminders, challenges and status checks go, while the
  // verdict and the Victory Sub-Phase stay. In the challenge sub-phase of a running battle,
  // challenges is true but verdict, victory and statuses are false.
  const present: Partial<Record<SectionKey, boolean>> = {
    linked: isLinked,
    verdict: over,
    reactions: !over,
    remember: !over && remindersOf({ ...view, conditions: session.conditions, battleTurn }).length > 0,
    victory: over || isInSubPhase(place, 'end', 'victory'),
    reserves: usableFlyers(view).length > 0,
    psychic: psykersNow(view).length > 0,
    challenges: !over && isInSubPhase(place, 'assault', 'challenge'),
    statuses: !over && isInSubPhase(place, 'end', 'statuses'),
  }
  // Only an explicit false hides a section. The turn, objectives, armies and log have no entry
  // above, so they give undefined and remain present.
  return TRACKER_SECTIONS_HH3.filter((key) => present[key] === false)
}

/** Tracks the running battle, from its first sub-phase to its record. */
export function HH3BattleRoundScreen() {
  const view = useRoundView(useRoundSheets())
  const watches = useHH3Battle(({ link }) => link?.seat === 'watch')
  // Keeps the last view a spectator saw, so that the result can still be told after the session is
  // gone. A ref is enough, since the render that needs it is already caused by the view's
  // disappearance.
  const watched = useRef<RoundView>(undefined)
  // Without a view this assignment is skipped, which is what preserves the last one. On a player's
  // phone the ref is set to undefined, so players get the ordinary empty screen.
  if (view) watched.current = watches ? view : undefined
  if (!view) return <NoBattle watched={watched.current} />
  return (
    <ThemeScope theme={view.themes[view.acting]}>
      <RoundViewContext value={view}>
        <Page page={view.page} />
      </RoundViewContext>
    </ThemeScope>
  )
}

/** Tells a spectator who watched to the end how the battle ended. */
function NoBattle({ watched }: { watched: RoundView | undefined }) {
  // Before hydration a missing session may only mean that the saved battle has not been read yet,
  // so the text says it is loading. The end of a watched battle takes precedence over this, and
  // over the state of the data.
  const hydrated = useHH3Battle((state) => state.hydrated)
  const { data, ...load } = useHH3Data()
  return (
    <Screen>
      <FactionBanner
        theme={useHH3Theme(undefined)}
        overline={tr('Horus Heresy')}
        title={tr('No Battle Underway')}
      />
      {watched ? (
        <Panel>
          <Text>{tr('The battle has ended.')}</Text>
          {watched.session.turn.over && <Text>{winnerLine(watched)}</Text>}
        </Panel>
      ) : data ? (
        <Panel>
          <Text>
            {hydrated ? tr('Set up a battle from the Horus Heresy home.') : tr('Loading the battle...')}
          </Text>
        </Panel>
      ) : (
        <HH3DataState {...load} />
      )}
    </Screen>
  )
}

/** Doesn't re-render when the battle changes. */
const Page = memo(function Page({ page }: Pick<RoundView, 'page'>) {
  // The memo compares just the page prop, so a new round view passes this component by. The head,
  // sections, foot and overlays still update, because React re-renders the readers of a context
  // even below a memoised parent.
  useThemeRepaint()
  // Scrolling is switched off while a section is being dragged, so that the page doesn't move
  // under the finger.
  const [dragging, setDragging] = useState(false)
  const { endedByOther, nextBegun } = useHH3Battle(({ endedByOther, nextBegun }) => ({
    endedByOther,
    nextBegun,
  }))
  // This is undefined without a session. In the message below, a finished battle wins over a newly
  // begun one: the player is asked to record it first.
  const isOver = useHH3Battle(({ session }) => session?.turn.over)
  return (
    <Screen
      scrollViewRef={page}
      scrollEnabled={!dragging}
      overlays={
        <>
          <SpokenTurn />
          <Sheets />
        </>
      }
    >
      <Head />
      {endedByOther && (
        <Panel>
          <Text>
            {isOver
              ? tr(
                  'The other player has ended the battle. Record it here, too, to keep it in your Battle Log.',
                )
              : nextBegun
                ? tr('The other player has begun another battle. End this one to join it.')
                : tr(
                    'The other player has ended the battle. It’s still open here: play on alone, or end it and record it in your Battle Log.',
                  )}
          </Text>
        </Panel>
      )}
      <View>
        <SectionsNow onDragging={setDragging} />
        <Foot />
      </View>
    </Screen>
  )
})

interface SectionsProps {
  onDragging: (dragging: boolean) => void
}

/**
 * Shows the tracker's sections. After a tap in an open sheet or in the turn section, the tapped part re-renders first,
 * and the other sections a moment later.
 */
function SectionsNow({ onDragging }: SectionsProps) {
  const view = useRoundViewContext()
  // After a change React first renders with the previous view here, then renders again with the
  // new one at lower priority.
  const later = useDeferredValue(view)
  // One open sheet is enough: it covers the sections, so their delay is hardly seen.
  const isCovered = Object.values(view.sheets).some((sheet) => sheet.get().isOpen)
  // Whether the sections may re-render a moment after the part that was tapped. They may not if a turn has just ended,
  // since its points must no longer be offered.
  const follows =
    isCovered || (later.session.turn !== view.session.turn && !isInSubPhase(later.place, 'end', 'victory'))
  // Moving on from the movement phase, for instance, gives the two views different turns, so the
  // sections keep the older view for a moment. If the older view is still in the victory
  // sub-phase, they take the new one at once. With no sheet open and the same turn, they also take
  // the new one. Once the deferred view has caught up, both choices are the same.
  return <Sections view={follows ? later : view} onDragging={onDragging} />
}

/**
 * Ignores the view that the tracker passes to its sections and reads the context, so the turn
 * section is up to date even while the others lag.
 */
function TurnNow({ hold }: SectionProps) {
  return <TurnSection view={useRoundViewContext()} hold={hold} />
}

/**
 * The memo is what makes the deferral pay: on the first, urgent render it gets the same older view
 * and can skip all the sections. This also relies on onDragging being a state setter, whose
 * identity doesn't change.
 */
const Sections = memo(function Sections({ view, onDragging }: SectionsProps & { view: RoundView }) {
  // Read straight from the store, so joining or leaving a room shows or hides the linked section
  // without waiting for the deferred view.
  const isLinked = useHH3Battle(({ link }) => link !== null)
  return (
    <TrackerSections
      tracker="hh3"
      keys={TRACKER_SECTIONS_HH3}
      sections={SECTIONS}
      absent={absentNow(view, isLinked)}
      view={view}
      onDragging={onDragging}
    />
  )
})

/**
 * Reads the whole view but hands on just the parts needed, so the memoised banner can skip a
 * change that leaves the turn, forces and themes as they were, such as one to the victory points.
 */
function Head() {
  const { session, forces, themes } = useRoundViewContext()
  return (
    <>
      <Banner turn={session.turn} forces={forces} themes={themes} />
      <Score vp={session.mission.vp} forces={forces} themes={themes} />
    </>
  )
}

interface BannerProps extends Pick<RoundView, 'forces' | 'themes'> {
  turn: HH3TurnState
}

const Banner = memo(function Banner({ turn, forces, themes }: BannerProps) {
  const { over, battleTurn, totalTurns, activeSide } = turn
  // The phase names are worked out even for a finished battle, but the subtitle that uses them is
  // then left out.
  const { phaseName, subPhaseName } = position(turn)
  return (
    <FactionBanner
      theme={themes[activeSide]}
      overline={
        over
          ? tr('Horus Heresy · Battle Complete')
          : tr('Battle Turn {battleTurn} of {totalTurns}', { battleTurn, totalTurns })
      }
      title={over ? tr('The Guns Fall Silent') : tr('{name} Acts', { name: tg(forces[activeSide].name) })}
      subtitle={over ? undefined : `${tr(phaseName)} · ${tr(subPhaseName)}`}
      right={<LayoutLockButton accent={themes[activeSide].accent} />}
    />
  )
})

/** The buttons that end the battle, shown here if the sections that have them are folded or hidden. */
function Foot() {
  const view = useRoundViewContext()
  const { data, session, forces, page } = view
  const { over } = session.turn
  // The log section folds under this same key, so folding it there brings the button up here.
  const [folded] = usePanelCollapsed('hh3Log')
  const [orders] = usePref(trackerOrder)
  const { hidden } = normalizeArrangement(orders.hh3, TRACKER_SECTIONS_HH3)
  // The verdict is repeated only for a finished battle whose verdict section is hidden. The leave
  // button doesn't depend on the battle being over, because folding or hiding the log takes away
  // its own button at any time.
  return (
    <>
      {over && hidden.includes('verdict') && <VerdictSection view={view} />}
      {(folded || hidden.includes('log')) && (
        <LeaveBattleButton data={data} forces={forces} page={page} isOver={over} />
      )}
    </>
  )
}

function SpokenTurn() {
  const { session, forces, acting, place } = useRoundViewContext()
  const { over, battleTurn, totalTurns } = session.turn
  // The parts run from the narrowest to the widest: sub-phase, phase, acting force, then battle
  // turn. A finished battle is reduced to one part.
  const parts = over
    ? [tr('Horus Heresy · Battle Complete')]
    : [
        tr(place.subPhaseName),
        tr(place.phaseName),
        tr('{name} Acts', { name: tg(forces[acting].name) }),
        tr('Battle Turn {battleTurn} of {totalTurns}', { battleTurn, totalTurns }),
      ]
  return <BattleStepAnnouncer parts={parts} />
}

function Sheets() {
  const view = useRoundViewContext()
  // Each controller holds both the item its sheet is about and whether it is open. For the check
  // sheet the item is the reaction and row passed on after a declaration, which is why it can be
  // spread into the props.
  const { declare, check, unit, challenge } = view.sheets
  return (
    <>
      <SheetHost of={declare}>
        {({ reaction }, isOpen) => (
          <DeclareReactionSheet view={view} reaction={reaction} visible={isOpen} onClose={declare.close} />
        )}
      </SheetHost>
      <SheetHost of={check}>
        {(item, isOpen) => (
          <ReactionCheckSheet view={view} {...item} visible={isOpen} onClose={check.close} />
        )}
      </SheetHost>
      <Units sheet={unit} themes={view.themes} />
      <SheetHost of={challenge}>
        {(_, isOpen) => <ChallengeSheet view={view} visible={isOpen} onClose={challenge.close} />}
      </SheetHost>
    </>
  )
}

interface UnitsProps extends Pick<RoundView, 'themes'> {
  sheet: RoundSheets['unit']
}

/**
 * The sheet for a unit's condition. Memoised, so that a tap in the sheet re-renders only its rows, not the sheet
 * itself.
 */
const Units = memo(function Units({ sheet, themes }: UnitsProps) {
  // The accent follows the side of the unit, not the acting side, so a unit of either force opens
  // in its own colours.
  return (
    <SheetHost of={sheet}>
      {(row, isOpen) => (
        <UnitSheet row={row} accent={themes[row.side].accent} visible={isOpen} onClose={sheet.close} />
      )}
    </SheetHost>
  )
})
