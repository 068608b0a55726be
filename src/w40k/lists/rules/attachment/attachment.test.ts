/*
 * Checks which units may be attached to which, how attached units are grouped and sorted, and what
 * advice is shown when nothing fits. One stubbed faction, set up when the module loads, serves the
 * tests that build a roster with army. Its sheets state some rules as structured fields and others
 * as ability sentences, so the text parsing is tested along with the legality checks.
 */
import { expect, test } from 'vitest'
import type { RosterUnit } from '../../records'
import { army, sheet, stubFaction } from '../testing'
import { attachAdviceFor, attachAdviceForUnit } from './attachAdvice'
import { attachedGroups, attachersOf, clusterByAttachment, isUnattachedSupport } from './attachment'
import {
  candidateBodyguards,
  eligibleBodyguards,
  isUnjoinedMandatory,
  lacksRequiredLeader,
  seatingLegal,
} from './attachTargets'

const leadsSquads = { attachTo: ['Intercessor Squad', 'Champions', 'Veterans'] }
const character = ['Character', 'Infantry']
/**
 * The extra words go before the comma, so a "being led by" part is followed by more text, as
 * LED_BY has to allow. "Counts as part of" must stay, or the sentence is no longer read as a join
 * rule.
 */
const join = (more = '') =>
  `This unit can join one INFANTRY unit from your army${more}, and then counts as part of it.`

// The names and sentences here are what the tests depend on. Herald's text is parsed to alongside
// CAPTAIN with at most one other, while Chronicler states a similar rule as a field, limited to
// one bodyguard. Servitors' text gives the target INFANTRY and the leader TECHMARINE.
stubFaction('space-marines', {
  units: [
    sheet('Intercessor Squad', ['Infantry']),
    sheet('Champions', ['Infantry'], { leaderCap: { max: 2, requiresKeyword: 'CAPTAIN' } }),
    sheet('Veterans', ['Infantry'], {
      leaderCap: { max: 2, minModels: 10 },
      pricing: [
        { models: 5, points: 90 },
        { models: 10, points: 180 },
      ],
    }),
    sheet('Captain', [...character, 'Captain'], leadsSquads),
    sheet('Lieutenant', character, leadsSquads),
    sheet('Techmarine', character, leadsSquads),
    sheet(
      'Herald',
      character,
      leadsSquads,
      'It can be attached even if one CAPTAIN unit has already been attached.',
    ),
    sheet('Chronicler', character, {
      ...leadsSquads,
      attachAllowance: { alongside: ['Captain'], maxOthers: 1, bodyguards: ['Intercessor Squad'] },
    }),
    sheet('Medic', character, { ...leadsSquads, support: true }),
    sheet('Banner', character, {
      ...leadsSquads,
      support: true,
      attachAllowance: { alongside: ['Banner', 'Medic'] },
    }),
    sheet('Servitors', [], {}, join(' that is being led by a TECHMARINE model')),
    sheet('Drone', [], {}, join().replace('INFANTRY', 'Captain')),
    sheet('Thrall', [], {}, join().replace('can join', 'must join')),
    sheet('Walker', ['Vehicle']),
    sheet('Scribe', character, { attachToKeywords: [['Infantry', '!Walker']] }),
    sheet('Squad (Codex)', [], { codexPreview: 'Codex 2027' }),
    sheet('Sergeant', character, { attachTo: ['Squad'], codexRetiredBy: 'Codex 2027' }),
    sheet('Sergeant (Codex)', character, { attachTo: ['Squad (Codex)'], codexPreview: 'Codex 2027' }),
  ],
})
/**
 * Returns uids, not unit names.
 */
const names = (units: readonly RosterUnit[]) => units.map((unit) => unit.uid)
const to = (uid: string, target: string) => ({ uid, attachedToUid: target })
/**
 * The unitId is given separately because uids such as "one" aren't the names of sheets.
 */
const squad = (uid: string) => ({ uid, unitId: 'Intercessor Squad' })

