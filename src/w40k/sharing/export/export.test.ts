/*
 * Checks the export layouts mainly by round trips: a roster is written as text, read back by the
 * importers and compared in a reduced form. Most tests share one army, built from real faction
 * data, and change a copy of it for their special case. The rest look at single rules of the text,
 * at file names and at the replies of Yellowscribe, without using the network.
 */
import { XMLParser, XMLValidator } from 'fast-xml-parser'
import { expect, test } from 'vitest'
import { getFactionData } from '@/w40k/data/registry'
import { patrolBoxes } from '@/w40k/lists/formats/patrolBoxes'
import { patrolRosterTx } from '@/w40k/lists/formats/patrolLists'
import { unitAsAdded } from '@/w40k/lists/loadout/initialLoadout'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { list } from '@/w40k/lists/testing'
import { parseBattleScribe } from '../import/battleScribe'
import { buildImportedRoster } from '../import/importedRoster'
import { matchArmy } from '../import/matchArmy'
import { parseArmy } from '../import/parseArmy'
import { discordParts, type ExportFormat, exportFileName, exportRoster, SHARE_FORMATS } from './exportRoster'
import { gearByCount } from './newRecruit'
import { parseYellowscribeReply, requestYellowscribeCode } from './yellowscribe'

const GUARD = 'astra-militarum'

/**
 * The uid is the unit's name, so that attachedToUid can refer to a unit by name. Allied units are
 * looked up in their own faction but added to the Guard army. Values in more come last and
 * override the defaults, and an unknown name throws instead of giving a broken army.
 */
function unit(name: string, more: Partial<RosterUnit> = {}): RosterUnit {
  const faction = getFactionData('11e', more.alliedFactionId ?? GUARD)
  const datasheet = faction?.units.find((sheet) => sheet.name === name)
  if (!datasheet) throw new Error(`no ${name}`)
  const added = unitAsAdded(datasheet, more.alliedFactionId, { edition: '11e', factionId: GUARD })
  return { uid: name, ...added, ...more }
}

const faction = getFactionData('11e', GUARD)!
/**
 * Covers the cases that exports must carry over: two attached characters, a warlord, an
 * enhancement, an upgrade with points, an allied unit and two detachments.
 */
const guard = list(
  [
    unit('Commissar', { attachedToUid: 'Cadian Shock Troops' }),
    unit('Cadian Castellan', {
      warlord: true,
      attachedToUid: 'Cadian Command Squad',
      enhancementName: 'Drill Commander',
    }),
    unit('Cadian Command Squad'),
    unit('Cadian Shock Troops'),
    unit('Bullgryn Squad', { upgradeName: 'Exemplar of Duty', upgradePoints: 10 }),
    unit('Chimera'),
    unit('Callidus Assassin', { alliedFactionId: 'imperial-agents' }),
  ],
  {
    name: 'The Old Guard',
    factionId: GUARD,
    factionName: faction.name,
    detachmentNames: ['Abhuman Auxiliaries', 'Combined Arms'],
    disposition: 'Take and Hold',
  },
)

/**
 * Keeps only what should survive a round trip. Sorting makes the order of units irrelevant, since
 * layouts may arrange them differently. Uids and attachments are left out, so these comparisons
 * say nothing about them.
 */
const seen = (roster: Roster | null | undefined) => ({
  factionId: roster?.factionId,
  detachments: roster?.detachmentNames,
  limit: roster?.pointsLimit,
  units: roster?.units
    .map(({ unitId, tierIndex, enhancementName, upgradeName, warlord, alliedFactionId }) =>
      [unitId, tierIndex, enhancementName, upgradeName, warlord, alliedFactionId].join(' '),
    )
    .sort(),
})

test.each<ExportFormat>(['gw', 'wtc', 'listforge', 'discord', 'yellowscribe'])(
  'a list exported in the %s layout can be imported again',
  (format) => {
    const text = exportRoster(guard, format)
    // The yellowscribe format is a roster file and needs its own parser; the others are read as
    // plain text.
    const army = format === 'yellowscribe' ? parseBattleScribe(text) : parseArmy(text).army
    expect(seen(buildImportedRoster(matchArmy(army, '11e')))).toEqual(seen(guard))
  },
)

