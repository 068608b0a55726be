import { ScrollView, View } from 'react-native'
import { tg } from '@/i18n/content'
import { sayValue } from '@/i18n/phrase'
import { tr } from '@/i18n/tr'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Dialog } from '@/ui/Dialog'
import { usePageEffect } from '@/ui/pageOpening'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { useHadTimeToSee } from '@/ui/useHadTimeToSee'
import type { IncomingProposal, SummaryRow } from '@/w40k/battle/room/messages'
import { needBeforeConfirming } from '@/w40k/battle/room/proposals'
import { proposalWarnings } from '@/w40k/battle/room/warnings'
import {
  canTick,
  isMoveTicked,
  movesInOrder,
  ownMovesLeft,
  type PreBattleMove,
  withMoveTicked,
} from '@/w40k/battle/setup/moves'
import { PreBattleMoveRow } from '../PreBattleMoveRow'
import { useChangeSetup, useSetup } from '../SetupProvider'
import { useSideColours } from '../SideColours'
import { CrusadeSection } from '../sections/CrusadeSection'
import { useBattleProposalState, useLinkedSetup } from './RoomProvider'

const NOTHING = () => {}

/** Asks the player to confirm the game that the other player wants to begin. */
export function ProposalSheet() {
  const { beginnings } = useLinkedSetup()
  const { incoming, aside } = useBattleProposalState((beginning) => beginning)
  // biome-ignore lint/correctness/useExhaustiveDependencies: run again for a newer proposal, which may come from another phone
  usePageEffect(() => beginnings.holdIncoming(), [beginnings, incoming])
  return (
    <Dialog visible={incoming !== undefined && aside === undefined} onClose={NOTHING} testID="proposal">
      {incoming && <Proposal proposal={incoming} />}
    </Dialog>
  )
}

function Proposal({ proposal }: { proposal: IncomingProposal }) {
  const { beginnings } = useLinkedSetup()
  const setup = useSetup((whole) => whole)
  const seen = useHadTimeToSee()
  const name = proposal.name ?? tr('Your Opponent')
  const moves = proposal.late ? [] : movesInOrder(setup).filter((move) => canTick(setup, move))
  const movesLeft = moves.length > 0 && ownMovesLeft(setup).length > 0
  const need = needBeforeConfirming(setup, proposal)
  const warnings = proposalWarnings(setup, proposal)
  return (
    <>
      <SheetHeader
        eyebrow={tr('LINKED BATTLE')}
        title={
          proposal.late
            ? tr('{name} Has Started The Battle', { name })
            : tr('{name} Is Starting The Battle', { name })
        }
      />
      <ScrollView style={styles.page} contentContainerStyle={styles.body}>
        {proposal.summary.map((row, at) => (
          <Row key={at} row={row} differs={warnings.some((warning) => warning.row === row.label)} />
        ))}
        {warnings.map(({ tone, text }) => (
          <Text key={text} variant="bodySm" tone={tone}>
            {text}
          </Text>
        ))}
        {need && (
          <Text variant="bodySm" tone="danger">
            {tr('Before you can confirm: {need}', { need: tr(need.label) })}
          </Text>
        )}
        {moves.length > 0 && <OwnMoves moves={moves} isLeft={movesLeft} />}
        {/* Shown here because agendas and blessings can't be changed once the battle has begun. */}
        <CrusadeSection />
      </ScrollView>
      {/* Says why the button is disabled, since the pre-battle moves above may be scrolled out of view. */}
      {moves.length > 0 && !need && (
        <View aria-hidden={!movesLeft} style={!movesLeft && styles.done}>
          <Text variant="bodySm" tone="warning">
            {tr('Before you can confirm: {need}', { need: tr('Tick off the moves before the first turn') })}
          </Text>
        </View>
      )}
      <Text variant="caption" tone="muted">
        {tr('Confirm to take both players into round 1.')}
      </Text>
      {need ? (
        <AccentButton
          fullWidth
          title={tr('Set What Is Missing')}
          disabled={!seen}
          onPress={() => beginnings.putAside(need.step)}
        />
      ) : (
        <AccentButton
          fullWidth
          title={tr('That’s Right: Begin')}
          disabled={movesLeft || !seen}
          onPress={beginnings.accept}
        />
      )}
      <AccentButton
        fullWidth
        variant="outline"
        accentColor={Palette.danger}
        title={tr('Something’s Wrong')}
        disabled={!seen}
        onPress={beginnings.refuse}
      />
    </>
  )
}

/**
 * One setting of the proposed game. It is in this phone's language if the other phone sent phrases that can be
 * translated.
 */
function Row({ row: { label, value, said }, differs }: { row: SummaryRow; differs: boolean }) {
  return (
    <View style={styles.row}>
      <Text variant="bodySm" tone="muted" style={styles.label}>
        {said ? sayValue(said.label) : tg(label)}
      </Text>
      <Text variant="bodySm" tone={differs ? 'danger' : undefined} style={styles.value}>
        {(said ? sayValue(said.value) : value) || tr('n/a')}
      </Text>
    </View>
  )
}

/** Moves stay listed once they are ticked off, so that the buttons below don't move away from the player's finger. */
function OwnMoves({ moves, isLeft }: { moves: readonly PreBattleMove[]; isLeft: boolean }) {
  const colours = useSideColours()
  const change = useChangeSetup()
  const setup = useSetup((whole) => whole)
  return (
    <View>
      <Text variant="bodySm" tone={isLeft ? 'warning' : 'muted'}>
        {tr('Tick off your moves before the first turn, then confirm.')}
      </Text>
      {moves.map((move) => (
        <PreBattleMoveRow
          key={move.id}
          move={move}
          whose={tr('You')}
          on={isMoveTicked(setup, move.id)}
          tint={colours.me.accent}
          disabled={false}
          onToggle={() => change((now) => withMoveTicked(now, move.id))}
        />
      ))}
    </View>
  )
}

const styles = themedSheet(() => ({
  page: { flexGrow: 0 },
  body: { gap: Spacing.two },
  row: { flexDirection: 'row', gap: Spacing.two },
  label: { width: '34%' },
  value: { flex: 1 },
  /** Hides the text but keeps its space, so that the buttons below don't move. */
  done: { opacity: 0 },
}))
