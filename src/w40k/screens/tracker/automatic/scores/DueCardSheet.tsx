import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { SheetScrollView } from '@/ui/SwipeSheet'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { queueCountLabel } from '@/w40k/battle/rules/scoringWindows'
import { secondaryModeFor } from '@/w40k/battle/rules/secondaryDeck'
import { SecondaryScoring } from '../../../missions/SecondaryScoring'
import { useSession } from '../../useSession'
import { useFlow, useFlowActions } from '../flow/TrackerFlow'
import type { LayerProps } from '../layers'
import { discardDueCard, paysPoint } from './discardPrompts'
import { Handover } from './Handover'
import { RoundLeft } from './RoundLeft'
import { SideSheet } from './SideSheet'

/** Asks what becomes of a card whose time to score has come. Put away, it stays in the hand. */
export function DueCardSheet({ sheet, view, onClose }: LayerProps<'dueCard'>) {
  const { side, name, round, due } = sheet
  const { open } = useFlowActions()
  const score = useFlow(({ dueScores }) => dueScores.find(({ id }) => id === due))
  const engine = useBattleEngine()
  const { mode, pays } = useSession((session) => ({
    mode: secondaryModeFor(session, side),
    pays: paysPoint(session, side),
  }))
  const player = view.sides[side].name
  const window = score?.window === 'command' ? tr('END OF COMMAND PHASE') : tr('END OF TURN')
  return (
    <SideSheet
      side={side}
      view={view}
      eyebrow={`${window} · R${round} · ${player}${queueCountLabel(score?.spot)}`}
      title={tg(name)}
      onClose={onClose}
    >
      <Handover spot={score?.spot} name={player} />
      <SheetScrollView style={styles.card}>
        <SecondaryScoring name={name} mode={mode} />
      </SheetScrollView>
      <Text variant="caption" tone="secondary">
        {tr('Score it now, keep it to try again next round, or discard it{v}.', {
          v: mode === 'tactical' ? tr(' for a CP') : '',
        })}
      </Text>
      <RoundLeft side={side} round={round} card={name} />
      <AccentButton
        fullWidth
        title={tr('Score It')}
        onPress={() => open({ kind: 'card', side, name, round, due })}
      />
      <AccentButton fullWidth variant="outline" title={tr('Keep (Roll Over)')} onPress={onClose} />
      {mode === 'tactical' && (
        <AccentButton
          fullWidth
          variant="ghost"
          title={tr('Discard for CP')}
          onPress={() => discardDueCard(engine, { side, name, pays }, onClose)}
        />
      )}
    </SideSheet>
  )
}

const styles = themedSheet(() => ({ card: { maxHeight: 320 } }))