test.each<ExportFormat>(['quorvel', 'gw', 'listforge', 'discord'])(
  'a list whose name looks like another line survives export and import in the %s layout',
  (format) => {
    // These look like a total, a unit with points, and a heading whose parts are joined by " - ".
    for (const name of ['Total War · Two', 'Guard (2000 Pts)', 'Cup - July - Two']) {
      const text = exportRoster({ ...guard, name }, format, { player: 'Ada' })
      const back = buildImportedRoster(matchArmy(parseArmy(text).army, '11e'))
      expect(seen(back)).toEqual(seen(guard))
      // An import may return only a piece of the name, as long as that piece occurs in the
      // original. The quorvel layout must return all of it.
      expect(name).toContain(back?.name)
      if (format === 'quorvel') expect(back?.name).toBe(name)
    }
  },
)

test('a ListForge export without detachments can be imported again', () => {
  const bare = { ...guard, detachmentNames: [], units: [unit('Chimera')] }
  expect(
    seen(buildImportedRoster(matchArmy(parseArmy(exportRoster(bare, 'listforge')).army, '11e'))),
  ).toEqual(seen(bare))
})

test('the official layout names who is attached to whom', () => {
  const text = exportRoster(guard, 'gw')
  expect(text).toContain('ATTACHED UNITS\n\nAttached unit 1\nCadian Castellan')
  expect(text).toContain('• Attached as: Leader (Character)')
  expect(text).toContain('• Attached as: Bodyguard (Battleline)')
})

test('a list of the 10th edition has no Detachment Points in any layout', () => {
  const older: Roster = { ...guard, edition: '10e' }
  // The id is also passed as the message, so a failure names the layout.
  for (const { id } of SHARE_FORMATS)
    expect(exportRoster(older, id), id).not.toMatch(/Detachment Point|\bDP\b/)
})

test('the simple layout sorts units by role, like ListForge', () => {
  // Skips the first line and then keeps lines such as "Chimera (85 pts)", capturing the name.
  // Lines that start with a bullet or a plus sign don't match, and the empty array makes flatMap
  // drop them.
  const names = (format: ExportFormat) =>
    exportRoster(guard, format)
      .split('\n')
      .slice(1)
      .flatMap((line) => /^(\w.*) \(\d+ (?:pts|points)\)$/.exec(line)?.[1] ?? [])
  expect(names('simple')).toEqual(names('listforge'))
  // Also makes sure that names were found at all, as two empty lists would be equal.
  expect(names('simple')[0]).toBe('Cadian Castellan')
})

