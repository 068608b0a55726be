/*
 * Runs a player's outbox against a mocked backend and checks, through the organizer's view of the
 * event, that a league game counts once with the right scores. Tests call playedOffline for a
 * fresh league, so their score lists don't mix although the accounts are shared. Battles are told
 * with or without a connection, the event may change by another route in between, and tellAgain
 * then delivers what is still owed.
 */
import { expect, test, vi } from 'vitest'
import { joinEvent } from '@/events/service/entries'
import { createEvent, updateEvent } from '@/events/service/organizing'
import { getEventBundle } from '@/events/service/reads'
import { recordLeagueGame, reportLeagueGame, updatePairing } from '@/events/service/results'
import { createRoundPairings, deleteOrganizerRound } from '@/events/service/rounds'
import { reportGameByHand } from '@/events/service/sendReport'
import { asPlayer, got, signUpPlayers } from '@/events/service/testing'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import type { BattleRecord } from '../records'
import { createOutbox } from './outbox'

// Vitest hoists this call above the imports, so the factory loads the mock with a dynamic import
// instead of using an imported name.
vi.mock('@/backend/client', async () => (await import('@/events/service/testing')).backendClientMock)

const { host, ann, bob } = signUpPlayers('host', 'ann', 'bob')
/**
 * Runs the operation as Ann without a connection: the service gets nothing, so the report stays
 * owed until a later tellAgain.
 */
const offline = <T>(operation: () => Promise<T>) => asPlayer(ann, operation, 'none')

/** A running league of Ann and Bob, and Ann's phone with two battles against him that the service hasn't heard of. */
async function playedOffline() {
  const open = { name: 'Open', kind: 'league', pairing: 'open', pointsLimit: 2000, rounds: 3 } as const
  const { id: eventId } = await got(host, () => createEvent(host.id, open))
  const join = async (player: typeof ann, name: string) =>
    (await got(player, () => joinEvent(eventId, player.id, { name }))).id
  const [player, opponent] = [await join(ann, 'Ann'), await join(bob, 'Bob')]
  // The league starts only after both players have joined, and before any game is reported.
  await got(host, () => updateEvent(eventId, { status: 'active' }))
  const now = new Date().toISOString()
  // The two battles differ only in id and myScore, so a report can't be told apart by date,
  // opponent or mission.
  const battles = [60, 70].map(
    (myScore): BattleRecord => ({
      id: `${eventId} ${myScore}`,
      createdAt: now,
      updatedAt: now,
      date: now.slice(0, 10),
      opponentName: 'Bob',
      rosterName: 'Horde',
      myFactionId: 'orks',
      opponentFactionId: 'aeldari',
      result: 'win',
      myScore,
      opponentScore: 50,
      primaryMission: 'Take and Hold',
      secondaryMission: '',
      eventId,
      eventOpponentId: opponent,
    }),
  )
  // The outbox gets a function that returns this very array. Tests that change a battle must
  // therefore change the array in place, as a copy would go unnoticed.
  const teller = createOutbox(createMemoryStore(), () => battles)
  // Reads as the host, so it shows what the service has stored and not what the phone believes.
  // Sorting makes the expected lists independent of the order in which games arrived.
  const games = async () => {
    const { pairings } = await got(host, () => getEventBundle(eventId))
    return pairings.map(({ p1Score, p2Score }) => `${p1Score}:${p2Score}`).sort()
  }
  return { eventId, player, opponent, battles, ...teller, games }
}

test('league games that ended without a connection are reported later, each once', async () => {
  const { battles, tell, tellAgain, games } = await playedOffline()
  for (const battle of battles) await offline(() => tell(battle))
  expect(await games()).toEqual([])
  await asPlayer(ann, tellAgain)
  // The second call must find nothing left to send, or the games would be listed twice.
  await asPlayer(ann, tellAgain)
  expect(await games()).toEqual(['60:50', '70:50'])
})

test('a league game takes its latest scores, even if the answer to its first report got lost', async () => {
  const { battles, tell, games } = await playedOffline()
  // With 'deaf' the report reaches the service but its answer doesn't reach the phone, as the
  // stored 60:50 shows. The next report of the same battle must replace that game, not add
  // another.
  await asPlayer(ann, () => tell(battles[0]!), 'deaf')
  expect(await games()).toEqual(['60:50'])
  await asPlayer(ann, () => tell({ ...battles[0]!, myScore: 65 }))
  expect(await games()).toEqual(['65:50'])
})

test('a league game that the opponent has reported first still takes a correction made offline', async () => {
  const { eventId, player, battles, tell, tellAgain } = await playedOffline()
  const [battle] = battles as [BattleRecord]
  const theirs = { ...battle, id: 'theirs', result: 'loss' as const }
  // Bob reports first, so he is p1 and his 50 comes before Ann's 60. Her later correction
  // therefore shows up as p2Report with p2 at 65.
  await got(bob, () => reportLeagueGame(eventId, player, 50, 60, 'theirs', theirs))
  await asPlayer(ann, () => tell(battle))
  // The log has to hold the correction before it is told, since the outbox looks battles up there.
  battles[0] = { ...battle, myScore: 65 }
  await offline(() => tell(battles[0]!))
  await asPlayer(ann, tellAgain)
  const { pairings } = await got(host, () => getEventBundle(eventId))
  expect(pairings).toMatchObject([{ disputed: true, p2Report: { p1: 50, p2: 65 } }])
})

