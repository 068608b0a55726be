import { memo, useCallback, useDeferredValue, useEffect, useRef, useState } from 'react'
import { type ScrollView, View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import type { Way } from '@/ui/preparedPage'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { createUnfolding, Unfolded, type Unfolding } from '@/ui/Unfolding'
import { useFocusEffect } from '@/ui/useFocusEffect'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { playedGameType, playIn } from '@/w40k/battle/setup/setup'
import { type SetupStep, type StepKey, stepIn, stepsFor } from '@/w40k/battle/setup/steps'
import { useSettledDisposition } from '../editor/DispositionPanel'
import { BeginButton } from './BeginButton'
import { RunningBattle } from './RunningBattle'
import { PutAside } from './room/PutAside'
import { RoomProvider, useBeginning } from './room/RoomProvider'
import { RoomSheets } from './room/RoomSheets'
import { TableNotes } from './room/TableNotes'
import { SetupProvider, useSetup, useSetupStore } from './SetupProvider'
import { SideColours } from './SideColours'
import { StepBar } from './StepBar'
import { StepTracker } from './StepTracker'
import { SECTIONS } from './sections'
import { TournamentSection } from './sections/TournamentSection'

/** Gathers all that a battle needs, step by step or at one look, and begins it. */
export function BattleSetupScreen() {
  const loaded = useBattles((state) => state.loaded)
  const page = useRef<ScrollView>(null)
  return (
    <Screen scrollViewRef={page}>
      <ScreenHeader title={tr('Battle Setup')} />
      {loaded && (
        <SetupProvider>
          <RoomProvider>
            <SideColours>
              <Steps onStep={() => page.current?.scrollTo({ y: 0, animated: false })} />
              <RoomSheets />
            </SideColours>
          </RoomProvider>
        </SetupProvider>
      )}
    </Screen>
  )
}

const newUnfoldings = () => new Map(stepsFor(undefined).map(({ key }) => [key, createUnfolding()]))

function Steps({ onStep }: { onStep: () => void }) {
  const { steps, round } = useSetup((setup) => ({
    steps: stepsFor(playedGameType(setup), playIn(setup).missionCards),
    round: setup.battle?.round,
  }))
  useSettledDisposition(useSetup(({ list }) => list?.id ?? ''))
  const isRunning = round !== undefined
  const [current, setCurrent] = useState<StepKey | 'all'>(isRunning ? 'all' : 'size')
  // What a player can do once their teammate tracks the battle stands at the head of the page.
  const isTracked = useBeginning(({ trackedIn }) => trackedIn !== undefined)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the page is moved only once
  useEffect(() => {
    if (isTracked) onStep()
  }, [isTracked])
  const aside = useBeginning((beginning) => beginning.aside)
  useEffect(() => {
    if (aside) setCurrent((now) => (now === 'all' ? now : aside))
  }, [aside])
  const step = current === 'all' ? undefined : stepIn(steps, current)
  const select = (key: StepKey | 'all') => {
    setCurrent(key)
    onStep()
  }
  const [unfoldings] = useState(newUnfoldings)
  const wayTo = (key: StepKey): Way => ({
    onPressIn: () => unfoldings.get(key)!.prepare(),
    onPress: () => select(key),
  })
  const { data } = useSetupStore()
  const next = step && steps[steps.indexOf(step) + 1]?.key
  // Not below another page, where lists may change all the time.
  useFocusEffect(
    useCallback(() => {
      const unfolding = next && unfoldings.get(next)
      if (!unfolding) return
      unfolding.prepareSoon()
      const stop = data.subscribe(unfolding.prepareSoon)
      return () => {
        stop()
        unfolding.forget()
      }
    }, [data, next, unfoldings]),
  )
  // What was built ahead is shown at once. Else the way answers the tap, and the sections follow.
  const later = useDeferredValue(step)
  const shown = step && unfoldings.get(step.key)!.get() ? step : later
  return (
    <>
      <StepTracker steps={steps} step={step} onSelect={select} wayTo={wayTo} />
      {/* What a running battle counts for was settled as it began. */}
      {!isRunning && <TournamentSection />}
      <Sections steps={steps} step={shown} unfoldings={unfoldings} />
      <TableNotes />
      <PutAside />
      {isRunning ? (
        <RunningBattle round={round} />
      ) : step ? (
        <StepBar steps={steps} step={step} onNeed={select} wayTo={wayTo} />
      ) : (
        <BeginButton onNeed={select} />
      )}
    </>
  )
}

interface SectionsProps {
  steps: readonly SetupStep[]
  /** Without one, all are shown. */
  step?: SetupStep
  unfoldings: ReadonlyMap<StepKey, Unfolding>
}

const Sections = memo(function Sections({ steps, step, unfoldings }: SectionsProps) {
  if (!step) return steps.map((each, at) => <DividedStep key={each.key} n={at + 1} step={each} />)
  return (
    <View>
      {steps.map((each) => (
        <Unfolded
          key={each.key}
          of={unfoldings.get(each.key)!}
          open={each.key === step.key}
          style={styles.sections}
        >
          <StepSections step={each} />
        </Unfolded>
      ))}
    </View>
  )
})

const StepSections = memo(({ step }: { step: SetupStep }) =>
  step.panels.flatMap((panel) => SECTIONS[panel].map((Section, at) => <Section key={`${panel} ${at}`} />)),
)

/** A step among all of them. */
function DividedStep({ n, step }: { n: number; step: SetupStep }) {
  useFactionTheme()
  return (
    <View style={styles.step}>
      <View style={styles.divider}>
        <Text variant="label" tone="accent" accessibilityRole="header">
          {tr('STEP {num} · {toUpperCase}', { num: n, toUpperCase: tr(step.title).toUpperCase() })}
        </Text>
      </View>
      <StepSections step={step} />
    </View>
  )
}

const styles = themedSheet(() => ({
  sections: { gap: Spacing.three },
  step: { gap: Spacing.three },
  divider: { paddingTop: Spacing.two, borderTopWidth: 1, borderColor: Palette.lineStrong },
}))
