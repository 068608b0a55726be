/*
 * Lets the players settle how each side gets its secondary missions. Each side has a Tactical or
 * Fixed switch, and below it a block that depends on that switch and on the tracking mode. The
 * parts take only a side as a prop; they read the shared setup and write back to it, so a change
 * in the switch swaps the block under it. Once a battle exists, the switch and the fixed missions
 * are locked.
 */
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { Panel } from '@/ui/Panel'
import { SectionLabel } from '@/ui/SectionLabel'
import { Segments } from '@/ui/Segments'
import { Text } from '@/ui/Text'
import type { SecondaryMode } from '@/w40k/battle/records'
import { KOTC_SETUP_LINES } from '@/w40k/battle/rules/formats/kotcBattle'
import { FIXED_MISSIONS, MAX_FIXED, withFixedMissionToggled } from '@/w40k/battle/setup/details'
import {
  fixedMissionsOf,
  playedGameType,
  realCardsSetting,
  secondaryModeOf,
  trackingModeOf,
} from '@/w40k/battle/setup/setup'
import { TickRow } from '../../shared/TickRow'
import { FixedMissionRow } from '../FixedMissionRow'
import { useChangeSetup, useSetup } from '../SetupProvider'
import { useSideColours } from '../SideColours'
import { sectionStyle } from './sectionStyle'

export function SecondarySection() {
  // Any defined linked code hides the opponent's half, and with it the label over mine, since
  // there is then nothing to tell apart. The name is trimmed so that one made of spaces falls back
  // to the general label.
  const { isLinked, isRunning, opponent } = useSetup(({ choices, battle }) => ({
    isLinked: choices.linkedCode !== undefined,
    isRunning: battle !== null,
    opponent: choices.opponentName.trim(),
  }))
  return (
    <Panel title={tr('Secondary Missions')}>
      <View style={sectionStyle}>
        {!isLinked && <SectionLabel>{tr('YOU')}</SectionLabel>}
        <Mode side="me" />
        {isRunning && (
          <Text variant="caption" tone="muted">
            {tr(
              'Tactical or Fixed, and the Fixed missions, are chosen before the battle and stay as they are once it has begun.',
            )}
          </Text>
        )}
        <Cards side="me" />
        {!isLinked && (
          <>
            <SectionLabel>{opponent.toUpperCase() || tr('OPPONENT')}</SectionLabel>
            <Mode side="opponent" />
            <Cards side="opponent" />
          </>
        )}
      </View>
    </Panel>
  )
}

/**
 * Each side has its own key in the setup, so picking Fixed for the opponent writes oppMode and
 * leaves mode alone. A running battle disables the whole control, while the kotc game type
 * disables just the Fixed option. That restriction holds for both sides, but its explanation
 * appears once, under my switch.
 */
function Mode({ side }: { side: Side }) {
  const { accent } = useSideColours()[side]
  const change = useChangeSetup()
  const { mode, inColosseum, isRunning } = useSetup((setup) => ({
    mode: secondaryModeOf(setup, side),
    inColosseum: playedGameType(setup) === 'kotc',
    isRunning: setup.battle !== null,
  }))
  return (
    <>
      <Segments<SecondaryMode>
        options={[
          { value: 'tactical', label: tr('Tactical') },
          { value: 'fixed', label: tr('Fixed'), disabled: inColosseum },
        ]}
        value={mode}
        accent={accent}
        disabled={isRunning}
        onChange={(chosen) => change(side === 'me' ? { mode: chosen } : { oppMode: chosen })}
      />
      {inColosseum && side === 'me' && (
        <Text variant="caption" tone="muted">
          {tr(KOTC_SETUP_LINES.tacticalWhy)}
        </Text>
      )}
    </>
  )
}

/**
 * Fixed is tested before the tracking mode, because fixed missions have to be chosen whoever
 * tracks the battle. Fixed with manual tracking therefore gives the mission list, Tactical with
 * manual tracking gives the caption, and Tactical with automatic tracking gives the real-cards
 * switch.
 */
