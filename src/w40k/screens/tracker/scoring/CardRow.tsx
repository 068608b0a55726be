import type { Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { PressHandlers } from '@/ui/wayTo'
import type { BattleSession } from '@/w40k/battle/records'
import { cardWhenText, secondaryPerTurnCap } from '@/w40k/battle/rules/cards/secondaryCards'
import { secondaryModeFor } from '@/w40k/battle/rules/cards/secondaryDeck'
import { cardPointsInOtherRounds } from '@/w40k/battle/rules/cards/secondaryEvents'
import type { SecondaryRow } from '@/w40k/battle/rules/cards/secondaryRounds'
import { FIXED_CARD_MAX } from '@/w40k/data/missions'
import { ScoreRow } from './ScoreRow'
import { secondaryForm } from './scoringForm'

interface CardRowProps {
  battle: BattleSession
  side: Side
  round: number
  row: SecondaryRow
  way?: PressHandlers
  onUndo?: () => void
}

/** A secondary card in the viewed round. */
export function CardRow({ battle, side, round, row, way, onUndo }: CardRowProps) {
  const { name, scored = 0, discarded } = row
  return (
    <ScoreRow
      name={tg(name)}
      sub={subLine(battle, side, round, row)}
      vp={scored}
      total={discarded ? undefined : totalOf(battle, side, round, row)}
      discarded={discarded}
      way={discarded ? undefined : way}
      onUndo={onUndo}
    />
  )
}

function subLine(battle: BattleSession, side: Side, round: number, row: SecondaryRow): string | undefined {
  const { name, discarded, roundDrawn = round } = row
  if (discarded) return tr('Discarded')
  if (roundDrawn < round) return tr('Held since round {n}', { n: roundDrawn })
  const mode = secondaryModeFor(battle, side)
  const when = cardWhenText(name, mode)
  if (when) return tg(when)
  return secondaryForm(name, mode) && tr('How it scores')
}

/** Score and maximum, such as "3/5". For a Fixed card, both are those of the whole battle. */
function totalOf(battle: BattleSession, side: Side, round: number, { name, scored = 0 }: SecondaryRow) {
  const mode = secondaryModeFor(battle, side)
  return mode === 'fixed'
    ? `${scored + cardPointsInOtherRounds(battle.secondaryEvents, side, round, name)}/${FIXED_CARD_MAX}`
    : `${scored}/${secondaryPerTurnCap(name, mode)}`
}
