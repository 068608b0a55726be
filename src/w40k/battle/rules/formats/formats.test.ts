/*
 * Checks the game formats through the functions that the battle calls: Combat Patrol setup,
 * scoring, reserves and layouts, then King of the Colosseum reminders, then the choice and effects
 * of twists. Sessions come from the `battle` helper with a few fields replaced, and go through
 * `openBattle` where the clean-up at the start is under test. The Combat Patrol tests read the
 * real boxes, so they state rules that the data has to keep and not only results of code.
 */
import { expect, test } from 'vitest'
import { applyTwistToMissions, twistByName, twistWeaponChange } from '@/w40k/data/twists'
import type { CombatPatrol } from '@/w40k/lists/formats/patrolBoxes'
import { patrolBoxes } from '@/w40k/lists/formats/patrolBoxes'
import { openBattle } from '../../engine/opening'
import type { BattleRecord } from '../../records'
import { army, battle } from '../../testing'
import { missionOf, primaryBlocksAt, primaryInfo } from '../cards/primaryMissions'
import { roundSecondaries } from '../cards/secondaryRounds'
import { battleSizeText } from './gameTypes'
import { kotcTriggers } from './kotcBattle'
import { patrolLayoutText, patrolOf, patrolTriggers, rollLayout } from './patrolBattle'
import { twistChooser, twistChooserText, twistReasonText, twistTriggers } from './twistBattle'

/**
 * The cast tells the compiler that there are at least two boxes, which the first test needs for
 * its two sides.
 */
const [mine, theirs] = patrolBoxes() as [CombatPatrol, CombatPatrol]

test('two Combat Patrols play their own missions, without secondary cards or a twist', () => {
  // The secondaries and the twist are given on purpose, to show that opening a Combat Patrol
  // battle drops them. The opponent's box is named only by the shared army's `patrolId`, yet it
  // has to end up in `patrols`.
  const session = openBattle(
    battle({
      gameType: 'combat-patrol',
      patrols: { me: mine.id },
      opponentFactionId: theirs.factionId,
      opponentArmy: { ...army(theirs.factionId, []), patrolId: theirs.id },
      secondaryMode: 'fixed',
      secondaries: ['Beacon', 'Plunder'],
      manualDraws: true,
      twist: 'Night Fighting',
    }),
  )
  expect([session.twist, session.secondaries, session.oppDeck]).toEqual([undefined, [], []])
  expect(roundSecondaries(session)).toEqual([])
  expect(session.patrols).toEqual({ me: mine.id, opponent: theirs.id })
  for (const side of ['me', 'opponent'] as const) {
    const blocks = primaryBlocksAt(primaryInfo(missionOf(session, side)), 2, 'all')
    expect(blocks.flatMap(({ lines }) => lines).length).toBeGreaterThan(1)
  }
})

test('no Combat Patrol scores its end-of-battle points before the last round', () => {
  // One row per box, with the number of end-of-battle blocks in rounds 1 to 5.
  const endings = patrolBoxes().map(({ mission }) =>
    [1, 2, 3, 4, 5].map((round) => primaryBlocksAt(mission.info, round, 'endgame').length),
  )
  // Without this check, the next one would also pass if no box had any end-of-battle block.
  expect(endings.filter((rounds) => rounds.some(Boolean)).length).toBeGreaterThan(0)
  expect(endings.filter((rounds) => rounds.slice(0, 4).some(Boolean))).toEqual([])
})

test('reserves are announced in the first round, and again when they may arrive', () => {
  const box = patrolBoxes().find(({ reserves }) => reserves?.length)!
  const session = battle({ gameType: 'combat-patrol', patrols: { opponent: box.id } })
  const inRound = (round: number) => patrolTriggers({ ...session, round }, 'command').map(({ id }) => id)
  // Takes the first reserve of the box. The cast is needed because `reserves` is optional in the
  // type, while the search above has made sure that it has an entry.
  const [{ unitId, fromRound }] = box.reserves as [{ unitId: string; fromRound: number }]
  expect(inRound(1)).toContain(`patrol-reserve-opponent-${unitId}`)
  expect(inRound(fromRound)).toContain(`patrol-arrive-opponent-${unitId}-${fromRound}`)
  // By round 5 nothing is left to announce, and reserves are a matter for the command phase only.
  expect([inRound(5), patrolTriggers(session, 'movement')]).toEqual([[], []])
})

test('a faction’s only Combat Patrol is assumed for the opponent, but never for the player', () => {
  const { factionId, id } = patrolBoxes().find((box) => box.factionId === 'orks')!
  // Both sides get the same faction and no box, so that only the side can explain the different
  // results.
  const session = battle({ gameType: 'combat-patrol', opponentFactionId: factionId, myFactionId: factionId })
  expect([patrolOf(session, 'opponent')?.id, patrolOf(session, 'me')]).toEqual([id, undefined])
})

