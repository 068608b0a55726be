import { withFields } from '@/basics/fields'
import { otherSide } from '@/battle/activations'
import { cpGain } from '../data/game'
import { datacardRules, ktTeamRules } from '../data/rules'
import { ktOperative, ktTeam } from '../data/teams'
import type { KTBattle, KTBattleOp, KTCard, KTCardHands, KTSideName } from '../lists/records'

// The strategy phase: initiative, the ready step, and the cards for the side without the initiative.

const NO_HANDS: KTCardHands = { us: [], them: [] }

function without(cards: readonly KTCard[], card: KTCard): KTCard[] {
  const at = cards.indexOf(card)
  return cards.filter((_, place) => place !== at)
}

/** Deals a card; it replaces one already dealt this turning point. */
function dealCard(battle: KTBattle, card: KTCard, to: KTSideName): KTBattle {
  const { tp, cards } = battle
  const { us, them, dealt } = cards ?? NO_DEAL
  const hands: KTCardHands = { us, them }
  if (dealt?.tp === tp) hands[dealt.to] = without(hands[dealt.to], dealt.card)
  hands[to] = [...hands[to], card]
  return { ...battle, cards: { ...hands, dealt: { tp, card, to } } }
}

const NO_DEAL: NonNullable<KTBattle['cards']> = NO_HANDS

const CARD_FOR_TP: ReadonlyMap<number, KTCard> = new Map([
  [1, 'reroll'],
  [2, 'mod2'],
  [3, 'mod3'],
])

/** Whether the card was dealt in this turning point. It can only be played from the next one on. */
export const isCardForLater = ({ tp }: KTBattle, card: KTCard): boolean => card === CARD_FOR_TP.get(tp)

/** Readies an operative. If a rule can revive a fallen one, also stores the wounds that it then returns with. */
function readied({ teamId }: KTBattle): (op: KTBattleOp) => KTBattleOp {
  const rules = ktTeamRules(teamId)
  function woundsAnew({ opId, maxWounds }: KTBattleOp): number | undefined {
    const { ability } = datacardRules(rules, ktOperative(ktTeam(teamId), opId))
    const anew = [...(rules?.rules ?? []), ...ability].find((rule) => rule.anew)?.anew
    return anew === true ? maxWounds : anew
  }
  return (op) =>
    op.out || op.expended || op.counteracted
      ? withFields(op, {
          expended: false,
          counteracted: false,
          woundsBefore: (op.out && woundsAnew(op)) || op.woundsBefore,
        })
      : op
}

/**
 * Gives a side the initiative, and readies our operatives. Both sides get command points, and the other side gets a
 * card for later roll-offs. A second call in the same turning point corrects the first.
 */
export function setInitiative(battle: KTBattle, side: KTSideName): KTBattle {
  const { tp } = battle
  const before = battle.ready?.tp === tp ? battle.ready : { us: 0, them: 0 }
  const gain = { us: cpGain(tp, side === 'us'), them: cpGain(tp, side === 'them') }
  const refreshed = (name: KTSideName) => ({
    ...battle[name],
    cp: Math.max(0, battle[name].cp - before[name] + gain[name]),
  })
  const next: KTBattle = {
    ...battle,
    initiative: side,
    ready: { tp, ...gain },
    us: refreshed('us'),
    them: refreshed('them'),
    ops: battle.ops.map(readied(battle)),
  }
  const card = CARD_FOR_TP.get(tp)
  return card ? dealCard(next, card, otherSide(side)) : next
}

/** Undoes this turning point's initiative, with the command points gained and the cards dealt or played. */
export function undoInitiative(battle: KTBattle): KTBattle {
  const { tp, ready, cards = NO_DEAL, cardsPlayed, us, them } = battle
  const gained = ready?.tp === tp ? ready : { us: 0, them: 0 }
  const dealt = cards.dealt?.tp === tp ? cards.dealt : undefined
  const played = cardsPlayedNow(battle)
  const handOf = (side: KTSideName) => {
    const held = dealt?.to === side ? without(cards[side], dealt.card) : cards[side]
    return [...held, ...played[side]]
  }
  return withFields(battle, {
    initiative: null,
    us: { ...us, cp: Math.max(0, us.cp - gained.us) },
    them: { ...them, cp: Math.max(0, them.cp - gained.them) },
    cards: { us: handOf('us'), them: handOf('them') },
    cardsPlayed: cardsPlayed?.tp === tp ? undefined : cardsPlayed,
  })
}

/** Records who won the roll-off. The winner has the initiative until it is given to the other side. */
export const setRollOff = (battle: KTBattle, winner: KTSideName): KTBattle =>
  setInitiative({ ...battle, rollOff: { tp: battle.tp, winner } }, winner)

export const cardsPlayedNow = ({ tp, cardsPlayed }: KTBattle): KTCardHands =>
  cardsPlayed?.tp === tp ? cardsPlayed : NO_HANDS

export function playCard(battle: KTBattle, side: KTSideName, card: KTCard): KTBattle {
  const { tp, cards } = battle
  if (!cards?.[side].includes(card) || isCardForLater(battle, card)) return battle
  const { us, them } = cardsPlayedNow(battle)
  const played = { tp, us, them }
  return {
    ...battle,
    cards: { ...cards, [side]: without(cards[side], card) },
    cardsPlayed: { ...played, [side]: [...played[side], card] },
  }
}

export function unplayCard(battle: KTBattle, side: KTSideName, card: KTCard): KTBattle {
  const { tp, cards = NO_DEAL } = battle
  const { us, them } = cardsPlayedNow(battle)
  const played = { tp, us, them }
  if (!played[side].includes(card)) return battle
  return {
    ...battle,
    cards: { ...cards, [side]: [...cards[side], card] },
    cardsPlayed: { ...played, [side]: without(played[side], card) },
  }
}