test('a Combat Patrol list shows no points in any layout, and its roster file names the box', () => {
  const box = patrolBoxes()[0]!
  let made = 0
  const empty = list([], {
    factionId: box.factionId,
    factionName: getFactionData('11e', box.factionId)!.name,
    name: 'Patrol',
  })
  // The counter gives predictable uids: u0, u1 and so on.
  const boxed = patrolRosterTx(empty, box, () => `u${made++}`)
  const { name: enhancementName } = box.detachment.enhancements!.at(-1)!
  const leader = boxed.units.find((ru) => ru.warlord)
  // Only the warlord gets the enhancement. The unit is compared by identity, so others with the
  // same datasheet stay unchanged.
  const patrol = {
    ...boxed,
    units: boxed.units.map((ru) => (ru === leader ? { ...ru, enhancementName } : ru)),
  }
  for (const { id } of SHARE_FORMATS) {
    const text = exportRoster(patrol, id)
    // Catches a number followed by a points word, such as "85 pts", in any case. The next check
    // does the same for the roster file, where a value of 0 is allowed.
    expect(text, id).not.toMatch(/\d\s*(?:points?\b|pts)/i)
    expect(text, id).not.toMatch(/typeId="points" value="[1-9]/)
    if (id !== 'simple') expect(text, id).toContain(`Combat Patrol: ${box.name}`)
  }
  // The box and the enhancement must both come back from the roster file, although it shows no
  // points.
  const file = parseBattleScribe(exportRoster(patrol, 'yellowscribe'))
  const back = buildImportedRoster(matchArmy(file, '11e'))
  expect(back?.patrolId).toBe(box.id)
  expect(back?.units.find((ru) => ru.unitId === leader?.unitId)?.enhancementName).toBe(enhancementName)
})

test('special characters in names keep the roster file well-formed', () => {
  // Holds markup characters, a control character and half of a surrogate pair. XML allows neither
  // of the last two, while the complete emoji at the end is valid and must survive.
  const name = 'A "<b>" & \u0007 \ud83d it’s 😀'
  const odd = { ...guard, name, units: guard.units.map((ru) => ({ ...ru, name })) }
  const xml = exportRoster(odd, 'yellowscribe')
  expect(XMLValidator.validate(xml)).toBe(true)
  const read = new XMLParser({ ignoreAttributes: false }).parse(xml)
  // Both forbidden characters are gone but the spaces around them stay, which leaves three in a
  // row.
  expect(read.roster['@_name']).toBe('A "<b>" &   it’s 😀')
  // The lookahead limits the match to a lone first half; without it, the valid emoji would match
  // as well.
  expect(xml).not.toMatch(/[\u0007]|\ud83d(?![\udc00-\udfff])/)
})

test('a long list comes in numbered Discord messages that keep attached units together', () => {
  // Fourteen copies of seven units make 98. The copy's number goes on the uid and on attachedToUid
  // alike, so each character stays attached within its own copy.
  const copies = Array.from({ length: 14 }, (_, at) =>
    guard.units.map((ru) => ({
      ...ru,
      uid: `${ru.uid}${at}`,
      ...(ru.attachedToUid && { attachedToUid: `${ru.attachedToUid}${at}` }),
    })),
  ).flat()
  const parts = discordParts({ ...guard, units: copies })
  expect(parts.length).toBeGreaterThan(1)
  parts.forEach((part, at) => {
    expect(part.length).toBeLessThanOrEqual(2000)
    expect(part.split('\n')[0]).toBe(`(${at + 1}/${parts.length})`)
    // The line after the number is the first of the content. A "+ " there would mean that a unit
    // was cut off from its leaders.
    expect(part.split('\n')[1]).not.toMatch(/^\+ /)
  })
  expect(discordParts(guard)).toHaveLength(1)
})

test('gear is grouped by its count, as tournaments expect it', () => {
  // An entry without a number counts as 1, and entries with the same count share a line in the
  // order they came.
  expect(gearByCount(['2× Plasma Pistol', 'Bolt Pistol', '2× Chainsword'])).toEqual([
    '2 with Plasma Pistol, Chainsword',
    '1 with Bolt Pistol',
  ])
})

test('a number in a weapon’s name isn’t read as a count', () => {
  // In the last line the first 2 is the count and the second belongs to the weapon's name, so the
  // import must give two of "2 Heavy Bolters".
  const text = '+ FACTION KEYWORD: Adepta Sororitas\n2x Mortifiers (130 pts)\n2 with 2 Heavy Bolters'
  const [mortifiers] = matchArmy(parseArmy(text).army, '11e').units
  expect(mortifiers?.comp?.weapons.Mortifier).toMatchObject({ '2 Heavy Bolters': 2 })
})

// Characters that the file name can't keep are dropped. Nothing is left of "../..", so a default
// name with the format's id takes its place. The yellowscribe format has its own file ending.
test.each<[string, ExportFormat, string]>([
  ['Über Alles!', 'quorvel', 'ber Alles.txt'],
  ['../..', 'wtc', 'army-list-wtc.txt'],
  ['Iron Host', 'yellowscribe', 'Iron Host.ros'],
])('exporting %s as %s gives the file %s', (name, format, file) => {
  expect(exportFileName({ name }, format)).toBe(file)
})

// A code as short as "a1b" isn't accepted. An err in the body is reported even when a code comes
// with it, with its tags removed and double spaces reduced to one. Status 0 stands for no answer,
// and for 502 the status is reported although the body isn't JSON.
test.each([
  [200, '{"code":"a1B2c3"}', { code: 'a1B2c3' }],
  [200, '{"code":"a1b"}', { error: 'Yellowscribe sent no code back.' }],
  [200, '{"code":"xyz1","err":"<b>Too</b>  big"}', { error: 'Too big' }],
  [502, '<html>', { error: 'Yellowscribe answered 502.' }],
  [0, 'null', { error: 'Yellowscribe did not answer.' }],
])(
  'the reply to an upload to Yellowscribe is read as the army’s code or an error: %i %s',
  (status, body, reply) => {
    expect(parseYellowscribeReply(status, body)).toEqual(reply)
  },
)

test('a failed request to Yellowscribe returns its error instead of throwing', async () => {
  // The sender is passed in, so the failure is produced here without a connection.
  const send = () => Promise.reject(new Error('no connection'))
  expect(await requestYellowscribeCode('<roster/>', 'a b.ros', 'https://y', send)).toEqual({
    error: 'no connection',
  })
})
