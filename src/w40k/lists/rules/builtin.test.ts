import { expect, test } from 'vitest'
import { getEditionFactions, getFactionData } from '@/w40k/data/registry'
import { offeredDetachments } from '../formats/patrols'
import { rosterPoints } from '../loadout/points'
import { migrateRosterToBook } from '../migrateRoster'
import type { RosterUnit } from '../records'
import { ARMY_RULE_ALLIES, DETACHMENT_ALLIES } from './allies/allies'
import { admittedAllies } from './allies/listAllies'
import { leadTargets } from './attachment/attachTargets'
import { enhancementEligibility } from './cards/enhancementEligibility'
import { rosterDetachments } from './roles'
import { army, musterLegalList } from './testing'
import { validateRoster } from './validate'
import { CHARACTER_GRANT_DETACHMENTS, grantsCharacterKeyword } from './warlord'

const factions = getEditionFactions('11e')

/** Leaders that can't lead any unit in the game data, each with the reason. */
const KNOWN_GAPS = new Map<string, string>([])

test('every built-in leader finds at least one unit that it can lead', () => {
  const gaps = factions.flatMap((faction) =>
    faction.units
      .filter((unit) => unit.attachTo?.length && !leadTargets(faction.units, unit).names.length)
      .map((unit) => `${faction.id}: ${unit.name}`),
  )
  expect(gaps).toEqual([...KNOWN_GAPS.keys()])
})

test('every rule that admits allies or makes units Characters matches at least one datasheet', () => {
  const closed = [...DETACHMENT_ALLIES, ...ARMY_RULE_ALLIES].flatMap(([factionId, rules]) =>
    [...rules.keys()].filter(
      (source) => !admittedAllies(army([], { factionId, detachmentNames: [source] })).length,
    ),
  )
  const units = factions.flatMap((faction) => faction.units)
  const idle = [...CHARACTER_GRANT_DETACHMENTS.keys()].filter(
    (name) => !units.some((unit) => grantsCharacterKeyword([name], unit)),
  )
  expect([...closed, ...idle]).toEqual([])
})

test.each(factions.map((faction) => [faction.id, faction] as const))(
  'a legal list of %s has no issues with any of its detachments, until its Warlord is removed',
  (_, faction) => {
    for (const detachment of offeredDetachments(faction, {})) {
      const list = musterLegalList(faction, detachment)
      expect([detachment.name, validateRoster(list)]).toEqual([detachment.name, []])
      expect(rosterPoints(list)).toBeGreaterThan(1800)
      const leaderless = { ...list, units: list.units.map((unit) => ({ ...unit, warlord: false })) }
      expect(validateRoster(leaderless).map((issue) => issue.id)).toEqual(['no-warlord'])
    }
  },
)

const listOf = (factionId: string, detachment: string, units: (string | Partial<RosterUnit>)[]) =>
  army(
    units.map((unit) => ({
      uid: typeof unit === 'string' ? unit : unit.unitId,
      ...(typeof unit === 'object' && unit),
    })),
    { factionId, detachmentNames: [detachment] },
  )

test.each<[string, string, string, (string | Partial<RosterUnit>)[], string | undefined]>([
  [
    'a leader that the newest book gives other units',
    'orks',
    'War Horde',
    ['meganobz', { unitId: 'ghazghkull-thraka', attachedToUid: 'meganobz' }],
    'join-target-lost-ghazghkull-thraka',
  ],
  [
    'a Chapter’s Captain with an allied Kill Team',
    'space-marines',
    'Deathwatch Support',
    [
      { unitId: 'fortis-kill-team', alliedFactionId: 'deathwatch' },
      { unitId: 'captain', attachedToUid: 'fortis-kill-team' },
    ],
    undefined,
  ],
  [
    'a Warlord whom the army rule forbids',
    'adeptus-custodes',
    'Shield Host',
    [{ unitId: 'knight-centura', warlord: true }],
    'illegal-warlord',
  ],
  [
    'a Warlord whom the army rule forbids, but the detachment allows',
    'adeptus-custodes',
    'Null Maiden Vigil',
    [{ unitId: 'knight-centura', warlord: true }],
    undefined,
  ],
  [
    'a Harlequin as the Warlord of the Asuryani',
    'aeldari',
    'Warhost',
    [{ unitId: 'troupe-master', warlord: true }],
    'illegal-warlord',
  ],
  [
    'a Harlequin as the Warlord of Harlequins',
    'aeldari',
    'Ghosts of the Webway',
    [{ unitId: 'troupe-master', warlord: true }],
    undefined,
  ],
  ['Ynnari without their detachment', 'aeldari', 'Warhost', ['yvraine'], 'army-rule-banned'],
  [
    'Ynnari with their detachment',
    'aeldari',
    'Devoted of Ynnead',
    [{ unitId: 'yvraine', warlord: true }],
    undefined,
  ],
  [
    'Ynnari led by neither Yvraine nor The Yncarne',
    'aeldari',
    'Devoted of Ynnead',
    [{ unitId: 'the-visarch', warlord: true }],
    'warlord-named',
  ],
  [
    'a Warlord with followers, in a unit that has his name',
    'chaos-space-marines',
    'Creations of Bile',
    [{ unitId: 'fabius-bile', warlord: true }],
    undefined,
  ],
  [
    'an Epic Hero with an Enhancement for a keyword that the whole army has from its detachment',
    'chaos-daemons',
    'Shadow Legion',
    [{ unitId: 'belakor', enhancementName: 'Fade to Darkness' }],
    'enh-carrier',
  ],
])('a list is checked against the built-in rules: %s', (_, factionId, detachment, units, finding) => {
  const found = validateRoster(listOf(factionId, detachment, units)).map(({ id }) => id)
  const judged = found.filter((id) =>
    /^(?:join-target-lost|illegal-warlord|warlord-named|enh-carrier|army-rule-banned)/.test(id),
  )
  expect(judged).toEqual(finding ? [finding] : [])
})

test('an Enhancement for a faction keyword isn’t offered to units without that keyword', () => {
  const list = listOf('adeptus-custodes', 'Auric Champions', ['knight-centura', 'blade-champion'])
  const cards = rosterDetachments(list).flatMap(({ enhancements = [] }) => enhancements)
  const offered = list.units.map((unit) => cards.filter(enhancementEligibility(list, unit).mayBear).length)
  expect(offered).toEqual([0, cards.length])
})

test('allied cult units are converted into the army’s own and share a points cap; a Renegade Warband can’t have them', () => {
  const cults = [
    { unitId: 'khorne-berzerkers', name: 'Khorne Berzerkers', alliedFactionId: 'world-eaters' },
    { unitId: 'rubric-marines', name: 'Rubric Marines', alliedFactionId: 'thousand-sons', tierIndex: 1 },
    { unitId: 'noise-marines', name: 'Noise Marines', alliedFactionId: 'emperors-children' },
  ]
  const findingsUnder = (detachment: string) => {
    const faction = getFactionData('11e', 'chaos-space-marines')!
    const now = migrateRosterToBook(listOf(faction.id, detachment, cults), faction)
    expect(now.units.some(({ alliedFactionId }) => alliedFactionId)).toBe(false)
    const found = validateRoster(now).map(({ id }) => id)
    return found.filter((id) => /^(?:ally|borrowed|det-banned)/.test(id))
  }
  expect(findingsUnder('Veterans of the Long War')).toEqual(['borrowed-units-cap'])
  expect(findingsUnder('Renegade Warband')).toEqual(['det-banned', 'borrowed-units-cap'])
})
