/*
 * Tests what the players can spend and use in a battle: stratagems, command points and limited
 * abilities, along with how the ledger records and undoes them. Each battle starts from shared
 * defaults that a test overrides where it matters. Operations then run in sequence, and the checks
 * look at whether they changed anything and at the session they leave. The last two tests cover
 * the lists shown to the player, and the final one calls the row queries directly.
 */
import { expect, test } from 'vitest'
import { CORE_STRATAGEMS } from '@/w40k/data/coreStratagems'
import type { PhaseTrigger } from '../force'
import type { BattleSession } from '../records'
import { pushCp } from '../rules/ledger'
import { hideRow, moveRow, NO_PRIORITIES, startOwnOrder } from '../rules/rows/rowPriorities'
import { army, myList } from '../testing'
import { IDLE_LINK } from './link'
import { shownRowQueries } from './shownRows'
import { table } from './testing'

/**
 * Pushes one entry for each side, this player's first, so `points(2, 0)` gives this player 2 and
 * the opponent 0. Every ledger built here thus starts with two entries, even if the amounts are 0.
 */
const points = (me: number, opponent: number) =>
  [me, opponent].reduce<BattleSession['cpLog']>((ledger, delta, at) => {
    const side = at ? 'opponent' : 'me'
    return pushCp(ledger, { side, delta, reason: 'Command phase', kind: 'turn', round: 1 })
  }, [])

/** A battle in my Shooting phase of round 2. */
const game = (fields: Partial<BattleSession> = {}, roster = knights) =>
  table({ round: 2, phase: 'shooting', cpLog: points(9, 9), ...fields }, roster)

/**
 * `game` can name this above its definition because a default parameter is evaluated only when the
 * function is called.
 */
const knights = { ...myList('chaos-knights', []), detachmentNames: ['Houndpack Lance'] }
const cpOf = ({ session }: ReturnType<typeof table>) => [session.me.cp, session.opponent.cp]
const core = (name: string) => CORE_STRATAGEMS.find((stratagem) => stratagem.name === name)!

test('a stratagem that is barred in the first round can’t be paid for in it', () => {
  const opponentArmy = army('orks', [{ name: 'Boyz' }])
  const battle = game({ round: 1, phase: 'movement', opponentFactionId: 'orks', opponentArmy })
  const ingress = battle.query('reactiveTriggers').find(({ name }) => name === 'Rapid Ingress')
  expect(ingress?.rounds).toEqual([2, 3, 4, 5])
  // The third argument marks a reaction, which the side whose turn it isn't pays for. Here that is
  // the opponent, who has 9 points, so a lack of points can't be the reason for the refusal.
  expect(battle.does('spendStratagem', 'Rapid Ingress', 1, true)).toBe(false)
  // Ending this turn and the opponent's brings the same player back, now in round 2. The advance
  // then leaves the command phase, so the stratagem is tried in the same phase as before.
  for (let turn = 0; turn < 2; turn++) battle.play('endTurn')
  battle.play('advancePhase')
  expect(battle.does('spendStratagem', 'Rapid Ingress', 1, true)).toBe(true)
})

test('a stratagem can be used once a phase, or once a turn if it says so, and again in the next turn', () => {
  const battle = game()
  expect(battle.does('spendStratagem', 'Vox-howl', 2)).toBe(true)
  expect(battle.does('spendStratagem', 'Explosives', 1)).toBe(true)
  expect(battle.does('spendStratagem', 'Explosives', 1)).toBe(false)
  battle.play('advancePhase')
  // The new phase frees Explosives, which is limited per phase, but not Vox-howl, which is limited
  // per turn.
  expect(battle.does('spendStratagem', 'Vox-howl', 2)).toBe(false)
  expect(battle.does('spendStratagem', 'Explosives', 1)).toBe(true)
  battle.play('endTurn')
  expect(battle.does('spendStratagem', 'Vox-howl', 2, true)).toBe(true)
  // The three uses in this player's own turn leave 9 - 2 - 1 - 1 = 5. The opponent's turn brings 1
  // more point, and the reaction costs 2, which makes 4.
  expect([cpOf(battle)[0], battle.query('stratagemUsedThisPhaseBy')('Vox-howl', 'me')]).toEqual([4, true])
})

