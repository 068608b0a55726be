/*
 * Gathers the ways in which victory points change in the Victory Sub-Phase: objectives,
 * secondaries, a Counter Offensive, sudden death and corrections by hand. The components work out
 * from the session what they show and allow, and hold no state themselves. A press passes a change
 * built by battle/session to hh3Battle.change, and the new session then decides which buttons
 * remain. The score button serves the acting side, whereas the other parts deal with both sides.
 */
import { View } from 'react-native'
import { tgHeresy as tg } from '@/i18n/content'
import { joinWithColon, tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Labelled } from '@/ui/Labelled'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { StepControl } from '@/ui/StepControl'
import { Text } from '@/ui/Text'
import {
  counterOffensiveActive,
  missionOf,
  SECONDARIES,
  SUDDEN_DEATH_BONUS,
  secondaryRefusal,
  sideTabled,
  victoryPreview,
} from '../../battle/missions'
import { type HH3Side, otherSide } from '../../battle/records'
import {
  correctVictoryPoints,
  counterOffensive,
  isScored,
  mayDeclareCounterOffensive,
  playerTurnKeyOf,
  scoreObjectives,
  scoreSecondaryObjective,
  suddenDeath,
  takeBackSecondary,
} from '../../battle/session'
import { unitConditionOf } from '../../battle/units'
import { hh3Battle } from '../../battle/useHH3Battle'
import type { HH3SecondaryKey } from '../../data/records'
import { Caption, Frame, SwitchForEachSide } from './parts'
import type { RoundView, SectionProps } from './view'

/**
 * The const assertion gives the elements the type 0 | 1 instead of number, so they can index the
 * pairs of forces and themes and be passed as a side.
 */
const SIDES = [0, 1] as const

/** The points that can be scored now. */
export function VictorySection({ view, hold }: SectionProps) {
  const { data, session, themes, acting } = view
  // Once turn.over is set, the score button and sudden death go away. Secondaries and corrections
  // stay, so that the final score can still be settled.
  const { mission, turn } = session
  return (
    <Panel accent accentColor={themes[acting].accent} title={tr('Victory Sub-Phase')} hold={hold}>
      <View style={rowStyles.roomy}>
        {SIDES.map((side) => (
          <CounterOffensive key={side} view={view} side={side} />
        ))}
        {!turn.over && missionOf(data, mission) && <ScoreButton view={view} />}
        {!turn.over && <SuddenDeath view={view} />}
        <Secondaries view={view} />
        <Points view={view} />
      </View>
    </Panel>
  )
}

/**
 * Declares a Counter Offensive. Shown above the button that scores, since it only doubles points that are scored
 * afterwards.
 */
function CounterOffensive({ view, side }: { view: RoundView; side: HH3Side }) {
  const { session, forces, themes } = view
  const { accent, accentBright } = themes[side]
  // There are three cases: if it is declared, the side's name and the reminder show; if it may be
  // declared, the reminder and the button show; otherwise nothing does. The turn is passed along
  // because a declaration holds for one Battle Turn.
  const isDeclared = counterOffensiveActive(session.mission, side, session.turn)
  if (!isDeclared && !mayDeclareCounterOffensive(session, side)) return null
  const name = tg(forces[side].name)
  return (
    <Frame accent={accent}>
      {isDeclared && <Text color={accentBright}>{name}</Text>}
      <Caption>{tr('Counter Offensive: objective points are doubled this Battle Turn.')}</Caption>
      {!isDeclared && (
        <AccentButton
          fullWidth
          variant="outline"
          accentColor={accent}
          title={tr('{name}: Declare Counter Offensive', { name })}
          onPress={() => hh3Battle.change(counterOffensive(side, forces[side].name))}
        />
      )}
    </Frame>
  )
}

function ScoreButton({ view: { data, session, forces, themes, acting } }: { view: RoundView }) {
  // The preview gives the total for the acting side before anything is scored, so the button can
  // name the points that a press is about to add.
  const { total } = victoryPreview(session.mission, acting, session.turn)
  // Scoring is remembered by the key of the player turn, so the button stays closed until that key
  // changes. The label tests this before the total, so that a player who has scored doesn't read
  // that no objectives are held.
  const spent = isScored(session, playerTurnKeyOf(session))
  const label = spent
    ? tr('Scored This Sub-Phase')
    : total > 0
      ? tr('Score {total} VP For {name}', { total, name: tg(forces[acting].name) })
      : tr('No Objectives Held')
  return (
    <AccentButton
      fullWidth
      accentColor={themes[acting].accent}
      title={label}
      disabled={spent || total === 0}
      onPress={() => hh3Battle.change(scoreObjectives(data))}
    />
  )
}

