/*
 * Follows a game entered by hand from the form to its record in the log. `form` lays a test's
 * fields over an empty form for one Ork list, and `saved` turns the outcome into a record. The
 * tests also check that fields are absent, since a record leaves out what doesn't apply to the
 * game. The last test goes the other way: it builds a tournament run from saved records and fills
 * in a form from that.
 */
import { expect, test, vi } from 'vitest'
import type { RosterUnit } from '@/w40k/lists/records'
import { list } from '@/w40k/lists/testing'
import {
  emptyGameForm,
  type GameForm,
  gameOf,
  recordFromForm,
  withChosenList,
  withScore,
  withTournament,
} from './gameForm'
import { runViews } from './tournamentRuns'

const orks = list([], { id: 'orks', name: 'Da Ladz', factionId: 'orks', disposition: 'TAKE AND HOLD' })
/**
 * Contains the list that `form` chooses, so that gameOf finds it by its id. A test that chooses
 * another list has to pass that one itself.
 */
const surroundings = { edition: '11e', lists: [orks] } as const
const form = (fields: Partial<GameForm> = {}): GameForm => ({ ...emptyGameForm(orks), ...fields })
const saved = (fields: Partial<GameForm>) => recordFromForm(form(fields), surroundings)

test('the scores decide the result until the player chooses one', () => {
  const twenty = withScore(form(), 'me', '20')
  // The letter is dropped, so this is 20 to 15.
  expect(withScore(twenty, 'opponent', '1x5').result).toBe('win')
  expect(withScore(twenty, 'opponent', '25').result).toBe('loss')
  const even = withScore(twenty, 'opponent', '20')
  expect(even.result).toBe('draw')
  // A result chosen by hand is saved as it is, since recordFromForm doesn't compare the scores
  // again.
  expect(saved({ ...even, result: 'loss' })).toMatchObject({ result: 'loss', myScore: 20, opponentScore: 20 })
  // Letters go before the cut to three digits: '1234' becomes '123'. Cutting first would leave
  // only '12'.
  expect(withScore(form(), 'me', '1a2b34').scores.me).toBe('123')
})

test('two players on one side are named together, except in formats that are always one against one', () => {
  const names = { doubles: true, partnerName: 'Ann', opponentName: ' Bo ', opponentPartnerName: 'Cy' }
  expect(saved(names)).toMatchObject({ doubles: true, myName: 'You & Ann', opponentName: 'Bo & Cy' })
  // Without any partner's name, the label falls back to the single player's name.
  expect(saved({ doubles: true })).toMatchObject({ myName: 'You', opponentName: '' })
  // The partners' names are still in the form here, but the format turns doubles off, so they
  // don't reach the record.
  const kotc = saved({ ...names, gameType: 'kotc' })
  expect(kotc).toMatchObject({ gameType: 'kotc', opponentName: 'Bo' })
  expect(kotc).not.toHaveProperty('doubles')
})

test('a game is logged by the rules of its list’s edition', () => {
  const old = list([], { id: 'old', factionId: 'orks', edition: '10e', detachmentNames: ['War Horde'] })
  // The opponent's detachment belongs to the form's first edition, so choosing a list of another
  // edition has to clear it.
  const before = form({ opponentDisposition: 'TAKE AND HOLD', opponentDetachments: ['Of the 11th'] })
  const chosen = withChosenList(before, old)
  expect(gameOf(chosen, surroundings).edition).toBe('10e')
  // The format is set by hand after the list was chosen, to show that the record drops a format
  // that the list's edition doesn't have.
  const record = recordFromForm({ ...chosen, gameType: 'kotc' }, { ...surroundings, lists: [orks, old] })
  expect(record).toMatchObject({
    rosterId: 'old',
    myDetachments: ['War Horde'],
    myList: { edition: '10e' },
    primaryMission: '',
  })
  expect(record).not.toHaveProperty('gameType')
  expect(record).not.toHaveProperty('opponentDetachments')
})

