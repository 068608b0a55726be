/*
 * Draws the choices of the strategy phase as pills: initiative cards, the winner of the roll-off,
 * the side with the initiative and the primary op, plus a report of the ready step. A pill's state
 * is read from the `battle` prop, but a press hands `rosters.editBattle` a function that works on
 * the battle it receives, so an edit doesn't build on an outdated render. `SidePills` is shared by
 * the roll-off and the initiative, which differ only in how they read and set the chosen side.
 */
import { View } from 'react-native'
import { joinWithColon, tr } from '@/i18n/tr'
import { themedSheet } from '@/theme/tokens'
import { Labelled } from '@/ui/Labelled'
import { Pill } from '@/ui/Pill'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import {
  cardsPlayedNow,
  isCardForLater,
  playCard,
  setInitiative,
  setRollOff,
  unplayCard,
} from '../../battle/initiative'
import { togglePrimary } from '../../battle/scoring'
import { KT_OPS } from '../../data/game'
import type { KTBattle, KTCard, KTSideName } from '../../lists/records'
import { rosters } from '../../lists/rosters'
import { KT_SIDES, sideName } from './ScorePanels'

interface BattleProps {
  battle: KTBattle
}

/**
 * The last label is the fallback, so a further kind of `KTCard` would also read +3/-3 unless it
 * gets a case of its own.
 */
const cardLabel = (card: KTCard): string =>
  card === 'reroll' ? tr('Re-roll') : card === 'mod2' ? '+2/-2' : '+3/-3'

/** The cards of both sides, and who won the roll-off. */
export function InitiativeCards({ battle }: BattleProps) {
  const { tp, cards } = battle
  const played = cardsPlayedNow(battle)
  // A side stays as long as it holds or has just played a card: with nothing held and one `mod2`
  // played, its row remains with that single pill, which can still be pressed to take the card
  // back. A side with neither is dropped, and without any side the whole section disappears.
  const hands = KT_SIDES.map((side) => ({ side, held: cards?.[side] ?? [], played: played[side] })).filter(
    ({ held, played: gone }) => held.length + gone.length > 0,
  )
  const cardsNow = hands.flatMap(({ held, played: gone }) => [...held, ...gone])
  // Finds the first card, of either side, that has to wait for a later turning point; the second
  // caption names it. Cards are compared by kind: if `mod2` has to wait and both sides hold only
  // that, the instructions for playing cards are hidden. With a `reroll` in either hand as well,
  // both captions show.
  const kept = cardsNow.find((card) => isCardForLater(battle, card))
  // Pill keys add the position to the card, because two equal cards in a hand are the same string.
  // The roll-off appears from turning point 2 on, and its winner counts only if `roll.tp` is the
  // current turning point, so last time's winner isn't shown as chosen.
  return (
    <>
      {hands.length > 0 && (
        <Labelled tone="muted" label={tr('Initiative Cards')}>
          {hands.map(({ side, held, played: gone }) => (
            <View key={side} style={[rowStyles.row, styles.hand]}>
              <Text variant="bodySm" numberOfLines={1}>
                {sideName(battle, side)}
              </Text>
              {held.map((card, at) => (
                <Pill
                  key={`${card}${at}`}
                  label={cardLabel(card)}
                  on={false}
                  disabled={isCardForLater(battle, card)}
                  onPress={() => rosters.editBattle((now) => playCard(now, side, card))}
                />
              ))}
              {gone.map((card, at) => (
                <Pill
                  key={`played-${card}${at}`}
                  on
                  label={tr('{card} Played', { card: cardLabel(card) })}
                  onPress={() => rosters.editBattle((now) => unplayCard(now, side, card))}
                />
              ))}
            </View>
          ))}
          {cardsNow.some((card) => card !== kept) && (
            <Text variant="caption" tone="muted">
              {tr(
                'After the roll, starting with whoever is losing it, play a card or pass. A card adds to or takes from a roll; a Re-roll replaces them.',
              )}
            </Text>
          )}
          {kept && (
            <Text variant="caption" tone="muted">
              {joinWithColon(cardLabel(kept), tr('Kept for a roll-off in a later turning point.'))}
            </Text>
          )}
        </Labelled>
      )}
      {tp > 1 && (
        <SidePills
          battle={battle}
          label={tr('Roll-off Won By')}
          chosenIn={({ rollOff: roll, tp: now }) => (roll?.tp === now ? roll.winner : null)}
          choose={setRollOff}
        />
      )}
    </>
  )
}

interface SidePillsProps extends BattleProps {
  label: string
  /**
   * Called with the rendered battle to light a pill, and again with the current battle inside the
   * edit. It must therefore read everything from its argument. `null` lights neither side.
   */
  chosenIn: (battle: KTBattle) => KTSideName | null
  /**
   * Runs only when `side` isn't the chosen one yet in the battle being edited.
   */
  choose: (battle: KTBattle, side: KTSideName) => KTBattle
}

/**
 * Buttons for choosing a side, such as the one with the initiative. Pressing the chosen side again does nothing, so
 * that nobody gets command points or cards twice.
 */
const SidePills = ({ battle, label, chosenIn, choose }: SidePillsProps) => (
  <Labelled tone="muted" label={label}>
    <View style={rowStyles.pills}>
      {KT_SIDES.map((side) => (
        <Pill
          key={side}
          label={sideName(battle, side)}
          on={chosenIn(battle) === side}
          onPress={() => rosters.editBattle((now) => (chosenIn(now) === side ? now : choose(now, side)))}
        />
      ))}
    </View>
  </Labelled>
)

/**
 * Pressing the other side runs `setInitiative` again, so the choice can be switched but not
 * cleared here.
 */
export const InitiativePills = ({ battle }: BattleProps) => (
  <SidePills
    battle={battle}
    label={tr('Initiative')}
    chosenIn={({ initiative }) => initiative}
    choose={setInitiative}
  />
)

/** Tells how many command points each side gained in the ready step. */
export function ReadyStepReport({ battle: { ready, tp, opponent } }: BattleProps) {
  // Covers both a missing record, where `undefined` never equals `tp`, and one left from an
  // earlier turning point.
  if (ready?.tp !== tp) return null
  return (
    <Text variant="bodySm" tone="secondary">
      {tr('Ready: you gained {a}CP and {name} {b}CP. Every operative is ready again.', {
        a: ready.us,
        b: ready.them,
        name: opponent,
      })}
    </Text>
  )
}

interface PrimaryPillsProps extends BattleProps {
  label: string
  side: KTSideName
}

/**
 * Unlike in `SidePills`, a press on the chosen pill isn't swallowed: every press goes to
 * `togglePrimary`, which decides what it means.
 */
export const PrimaryPills = ({ battle, label, side }: PrimaryPillsProps) => (
  <Labelled tone="muted" label={label}>
    <View style={rowStyles.pills}>
      {KT_OPS.map(({ id, name }) => (
        <Pill
          key={id}
          label={tr(name)}
          on={battle[side].primary === id}
          onPress={() => rosters.editBattle((now) => togglePrimary(now, side, id))}
        />
      ))}
    </View>
  </Labelled>
)

const styles = themedSheet(() => ({ hand: { flexWrap: 'wrap' } }))
