/*
 * Builds the checklists of moves made around deployment and after the first-turn roll-off, grouped
 * by step. One hook reads the setup, groups the moves and prepares the opponent's name. The two
 * exported components pick their steps from it and pair each with a caption that says who acts
 * first. A shared panel draws the rows and writes ticks back to the setup, from which the next
 * render reads them.
 */
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import {
  canTick,
  isMoveTicked,
  type PreBattleMove,
  preBattleMovesByStep,
  withMoveTicked,
} from '@/w40k/battle/setup/moves'
import { playRulesOfSetup } from '@/w40k/battle/setup/setup'
import { PreBattleMoveRow } from '../PreBattleMoveRow'
import { useChangeSetup, useSetup } from '../SetupProvider'
import { useSideColours } from '../SideColours'
import { sectionStyle } from './sectionStyle'

// Checklists of the moves that both players make before the first turn.

function useMoves() {
  // The whole setup is selected because the grouping and the play rules both take it in full. The
  // price is a new render on any setup change.
  const setup = useSetup((whole) => whole)
  const { defender, firstTurn, opponentName } = setup.choices
  // Trimming first makes a name of only spaces count as missing. This fallback is capitalised
  // because the captions can open with the name; the panel below uses its own lower-case one.
  const name = opponentName.trim() || tr('Your opponent')
  const { scoutsInTurns } = playRulesOfSetup(setup)
  return { defender, firstTurn, name, scoutsInTurns, ...preBattleMovesByStep(setup) }
}

/** Checklists for the steps before the roll-off for the first turn, such as redeploying units. */
export function DeploymentMoves() {
  const { formations, deploy, redeploy, defender, name } = useMoves()
  return (
    <>
      <Moves
        title={tr('Battle Formations')}
        caption={tr('Before anyone deploys, both of you at once.')}
        moves={formations}
      />
      <Moves title={tr('Deploy Armies')} caption={deployCaption(defender, name)} moves={deploy} />
      <Moves title={tr('Redeploy Units')} caption={redeployCaption(defender, name)} moves={redeploy} />
    </>
  )
}

/** The moves after the roll-off for the first turn. */
export function FirstTurnMoves() {
  const { afterFirstTurn: moves, firstTurn, name, scoutsInTurns } = useMoves()
  // `every` is also true for an empty list, but the panel draws nothing then, so that title is
  // never seen. A single move of another kind is enough for the general title.
  const onlyScouts = moves.every(({ kind }) => kind === 'scouts')
  return (
    <Moves
      title={onlyScouts ? tr('Scout Moves') : tr('Pre-battle Moves')}
      caption={scoutsInTurns ? turnsCaption(firstTurn, name) : allAtOnceCaption(firstTurn, name)}
      moves={moves}
    />
  )
}

/**
 * The defender sets up first. While nobody is recorded, the caption states the rule by role
 * instead of naming a player.
 */
function deployCaption(defender: Side | undefined, name: string): string {
  if (defender === 'me') return tr('During deployment. You defend, so you set up first, then you take turns.')
  return defender
    ? tr('During deployment. {name} defends, so they set up first, then you take turns.', { name })
    : tr('During deployment. The Defender sets up first, then you take turns.')
}

/**
 * The test is the other way round from `deployCaption`, because here the attacker acts first: a
 * defender of "opponent" means that you redeploy first.
 */
function redeployCaption(defender: Side | undefined, name: string): string {
  if (defender === 'opponent')
    return tr('After both armies are deployed. You attack, so you redeploy first, then you take turns.')
  return defender
    ? tr('After both armies are deployed. {name} attacks, so they redeploy first, then you take turns.', {
        name,
      })
    : tr('After both armies are deployed. The Attacker redeploys first, then you take turns.')
}

/**
 * For rules where the sides alternate unit by unit. The other caption function covers rules where
 * one side finishes all its moves before the other starts.
 */
function turnsCaption(firstTurn: Side | undefined, name: string): string {
  if (firstTurn === 'me') return tr('You go first, so you move a unit first, then you take turns.')
  return firstTurn
    ? tr('{name} goes first, so they move a unit first, then you take turns.', { name })
    : tr('Pick who goes first: that player moves a unit first, then you take turns.')
}

function allAtOnceCaption(firstTurn: Side | undefined, name: string): string {
  if (firstTurn === 'me') return tr('You go first, so you move all your units first.')
  return firstTurn
    ? tr('{name} goes first, so they move all their units first.', { name })
    : tr('Pick who goes first: that player moves all their units first.')
}

/**
 * The caption arrives ready-made, so the panel needs to know nothing about steps or turn order.
 */
interface MovesProps {
  title: string
  caption: string
  moves: readonly PreBattleMove[]
}

function Moves({ title, caption, moves }: MovesProps) {
  const colours = useSideColours()
  const change = useChangeSetup()
  const setup = useSetup((whole) => whole)
  const opponent = setup.choices.opponentName.trim() || tr('your opponent')
  // A step without moves leaves no empty panel behind. The check has to stay below the hooks,
  // since React needs the same hooks in the same order on each render.
  if (!moves.length) return null
  return (
    <Panel title={title}>
      <View style={sectionStyle}>
        <Text variant="caption" tone="muted">
          {caption}
        </Text>
        {moves.map((move) => (
          <PreBattleMoveRow
            key={move.id}
            move={move}
            whose={move.owner ?? (move.side === 'me' ? tr('You') : opponent)}
            on={isMoveTicked(setup, move.id)}
            tint={colours[move.side].accent}
            disabled={!canTick(setup, move)}
            onToggle={() => change((now) => withMoveTicked(now, move.id))}
          />
        ))}
      </View>
    </Panel>
  )
}
