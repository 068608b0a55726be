import { expect, test } from 'vitest'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { Roster } from '@/w40k/lists/records'
import { entry, list } from '@/w40k/lists/testing'
import { readOpponentList } from '@/w40k/sharing/import/opponentList'
import { rosterToShared } from '@/w40k/sharing/sharedArmy'
import { army } from '../testing'
import { initialChoices, type SetupChoices } from './choices'
import { armyLegality, isIllegal, legalityIssueText, legalityLine, sideLegality } from './legality'
import { IDLE_ROOM, type Setup } from './setup'

const boyz = (points: number, more = {}) =>
  list([entry('x', { name: 'X', points })], { id: `${points}`, ...more })

const setup = (mine: Setup['list'], choices: Partial<SetupChoices> = {}): Setup => ({
  choices: { ...initialChoices(null, null), ...choices },
  list: mine,
  battle: null,
  room: IDLE_ROOM,
  usual: { tracking: 'automatic', battlePoints: false, manualDraws: false, oppManualDraws: false },
})
const messages = (legality: ReturnType<typeof armyLegality>) => legality.errors.map(legalityIssueText)

test('a list is checked for the size that is played, not for the one it was built for', () => {
  const tooLarge = armyLegality(setup(boyz(2150, { pointsLimit: 3000 })), 'me')
  expect(messages(tooLarge)).toContain(
    '2150 / 2000 pts, 150 over the limit for this game: Strike Force is a 2000 pt game; this list is built for 3000.',
  )
  const small = armyLegality(setup(boyz(1500, { pointsLimit: 1000 })), 'me')
  expect(messages(small).filter((text) => text.includes('limit'))).toEqual([])
})

test('an opponent’s army that was entered by hand is never illegal', () => {
  const typed = setup(boyz(100), { opponentName: 'Ana', opponentFactionId: 'necrons' })
  for (const now of [typed, setup(boyz(100), { opponentArmy: army('necrons', []) })]) {
    const theirs = armyLegality(now, 'opponent')
    expect([theirs.known, isIllegal(theirs), legalityLine(theirs)]).toEqual([false, false, undefined])
  }
  expect(armyLegality(typed, 'opponent').who).toBe('Ana’s army')
})

test('Support units are not reported as unattached if the pasted text doesn’t list attachments', async () => {
  const pasted = await readOpponentList(
    'Wall (125 points)\n\nSpace Marines\n\nLieutenant (45 points)\n\nIntercessor Squad (80 points)',
  )
  const unsaid = pasted.kind === 'army' ? pasted.army : army('', [])
  const loose = (opponentArmy: SharedArmy) =>
    messages(armyLegality(setup(boyz(100), { opponentArmy }), 'opponent')).filter((text) =>
      text.startsWith('Lieutenant (Support)'),
    ).length
  expect([loose(unsaid), loose({ ...unsaid, attachmentsUnknown: undefined })]).toEqual([0, 1])
})

test('another player’s Crusade army may have Enhancements from any detachment, as on their phone', () => {
  const boss = { unitId: 'warboss', name: 'Warboss', enhancementDetachment: 'War Horde' }
  const units = [entry('boss', { ...boss, enhancementName: 'Follow Me Ladz' })]
  const foreign = (more: Partial<Roster>) => {
    const opponentArmy = rosterToShared(list(units, { detachmentNames: ['Green Tide'], ...more }))
    const found = messages(armyLegality(setup(boyz(100), { opponentArmy }), 'opponent'))
    return found.some((text) => text.startsWith('Enhancement not from a selected detachment'))
  }
  expect([foreign({}), foreign({ crusadeArmyOf: 'force' })]).toEqual([true, false])
})

test('a Combat Patrol is legal only in Combat Patrol games, and other lists only in other games', () => {
  const box = boyz(0, { gameType: 'combat-patrol' })
  expect(messages(armyLegality(setup(box), 'me'))).toEqual([
    'This list is a Combat Patrol and plays only Combat Patrol games.',
  ])
  expect(messages(armyLegality(setup(boyz(100), { gameType: 'combat-patrol' }), 'me'))).toEqual([
    'This list is not a Combat Patrol.',
  ])
})

test('two armies share one points limit, and each may use half of it', () => {
  const pair = { doubles: true, myPartnerArmy: rosterToShared(boyz(1000, { name: 'Second' })) } as const
  const force = sideLegality(setup(boyz(1050, { name: 'First' }), pair), 'me')
  expect(force).toMatchObject({ known: true, points: 2050, listName: 'First + Second' })
  expect(force.errors.map(({ message }) => message)).toEqual(
    expect.arrayContaining([
      '1050 / 1000 pts, 50 over the limit for this game',
      '2050 / 2000 pts, 50 over the limit for this game',
    ]),
  )
})

test('typing a name or ticking off a move doesn’t check the list again', () => {
  const mine = boyz(100)
  const errorsNow = (more = {}) => armyLegality(setup(mine, more), 'me').errors
  expect(errorsNow({ opponentName: 'A', prepDone: ['x'] })).toBe(errorsNow())
})