test('a squad that already has a Leader is among the Captain’s possible bodyguards, but he can’t join it now', () => {
  const list = army(['Captain', squad('one'), squad('two'), to('Lieutenant', 'one'), 'Walker'])
  // Candidates ignore places, so "one" is listed although the Lieutenant already fills its single
  // Leader place. With the Captain there would be two Leaders against a maximum of 1.
  expect(names(candidateBodyguards(list, list.units[0]!))).toEqual(['one', 'two'])
  expect(names(eligibleBodyguards(list, list.units[0]!))).toEqual(['two'])
})

// Each row has a description, the bodyguard, its attachers and the expected result. With Captain,
// Lieutenant and Herald, Herald has two peers but allows one, so he needs a place too and three
// Leaders compete for one. Banner needs no place beside Medic, which leaves a single Support
// seated.
test.each<[string, string, string[], boolean]>([
  ['a Captain with a Lieutenant', 'Champions', ['Captain', 'Lieutenant'], true],
  [
    'two leaders without a Captain, though one must be a Captain',
    'Champions',
    ['Lieutenant', 'Techmarine'],
    false,
  ],
  ['one Lieutenant alone', 'Champions', ['Lieutenant'], true],
  [
    'two leaders on a small unit that can have two only at 10 models',
    'Veterans',
    ['Captain', 'Lieutenant'],
    false,
  ],
  ['a Leader with a Support', 'Intercessor Squad', ['Captain', 'Medic'], true],
  ['two Supports, one of which allows the other', 'Intercessor Squad', ['Medic', 'Banner'], true],
  ['a leader who may join a Captain, with a Captain', 'Intercessor Squad', ['Captain', 'Herald'], true],
  [
    'a leader who may join a Captain, with a Lieutenant',
    'Intercessor Squad',
    ['Lieutenant', 'Herald'],
    false,
  ],
  [
    'a leader who may join a Captain, with two others',
    'Intercessor Squad',
    ['Captain', 'Lieutenant', 'Herald'],
    false,
  ],
  ['a leader who may join a Captain only on this unit', 'Intercessor Squad', ['Captain', 'Chronicler'], true],
  ['a leader who may join a Captain only on another unit', 'Veterans', ['Captain', 'Chronicler'], false],
  [
    'a unit that may join a squad led by a Techmarine',
    'Intercessor Squad',
    ['Techmarine', 'Servitors'],
    true,
  ],
])('only legal combinations can be attached to one unit: %s', (_, bodyguard, attachers, legal) => {
  // The attachers aren't attached in the roster; seatingLegal judges the units that it is given.
  const list = army([bodyguard, ...attachers])
  expect(seatingLegal(list, list.units[0]!, list.units.slice(1))).toBe(legal)
})

test('a limit on Leaders that depends on Starting Strength uses the chosen unit size', () => {
  // Tier 1 is the 10-model size, which reaches minModels 10, so the maximum of 2 applies. At 5
  // models it would drop to 1.
  const list = army([{ uid: 'Veterans', tierIndex: 1 }, 'Captain', 'Lieutenant'])
  expect(seatingLegal(list, list.units[0]!, list.units.slice(1))).toBe(true)
})

test('an attached unit can have only one Enhancement or Upgrade', () => {
  const list = army([
    { ...squad('one'), upgradeName: 'Flamers' },
    squad('two'),
    { uid: 'Captain', enhancementName: 'Crown' },
  ])
  // Squad "one" has a free Leader place; it is refused because its Upgrade conflicts with the
  // Captain's Enhancement.
  expect(names(eligibleBodyguards(list, list.units[2]!))).toEqual(['two'])
})

test('keywords alone don’t make a Character eligible as a bodyguard', () => {
  const list = army(['Scribe', 'Captain', 'Champions', 'Walker'])
  // Captain has the Infantry keyword that Scribe asks for, but is a Character. Walker is no
  // Infantry, which leaves Champions.
  expect(names(candidateBodyguards(list, list.units[0]!))).toEqual(['Champions'])
})

