/*
 * Checks setup choices that follow from other choices: the game size, the Fixed missions, who
 * picks the twist, the primary missions and the terrain layouts. Each test builds its own setup
 * without a battle and looks at what one function returns, so the tests share only the list `mine`
 * and don't depend on their order.
 */
import { expect, test } from 'vitest'
import { getFactionData } from '@/w40k/data/registry'
import { entry, list } from '@/w40k/lists/testing'
import { layoutShown, layoutsToChoose } from './battlefield'
import { initialChoices, type SetupChoices } from './choices'
import { FIXED_MISSIONS, withDoubles, withFixedMissionToggled } from './details'
import { primaryMissions, twistChooserOf } from './missions'
import { IDLE_ROOM, type Setup } from './setup'

const mine = list([entry('boyz')], { id: 'mine', pointsLimit: 1000, disposition: 'Take and Hold' })

/**
 * `more` comes last, so a test can replace the list, but the initial choices are still made from
 * `mine`.
 */
const setup = (choices: Partial<SetupChoices> = {}, more: Partial<Setup> = {}): Setup => ({
  choices: { ...initialChoices(null, mine), ...choices },
  list: mine,
  battle: null,
  room: IDLE_ROOM,
  usual: { tracking: 'automatic', battlePoints: false, manualDraws: false, oppManualDraws: false },
  ...more,
})

test('switching to doubles doubles the game size, unless it was set by hand', () => {
  const pairs = withDoubles(setup(), true)
  expect(pairs).toMatchObject({ doubles: true, pointsLimit: 2000 })
  // Starts from the doubled result, so this checks the way back from 2000 to 1000.
  expect(withDoubles(setup(pairs), false)).toMatchObject({ doubles: undefined, pointsLimit: 1000 })
  // 1500 isn't the list's own size of 1000, so it counts as set by hand and stays.
  expect(withDoubles(setup({ pointsLimit: 1500 }), true).pointsLimit).toBe(1500)
})

test('a side can have two Fixed missions, and a third one is ignored', () => {
  const [first, second, third] = FIXED_MISSIONS as [string, string, string]
  const full = { oppFixed: [first, second] }
  expect(withFixedMissionToggled(setup(full), 'opponent', third).oppFixed).toEqual([first, second])
  expect(withFixedMissionToggled(setup(full), 'opponent', first).oppFixed).toEqual([second])
  // The sides are counted separately: the opponent's full pair doesn't block the player's first
  // mission.
  expect(withFixedMissionToggled(setup(full), 'me', third).fixed).toEqual([third])
})

test('the side with the cheaper detachments chooses the twist, and a roll-off decides if they are equal', () => {
  const detachments = getFactionData('11e', 'necrons')!.detachments!.filter((each) => !each.combatPatrol)
  // Finds a detachment by its cost, so the test names none itself. It fails here if no detachment
  // has that cost.
  const costing = (dp: number) => [detachments.find((each) => each.dp === dp)!.name]
  const necrons = { ...mine, factionId: 'necrons', detachmentNames: costing(1) }
  const against = (dp: number) =>
    twistChooserOf(
      setup({ opponentFactionId: 'necrons', opponentDetachments: costing(dp) }, { list: necrons }),
    )
  // The player's detachment costs 1 against 2, so the choice is theirs.
  expect(against(2)).toMatchObject({ by: 'points', side: 'me' })
  expect(against(1)).toMatchObject({ by: 'roll-off', side: undefined })
  // With nothing chosen for the opponent, there are no costs to compare.
  expect(twistChooserOf(setup())).toMatchObject({ by: 'players' })
})

test('with the twist Mirrored World, each player keeps their own primary mission until the mission for both is picked', () => {
  const mirrored = { opponentDisposition: 'Disruption', twist: 'Mirrored World' }
  const { me, opponent } = primaryMissions(setup(mirrored))
  expect(me).not.toBe(opponent)
  expect(primaryMissions(setup({ ...mirrored, twistMission: 'Sabotage' }))).toEqual({
    me: 'Sabotage',
    opponent: 'Sabotage',
  })
})

test('the terrain layouts offered depend on both players’ dispositions or, until both are known, on a pairing picked by hand', () => {
  // The list gives the player a disposition, but the opponent's is missing, so there is no pairing
  // yet.
  expect(layoutsToChoose(setup())).toEqual([])
  expect(layoutsToChoose(setup(), 'TH-PF').map(({ m }) => m.join('-'))).toContain('TH-PF')
  // Now both dispositions are known, and the pairing picked by hand no longer counts.
  const paired = layoutsToChoose(setup({ opponentDisposition: 'Disruption' }), 'TH-PF')
  expect(paired.every(({ m }) => m.includes('DI'))).toBe(true)
  // If the chosen variant isn't among the layouts offered, the first of them is shown.
  expect(layoutShown(paired.slice(0, 2), 'C')).toBe(paired[0])
})
