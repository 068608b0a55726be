/*
 * Follows a gang through its life: founding, recruiting, battles, injuries, advances, corrections
 * and reading it back from storage. The functions under test return new gangs rather than changing
 * the old one, so the tests chain results and compare them with earlier ones. `toBe` is used where
 * a call that changes nothing must return the very same object, and `toEqual` where an undo must
 * restore equal contents. Order in time matters, since injuries and battles are compared by their
 * timestamps.
 */
import { expect, test } from 'vitest'
import { advancesOwed, type FighterState } from '../data/fighters'
import { LONG_AGO, testBattle, testBattleOutcome, testFighter, testGang } from '../testing'
import {
  changeStartXp,
  dropAdvance,
  dropInjury,
  promote,
  takeAdvance,
  takeSkill,
  withoutEntry,
} from './fighter'
import {
  adjust,
  battleRecord,
  changeFighter,
  dropBattle,
  gangMakeupIssues,
  gangRating,
  hasMissedBattle,
  injure,
  injuryCausingState,
  logGame,
  newFighter,
  newGang,
  pricePaidFor,
  recruit,
  setFighterState,
  settleBattle,
  undoRecruit,
  withUniqueName,
} from './gang'
import type { NecroFighter, NecroGang } from './records'
import { readBattle, readGang } from './savedGangs'
import { loggedBattles, signedTotal } from './statistics'

const entry = { id: 'ev-1', at: '2026-05-01T10:00:00.000Z' }

/**
 * Each call starts its own count, so ids are unique within one settled battle but repeat between
 * two.
 */
function ids() {
  let count = 0
  return () => `new-${count++}`
}

test('a gang’s name is trimmed, and its first Champion may cost more credits than the gang has', () => {
  const gang = newGang({ id: 'g', name: '  Rust Kin ', factionId: 'escher', credits: 100, time: LONG_AGO })
  // `tactics` is absent from a new gang, not empty, so code that reads it has to allow for
  // undefined.
  expect([gang.name, gang.createdAt === gang.updatedAt, 'tactics' in gang]).toEqual(['Rust Kin', true, false])
  const champion = newFighter({ id: 'f', role: 'champion', type: 'Matriarch', cost: 130, time: LONG_AGO })
  // The price is taken without a check: 100 - 130 = -30.
  const { credits, log, fighters } = recruit(gang, champion, true, entry)
  expect([credits, log]).toEqual([-30, [{ ...entry, kind: 'recruit', text: 'Matriarch', credits: -130 }]])
  expect(fighters[0]).toMatchObject({ xp: 37, startXp: 37, skills: ['inspiring'] })
  // Advances are counted from the XP on joining, so a Champion who starts with 37 owes none for it
  // and the first is due by 49.
  expect([37, 49].map((xp) => advancesOwed({ ...champion, xp }))).toEqual([0, 1])
  expect(recruit(gang, champion, false, entry)).toMatchObject({ credits: 100 })
})

test('new fighters of the same type get different names', () => {
  const recruited = testFighter('new', { name: '' })
  const others = ['', 'Ganger 2', 'Kira'].map((name) => testFighter('f', { name }))
  // Neither slice contains a fighter shown as plain "Ganger", so the recruit needs no number, even
  // next to "Ganger 2".
  expect([1, 2].map((from) => withUniqueName(recruited, others.slice(from)).name)).toEqual(['', ''])
  // Now the unnamed fighter is shown as "Ganger" and "Ganger 2" is taken too, so the count goes on
  // to 3.
  expect(withUniqueName(recruited, others).name).toBe('Ganger 3')
})

