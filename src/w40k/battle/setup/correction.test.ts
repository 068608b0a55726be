import { expect, test } from 'vitest'
import { patrolsFor } from '@/w40k/lists/formats/patrols'
import type { Roster } from '@/w40k/lists/records'
import { entry, list } from '@/w40k/lists/testing'
import { isMarkedDead } from '@/w40k/lists/unitMarks'
import { rosterToShared } from '@/w40k/sharing/sharedArmy'
import { table } from '../engine/testing'
import type { BattleSession } from '../records'
import { applySessionPatch } from '../rules/sessionPatch'
import { battleFromSetup } from './begin'
import { initialChoices, type SetupChoices, withoutOpponent } from './choices'
import { setupCorrectionOf } from './correction'
import { takeBattleSetup } from './followBattle'
import { armyFromManualEntry } from './manualArmyEntry'
import { IDLE_ROOM, type Setup } from './setup'

const mine = list([entry('a', { name: 'Boyz' }), entry('b', { name: 'Nobz' })], {
  id: 'mine',
  detachmentNames: ['War Horde'],
  disposition: 'Take and Hold',
})
const other: Roster = { ...mine, id: 'other', name: 'Other', units: [entry('c', { name: 'Nobz' })] }

const typedPartner = (disposition: string, faction = 'orks') =>
  armyFromManualEntry({ playerName: 'Bo', armyName: '', faction, detachments: [], disposition }, '11e')

/** The setup as it opens during a battle that was begun with these choices. */
function running(choices: Partial<SetupChoices> = {}, more: Partial<BattleSession> = {}): Setup {
  const before: Setup = {
    choices: {
      ...initialChoices(null, mine),
      opponentName: 'Ana',
      opponentFactionId: 'necrons',
      opponentDetachments: ['Awakened Dynasty'],
      opponentDisposition: 'Disruption',
      firstTurn: 'me',
      defender: 'opponent',
      ...choices,
    },
    list: mine,
    battle: null,
    room: IDLE_ROOM,
    usual: { tracking: 'automatic', battlePoints: false, manualDraws: false, oppManualDraws: false },
  }
  const battle = { ...battleFromSetup(before, '2026-03-01T10:00:00.000Z')!, ...more }
  return { ...before, battle, choices: takeBattleSetup(initialChoices(null, mine), null, battle) }
}

const edited = (setup: Setup, choices: Partial<SetupChoices>, own = setup.list): Setup => ({
  ...setup,
  list: own,
  choices: { ...setup.choices, ...choices },
})

test.each<[string, Partial<SetupChoices>]>([
  ['typed opponent', {}],
  ['known army', { opponentArmy: rosterToShared(other) }],
  ['doubles', { doubles: true, myPartnerArmy: rosterToShared(other), opponentArmy: rosterToShared(mine) }],
  [
    'doubles with partners who were typed',
    {
      doubles: true,
      teamDisposition: 'Disruption',
      myPartnerArmy: typedPartner('Disruption'),
      opponentDisposition: 'Priority Assets',
      opponentPartnerArmy: typedPartner('Priority Assets'),
    },
  ],
  ['King of the Colosseum', { gameType: 'kotc', twist: 'Ruinscape', kotcTable: 'other' }],
  [
    'Combat Patrol',
    { gameType: 'combat-patrol', patrols: { opponent: patrolsFor('11e', 'necrons')[0]!.id } },
  ],
  ['fixed missions', { mode: 'fixed', fixed: ['Assassination'], oppMode: 'tactical', oppManualDraws: true }],
  ['one shared mission', { twist: 'Mirrored World', twistMission: 'Sabotage' }],
])('a battle that was just begun has nothing to correct: %s', (_, choices) => {
  expect(setupCorrectionOf(running(choices))?.lines).toBeUndefined()
})

test('in round 3 the layout can be corrected, but not the turn order', () => {
  const later = { round: 3, maxRound: 3 }
  const setup = edited(running({}, later), { terrainLayout: 'C', firstTurn: 'opponent' })
  const correction = setupCorrectionOf(setup)!
  expect(correction.lines).toEqual(['The terrain layout becomes variant C.'])
  const at = table(setup.battle!, mine)
  expect(at.play('changeSetup', correction)).toMatchObject({ terrainLayout: 'C', firstTurn: 'me', round: 3 })
  expect(at.session.cpLog.at(-1)).toMatchObject({ kind: 'change', delta: 0 })
  expect(setupCorrectionOf({ ...setup, battle: at.session })).toBeUndefined()
})