test('a unit that may only join a squad with a certain leader can’t stay without that leader', () => {
  const led = army([squad('one'), to('Techmarine', 'one'), to('Servitors', 'one'), 'Thrall'])
  expect(lacksRequiredLeader(led, led.units[2]!)).toBe(false)
  // Thrall must join a unit, and "one" will do: a joining unit takes none of the places, so the
  // Techmarine there doesn't matter.
  expect(isUnjoinedMandatory(led, led.units[3]!)).toBe(false)
  const leaderless = { ...led, units: led.units.filter((unit) => unit.uid !== 'Techmarine') }
  // Removing the Techmarine moves Servitors to index 1. They still point to "one", which no longer
  // has the leader that their rule requires.
  expect(lacksRequiredLeader(leaderless, leaderless.units[1]!)).toBe(true)
  const alone = army(['Thrall', 'Walker'])
  expect(isUnjoinedMandatory(alone, alone.units[0]!)).toBe(true)
})

test('in a chain of attached units, each unit is listed before the one that it is attached to', () => {
  const list = army([squad('one'), to('Captain', 'one'), 'Walker', to('Drone', 'Captain')])
  // The Captain is himself attached, yet remains a candidate because Drone's rule names him and
  // asks for no leader.
  expect(names(candidateBodyguards(list, list.units[3]!))).toEqual(['Captain'])
  expect(clusterByAttachment(list, list.units).map(names)).toEqual([['Drone', 'Captain', 'one'], ['Walker']])
  // Units that aren't passed in are left out, even if they are attached to one that is.
  expect(clusterByAttachment(list, [list.units[1]!]).map(names)).toEqual([['Captain']])
})

test('two units attached to each other are listed once each', () => {
  // Captain and Drone form a loop and Medic points to itself, so following the attachments must
  // stop at units already visited.
  const list = army([to('Captain', 'Drone'), to('Drone', 'Captain'), to('Medic', 'Medic')])
  expect(clusterByAttachment(list, list.units).flat()).toHaveLength(3)
})

test('attached units are sorted by role', () => {
  const list = army([
    squad('one'),
    to('Servitors', 'one'),
    to('Medic', 'one'),
    to('Captain', 'one'),
    'Banner',
  ])
  const attachers = attachersOf(list, 'one')
  // The roster has these three in the opposite order, so keeping roster order would fail here.
  expect(names(attachers)).toEqual(['Captain', 'Medic', 'Servitors'])
  expect(attachedGroups(list, attachers).map((group) => group.label)).toEqual([
    'Led by',
    'Supported by',
    'Joined by',
  ])
  // Medic is a Support as well, but is attached.
  expect(list.units.filter((unit) => isUnattachedSupport(list, unit)).map((unit) => unit.uid)).toEqual([
    'Banner',
  ])
})

test('if a list has nothing that a unit can be attached to, a hint names units to add', () => {
  const eight = ['A', 'B', 'C', 'D', 'E', 'F', 'G', 'H']
  // Six of the eight names are shown before the ellipsis.
  expect(attachAdviceFor(sheet('X', [], { attachTo: eight }), undefined)).toContain('A, B, C, D, E, F…')
  const joins = (target: string) =>
    attachAdviceFor(sheet('X', [], { attachJoin: { targets: [target] } }), undefined)
  // The article doesn't simply follow the first letter: both words begin with a vowel, but one
  // takes "an" and the other "a".
  expect([joins('OBSIDIAN'), joins('ULTRAMARINES')]).toEqual([
    'No eligible unit in this list yet. Add an OBSIDIAN unit.',
    'No eligible unit in this list yet. Add a ULTRAMARINES unit.',
  ])
  // This Sergeant's sheet names Squad, while the list has Squad (Codex), so the advice points to
  // the matching printing.
  const list = army(['Sergeant', 'Squad (Codex)'])
  expect(attachAdviceForUnit(list, list.units[0]!)).toContain(
    'take Sergeant (Codex) to lead them, or the other printing',
  )
  const alone = army(['Captain'])
  // The names are in alphabetical order, unlike in attachTo, where Intercessor Squad comes first.
  expect(attachAdviceForUnit(alone, alone.units[0]!)).toBe(
    'No eligible unit in this list yet. Add one of: Champions, Intercessor Squad, Veterans',
  )
  expect(attachAdviceForUnit({ ...alone, gameType: 'combat-patrol' }, alone.units[0]!)).toBeUndefined()
})