function Cards({ side }: { side: Side }) {
  const { mode, byHand } = useSetup((setup) => ({
    mode: secondaryModeOf(setup, side),
    byHand: trackingModeOf(setup) === 'manual',
  }))
  // Only the last branch uses this label, but React needs the same hooks in the same order on each
  // render, so it must stay above the early returns.
  const oppLabel = useOpponentLabel()
  if (mode === 'fixed') return <FixedCards side={side} />
  if (!byHand) return <RealCards side={side} />
  return (
    <Text variant="caption" tone="muted">
      {side === 'me'
        ? tr(
            'Manual tracking: the app deals no cards. Add each Secondary Mission you draw from the battle screen.',
          )
        : tr(
            'Manual tracking: the app deals no cards. Add each Secondary Mission {oppLabel} draws from the battle screen.',
            { oppLabel },
          )}
    </Text>
  )
}

/**
 * The fallback is written to fit inside a sentence, unlike the capital heading in the panel. " Ann
 * " becomes "Ann", and a name of spaces becomes "your opponent".
 */
const useOpponentLabel = () => useSetup(({ choices }) => choices.opponentName.trim()) || tr('your opponent')

/** Switch for drawing the side's tactical cards from a real deck on the table. */
function RealCards({ side }: { side: Side }) {
  const { accent } = useSideColours()[side]
  const change = useChangeSetup()
  // The toggle below writes the inverse of this value, so a tap always reverses what the row
  // shows, even where the setting was derived and not stored.
  const on = useSetup((setup) => realCardsSetting(setup, side))
  const oppLabel = useOpponentLabel()
  const texts = side === 'me' ? myCardTexts(on) : theirCardTexts(on, oppLabel)
  return (
    <>
      <TickRow
        on={on}
        accent={accent}
        title={tr('Draw With Real Cards')}
        caption={texts.what}
        onToggle={() => change(side === 'me' ? { manualDraws: !on } : { oppManualDraws: !on })}
      />
      <Text variant="caption" tone="muted">
        {texts.how}
      </Text>
    </>
  )
}

/**
 * Only the second text depends on the switch; the first describes the option itself and reads the
 * same on or off. The texts are built on each call, so translation happens during render and not
 * once at load.
 */
const myCardTexts = (on: boolean) => ({
  what: tr('Pick the Secondary Missions you drew. The app never draws for you.'),
  how: on
    ? tr(
        'Draw your physical cards each Command phase, then pick them with the Choose Drawn Secondaries button on the battle screen.',
      )
    : tr('The deck is shuffled now; draw two each Command phase during the battle.'),
})

/**
 * Unlike my own texts, these carry the opponent's label as a parameter, so a translation can place
 * the name where its grammar needs it.
 */
const theirCardTexts = (on: boolean, oppLabel: string) => ({
  what: tr('Pick the Secondary Missions {oppLabel} drew. The app never draws for you.', { oppLabel }),
  how: on
    ? tr(
        'Draw {oppLabel}’s physical cards each Command phase, then pick them with the Choose Drawn Secondaries button on the battle screen.',
        { oppLabel },
      )
    : tr(
        'A separate deck is shuffled for {oppLabel}; two cards are drawn each Command phase during the battle.',
        { oppLabel },
      ),
})

/**
 * The toggle passes a function to the setup change, so the new selection is worked out from the
 * setup handed to it and not from the one captured at render. This matters when two taps follow
 * each other quickly.
 */
function FixedCards({ side }: { side: Side }) {
  const { accent } = useSideColours()[side]
  const change = useChangeSetup()
  // Once the count reaches MAX_FIXED, every row is told that the selection is full, including the
  // chosen ones. A row therefore needs both flags to tell a mission that can still be removed from
  // one that can't be added.
  const chosen = useSetup((setup) => fixedMissionsOf(setup, side))
  const isRunning = useSetup(({ battle }) => battle !== null)
  return (
    <>
      <Text variant="caption" tone="muted">
        {tr(
          'Choose {MAX_FIXED} of the {FIXED_SECONDARIESCount} Fixed missions ({fixedCount} selected). Each scores at most 20 VP over the battle. Tap a mission to read its rules.',
          { MAX_FIXED, FIXED_SECONDARIESCount: FIXED_MISSIONS.length, fixedCount: chosen.length },
        )}
      </Text>
      {FIXED_MISSIONS.map((name) => (
        <FixedMissionRow
          key={name}
          name={name}
          chosen={chosen.includes(name)}
          full={chosen.length >= MAX_FIXED}
          locked={isRunning}
          tint={accent}
          onToggle={() => change((setup) => withFixedMissionToggled(setup, side, name))}
        />
      ))}
    </>
  )
}