test('replacing a mission clears its ticks, but questions about scoring that were already answered aren’t asked again', () => {
  const ticks = { '1|me': { '0-0': 1 }, '1|me|se-1': { '0-1': 1 } }
  const setup = edited(running({}, { ticks }), { opponentDisposition: 'Take and Hold' })
  const at = table(setup.battle!, mine)
  at.play('changeSetup', setupCorrectionOf(setup)!)
  expect(at.session.ticks).toEqual({ '1|me': {}, '1|me|turn': {}, '1|me|se-1': { '0-1': 1 } })
})

test('a correction to a partner’s army entered by hand is still there when the setup opens again', () => {
  const setup = running({ doubles: true, myPartnerArmy: typedPartner('Disruption') })
  const corrected = {
    myPartnerArmy: typedPartner('Reconnaissance', 'necrons'),
    teamDisposition: 'Reconnaissance',
  }
  const correction = setupCorrectionOf(edited(setup, corrected))!
  expect(correction.lines).toContain("Your partner's army becomes Necrons army (Necrons).")
  const battle = table(setup.battle!, mine).play('changeSetup', correction)
  const choices = takeBattleSetup(initialChoices(null, mine), null, battle)
  expect(setupCorrectionOf({ ...setup, battle, choices })).toBeUndefined()
})

test.each<[string, Partial<SetupChoices>]>([
  ['typed before', {}],
  ['known before', { opponentArmy: rosterToShared(other) }],
])('correcting the opponent’s faction also changes the faction of their army, which was %s', (_, choices) => {
  const setup = running(choices)
  const typed = { ...withoutOpponent(setup.choices), opponentName: 'Ana', opponentFactionId: 'drukhari' }
  const at = table(setup.battle!, mine)
  at.play('changeSetup', setupCorrectionOf(edited(setup, typed))!)
  expect(at.session).toMatchObject({ opponentFactionId: 'drukhari', opponentArmy: { faction: 'drukhari' } })
  const followed = takeBattleSetup(typed, setup.battle, at.session)
  expect(setupCorrectionOf({ ...setup, battle: at.session, choices: followed })).toBeUndefined()
})

test('correcting the opponent’s Combat Patrol also changes their detachment and mission', () => {
  const [was, is] = [patrolsFor('11e', 'necrons')[0]!, patrolsFor('11e', 'orks')[0]!]
  const setup = running({
    gameType: 'combat-patrol',
    opponentDetachments: [],
    patrols: { opponent: was.id },
  })
  const typed = { ...withoutOpponent(setup.choices), opponentName: 'Ana', opponentFactionId: 'orks' }
  const at = table(setup.battle!, mine)
  at.play('changeSetup', setupCorrectionOf(edited(setup, typed))!)
  expect(at.session).toMatchObject({
    opponentArmy: { detachments: [is.detachment.name] },
    opponentPrimaryMission: is.mission.name,
  })
})

test('before anything is played, the other side can still go first, and is then dealt its cards', () => {
  const setup = edited(running(), { firstTurn: 'opponent' })
  const correction = setupCorrectionOf(setup)!
  expect(correction.lines).toEqual(['Your opponent takes the first turn.'])
  const session = table(setup.battle!, mine).play('changeSetup', correction)
  expect(session).toMatchObject({ firstTurn: 'opponent', activeTurn: 'opponent', phase: 'command' })
  expect(session.oppSecondaries).toHaveLength(2)
})

test('destroyed units stay destroyed when another list replaces theirs, and the log names the new list’s units instead', () => {
  const two = { ...other, units: ['c', 'd'].map((uid) => entry(uid, { name: 'Nobz' })) }
  const setup = edited(running({}, { round: 2 }), {}, two)
  const lost = { name: 'Nobz', uid: 'b', list: 'mine' }
  const battle = applySessionPatch(setup.battle!, { deadCpUnits: { me: ['Nobz'], opponent: [] } })
  expect(isMarkedDead(battle.deadCpUnits!.me, lost)).toBe(true)
  const correction = setupCorrectionOf({ ...setup, battle })!
  const { deadCpUnits, destroyedLog, rosterId } = table(battle, mine).play('changeSetup', correction)
  expect(rosterId).toBe('other')
  const isDead = (uid: string) => isMarkedDead(deadCpUnits!.me, { name: 'Nobz', uid, list: 'other' })
  expect([isDead('c'), isDead('d')]).toEqual([true, false])
  expect(destroyedLog?.map(({ uid, dead }) => [uid, dead])).toEqual([
    ['c', true],
    [undefined, false],
  ])
})