test('a unit can have one stratagem per phase, and nobody can spend points that they don’t have', () => {
  const battle = game({ cpLog: points(2, 0) })
  battle.play('spendStratagem', 'Explosives', 1, false, 'Karnivore')
  // One of the 2 points is left, enough for this price, so it is the unit's earlier stratagem that
  // prevents the use.
  expect(battle.does('spendStratagem', 'Epic Challenge', 1, false, 'Karnivore')).toBe(false)
  expect(battle.query('unitStratagemThisPhase')('Karnivore')).toBe('Explosives')
  expect(battle.query('stratagemState')(core('Command Re-roll'), 'Karnivore').block).toBe('unit')
  // Another unit has no stratagem yet, but the price of 2 exceeds the 1 point left.
  expect(battle.does('spendStratagem', 'Epic Challenge', 2, false, 'Other')).toBe(false)
  // As a reaction, this would be paid for by the opponent, who has 0 points.
  expect(battle.does('spendStratagem', 'Smokescreen', 1, true)).toBe(false)
})

test('in the 10th edition, a unit can have several stratagems in one phase', () => {
  const battle = game({ edition: '10e' })
  battle.play('spendStratagem', 'Grenade', 1, false, 'Karnivore')
  expect(battle.query('stratagemState')(core('Command Re-roll'), 'Karnivore').block).toBeUndefined()
  expect(battle.does('spendStratagem', 'Command Re-roll', 1, false, 'Karnivore')).toBe(true)
  // The limit per unit is gone, but Grenade still can't be used twice in a phase, although 9 - 1 -
  // 1 = 7 points remain.
  expect(battle.does('spendStratagem', 'Grenade', 1, false, 'Karnivore')).toBe(false)
})

test('a stratagem entered late counts for the phase of its use, and records when it was entered', () => {
  const battle = game({ phase: 'fight' })
  const shooting = { round: 2, activeTurn: 'me', phase: 'shooting' } as const
  // The last argument is the position in which the stratagem was used. The entry is filed there,
  // while `recordedIn` keeps the fight phase in which it was entered.
  battle.play('spendStratagem', 'Explosives', 1, false, undefined, undefined, shooting)
  expect(battle.session.cpLog.at(-1)).toMatchObject({
    phase: 'shooting',
    recordedIn: { round: 2, turn: 'me', phase: 'fight' },
  })
  const used = battle.query('stratagemUsedThisPhase')
  // Without a position, the query looks at the current fight phase, in which Explosives wasn't
  // used.
  expect([used('Explosives'), used('Explosives', false, shooting)]).toEqual([false, true])
  expect(battle.query('stratagemState')(core('Explosives'), undefined, shooting).block).toBe('used-phase')
  const theirs = { round: 1, activeTurn: 'opponent', phase: 'fight' } as const
  battle.play('spendStratagem', 'Epic Challenge', 1, false, undefined, undefined, theirs)
  // The second use lies in the opponent's turn and isn't a reaction, so the opponent pays: each
  // side has 9 - 1 = 8.
  expect(cpOf(battle)).toEqual([8, 8])
})

test('the player who reacts pays for a Stratagem in the other player’s turn; on a linked phone, that is always the phone’s own player', () => {
  const smoke = core('Smokescreen')
  const mine = game({ cpLog: points(0, 1) })
  expect(mine.query('stratagemState')(smoke, undefined, undefined, 'opponent')).toMatchObject({
    usable: true,
    reactive: true,
  })
  const linked = game({ cpLog: points(0, 1), roomCode: 'R', activeTurn: 'opponent' })
  // The query names the opponent, who has 1 point, but on a linked phone it checks the phone's own
  // player, who has 0.
  expect(linked.query('stratagemState')(smoke, undefined, undefined, 'opponent').block).toBe('cp')
  expect(linked.does('adjustCp', 'opponent', 1)).toBe(false)
})