test('a fighter misses the battle after the one in which it was hurt', () => {
  const gang = testGang('g', { fighters: [testFighter('f')] })
  // The injury and the battle get the same timestamp. Only battles with a later one count as
  // missed, so the battle that caused the injury doesn't.
  const hurt = settleBattle(
    gang,
    testBattle(gang),
    testBattleOutcome({ injuries: { f: 33 } }),
    ids(),
    entry.at,
  )
  const game = { opponent: 'Ann', result: 'win', credits: 0, reputation: 0 } as const
  const later = logGame(hurt, game, { id: 'ev-2', at: '2026-05-08T10:00:00.000Z' })
  expect([hurt, later].map((now) => hasMissedBattle(now, now.fighters[0]!))).toEqual([false, true])
  // The times are compared as text, which works because they share one format. Days need two
  // digits here.
  const setOn = (day: number, now: NecroGang, state: FighterState) =>
    setFighterState(now, 'f', state, `2026-05-${day}T10:00:00.000Z`)
  // Puts the fighter back into Recovery on the 12th and tells which injury, if any, is then held
  // responsible.
  const keeps = (now: NecroGang) => injuryCausingState(setOn(12, now, 'recovery').fighters[0]!)?.d66
  // If a fighter is set to ready by mistake and then to Recovery again, the same injury is still the reason for its
  // absence.
  const back = setOn(10, later, 'ready')
  // Setting the fighter to ready notes the 10th on the injury as `back`. No battle was logged
  // after that, so the injury hasn't healed. The battle on the 8th doesn't count, as the fighter
  // was away for it.
  expect([setOn(10, hurt, 'ready'), back].map(keeps)).toEqual([33, 33])
  // The fighter is ready for this battle, so its old injury has healed.
  const fought = logGame(back, game, { id: 'ev-3', at: '2026-05-11T10:00:00.000Z' })
  // The battle on the 11th is later than `back`, so the return to Recovery marks the injury as
  // healed and it no longer explains the state.
  expect(keeps(fought)).toBeUndefined()
})

test.each<[string, Partial<NecroFighter>[], string[]]>([
  ['nobody', [], []],
  ['only dead fighters', [{ role: 'champion', state: 'dead' }], []],
  ['no leader', [{}], ['The gang needs a Leader.']],
  ['two leaders', [{ role: 'leader' }, { role: 'leader' }], ['A gang has one Leader.']],
  [
    'a captured leader and two champions',
    [{ role: 'leader', state: 'captured' }, { role: 'champion' }, { role: 'champion' }],
    ['More Champions, Brutes and Hangers-on than other fighters.'],
  ],
])('a gang with %s gets the right warnings about its mix of roles', (_, fighters, issues) => {
  // A captured leader still belongs to the gang, so the last row gets no warning about a missing
  // Leader, but its 2 Champions outnumber 0 others. Dead fighters don't count, which leaves that
  // gang with no roles to check.
  expect(gangMakeupIssues(fighters.map((more, at) => testFighter(`${at}`, more)))).toEqual(issues)
})

test('a battle is added to the gang only once, and its log entries are in order', () => {
  const gang = testGang('g', {
    fighters: [
      testFighter('Hanna'),
      testFighter('Ilse'),
      testFighter('Away', { state: 'recovery' }),
      testFighter('Lucky', { state: 'captured' }),
    ],
  })
  // Covers the odd inputs: fractions are rounded (-10.4 to -10, 0.6 to 1), negative XP is ignored,
  // and 27 is no injury because a die can't show 7.
  const outcome = testBattleOutcome({
    credits: -10.4,
    reputation: 1,
    xp: { Hanna: 2, Ilse: 0.6, Away: -4 },
    injuries: { Hanna: 45, Lucky: 14, Ilse: 27 },
  })
  const battle = testBattle(gang, { scenario: 'Ambush' })
  const after = settleBattle(gang, battle, outcome, ids(), entry.at)
  // The battle comes first, then the fighters in roster order, each with XP before injury.
  expect(after.log.map(({ kind, text }) => `${kind}: ${text}`)).toEqual([
    'battle: Ann · Ambush',
    'xp: Hanna +2',
    'injury: Hanna: 45',
    'xp: Ilse +1',
    'injury: Lucky: 14',
  ])
  expect(new Set(after.log.map(({ id }) => id)).size).toBe(5)
  expect(after.log[0]).toMatchObject({ result: 'win', credits: -10, reputation: 1 })
  // Fighters start with 13 XP, so Hanna ends with 15 and Ilse with 14. Injury 14 has no state of
  // its own, so Lucky stays captured.
  expect(after.fighters.map(({ state, xp }) => [state, xp])).toEqual([
    ['recovery', 15],
    ['ready', 14],
    ['recovery', 13],
    ['captured', 13],
  ])
  expect(after.credits).toBe(90)
  // The id of the log entry is derived from the battle's id, so settling it again finds the entry
  // and returns the same gang.
  expect(settleBattle(after, battle, outcome, ids(), entry.at)).toBe(after)
})

