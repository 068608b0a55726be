import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { usePanelCollapsed } from '@/battle/usePanelCollapsed'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { isLinked } from '@/w40k/battle/engine/battle'
import { manualDrawsFor, secondaryModeFor } from '@/w40k/battle/rules/cards/secondaryDeck'
import { drawnCards, isActiveCard } from '@/w40k/battle/rules/cards/secondaryEvents'
import { hasMissionCards, secondariesPlayed } from '@/w40k/battle/rules/formats/gameTypes'
import { coreRulesOf } from '@/w40k/battle/rules/rows/coreByEdition'
import { phaseTitle } from '@/w40k/battle/rules/rows/phaseTexts'
import type { PhaseId } from '@/w40k/data/phases'
import { rosterEdition } from '@/w40k/data/registry'
import { useBattleSession, useBattleSessionFields } from '../../useSession'
import type { SectionProps } from '../../view'
import { AllPrioritiesButton } from '../choices/AllPrioritiesButton'
import { ChoiceCards } from '../choices/ChoiceCards'
import { HiddenRows, RowList } from './RowList'
import { groupActivePlayerRows, hasNothingToList } from './rowItems'
import { useActivePlayerRows } from './usePhaseRows'

/** Lists what the player whose turn it is can or must do in this phase. */
export function PhasePanel({ view, hold }: SectionProps) {
  const [folded, toggle] = usePanelCollapsed('phase')
  const side = useBattleSession<Side>((session) => (isLinked(session) ? 'me' : session.activeTurn))
  const { phase, activeTurn } = useBattleSessionFields('phase', 'activeTurn')
  const toAct = useBattleEngine((engine) => engine.triggers.length)
  // Titled after the player whose turn it is, even if a linked phone lists what its own player can do.
  const { name, accent } = view.sides[activeTurn]
  return (
    <Panel
      title={`${name.toUpperCase()} · ${phaseTitle(phase)}`}
      titleName={name.toUpperCase()}
      accentColor={accent}
      headerRight={tr('{v} to act', { v: toAct })}
      collapsible
      collapsed={folded}
      onCollapsedChange={toggle}
      hold={hold}
    >
      <View style={styles.panel}>
        <Rows side={side} phase={phase} view={view} />
      </View>
    </Panel>
  )
}

interface RowsProps extends Pick<SectionProps, 'view'> {
  side: Side
  phase: PhaseId
}

function Rows({ side, phase, view }: RowsProps) {
  const items = useActivePlayerRows()
  const limits = useBattleSession((session) => coreRulesOf(rosterEdition(session)).stratagems.limits)
  const { prioritiesOn, list, roundStart } = useBattleEngine((engine) => ({
    prioritiesOn: engine.prioritiesOn,
    list: engine.priorityList.acting,
    roundStart: engine.roundStart,
  }))
  const { first, paid, others } = groupActivePlayerRows(items, prioritiesOn)
  const common = { list, seat: 'acting', side, view } as const
  return (
    <>
      {roundStart && (
        <Text variant="label" color={view.sides[side].accent}>
          {tr('◆ Start of Battle Round {round}', { round: view.round })}
        </Text>
      )}
      <DealtCards side={side} />
      <RowList {...common} items={first} />
      {phase === 'end' && <EndOfTurn opponent={view.sides.opponent.name} />}
      <ChoiceCards view={view} />
      {!prioritiesOn && paid.length > 0 && (
        <Text variant="label" tone="muted">
          {tr('STRATAGEMS')}
        </Text>
      )}
      <RowList {...common} items={paid} />
      {paid.some(({ kind }) => kind === 'quick' || kind === 'newOrders') && (
        <Text variant="caption" tone="muted">
          {tr(limits)}
        </Text>
      )}
      <RowList {...common} items={others} />
      {hasNothingToList(items, prioritiesOn) && (
        <Text tone="muted">{tr('Nothing flagged for this phase.')}</Text>
      )}
      <HiddenRows seat="acting" />
      <AllPrioritiesButton accent={view.sides.me.accent} />
    </>
  )
}

/** The cards that the app dealt for this turn and that are still in hand. */
function DealtCards({ side }: { side: Side }) {
  const names = useBattleSession((session) => {
    const isDealt =
      session.phase === 'command' &&
      session.activeTurn === side &&
      secondaryModeFor(session, side) === 'tactical' &&
      !manualDrawsFor(session, side)
    const held = isDealt ? drawnCards(session, side).filter(isActiveCard) : []
    return held.map(({ name }) => tg(name)).join(', ')
  })
  return names ? <Text variant="label">{tr('Drawn this round: {cards}', { cards: names })}</Text> : null
}

function EndOfTurn({ opponent }: { opponent: string }) {
  const { isMine, scoresHere } = useBattleSession((session) => {
    const isMine = session.activeTurn === 'me'
    // A linked opponent scores on their own phone.
    const mayScore = isMine || !isLinked(session)
    return { isMine, scoresHere: mayScore && hasMissionCards(session) && secondariesPlayed(session) }
  })
  if (!scoresHere)
    return (
      <Text variant="caption" tone="secondary">
        {tr('Resolve end-of-turn effects before passing the turn.')}
      </Text>
    )
  return (
    <Text variant="caption" tone="secondary">
      {isMine
        ? tr('Resolve end-of-turn effects and score your end-of-turn secondaries before passing the turn.')
        : tr(
            'Resolve end-of-turn effects and score {oppTeam}’s end-of-turn secondaries before passing the turn.',
            { oppTeam: opponent },
          )}
    </Text>
  )
}

const styles = themedSheet(() => ({ panel: { gap: Spacing.one } }))
