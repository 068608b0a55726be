import type { Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Palette } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { scoringTicksOfCard } from '@/w40k/battle/rules/cards/scoringWindows'
import { activeVariant, secondaryInfo, secondaryPerTurnCap } from '@/w40k/battle/rules/cards/secondaryCards'
import { secondaryModeFor } from '@/w40k/battle/rules/cards/secondaryDeck'
import { FREE_SECONDARY, freePointsIn } from '@/w40k/battle/rules/cards/secondaryEvents'
import { canRemoveFixedMission } from '@/w40k/battle/rules/cards/secondaryHand'
import {
  maxPointsForCard,
  maxPointsWithoutCard,
  type SecondaryRow,
} from '@/w40k/battle/rules/cards/secondaryRounds'
import { hasMissionCards } from '@/w40k/battle/rules/formats/gameTypes'
import { SECONDARY_ROUND_MAX } from '@/w40k/data/missions'
import { ActionBlock } from '../../missions/ActionBlock'
import { useBattleSession } from '../useSession'
import type { TrackerView } from '../view'
import { askDiscard } from './discardPrompt'
import { FormLines } from './FormLines'
import { PointsLeft } from './PointsLeft'
import { PointsSheet } from './PointsSheet'
import { secondaryForm, shownTicks } from './scoringForm'
import { useBattleWithOnlyCardsOf } from './useBattleWithOnlyCardsOf'
import { useScoringActions } from './useScoringActions'

interface SheetProps {
  side: Side
  view: TrackerView
  onClose: () => void
}

interface CardSheetProps extends SheetProps {
  row: SecondaryRow
  /** Called after New Orders has discarded the card, to draw another one. */
  onNewOrders: () => void
}

/** Sheet for entering the points of a secondary card. */
export function CardSheet({ side, view, row, onClose, onNewOrders }: CardSheetProps) {
  const { viewed: round, sides } = view
  const { name, scored = 0 } = row
  const engine = useBattleEngine()
  const battle = useBattleWithOnlyCardsOf(side)
  const mode = secondaryModeFor(battle, side)
  const isInHand = mode === 'tactical' && row.active
  const canGo = canRemoveFixedMission(battle, side, name, engine.linked)
  const kept = useBattleSession((session) => scoringTicksOfCard(session, { ...row, side, round }))
  const scoring = useScoringActions(side, round)
  const most = maxPointsForCard(battle, side, round, name)
  const form = secondaryForm(name, mode)
  const { whenDrawn, note, action } = secondaryInfo(name) ?? {}
  const max = activeVariant(secondaryInfo(name), mode)?.max
  return (
    <PointsSheet
      eyebrow={tr('{v} · SECONDARY MISSION · ROUND {n}', { v: sides[side].name.toUpperCase(), n: round })}
      title={tg(name)}
      value={scored}
      cap={most}
      onSet={(vp) => scoring.secondary(name, vp)}
      onClose={onClose}
      action={
        (isInHand || canGo) &&
        !view.isPast && (
          <AccentButton
            variant="ghost"
            title={canGo ? tr('Remove') : tr('Discard')}
            accentColor={Palette.textMuted}
            left={<Icon name="trash" size={16} color={Palette.textMuted} />}
            onPress={() => {
              onClose()
              if (canGo) engine.removeOpponentSecondary(name)
              else askDiscard(engine, side, row, onNewOrders)
            }}
          />
        )
      }
    >
      <PointsLeft side={side} round={round} card={name} gives={secondaryPerTurnCap(name, mode)} />
      {form && (
        <>
          {whenDrawn && <Muted text={`${tr('WHEN DRAWN:')} ${tg(whenDrawn)}`} />}
          {note && <Muted text={tg(note)} />}
          {action && <ActionBlock action={action} />}
          <FormLines
            form={form}
            ticked={shownTicks(form, kept, scored, most)}
            onChange={(counts) => scoring.tickSecondary(form, counts, name)}
          />
          {max !== undefined && <Muted text={tr('Maximum {max} VP', { max })} />}
        </>
      )}
    </PointsSheet>
  )
}

/** Sheet for entering secondary points without a card. */
export function PointsWithoutCardSheet({ side, view, onClose }: SheetProps) {
  const { viewed: round, sides } = view
  const battle = useBattleWithOnlyCardsOf(side)
  const scoring = useScoringActions(side, round)
  return (
    <PointsSheet
      eyebrow={tr('{v} · NO CARD · ROUND {n}', { v: sides[side].name.toUpperCase(), n: round })}
      title={tr(FREE_SECONDARY)}
      value={freePointsIn(battle, side, round)}
      cap={maxPointsWithoutCard(battle, side, round)}
      onSet={(vp) => scoring.secondary(FREE_SECONDARY, vp)}
      onClose={onClose}
    >
      {hasMissionCards(battle) && (
        <>
          <PointsLeft side={side} round={round} card={FREE_SECONDARY} gives={SECONDARY_ROUND_MAX} />
          <Muted
            text={tr(
              'The secondary VP this round as one number, with no card drawn: for a mission of your own. They count toward the 15 a round like a card.',
            )}
          />
        </>
      )}
    </PointsSheet>
  )
}

const Muted = ({ text }: { text: string }) => (
  <Text variant="caption" tone="muted">
    {text}
  </Text>
)
