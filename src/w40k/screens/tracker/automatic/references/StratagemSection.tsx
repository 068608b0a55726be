/*
 * Lists the battle's Stratagems with buttons to spend command points on them, either now or for an
 * earlier phase. The phase being recorded lives in the tracker flow as lateAt: the
 * missed-Stratagem sheet sets it, and the button here clears it. Stratagems passes it down as
 * position, where undefined means the current phase, so verdicts and spends refer to the same
 * moment. While it is set, LateRows also lists what either side could have used in that phase.
 * Army Stratagems get one button, core ones up to one per player.
 */
import { useMemo } from 'react'
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { flip } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { AccentScope } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { BattleEngine } from '@/w40k/battle/engine/engine'
import type { BattlePosition } from '@/w40k/battle/records'
import { isPatrolGame } from '@/w40k/battle/rules/formats/gameTypes'
import { positionLabel } from '@/w40k/battle/rules/rows/phaseTexts'
import { coreStratagemSeats, type StratagemVerdict } from '@/w40k/battle/rules/rows/stratagemVerdicts'
import type { Stratagem } from '@/w40k/data/records'
import { PATROL } from '@/w40k/lists/formats/patrolLists'
import { StratUseButton } from '../../../shared/StratUseButton'
import type { RoundIndependentSectionProps } from '../../roundIndependentSection'
import { StratagemGroups, StratagemsPanel } from '../../stratagems/StratagemsPanel'
import { groupsSpanBothSides, type StratagemGroup, stratagemGroups } from '../../stratagems/stratagemGroups'
import { useBattleSession } from '../../useSession'
import { type TrackerView, useTrackerViewContext } from '../../view'
import { useFlowActions, useTrackerFlow, useWayToTrackerSheet } from '../flow/TrackerFlow'
import { TriggerRow } from '../phase/TriggerRow'
import { useArmiesInBattle } from './ArmyRulesSection'

/** All stratagems of the battle, to use now or to record for a phase that has been played. */
export const StratagemSection = ({ hold }: RoundIndependentSectionProps) => (
  <StratagemsPanel hold={hold}>
    <Stratagems />
  </StratagemsPanel>
)

/** The earlier phase for which the player is recording a missed Stratagem. Undefined while another round is shown. */
const useLatePosition = (view: TrackerView): BattlePosition | undefined =>
  useTrackerFlow(({ lateAt }) => (lateAt?.round === view.viewed ? lateAt : undefined))

function Stratagems() {
  const view = useTrackerViewContext()
  const engine = useBattleEngine()
  const armies = useArmiesInBattle()
  const isPatrol = useBattleSession(isPatrolGame)
  // Viewing another round makes this undefined without clearing lateAt, so recording resumes when
  // the player returns to that round.
  const late = useLatePosition(view)
  const { linked } = engine
  // Regrouping depends on the armies array keeping its identity, which the memo in
  // useArmiesInBattle provides. Core Stratagems are barred here for Patrol games only; other
  // formats pass an empty list.
  const groups = useMemo(
    () => stratagemGroups(armies, { linked, barredCore: isPatrol ? PATROL.barredCoreStratagems : [] }),
    [armies, linked, isPatrol],
  )
  // An army's button names its payer only if the groups cover both sides and the battle isn't
  // linked.
  const spansBoth = groupsSpanBothSides(groups)
  const use = { view, engine, position: late }
  return (
    <View style={styles.body}>
      <MissedStratagemButton view={view} late={late} />
      {late && <LateRows view={view} engine={engine} late={late} />}
      <StratagemGroups
        groups={groups}
        sides={view.sides}
        renderUse={(stratagem, group) =>
          group.army ? (
            <ArmyUse {...use} stratagem={stratagem} army={group.army} named={spansBoth && !linked} />
          ) : (
            <CoreUse {...use} stratagem={stratagem} />
          )
        }
      />
    </View>
  )
}

interface UseProps {
  view: TrackerView
  engine: BattleEngine
  /** Phase in which the Stratagem was used, if not the current one. */
  position: BattlePosition | undefined
  stratagem: Stratagem
}

function ArmyUse({
  engine,
  position,
  stratagem,
  army,
  named,
}: UseProps & { army: NonNullable<StratagemGroup['army']>; named: boolean }) {
  // The verdict is asked for the army's own side, and the available points are read from that same
  // side. Its reactive flag is passed on with the spend, together with the position it was worked
  // out for. Without a session, 0 points are available.
  const state = engine.stratagemState(stratagem, undefined, position, army.side)
  return (
    <StratUseButton
      state={state}
      available={engine.session?.[army.side].cp ?? 0}
      cost={Number(stratagem.cost)}
      payer={named ? army.who : undefined}
      onUse={(cost) =>
        engine.spendStratagem(stratagem.name, cost, state.reactive, undefined, undefined, position)
      }
    />
  )
}

