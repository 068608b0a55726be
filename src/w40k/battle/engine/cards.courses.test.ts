/*
 * Plays random sequences of turns, discards, swaps and scores for both sides, and keeps its own
 * simple record of both hands and decks beside the app's session. Each move plays an operation on
 * `game` and then updates `cards` by the rules that the test expects. Which cards are dealt is
 * read from the session, as the test can't predict it, but they must come from the recorded deck.
 * The `always` check compares the record with the session.
 */
import { expect } from 'vitest'
import { shuffle } from '@/basics/shuffle'
import type { Side } from '@/battle/sides'
import { type CourseMove, playRandomCourses, type RandomSource } from '@/platform/testing/courses'
import { SECONDARY_MISSIONS } from '@/w40k/data/missions'
import { deckOf, heldBy } from '../rules/cards/secondaryDeck'
import { roundSecondaries } from '../rules/cards/secondaryRounds'
import { table } from './testing'

/** A player's secondary cards, as the test expects them. */
interface Cards {
  hand: string[]
  deck: string[]
  /** Cards that were discarded or replaced, with the cards dealt in their place and the change in command points. */
  gone: { name: string; came: string[]; cp: number }[]
  /** The round in which each card scored. */
  scored: Map<string, number>
  /** The rounds in which a discard earned a command point. */
  paid: Set<number>
}

interface Table {
  game: ReturnType<typeof table>
  cards: Record<Side, Cards>
}

const without = (cards: string[], ...names: string[]) => cards.filter((name) => !names.includes(name))

/** The cards that the app has dealt since the last check. They must have been in the deck. */
function dealt({ game, cards }: Table, side: Side, most: number): string[] {
  // Callers first take a leaving card out of `hand`, and put it into `deck` if it goes back.
  // Otherwise a card that is dealt again right after its swap would not be noticed as a new one.
  const { hand, deck } = cards[side]
  const came = without([...heldBy(game.session, side)], ...hand)
  expect(came.length).toBeLessThanOrEqual(most)
  expect(deck).toEqual(expect.arrayContaining(came))
  cards[side].hand = [...hand, ...came]
  cards[side].deck = without(deck, ...came)
  return came
}

const endTurn: CourseMove<Table> = (at) => {
  if (!at.game.does('endTurn')) return
  // The session is read after `endTurn`, so `side` is the player whose turn now starts and who
  // draws at most two cards.
  const { activeTurn: side, round } = at.game.session
  return `round ${round}, ${side} draws ${dealt(at, side, 2)}`
}

interface Leaving {
  /** By how much the player's command points change. */
  cp?: number
  /** At most this many cards are dealt to replace the one that has left the hand. */
  comes?: number
  /**
   * The card goes back into the deck, so it can be dealt again.
   */
  isBack?: boolean
}

/** A move in which a card leaves a player's hand, unless the rules refuse it. */
const leaving =
  (
    play: (at: Table, name: string, side: Side, chance: RandomSource) => Leaving | undefined,
  ): CourseMove<Table> =>
  (at, chance) => {
    const side = chance.oneIn(3) ? 'opponent' : 'me'
    const cards = at.cards[side]
    if (!cards.hand.length) return
    const name = chance.oneOf(cards.hand)
    const { cp: before } = at.game.session[side]
    const left = play(at, name, side, chance)
    if (!left) return
    const { cp = 0, comes = 0, isBack } = left
    expect(at.game.session[side].cp).toBe(before + cp)
    cards.hand = without(cards.hand, name)
    if (isBack) cards.deck = [...cards.deck, name]
    const came = dealt(at, side, comes)
    cards.gone = [...cards.gone, { name, came, cp }]
    return `${side}: ${name} leaves the hand (${cp} CP), new cards: [${came}]`
  }

/**
 * A point is due if it was asked for in the side's own turn and none was earned this round.
 * Requests that don't qualify are played as well, and must leave the command points unchanged.
 */
const discard = leaving(({ game, cards }, name, side, chance) => {
  const { activeTurn, round } = game.session
  const isAsked = chance.oneIn(2)
  const pays = isAsked && activeTurn === side && !cards[side].paid.has(round)
  if (pays) cards[side].paid.add(round)
  game.play('discardSecondary', name, isAsked, side)
  return { cp: pays ? 1 : 0 }
})

