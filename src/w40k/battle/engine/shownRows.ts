/*
 * Ranks the current phase's rows by the player's priorities and splits each list into shown and
 * hidden rows. The scope picks which order applies, and the list keys tell where the order of each
 * list is stored. One memoized ranking combines both with the rows from phaseRowQueries, and the
 * exported row queries each read one part of it.
 */
import { memoize } from '@/basics/memoize'
import type { Side } from '@/battle/sides'
import type { PhaseTrigger } from '../force'
import {
  hasOwnOrder,
  NO_PRIORITIES,
  prioritize,
  priorityListKey,
  priorityView,
  type RowPriorities,
} from '../rules/rows/rowPriorities'
import { actingSide, type Battle, NO_SESSION } from './battle'
import { phaseRowQueries, reactingSide } from './phaseRows'

// The rows of the phase in the player's own order, with hidden rows listed separately.

const isOpen = ({ session }: Battle) => session !== NO_SESSION

/**
 * The opponent's faction if the player has sorted the rules of a phase specially for battles against it, otherwise
 * undefined.
 */
function priorityScope({ session: { opponentFactionId }, priorities = NO_PRIORITIES }: Battle) {
  return hasOwnOrder(priorities, opponentFactionId) ? opponentFactionId : undefined
}

/**
 * A battle without priorities falls back to NO_PRIORITIES, and a faction without an order of its
 * own gives an undefined scope.
 */
const priorityOrder = memoize(
  (battle: Battle): RowPriorities => priorityView(battle.priorities ?? NO_PRIORITIES, priorityScope(battle)),
)

/**
 * Without an open battle, priorities count as off, whatever the player has stored.
 */
const prioritiesOn = (battle: Battle): boolean => isOpen(battle) && priorityOrder(battle).on

/** The keys under which the order of each list of rows is stored. */
const priorityList = memoize((battle: Battle) => {
  const keyOf = (side: Side) => (isOpen(battle) ? priorityListKey(battle.session, side) : '')
  return {
    acting: keyOf(actingSide(battle.session)),
    reacting: keyOf(reactingSide(battle)),
    theirs: keyOf('opponent'),
  }
})

const shownRows = memoize((battle: Battle) => {
  const { acting, reacting, theirs } = priorityList(battle)
  // Each hidden row keeps the key of its list: the lists are merged below, and the row could not
  // be traced back to its stored order otherwise.
  const rank = (list: readonly PhaseTrigger[], key: string) => {
    const { shown, hidden } = prioritize(list, priorityOrder(battle), key)
    return { shown, hidden: hidden.map((row) => ({ row, list: key })) }
  }
  const triggers = rank(phaseRowQueries.triggers(battle), acting)
  // Ranked under the same key as the triggers, so both lists follow one stored order.
  const quickStratagems = rank(phaseRowQueries.quickStratagems(battle), acting)
  const reactiveTriggers = rank(phaseRowQueries.reactiveTriggers(battle), reacting)
  // Uses the opponent's key no matter whose turn it is, unlike the reactive triggers, whose key
  // follows the reacting side.
  const opponentStratagems = rank(phaseRowQueries.opponentStratagems(battle), theirs)
  return {
    triggers: triggers.shown,
    quickStratagems: quickStratagems.shown,
    reactiveTriggers: reactiveTriggers.shown,
    opponentStratagems: opponentStratagems.shown,
    hiddenRows: {
      active: [...triggers.hidden, ...quickStratagems.hidden],
      reactive: [...reactiveTriggers.hidden, ...opponentStratagems.hidden],
    },
  }
})

export const shownRowQueries = {
  triggers: (battle: Battle) => shownRows(battle).triggers,
  quickStratagems: (battle: Battle) => shownRows(battle).quickStratagems,
  reactiveTriggers: (battle: Battle) => shownRows(battle).reactiveTriggers,
  opponentStratagems: (battle: Battle) => shownRows(battle).opponentStratagems,
  hiddenRows: (battle: Battle) => shownRows(battle).hiddenRows,
  priorityList,
  priorityScope,
  priorityOrder,
  prioritiesOn,
}