test('the table of a Combat Patrol uses the chosen layout, or else the rolled one', () => {
  const caption = (fields: object) => patrolLayoutText(battle(fields))
  expect(caption({ layoutRoll: 3 })).toBe('Rolled 3: Layout B')
  expect(caption({ terrainLayout: 'A' })).toBe('Layout A')
  // A 7 cannot be rolled on a six-sided die, so it gives no caption instead of a wrong layout.
  expect(caption({ layoutRoll: 7 })).toBeUndefined()
  // The two values stand for the lowest and nearly the highest result of a random source that
  // stays below 1, so they reach the first and the last layout.
  expect([0, 0.9999].map((value) => rollLayout(() => value).layout)).toEqual(['A', 'C'])
})

test('King of the Colosseum shows reminders about its arena, and doubles play a standard battle', () => {
  const session = battle({ gameType: 'kotc', twist: 'Ruinscape', secondaryMode: 'fixed' })
  expect(kotcTriggers(session, 'movement')[0]?.text).toMatch(/^Ruinscape is in play/)
  expect(kotcTriggers({ ...session, kotcTable: 'other' }, 'movement')).toEqual([])
  // The reminder about tabled armies does not depend on the arena, so it remains on a table of the
  // players' own.
  expect(kotcTriggers({ ...session, kotcTable: 'other' }, 'command', { tabled: true })).toHaveLength(1)
  // With `doubles` set, the game type no longer counts: the size is given in points, and the Fixed
  // secondaries are kept.
  const pairs = openBattle({ ...session, doubles: true, secondaries: ['Beacon', 'Plunder'] })
  expect([battleSizeText(pairs), pairs.secondaryMode, pairs.secondaries]).toEqual([
    '2000 pts',
    'fixed',
    ['Beacon', 'Plunder'],
  ])
})

// ---- Twists ----

test.each([
  [1, 2, undefined, 'You choose the Twist: 1 DP against 2 DP'],
  [2, 1, undefined, 'Sam chooses the Twist: 1 DP against 2 DP'],
  [2, 2, undefined, 'Same Detachment Points: roll off, the winner chooses'],
  [2, 2, 'opponent', 'Sam won the roll-off and chooses the Twist'],
  [undefined, 2, undefined, 'A Detachment’s points are not known: agree who chooses the Twist'],
] as const)(
  'the app says who chooses the Twist: %s DP against %s, roll-off won by %s',
  (dp, oppDp, side, text) => {
    // Fewer Detachment Points give the choice, so 1 against 2 lets the player choose. Equal points
    // need the roll-off, and its winner only matters then.
    expect(twistChooserText(twistChooser(dp, oppDp, side), 'Sam')).toBe(text)
  },
)

test('the report tells who chose the twist of a Colosseum game', () => {
  const record = { gameType: 'kotc', twist: 'Ruinscape', twistDp: { me: 3, opponent: 1 } } as BattleRecord
  // The chooser's points come first, so the opponent's 1 stands before the player's 3.
  expect(twistReasonText(record, 'Sam')).toBe('Sam chose it: 1 DP against 3 DP')
  expect(twistReasonText({ ...record, gameType: undefined }, 'Sam')).toBeUndefined()
})

test('twists change missions, ranges and reminders', () => {
  // Returns both missions, the player's first. The shared mission only matters to a twist that
  // gives both sides the same one; without it, they keep their own.
  const played = (twist: string, shared?: string) =>
    Object.values(applyTwistToMissions(twist, shared, 'Meatgrinder', 'Sabotage'))
  expect(played('Scrambled Communications')).toEqual(['Sabotage', 'Meatgrinder'])
  expect(played('Mirrored World', 'Gather Intel')).toEqual(['Gather Intel', 'Gather Intel'])
  expect(played('Mirrored World')).toEqual(['Meatgrinder', 'Sabotage'])
  const rangeAt = (range: string, kind: 'ranged' | 'melee' = 'ranged') =>
    twistWeaponChange(twistByName('Night Fighting'), { kind, keywords: [], range })
  // The twist caps ranges at 18", so 24" is cut. `undefined` means that the weapon stays as it is,
  // as for 12" and for melee.
  expect([rangeAt('24"'), rangeAt('12"'), rangeAt('Melee', 'melee')]).toEqual(['18"', undefined, undefined])
  expect(twistTriggers('Nowhere to Hide', 'shooting').map(({ id }) => id)).toEqual([
    'twist-Nowhere to Hide-shooting-0',
  ])
  expect(twistTriggers('Nowhere to Hide', 'movement')).toEqual([])
})