// Both battles are owed when one game of 60:50 is entered by hand. The late reports must recognise
// that game as the first battle and add only the second.
test.each(['player', 'organizer'])(
  'a league game that its %s has entered by hand in the meantime counts only once',
  async (who) => {
    const { eventId, player, opponent, battles, tell, tellAgain, games } = await playedOffline()
    for (const battle of battles) await offline(() => tell(battle))
    const scores = { mine: 60, theirs: 50 }
    if (who === 'player')
      await asPlayer(ann, () =>
        reportGameByHand({ eventId, player, opponent, scores, pairings: [], key: 'hand-1' }),
      )
    else await asPlayer(host, () => recordLeagueGame(eventId, 1, [player, opponent], [60, 50]))
    await asPlayer(ann, tellAgain)
    // The second game, which nobody has entered by hand, is still reported.
    expect(await games()).toEqual(['60:50', '70:50'])
  },
)

test('a league game counts once, even if the clock of one phone was set back during the battle', async () => {
  const { eventId, player, battles, tell, games } = await playedOffline()
  // Negative hours lie in the future: -22 puts Ann's start 22 hours ahead, while Bob's is 2 hours
  // back. The starts are 24 hours apart, yet both reports must land on one game.
  const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString()
  await asPlayer(ann, () => tell({ ...battles[0]!, startedAt: hoursAgo(-22) }))
  const theirs = { ...battles[0]!, id: 'theirs', startedAt: hoursAgo(2), createdAt: hoursAgo(0.1) }
  await got(bob, () => reportLeagueGame(eventId, player, 50, 60, 'theirs', { ...theirs, result: 'loss' }))
  expect(await games()).toEqual(['60:50'])
})

test('a league game still counts if the organizer took back its round while it was being played', async () => {
  const { eventId, player, opponent, battles, tell, games } = await playedOffline()
  const pairs = [{ p1: player, p2: opponent }]
  const [round] = await got(host, () => createRoundPairings(eventId, 1, pairs))
  // The battle keeps the id of a pairing that is now gone. The first report must still count, and
  // the second must correct it to 65 instead of adding a game.
  await got(host, () => deleteOrganizerRound(eventId, 1))
  for (const myScore of [60, 65])
    await asPlayer(ann, () => tell({ ...battles[0]!, eventPairingId: round!.id, myScore }))
  expect(await games()).toEqual(['65:50'])
})

test('a late report is matched to the game that the opponent has reported and the organizer has corrected', async () => {
  const { eventId, player, battles, tell, tellAgain } = await playedOffline()
  const [battle] = battles as [BattleRecord]
  await offline(() => tell(battle))
  const theirs = { ...battle, id: 'theirs', result: 'loss' as const }
  const game = await got(bob, () => reportLeagueGame(eventId, player, 50, 62, 'theirs', theirs))
  // The organizer's 61 matches neither Bob's 62 nor Ann's 60. Her late report must attach to this
  // game as p2Report and leave the ruled score alone.
  await got(host, () => updatePairing(game!, { p1Score: 50, p2Score: 61, result: 'p2' }))
  await asPlayer(ann, tellAgain)
  const { pairings } = await got(host, () => getEventBundle(eventId))
  expect(pairings).toMatchObject([{ p2Score: 61, organizerRuled: true, p2Report: { battleId: battle.id } }])
})

test('two league games that an offline phone assigned to the same round count once each', async () => {
  const { eventId, player, opponent, battles, tell, tellAgain, games } = await playedOffline()
  const [round] = await got(host, () => createRoundPairings(eventId, 1, [{ p1: player, p2: opponent }]))
  // Both battles now claim one pairing, which can hold only one game, so the other needs a game of
  // its own. The splice keeps the array that the outbox reads.
  battles.splice(0, 2, ...battles.map((battle) => ({ ...battle, eventPairingId: round!.id })))
  for (const battle of battles) await offline(() => tell(battle))
  await asPlayer(ann, tellAgain)
  expect(await games()).toEqual(['60:50', '70:50'])
  // The correction must find its game by battle, since the shared pairing id would fit the 60:50
  // game as well.
  await asPlayer(ann, () => tell({ ...battles[1]!, myScore: 75 }))
  expect(await games()).toEqual(['60:50', '75:50'])
})

test('a league game counts even if another phone of the player has already reported the next one', async () => {
  const { eventId, opponent, battles, tell, tellAgain, games } = await playedOffline()
  // Popping the second battle leaves this phone unaware of it, as if it had been logged on another
  // device. The 70:50 game already stored must not be taken for the missing 60:50.
  const next = { ...battles.pop()!, id: 'elsewhere' }
  await offline(() => tell(battles[0]!))
  await got(ann, () => reportLeagueGame(eventId, opponent, 70, 50, 'elsewhere', next))
  await asPlayer(ann, tellAgain)
  expect(await games()).toEqual(['60:50', '70:50'])
})

test('if the organizer has entered the first of two league games with other scores, late reports of both games add only the second', async () => {
  const { eventId, player, opponent, battles, tell, tellAgain, games } = await playedOffline()
  for (const battle of battles) await offline(() => tell(battle))
  // The organizer's 65:50 equals neither battle's score, so matching by score alone would add a
  // third game.
  await asPlayer(host, () => recordLeagueGame(eventId, 1, [player, opponent], [65, 50]))
  await asPlayer(ann, tellAgain)
  expect(await games()).toEqual(['65:50', '70:50'])
})