/**
 * With an empty deck no card comes, which passes because `comes` is an upper limit.
 */
const newOrders = leaving(({ game }, name, side) =>
  game.does('newOrders', name, side) ? { cp: -1, comes: 1 } : undefined,
)

const swap = leaving(({ game }, name, side, chance) => {
  const replacement = chance.oneOf(['random', 'none'] as const)
  game.play('swapSecondary', name, side, { replacement })
  return { comes: replacement === 'random' ? 1 : 0, isBack: true }
})

const takeBack: CourseMove<Table> = ({ game, cards }, chance) => {
  const side = chance.oneIn(3) ? 'opponent' : 'me'
  const rows = roundSecondaries(game.session, game.session.round, side).filter(({ undoable }) => undoable)
  if (!rows.length) return
  const { name } = chance.oneOf(rows)
  const own = cards[side]
  // The latest discard of the card that can be undone.
  const left = own.gone.findLast(
    (card) => card.name === name && card.came.every((other) => own.hand.includes(other)),
  )!
  // Fails here if the app offers an undo for which the record has no matching card.
  const { came, cp } = left
  const { cp: before } = game.session[side]
  game.play('undiscardSecondary', name, side)
  // A paid discard has `cp` 1, so undoing it takes a point; New Orders has -1, so undoing it gives
  // one back.
  expect(game.session[side].cp).toBe(before - cp)
  if (cp > 0) own.paid.delete(game.session.round)
  own.gone = own.gone.filter((card) => card !== left)
  own.hand = [...without(own.hand, ...came), name]
  // After a swap the card lies in the deck and has to leave it; for other cards, removing the name
  // changes nothing.
  own.deck = [...without(own.deck, name), ...came]
  return `${side}: ${name} returns to the hand, cards put back: [${came}]`
}

const score: CourseMove<Table> = ({ game, cards }, chance) => {
  const side = chance.oneIn(3) ? 'opponent' : 'me'
  const own = cards[side]
  const round = chance.oneIn(2) ? game.session.round : 1 + chance.below(game.session.round)
  const names = roundSecondaries(game.session, round, side)
    .map(({ name }) => name)
    .filter((name) => own.hand.includes(name) || own.scored.has(name))
  if (!names.length) return
  const name = chance.oneOf(names)
  // Choosing the round in which the card already scored removes the score. Choosing another round
  // moves it there, as `scored` keeps one round for each name.
  if (own.scored.get(name) === round) {
    game.play('unscoreSecondary', name, round, side)
    own.scored.delete(name)
    own.hand = [...own.hand, name]
    return `${side}: the points of ${name} are removed`
  }
  game.play('scoreSecondary', name, 1, round, side)
  own.scored.set(name, round)
  own.hand = without(own.hand, name)
  return `${side}: ${name} scores in round ${round}`
}

playRandomCourses<Table>(
  'decks and hands contain the right secondary cards, and each scored card is listed in its round',
  {
    times: 100,
    length: 60,
    begin() {
      const [deck, oppDeck] = [shuffle(SECONDARY_MISSIONS), shuffle(SECONDARY_MISSIONS)]
      // `scored` and `paid` are changed in place, so each side needs its own.
      const newCards = (cards: string[]): Cards => ({
        hand: [],
        deck: cards,
        gone: [],
        scored: new Map(),
        paid: new Set(),
      })
      return {
        game: table({ deck, oppDeck, secondaries: [], oppSecondaries: [] }),
        cards: { me: newCards(deck), opponent: newCards(oppDeck) },
      }
    },
    moves: [
      [3, endTurn],
      [2, discard],
      [1, newOrders],
      [1, swap],
      [2, takeBack],
      [3, score],
    ],
    // The order of cards isn't checked, so sorted copies are compared.
    always({ game, cards }) {
      for (const side of ['me', 'opponent'] as const) {
        expect([...heldBy(game.session, side)].sort()).toEqual([...cards[side].hand].sort())
        expect([...deckOf(game.session, side)].sort()).toEqual([...cards[side].deck].sort())
        for (const [name, round] of cards[side].scored)
          expect(roundSecondaries(game.session, round, side)).toContainEqual(
            expect.objectContaining({ name, scored: 1 }),
          )
      }
    },
  },
)