/** Both players may be able to use a core Stratagem, so each can get a button. */
function CoreUse({ view, engine, position, stratagem }: UseProps) {
  const { session, linked } = engine
  if (!session) return null
  // When recording late, whose turn it was in that phase counts, not whose turn it is now.
  const turn = (position ?? session).activeTurn
  const seats = coreStratagemSeats(stratagem, linked, turn).map((side) => {
    const state = engine.stratagemState(stratagem, undefined, position, side)
    // A seat without a side needs its payer worked out. On a linked battle that is "me"; otherwise
    // it is the player whose turn it is, or the other one if the Stratagem is reactive. So on my
    // turn, unlinked, a reactive Stratagem is paid for by the opponent.
    const payer: Side = side ?? (linked ? 'me' : state.reactive ? flip(turn) : turn)
    return { side, state, payer }
  })
  const [first, second] = seats
  // Two seats barred with the same label, such as for a wrong phase, shrink to one button without
  // a player's name. If one of them merely lacks command points, both buttons stay. With a single
  // seat, second is undefined and the list is used as it is.
  const isOneAnswer = first && second && areBarredAlike(first.state, second.state)
  return (
    <View style={styles.seats}>
      {(isOneAnswer ? [first] : seats).map(({ side, state, payer }) => (
        <StratUseButton
          key={payer}
          state={state}
          available={session[payer].cp}
          cost={Number(stratagem.cost)}
          payer={side && !isOneAnswer ? view.sides[side].name : undefined}
          onUse={(cost) =>
            engine.spendStratagem(stratagem.name, cost, state.reactive, undefined, undefined, position)
          }
        />
      ))}
    </View>
  )
}

/**
 * Whether both players are barred from the Stratagem for the same reason, such as the wrong phase. Missing command
 * points and earlier uses always count as separate reasons.
 */
const areBarredAlike = (a: StratagemVerdict, b: StratagemVerdict): boolean =>
  [a, b].every(({ usable, block }) => !usable && block !== 'cp' && !block?.startsWith('used')) &&
  a.label === b.label

/** Button that starts and stops recording a forgotten Stratagem. */
function MissedStratagemButton({ view, late }: { view: TrackerView; late: BattlePosition | undefined }) {
  const { change } = useFlowActions()
  const wayToMissed = useWayToTrackerSheet()({ kind: 'missedStratagem' })
  // Uses the same round test as the sheet, so the button never opens an empty list.
  const hasEarlier = useBattleEngine((engine) =>
    engine.earlierPositions.some(({ round }) => round === view.viewed),
  )
  // This return has to stay below the hooks, which must run in the same order on every render.
  if (!hasEarlier) return null
  // Undefined when nothing is being recorded, which selects the "MISSED ONE?" texts. The press
  // action switches along with it: a tap either clears lateAt or opens the sheet.
  const label = late && positionLabel(late)
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={
        label
          ? tr('Stop recording for {lateLabel}', { lateLabel: label })
          : tr('Choose a phase already played and record a stratagem used in it')
      }
      {...(late ? { onPress: () => change(() => ({ lateAt: null })) } : wayToMissed)}
      style={[styles.missed, late && styles.recording]}
    >
      <Icon name={late ? 'close' : 'edit'} size={15} color={late ? Palette.warning : Palette.textSecondary} />
      <View style={styles.texts}>
        <Text variant="label" tone={late ? 'warning' : 'secondary'}>
          {label
            ? tr('RECORDING FOR {toUpperCase}', { toUpperCase: label.toUpperCase() })
            : tr('MISSED ONE?')}
        </Text>
        <Text variant="caption" tone="muted">
          {late
            ? tr(
                'Spends below are entered against that phase and marked out of phase in the event log. Tap to stop.',
              )
            : tr('Record a stratagem used in a phase already played. Pick which one.')}
        </Text>
      </View>
    </Pressable>
  )
}

interface LateRowsProps {
  view: TrackerView
  engine: BattleEngine
  late: BattlePosition
}

/** Both sides' Stratagems of an earlier phase, so that the player can record one that was used but not entered. */
function LateRows({ view, engine, late }: LateRowsProps) {
  // One key is held for the open row, so opening a row closes the one that was open before.
  const openRow = useTrackerFlow((flow) => flow.openRow)
  const { change } = useFlowActions()
  const { active, reactive } = engine.stratagemsAt(late)
  // The two prefixes keep keys unique when a Stratagem with the same id is in both lists. The key
  // is also what openRow stores, so without them both rows would open together.
  const rows = [
    ...active.map((row) => ({ row, reacts: false, key: `late-${row.id}` })),
    ...reactive.map((row) => ({ row, reacts: true, key: `latereact-${row.id}` })),
  ]
  // A row is barred only if it names its rounds and the late round isn't among them: rounds 1 and
  // 2 with a late round of 3 give "NOT ROUND 3". Without rounds the check yields undefined, not
  // false, and the row stays open to use.
  return rows.map(({ row, reacts, key }) => {
    // Unlinked, the player whose turn it was pays for active rows and the other for reactive ones.
    // Linked, "me" pays for both kinds. The payer also sets the row's colours.
    const payer = engine.linked ? 'me' : reacts ? flip(late.activeTurn) : late.activeTurn
    const { accent, bright } = view.sides[payer]
    return (
      <AccentScope key={key} accent={accent} bright={bright}>
        <TriggerRow
          row={row}
          reactive={reacts}
          spent={engine.stratagemSpent(row, reacts, late)}
          barred={
            row.rounds?.includes(late.round) === false
              ? tr('NOT ROUND {round}', { round: late.round })
              : undefined
          }
          payer={payer}
          open={openRow === key}
          onToggle={() => change((flow) => ({ openRow: flow.openRow === key ? null : key }))}
          onSpend={(cost) => engine.spendStratagem(row.name, cost, reacts, undefined, undefined, late)}
        />
      </AccentScope>
    )
  })
}

const styles = themedSheet(() => ({
  body: { gap: Spacing.two },
  seats: { gap: Spacing.one },
  missed: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    padding: Spacing.two,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
  },
  recording: { borderColor: Palette.warning },
  texts: { flex: 1, minWidth: 0 },
}))
