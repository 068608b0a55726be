/*
 * Builds a confirmation with the ways in which a card can leave the hand: discard, New Orders, or
 * back into the deck. The rules are checked once, before the prompt opens, and the same results
 * choose the buttons, the explaining text and what is passed to the engine. Nothing changes until
 * a button is pressed.
 */
import type { Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { type ConfirmButton, confirm } from '@/ui/confirm'
import { NO_SESSION } from '@/w40k/battle/engine/battle'
import type { BattleEngine } from '@/w40k/battle/engine/engine'
import { handCanPutBack, manualNewOrdersOffered } from '@/w40k/battle/rules/cards/secondaryHand'
import type { SecondaryRow } from '@/w40k/battle/rules/cards/secondaryRounds'
import { bonusUsed } from '@/w40k/battle/rules/ledger'

/**
 * Asks how the card should leave the hand. `onNewOrders` is called if New Orders replaces it and another card has to be
 * drawn.
 */
export function askDiscard(engine: BattleEngine, side: Side, row: SecondaryRow, onNewOrders: () => void) {
  // The engine discards and replaces a card by name, but puts it back by row id.
  const { id, name } = row
  const battle = engine.session ?? NO_SESSION
  // True only on the side's own turn and if its bonus for this round is unspent. A second discard
  // in the same round is therefore offered as plain "Discard", and `false` goes to the engine.
  const paid = battle.activeTurn === side && !bonusUsed(battle.cpLog, side, battle.round)
  const newOrders = manualNewOrdersOffered(battle, side, engine.newOrdersUsed(side))
  const putBack = handCanPutBack(battle, side, row)

  // An option that isn't available leaves `false` in its place, which is filtered out before the
  // prompt is shown.
  const buttons: (ConfirmButton | false)[] = [
    {
      text: paid ? tr('Discard for 1 CP') : tr('Discard'),
      onPress: () => engine.discardSecondary(name, paid, side),
    },
    newOrders && {
      text: tr('New Orders: Redraw for 1 CP'),
      // The engine call comes first, so that the replacement is chosen after New Orders has been
      // recorded for the old card.
      onPress() {
        engine.newOrders(name, side)
        onNewOrders()
      },
    },
    putBack && { text: tr('Put Back in Deck'), onPress: () => engine.putBackSecondary(id, side) },
    { text: tr('Cancel'), style: 'cancel' },
  ]
  // Paragraphs follow the buttons: the first is always there, the others only if their option is
  // offered.
  const message = [
    paid
      ? tr(
          'Discarding a Secondary Mission on your own turn gains 1 CP, once per battle round. The card is struck through and can be brought back.',
        )
      : tr(
          'The card is struck through and can be brought back. No CP this time: the once-per-round bonus is spent, or it is not this player’s turn.',
        ),
    newOrders &&
      tr('New Orders costs 1 CP, once per battle: this card is discarded and another is drawn in its place.'),
    putBack && tr('Not a card drawn at the table? Put it back in the deck instead.'),
  ]
  confirm({
    eyebrow: tr('SECONDARY MISSION'),
    title: tr('Discard {name}?', { name: tg(name) }),
    message: message.filter(Boolean).join('\n\n'),
    buttons: buttons.filter((button) => button !== false),
  })
}
