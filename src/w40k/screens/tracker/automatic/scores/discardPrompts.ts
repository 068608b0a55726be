import type { Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { type ConfirmButton, confirm } from '@/ui/confirm'
import type { BattleEngine } from '@/w40k/battle/engine/engine'
import type { BattleSession } from '@/w40k/battle/records'
import type { SecondaryRow } from '@/w40k/battle/rules/cards/secondaryRounds'
import { bonusUsed } from '@/w40k/battle/rules/ledger'
import type { TrackerView } from '../../view'

// How a card leaves the hand, and whether that pays a command point.

type Engine = Pick<BattleEngine, 'discardSecondary' | 'putBackSecondary'>

export const discardPaysCp = ({ activeTurn, cpLog, round }: BattleSession, side: Side): boolean =>
  activeTurn === side && !bonusUsed(cpLog, side, round)

const withoutPoint = (name: string) =>
  tr('Discard “{name}”? (No CP available; already used this round or not their turn.)', { name })

interface Discard {
  side: Side
  row: SecondaryRow
  view: TrackerView
  canPutBack: boolean
  /** Whether the player can gain a command point for the discard. */
  pays: boolean
}

/**
 * Asks what to do with a card after a tap on its bin icon. In an earlier round, the card can only be put back in the
 * deck, in case it was recorded but never drawn at the table.
 */
export function askDiscard(engine: Engine, { side, row, view, canPutBack, pays }: Discard) {
  const { sides, isPast } = view
  const name = tg(row.name)
  const cancel: ConfirmButton = { text: tr('Cancel'), style: 'cancel' }
  const putBack = { text: tr('Put Back in Deck'), onPress: () => engine.putBackSecondary(row.id, side) }
  if (isPast) {
    if (!canPutBack) return
    confirm({
      title: tr('Put Back in Deck?'),
      message: tr(
        '“{name}” goes back in the deck and off every round it was in. Use this for a card that was not drawn at the table.',
        { name },
      ),
      buttons: [putBack, cancel],
    })
    return
  }
  const discard = (paid: boolean) => () => engine.discardSecondary(row.name, paid, side)
  const question = () => {
    if (!pays) return withoutPoint(name)
    return side === 'me'
      ? tr('Discard “{name}”? You may take 1 CP for it (once per round).', { name })
      : tr('Discard “{name}”? {who} may take 1 CP for it (once per round).', {
          name,
          who: sides.opponent.name,
        })
  }
  const hint = canPutBack && tr('Not a card drawn at the table? Put it back in the deck instead.')
  confirm({
    title: tr('Discard Secondary?'),
    message: [question(), hint].filter(Boolean).join(' '),
    buttons: [
      ...(pays
        ? [
            { text: tr('Discard for 1 CP'), onPress: discard(true) },
            { text: tr('Discard (no CP)'), onPress: discard(false) },
          ]
        : [{ text: tr('Discard'), style: 'destructive' as const, onPress: discard(false) }]),
      ...(canPutBack ? [putBack] : []),
      cancel,
    ],
  })
}

/** Discards a card that is due for scoring. Asks first only if the player gains no command point for it. */
export function discardDueCard(
  engine: Engine,
  { side, name, pays }: { side: Side; name: string; pays: boolean },
  onDiscarded: () => void,
) {
  const discard = (paid: boolean) => {
    engine.discardSecondary(name, paid, side)
    onDiscarded()
  }
  if (pays) {
    discard(true)
    return
  }
  confirm({
    title: tr('Discard Secondary?'),
    message: withoutPoint(tg(name)),
    buttons: [
      { text: tr('Discard'), style: 'destructive', onPress: () => discard(false) },
      { text: tr('Cancel'), style: 'cancel' },
    ],
  })
}