test('a game that brought no credits or reputation still counts as played; changing credits by hand does not', () => {
  const game = { opponent: ' Ann ', scenario: '  ', result: 'draw', credits: 0, reputation: 0 } as const
  const logged = logGame(testGang('g'), game, entry)
  // Amounts of zero are left out of the entry instead of being stored as 0, and a blank scenario
  // adds no separator to the text.
  expect(logged.log).toEqual([{ ...entry, kind: 'battle', text: 'Ann', result: 'draw' }])
  expect(logGame(logged, game, entry)).toBe(logged)
  const paid = adjust(logged, 'credits', -20, 'Armour', { ...entry, id: 'ev-2' })
  // The payment is logged with the kind "credits", so it lowers 100 to 80 without adding to the
  // games played.
  expect([paid.credits, battleRecord(paid.log)]).toEqual([80, { played: 1, wins: 0, draws: 1, losses: 0 }])
  expect(adjust(paid, 'credits', 0, 'x', entry)).toBe(paid)
})

test('a promotion, an advance or a changed starting XP leaves everything else about a fighter as it was', () => {
  const ganger = testFighter('f', {
    xp: 37,
    skills: ['dodge'],
    profile: { ...testFighter('f').profile, Ld: 10 },
  })
  // Becoming a Champion puts the inspiring skill in front of those already known. The promotion to
  // Specialist below adds none.
  expect(promote(ganger)).toMatchObject({ role: 'champion', skills: ['inspiring', 'dodge'] })
  expect(promote(testFighter('p', { role: 'prospect' }))).toMatchObject({ role: 'specialist', skills: [] })
  const advance = { id: 'adv', at: LONG_AGO, line: '+1 LD, +1 INT', roll: 2 }
  // Ld is already at its limit of 10 and stays there, while Int still rises. Taking an advance
  // doesn't spend XP.
  expect(takeAdvance(ganger, ['Ld', 'Int'], advance)).toMatchObject({
    xp: 37,
    profile: { Ld: 10, Int: 7 },
    advances: [advance],
  })
  // With 13 XP both now and on joining, nothing has been earned since, so both drop to 9. The
  // ganger below has earned XP, so only its starting value changes.
  expect(changeStartXp(testFighter('f'), -4)).toMatchObject({ xp: 9, startXp: 9 })
  expect(changeStartXp(ganger, -4)).toMatchObject({ xp: 37, startXp: 9 })
  const gang = testGang('g', { fighters: [ganger] })
  expect(changeFighter(gang, 'f', (now) => now)).toBe(gang)
  // For an unknown id the callback isn't run, and the gang comes back as the same object.
  expect(changeFighter(gang, 'gone', promote)).toBe(gang)
})

test('removing an advance, an injury, a fighter or a battle that was entered by mistake undoes all its effects', () => {
  const fighter = testFighter('f', { state: 'captured' })
  // The text has to match the raised characteristic, because `dropAdvance` works out from "+1 WS"
  // what to lower.
  const raised = takeAdvance(fighter, ['WS'], { id: 'adv', at: LONG_AGO, line: '+1 WS', roll: 9 })
  expect(raised.profile.WS).toBe(3)
  expect(dropAdvance(raised, 'adv')).toEqual(fighter)
  const skilled = takeSkill(fighter, 'sprint', { id: 'adv', at: LONG_AGO, line: 'A skill', roll: 7 })
  expect([skilled.skills, dropAdvance(skilled, 'adv')]).toEqual([['sprint'], fighter])
  // The skill was already known, so this advance doesn't record it. Removing the advance must not
  // take away the skill that the first one taught.
  const again = takeSkill(skilled, 'sprint', { id: 'twice', at: LONG_AGO, line: 'A skill' })
  expect(dropAdvance(again, 'twice')).toEqual(skilled)
  const hurt = injure(fighter, 66, entry)
  expect(hurt.state).toBe('dead')
  // The injury keeps the earlier state in `was`, so removal leads back to captured and not simply
  // to ready.
  expect(dropInjury(hurt, entry.id)).toEqual(fighter)
  // A state that the player has set since the injury stays.
  expect(dropInjury({ ...hurt, state: 'ready' }, entry.id).state).toBe('ready')
  // Both injuries lead to Recovery, the second with Recovery as its earlier state. Removing the
  // first hands its own earlier state, captured, to the second, so that removing this one too
  // still ends there.
  const twice = injure(injure(fighter, 33, entry), 55, { ...entry, id: 'second' })
  expect(dropInjury(twice, entry.id).state).toBe('recovery')
  expect(dropInjury(dropInjury(twice, entry.id), 'second')).toEqual(fighter)

  const gang = testGang('g', { fighters: [fighter] })
  // `createdAt` has to equal the time of the entry, since that is how a fighter's recruitment is
  // found in the log. Fighter "f" has no such entry, so its price counts as 0.
  const recruited = recruit(gang, testFighter('new', { createdAt: entry.at }), true, entry)
  expect([recruited.credits, pricePaidFor(recruited, 'new'), pricePaidFor(recruited, 'f')]).toEqual([
    50, 50, 0,
  ])
  expect(undoRecruit(recruited, 'new')).toEqual(gang)
  const game = { opponent: 'Ann', result: 'win', credits: 30, reputation: 2 } as const
  // Dropping the battle takes back its 30 credits and 2 reputation along with the log entry.
  expect(dropBattle(logGame(gang, game, entry), entry.id)).toEqual(gang)
  expect(dropBattle(gang, entry.id)).toBe(gang)
})