test('the typed name of a place is saved with the game, unless another place was chosen', () => {
  expect(saved({ typedPlace: ' The Keep ' })).toMatchObject({ venueName: 'The Keep' })
  expect(saved({ typedPlace: 'x', place: { venueName: 'Virtual' } })).toMatchObject({ venueName: 'Virtual' })
  // A name of spaces is empty once trimmed, and counts as no place.
  expect(saved({ typedPlace: ' ' })).not.toHaveProperty('venueName')
})

test('a damaged list does not keep its game out of the log', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The id and name in the record come from the form's own copy of them, so they don't depend on
  // whether the units can be read.
  const damaged = { ...orks, units: [null as unknown as RosterUnit] }
  const record = recordFromForm(form(), { ...surroundings, lists: [damaged] })
  expect(record).toMatchObject({ rosterId: 'orks', rosterName: 'Da Ladz' })
  expect(record).not.toHaveProperty('myList')
})

test('a Combat Patrol game is logged with the detachment and mission of the opponent’s box, and can be saved only with a Combat Patrol list', () => {
  const patrol = list([], { id: 'box', factionId: 'orks', gameType: 'combat-patrol', patrolId: 'none' })
  const lists = [orks, patrol]
  const chosen = withChosenList(form({ doubles: true, opponentFactionId: 'orks' }), patrol)
  expect(chosen.doubles).toBe(false)
  const game = gameOf(chosen, { edition: '11e', lists })
  // No box is chosen in the form, so the first one offered for the opponent's faction applies.
  const [theirs] = game.boxes.offered
  expect(theirs).toBeDefined()
  expect(game.canSave).toBe(true)
  const record = recordFromForm(chosen, { edition: '11e', lists })
  expect(record).toMatchObject({
    pointsLimit: 500,
    secondaryMission: '',
    opponentDetachments: [theirs?.detachment.name],
    opponentPrimaryMission: theirs?.mission.name,
    patrols: { opponent: theirs?.id },
  })
  // The Ork list is an ordinary one, so choosing the format alone isn't enough to save the game.
  const other = gameOf(form({ gameType: 'combat-patrol' }), surroundings)
  expect(other).toMatchObject({ needsPatrol: true, canSave: false })
})

// Two of five rounds are played, so the next is 3. '9' is capped at 5, while 'x' and '0' give no
// valid round and fall back to 3.
test.each([
  [undefined, 3],
  ['9', 5],
  ['x', 3],
  ['0', 3],
])(
  'the form for a tournament with two rounds played picks a valid round, asked for round %s',
  (asked, round) => {
    const run = {
      id: 'gt',
      name: 'GT',
      date: '2026-03-01',
      armyId: 'orks',
      armyName: '',
      factionId: 'orks',
      pointsLimit: 1000,
      mode: 'tactical',
      rounds: 5,
      edition: '11e',
      createdAt: '',
    } as const
    // The detachments are set here because the second half of the test expects them back from the
    // last game, once the list is gone.
    const games = [1, 2].map((n) => ({
      ...saved({ tournament: { id: 'gt', name: 'GT', rounds: 5, round: n } }),
      id: String(n),
      myDetachments: ['War Horde'],
      createdAt: String(n),
      updatedAt: '',
    }))
    const [view] = runViews([run], games)
    const filled = view && withTournament(emptyGameForm(undefined), view, asked, [orks])
    expect(filled).toMatchObject({
      army: { id: 'orks' },
      pointsLimit: 1000,
      tournament: { round, rounds: 5 },
    })
    // The tournament's list has been deleted, and another one is active.
    const late =
      view && withTournament(emptyGameForm({ ...orks, id: 'b', factionId: 'necrons' }), view, asked, [])
    // The army comes from the run, not from the active Necron list, and the detachments come from
    // the last game played with the deleted list.
    expect(late).toMatchObject({ army: { id: 'orks', factionId: 'orks' }, detachments: ['War Horde'] })
  },
)
