/*
 * Plays random courses of taps, army changes and reopened pages on a setup store, and checks that
 * its Crusade game stays within what both armies' points allow. `Table` holds the store beside a
 * small model of what it should contain. Each move that changes the store's expected points or
 * list must update the model as well, because `always` compares the two.
 */
import { expect } from 'vitest'
import { playRandomCourses } from '@/platform/testing/courses'
import { crusadeCard, crusadeForce, entry, list } from '@/w40k/lists/testing'
import {
  agendasFor,
  blessingsAvailableFor,
  toggleAgenda,
  toggleBlessing,
  withCrusadePoints,
} from '../rules/formats/crusade'
import { clearSetupDraft } from '../store/setupDraft'
import { army } from '../testing'
import { createSetupStore, type SetupInputs } from './setupStore'

/** The Crusade force that each list belongs to. "mob" is an army mustered from "orks", and "plain" belongs to none. */
const FORCE_OF: Record<string, string | undefined> = { orks: 'orks', mob: 'orks', swarm: 'swarm' }
const LISTS = ['orks', 'mob', 'swarm', 'plain']

/**
 * Puts all honours on a single unit. The check below expects the points to equal their number, so
 * 3 honours mean 3 points. The list "plain" gets no Crusade field at all, because spreading
 * undefined adds nothing.
 */
const listWith = (id: string, honours: number) =>
  list([entry('u', { crusade: crusadeCard({ honours: Array.from({ length: honours }, () => ({})) }) })], {
    id,
    factionId: id === 'swarm' ? 'tyranids' : 'orks',
    ...(id === 'mob' ? { crusadeArmyOf: 'orks' } : FORCE_OF[id] && { crusade: crusadeForce() }),
  })

interface Table {
  store: ReturnType<typeof createSetupStore>
  /** Number of honours in each list. */
  honours: Record<string, number>
  picked: string
  /** Crusade points from the opponent's army. `set`: points that the player has entered instead. */
  told?: number
  /**
   * While this is undefined, the store is expected to show `told`.
   */
  set?: number
}

/**
 * Builds new lists from the current honours. A changed number reaches the store only when these
 * inputs are handed over again.
 */
const around = ({ honours }: Pick<Table, 'honours'>): SetupInputs => {
  const lists = LISTS.map((id) => listWith(id, honours[id]!))
  return {
    battle: null,
    lists: { active: lists[0]!, getRoster: (id) => lists.find((one) => one.id === id) },
    usual: { tracking: 'automatic', battlePoints: false, manualDraws: true, oppManualDraws: false },
  }
}

const gameOf = ({ store }: Table) => store.data.getState().choices.crusadeGame

playRandomCourses('a Crusade army has as many agendas and blessings as both armies’ Crusade points allow', {
  times: 300,
  length: 25,
  begin() {
    // The draft outlives a store, so choices from the previous course would otherwise leak into
    // this one.
    clearSetupDraft()
    const honours = { orks: 2, mob: 1, swarm: 3, plain: 0 }
    return { store: createSetupStore(around({ honours })), honours, picked: 'orks' } as Table
  },
  moves: [
    [
      6,
      (table, { oneOf }) => {
        const [game, { name }] = [
          gameOf(table),
          oneOf(agendasFor(table.picked === 'swarm' ? 'tyranids' : 'orks')),
        ]
        if (!game) return
        table.store.change({ crusadeGame: toggleAgenda(game, name) })
        return `taps the agenda ${name}`
      },
    ],
    [
      6,
      (table, { oneOf }) => {
        const [game, { name }] = [gameOf(table), oneOf(blessingsAvailableFor('orks'))]
        if (!game) return
        table.store.change({ crusadeGame: toggleBlessing(game, name) })
        return `taps the blessing ${name}`
      },
    ],
    [
      2,
      (table, { below, oneIn }) => {
        table.told = oneIn(3) ? undefined : below(25)
        // Points that come with an army displace those entered by hand; an army without points
        // leaves them alone.
        if (table.told !== undefined) table.set = undefined
        const crusade = table.told === undefined ? undefined : { points: table.told }
        table.store.change({ opponentArmy: { ...army('necrons', []), crusade } })
        return `gets the opponent’s army, with ${table.told} Crusade points`
      },
    ],
    [
      2,
      (table, { below }) => {
        const [game, theirPoints] = [gameOf(table), below(25)]
        if (!game) return
        table.store.change({ crusadeGame: withCrusadePoints(game, { theirPoints }) })
        // Entering the number that the army already gives isn't an override. After 12 from the
        // army and 12 by hand, an army without points leaves no points at all.
        table.set = theirPoints === table.told ? undefined : theirPoints
        return `sets their points to ${theirPoints}`
      },
    ],
    [
      2,
      (table, { oneOf }) => {
        const id = oneOf(LISTS)
        table.store.change({ army: { id, name: id, factionId: 'orks' } })
        // "orks" and "mob" share a force, so entered points survive a switch between them. Any
        // other change of force forgets them.
        if (FORCE_OF[id] !== FORCE_OF[table.picked]) table.set = undefined
        table.picked = id
        return `picks the list ${id}`
      },
    ],
    [
      2,
      (table, { below }) => {
        table.honours[table.picked] = below(8)
        table.store.surround(around(table))
        return `has ${table.honours[table.picked]} honours now`
      },
    ],
    [
      1,
      (table) => {
        // The model stays as it is, so the new store must restore the same game from the draft.
        table.store = createSetupStore(around(table))
        return 'opens the page again'
      },
    ],
  ],
  always(table) {
    const game = gameOf(table)
    // For "plain" both sides are undefined: a list outside any force has no Crusade game.
    expect(game?.forceId).toBe(FORCE_OF[table.picked])
    if (!game) return
    const points = table.honours[table.picked]!
    const theirPoints = table.set ?? table.told
    expect([game.points, game.theirPoints]).toEqual([points, theirPoints])
    const behind = (theirPoints ?? 0) - points
    // Unknown points count as 0. With 14 points against 2, the player is 12 behind and may have
    // two blessings; at 4 behind, or when ahead, none.
    expect(game.blessings.length).toBeLessThanOrEqual(behind < 5 ? 0 : behind < 10 ? 1 : behind < 20 ? 2 : 4)
    // Losing Secret Orders must also take away a third agenda.
    expect(game.agendas.length).toBeLessThanOrEqual(game.blessings.includes('Secret Orders') ? 3 : 2)
  },
})