test('a side gets one bonus per round: a command point for a discard, or one from an ability', () => {
  const battle = game({
    secondaries: ['Beacon'],
    secondaryEvents: [{ id: 'e', side: 'me', name: 'Beacon', roundDrawn: 2 }],
  })
  battle.play('discardSecondary', 'Beacon', true)
  expect(battle.does('claimAbilityCp', 'Canoness: Command', 1)).toBe(false)
  expect(battle.does('activateCpAbility', { name: 'Command', amount: 1 })).toBe(false)
  // The refused calls added no entries, so the last one is still that of the discard. Undoing it
  // frees the bonus for this round.
  battle.play('undoCp', battle.session.cpLog.at(-1)!.id)
  expect(battle.does('activateCpAbility', { name: 'Command', amount: 1 })).toBe(true)
  // The discard gave 1 point, the undo took it back and the ability gave 1 again: 9 + 1 - 1 + 1 =
  // 10.
  expect(cpOf(battle)).toEqual([10, 9])
})

test('command points adjusted for an earlier round change the current total, which never falls below 0', () => {
  const battle = game({ cpLog: points(0, 0) })
  expect(battle.does('adjustCp', 'me', -1)).toBe(false)
  // The last argument is the round, here one before the current round 2. The point still counts
  // towards the current total of 0 + 1, and the entry names no turn.
  battle.play('adjustCp', 'me', 1, 1)
  expect(battle.session.cpLog.at(-1)).toMatchObject({ round: 1, reason: 'Adjusted +' })
  expect([cpOf(battle)[0], battle.session.cpLog.at(-1)?.turn]).toEqual([1, undefined])
})

test('undoing New Orders in the ledger brings the replaced card back, and can’t be reversed', () => {
  // With a single card in the deck, the replacement is certain to be Outflank.
  const battle = game({
    deck: ['Outflank'],
    secondaries: ['Beacon'],
    secondaryEvents: [{ id: 'e', side: 'me', name: 'Beacon', roundDrawn: 2 }],
  })
  battle.play('newOrders', 'Beacon')
  battle.play('undoCp', battle.session.cpLog.at(-1)!.id)
  expect([battle.hand, cpOf(battle)[0]]).toEqual([['Beacon'], 9])
  // Whichever entry is last by now, undoing it changes nothing, so the replacement card can't
  // return this way.
  expect(battle.does('undoCp', battle.session.cpLog.at(-1)!.id)).toBe(false)
})

/**
 * The limit is stated only in the text: the triggers built from this don't set `once`.
 */
const LIMITED = { name: 'Great Roar', text: 'Once per battle, this unit can roar.' }
const roar = (fields: Partial<PhaseTrigger> = {}): PhaseTrigger => ({
  ...LIMITED,
  id: 'unit:boyz:great roar',
  phase: 'shooting',
  turn: 'your',
  source: 'unit',
  unit: 'Boyz',
  ...fields,
})

test('a limited ability is spent only for the unit that used it, and the use can be undone', () => {
  const battle = game()
  const first = { uid: 'u1', name: 'Boyz' }
  const isUsed = (uid: string) => battle.query('unitAbilityUsed')('me', uid, LIMITED.name, LIMITED.text)
  battle.play('toggleUnitAbilityUsed', 'me', first, LIMITED)
  expect([isUsed('u1'), isUsed('u2')]).toEqual([true, false])
  // The same call again takes the use back, and the ledger then ends with an entry that says so.
  battle.play('toggleUnitAbilityUsed', 'me', first, LIMITED)
  expect([isUsed('u1'), battle.session.cpLog.at(-1)?.reason]).toEqual([false, 'Undo: Used: Great Roar'])
})

// A mark with a uid, such as `Boyz::u1::orks-list`, stands for that one unit, while the bare name
// `Boyz` covers both. Only the second case leaves exactly one candidate, `u2`.
test.each<[string, string[], string | undefined]>([
  ['two units are alive', [], undefined],
  ['one unit is alive', ['Boyz::u1::orks-list'], 'u2'],
  ['no unit is alive', ['Boyz'], undefined],
])('using an ability from its row works only if it is clear which unit used it: %s', (_, dead, uid) => {
  const opponentArmy = army('orks', [
    { name: 'Boyz', uid: 'u1' },
    { name: 'Boyz', uid: 'u2' },
  ])
  const battle = game({ opponentArmy, deadCpUnits: { me: [], opponent: dead } })
  battle.play('activateUnitAbility', roar({ id: 'react:opponent:unit:boyz:great roar' }))
  // Skips the two opening entries. If the unit is unclear, nothing is logged and the list is
  // empty.
  expect(battle.session.cpLog.slice(2).map((entry) => entry.uid)).toEqual(uid ? [uid] : [])
})

