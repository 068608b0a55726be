/*
 * Plays random courses of moves on two linked phones and checks that both end up with the same
 * count of destroyed units. Each move picks one player, acts on that player's phone and then lets
 * some time pass, while messages travel over an unreliable channel. Beside the phones, each
 * player's `fallen` set is updated by the moves alone, so it survives restarts and serves as the
 * expected result. At the end the connection is repaired, running battles are ended, and both
 * records are compared with these sets.
 */
import { expect, vi } from 'vitest'
import { RELIABLE_DELIVERY, unreliableDelivery } from '@/battle/testing/channels'
import { type CourseMove, playRandomCourses, type RandomSource } from '@/platform/testing/courses'
import type { Roster } from '@/w40k/lists/records'
import { crusadeForce } from '@/w40k/lists/testing'
import { crusadeGameOf } from '../rules/formats/crusade'
import { myList } from '../testing'
import { createLinkedPhones, type Phone } from './testing'

// Vitest hoists these mocks above the imports, so the modules loaded there already receive them.
vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {}, appActivity: () => 'active' }))
// Not replaced by a spy, which would keep every logged line in memory.
console.log = () => {}

const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)

const crusade = crusadeForce()
const forces = {
  ana: { ...myList('orks', [{ name: 'Boyz' }, { name: 'Boyz' }, { name: 'Nobz' }]), id: 'ana', crusade },
  bo: {
    ...myList('necrons', [{ name: 'Warriors' }, { name: 'Warriors' }, { name: 'Wraiths' }]),
    id: 'bo',
    crusade,
  },
}

interface Player {
  phone: Phone
  force: Roster
  /** Uids of destroyed units. */
  fallen: Set<string>
}

async function begin(chance: RandomSource) {
  // Link the phones while delivery is still reliable: every course then starts from a linked
  // battle, and messages get unreliable only afterwards.
  const { channels, ana, bo } = await createLinkedPhones(wait, {}, RELIABLE_DELIVERY, forces)
  const player = (phone: Phone, force: Roster): Player => ({ phone, force, fallen: new Set() })
  channels.weather = unreliableDelivery(chance)
  return { channels, players: [player(ana, forces.ana), player(bo, forces.bo)] }
}

type Table = Awaited<ReturnType<typeof begin>>

type Act = (player: Player, chance: RandomSource) => string | undefined | Promise<string | undefined>

const byOne =
  (act: Act): CourseMove<Table> =>
  async ({ players }, chance) => {
    const player = chance.oneOf(players)
    const did = await act(player, chance)
    // Mostly waits less than 50 ms, so that the next move can overtake messages still under way.
    // About one wait in four may last up to 90 seconds.
    await wait(chance.below(chance.oneIn(4) ? 90_000 : 50))
    return did && `${player.force.id} ${did}`
  }

const inBattle = (act: Act) =>
  byOne((player, chance) => (player.phone.session ? act(player, chance) : undefined))

const losesUnit = inBattle(({ phone, force, fallen }, chance) => {
  const { uid, name } = chance.oneOf(force.units)
  phone.now.toggleUnitDestroyed('me', name, uid)
  // Mirrors the toggle: the first pick of a unit adds its uid, a second pick removes it again and
  // counts as a revival. Uids are needed because two units share a name.
  if (!fallen.delete(uid)) fallen.add(uid)
  return `${fallen.has(uid) ? 'loses' : 'revives'} ${name} ${uid}`
})

/** Ends the turn, but only while linked: rounds that one player plays alone are missing in the other's record. */
const playsOn = inBattle(({ phone }) => {
  if (!phone.now.linked) return undefined
  phone.now.endTurn()
  return 'ends the turn'
})

const changesConnection = byOne(({ phone }, chance) => {
  const isOnline = !chance.oneIn(3)
  phone.online(isOnline)
  return isOnline ? 'is online' : 'is offline'
})

const startsAnew = byOne(async ({ phone }) => {
  await phone.restart()
  return 'restarts the app'
})

const ends = inBattle(({ phone }) => {
  phone.now.endBattle()
  return 'ends the battle'
})

const goesOn = byOne(({ phone }) => {
  const [record] = phone.store.data.getState().battles
  if (!record || !phone.store.canReopen(record.id)) return undefined
  phone.store.reopenBattle(record.id)
  return 'resumes the battle that had ended'
})

const gameOf = ({ phone, force }: Player) =>
  crusadeGameOf(phone.store.data.getState().battles[0]!, () => force)!

playRandomCourses('two linked Crusade players settle the same losses', {
  times: 30,
  length: 40,
  begin,
  moves: [
    [10, losesUnit],
    [3, playsOn],
    [4, changesConnection],
    [2, startsAnew],
    [1, ends],
    [3, goesOn],
  ],
  async end({ channels, players }) {
    channels.weather = RELIABLE_DELIVERY
    for (const { phone } of players) phone.online(true)
    await wait(60_000)
    for (const { phone } of players) {
      if (phone.session) phone.now.endBattle()
      // Give the farewell of the first phone time to arrive before the second one ends its battle.
      await wait(120_000)
    }
    const [ana, bo] = players as [Player, Player]
    for (const [player, other] of [
      [ana, bo],
      [bo, ana],
    ] as const) {
      const { fielded, enemyDestroyed } = gameOf(player)
      expect(new Set(fielded.flatMap(({ uid, destroyed }) => (destroyed ? uid : [])))).toEqual(player.fallen)
      // The opponent's losses are compared by number only: if ana has lost two units, bo's record
      // must show 2.
      expect(enemyDestroyed).toBe(other.fallen.size)
    }
  },
  clear({ players }) {
    for (const { phone } of players) phone.stop()
  },
})