test('of two equal entries, the pressed one is removed, and a second press removes nothing else', () => {
  const stash = ['rope', 'lamp', 'rope']
  // After the first press the list has only places 0 and 1, so place 2 no longer holds "rope" and
  // the second press does nothing.
  const once = withoutEntry(stash, 2, 'rope')
  expect([once, withoutEntry(once, 2, 'rope'), withoutEntry(stash, 0, 'lamp')]).toEqual([
    ['rope', 'lamp'],
    once,
    stash,
  ])
})

test('a damaged record is read as a gang that every page can show', () => {
  const damaged = {
    id: 'g',
    factionId: 'escher',
    fighters: [null, { name: 'No id' }, { id: 'f', weapons: 'knife', cost: 'much' }, { id: 'f' }],
    stash: [7, 'rope'],
    log: [null, { id: 'e', kind: 'battle', text: {} }],
    tactics: 5,
  }
  const gang = readGang(damaged)!
  // The null, the fighter without an id and the repeated id are dropped, which leaves one. Its
  // unusable fields get defaults instead of costing the whole fighter.
  expect(gang.fighters).toHaveLength(1)
  expect(gang.fighters[0]).toMatchObject({ weapons: [], cost: 0, role: 'ganger', profile: { Sv: 6 } })
  expect([gang.stash, gang.log[0]!.text, gang.tactics, gangRating(gang.fighters)]).toEqual([
    ['rope'],
    '',
    [],
    0,
  ])
  const battle = testBattle(testGang('g', { fighters: [testFighter('f')] }))
  // A battle without a usable gang id or crew is rejected as a whole. Damage to lesser fields, as
  // in the checks below, only drops or resets the damaged part.
  expect([readBattle({ ...battle, gangId: 5 }), readBattle({ ...battle, crew: {} })]).toEqual([
    undefined,
    undefined,
  ])
  expect(readBattle({ ...battle, tactics: [{ name: 'Trap', note: {} }, { name: 'Bait' }] })?.tactics).toEqual(
    [{ name: 'Bait' }],
  )
  expect(readBattle({ ...battle, turn: 'both', activeId: 5 })).toEqual(battle)
})

test('a skill name stored by an earlier version is replaced by the matching skill in the table, and removed with its advance', () => {
  // The old name appears both in the fighter's skills and in its advance. Reading has to replace
  // both, since removing the advance looks for exactly the id that it recorded.
  const advance = { id: 'a', at: LONG_AGO, line: 'Skill', skill: 'custom:Hit & Run' }
  const fighter = testFighter('f', { skills: ['custom:Venom', 'custom:Hit & Run'], advances: [advance] })
  const read = readGang(testGang('g', { fighters: [fighter] }))!
  expect(read.fighters[0]!.skills).toEqual(['custom:Venom', 'hit-and-run'])
  expect(dropAdvance(read.fighters[0]!, 'a').skills).toEqual(['custom:Venom'])
  // A gang that needs no repair is returned as the same object, so reading it a second time
  // changes nothing.
  expect(readGang(read)).toBe(read)
})

test('a battle counts once, even if the gang exists in two versions', () => {
  const fought = testGang('Roses', {
    log: [{ id: 'b1', at: LONG_AGO, kind: 'battle', text: 'Ann', result: 'win', credits: 20 }],
  })
  // The copy has a different gang id but the same log entry "b1". The battle is credited to the
  // first gang in the list, and the total is +20 rather than +40.
  const battles = loggedBattles([fought, { ...fought, id: 'apart' }])
  expect(battles.map(({ gang }) => gang.id)).toEqual(['Roses'])
  expect(signedTotal(battles, 'credits')).toBe('+20')
})