test('if an army rule can be used once per battle, each side has its own use', () => {
  const battle = game()
  // The prefix `react:opponent:` makes this the opponent's row. Without it, the same rule counts
  // as this player's own, which is still unused after the opponent's use.
  const row = roar({ source: 'army', name: 'Waaagh!', id: 'react:opponent:army:waaagh' })
  battle.play('activateAbility', row)
  expect(battle.session.cpLog.at(-1)).toMatchObject({ side: 'opponent', reason: 'Used: Waaagh!', delta: 0 })
  expect(battle.does('activateAbility', row)).toBe(false)
  expect(battle.does('activateAbility', { ...row, id: 'army:waaagh' })).toBe(true)
})

test('a unit that gives command points is listed once, and a linked phone lists only its own side', () => {
  const opponentArmy = army('aeldari', [{ name: 'Eldrad Ulthran', uid: 'e1' }])
  const roster = myList('necrons', [
    { name: 'Imotekh the Stormlord' },
    { name: 'Necron Warriors' },
    { name: 'Necron Warriors' },
  ])
  const units = (fields: Partial<BattleSession>) =>
    game({ opponentArmy, ...fields }, roster)
      .query('markableUnits')
      .map(({ label, what, dead }) => [label, what, ...(dead ? ['dead'] : [])].join(' '))
  // Units of the same name are numbered. The mark `Necron Warriors::u3` means the third unit of
  // the list, which is the second Necron Warriors, so only #2 is dead.
  const own = [
    'Imotekh the Stormlord +1 CP/ROUND',
    'Necron Warriors #1 IN PLAY',
    'Necron Warriors #2 IN PLAY dead',
  ]
  expect(units({ roomCode: 'R', deadCpUnits: { me: ['Necron Warriors::u3'], opponent: [] } })).toEqual(own)
  // Without a room code both sides are listed, and the opponent's unit that gives points comes
  // before this player's Necron Warriors.
  expect(units({})[1]).toBe('Eldrad Ulthran +1 CP/ROUND')
})

test('stratagems are listed in the order that the player has set, or in the one set for the opponent’s faction; hidden stratagems are listed separately', () => {
  const roster = { ...myList('orks', [{ name: 'Boyz' }]), detachmentNames: ['War Horde'] }
  const { session } = game({ phase: 'fight', rosterId: roster.id, opponentFactionId: 'necrons' }, roster)
  // The queries are called directly because `table` builds its battle without `priorities`.
  const battle = { session, roster, link: IDLE_LINK }
  const rows = shownRowQueries.quickStratagems(battle)
  const names = (priorities = NO_PRIORITIES) =>
    shownRowQueries.quickStratagems({ ...battle, priorities }).map(({ name }) => name)
  const [first, second, ...others] = names() as [string, string, ...string[]]
  const { acting } = shownRowQueries.priorityList(battle)

  // Moves the row at index 1 to index 0, which swaps the first two. The order applies only while
  // `on` is true.
  const ordered = moveRow({ ...startOwnOrder(NO_PRIORITIES, 'orks'), on: true }, acting, rows, 1, 0)
  expect(names(ordered)).toEqual([second, first, ...others])
  expect(names({ ...ordered, on: false })).toEqual(names())
  // An entry for the opponent's faction takes precedence over the player's general order. This one
  // is empty, so the default order returns.
  expect(names({ ...ordered, vs: { necrons: NO_PRIORITIES } })).toEqual(names())

  // `rows` was read without priorities, so `rows[0]` is the first row of the default order, which
  // the move has put second.
  const priorities = hideRow(ordered, acting, rows[0]!)
  expect(names(priorities)).toEqual([second, ...others])
  expect(shownRowQueries.hiddenRows({ ...battle, priorities }).active).toEqual([
    { row: rows[0], list: acting },
  ])
})