/** Lets the player end the battle once a side has no models left on the battlefield. */
function SuddenDeath({ view: { data, session, forces, units } }: { view: RoundView }) {
  // There is one list of rows for each side, so one stands for side 0 and two for side 1. A unit
  // counts as destroyed by the mark set in its condition, and flyers are passed as offTable.
  const [one, two] = units.map((rows) =>
    sideTabled(
      rows.map(({ key, flyer }) => ({
        destroyed: unitConditionOf(session, key).destroyed === true,
        offTable: flyer,
      })),
    ),
  )
  if (!one && !two) return null
  // Holds the side without models, not the side that gains. If just side 0 is tabled, the value is
  // 0 and the button names side 1 for the bonus. Compare it with 'both' and don't test whether it
  // is truthy, since 0 is a side.
  const tabled = one && two ? 'both' : one ? 0 : 1
  const told =
    tabled === 'both'
      ? tr('SUDDEN DEATH: neither side has models on the battlefield.')
      : tr('SUDDEN DEATH: {name} has no models on the battlefield.', { name: tg(forces[tabled].name) })
  return (
    <Frame>
      <Text tone="danger">{told}</Text>
      <Caption>{tg(data.battle?.scoring?.suddenDeath ?? '')}</Caption>
      <AccentButton
        fullWidth
        variant="outline"
        title={
          tabled === 'both'
            ? tr('End The Battle: Mutual Destruction')
            : tr('End The Battle: +{SUDDEN_DEATH_BONUS} VP To {name}', {
                SUDDEN_DEATH_BONUS,
                name: tg(forces[otherSide(tabled)].name),
              })
        }
        onPress={() => hh3Battle.change(suddenDeath(tabled))}
      />
    </Frame>
  )
}

function Secondaries({ view: { data, session, forces, themes } }: { view: RoundView }) {
  const { mission, turn } = session
  // Whether a secondary may be scored can depend on the time in the battle, so the refusal check
  // gets the Battle Turn and whether the battle is over.
  const moment = { battleTurn: turn.battleTurn, battleOver: turn.over }
  const record = missionOf(data, mission)
  const isHeld = (side: HH3Side, key: HH3SecondaryKey) => mission.secondaries[side].includes(key)
  return SECONDARIES.map(({ key, label }) => {
    // Undefined if the mission isn't found or gives this secondary no value. The row still
    // appears, but without a number and with the switches of both sides disabled.
    const value = record?.secondaries[key]
    return (
      <View key={key} style={styles.secondary}>
        <Text>{value === undefined ? label : `${label} (${value})`}</Text>
        <Caption>{tg(data.battle?.secondaries?.[key] ?? '')}</Caption>
        <SwitchForEachSide
          forces={forces}
          themes={themes}
          isOn={(side) => isHeld(side, key)}
          tells={(name) => joinWithColon(label, name)}
          isDisabled={(side) =>
            value === undefined ||
            (!isHeld(side, key) && secondaryRefusal(mission, side, key, moment) !== undefined)
          }
          onPress={(side) => {
            // The switch scores a secondary that isn't held and takes back one that is. The
            // refusal is asked only for the first case, so a secondary scored by mistake can be
            // taken back even when it could no longer be scored.
            const change = isHeld(side, key) ? takeBackSecondary : scoreSecondaryObjective
            hh3Battle.change(change(data, side, key, forces[side].name))
          }}
        />
      </View>
    )
  })
}

/** Lets players correct the victory points, since their rulebook may score the mission differently. */
function Points({ view: { session, forces } }: { view: RoundView }) {
  return (
    <Labelled label={tr('Victory Points')}>
      <Caption>
        {tr('If your rulebook scores this mission differently, set each side’s points here.')}
      </Caption>
      {SIDES.map((side) => {
        const { name } = forces[side]
        // Returns a handler, since correct(1) is called during rendering while the change must
        // wait for the press.
        const correct = (by: number) => () => hh3Battle.change(correctVictoryPoints(side, by, name))
        // At 0 points the minus handler is left out, so a correction can't take a side below zero:
        // from 1 a press gives 0, and then the handler is gone. This control sets no upper limit.
        return (
          <View key={side} style={rowStyles.row}>
            <Text style={rowStyles.name}>{tg(name)}</Text>
            <StepControl
              bare
              value={session.mission.vp[side]}
              label={tr('VP of {name}', { name: tg(name) })}
              onMinus={session.mission.vp[side] > 0 ? correct(-1) : undefined}
              onPlus={correct(1)}
            />
          </View>
        )
      })}
    </Labelled>
  )
}

const styles = themedSheet(() => ({ secondary: { gap: Spacing.one } }))
