import { expect, test } from 'vitest'
import { measureCpuTime } from '@/platform/testing/measureCpuTime'
import { detectListLanguage, normalizeListText } from './language/readingRules'
import { parseArmy } from './parseArmy'
import { detachmentNameFrom, nameKey, type ParsedUnit } from './parsedArmy'
import { titleCaseName } from './titleCase'
import { addWeaponTokens } from './weaponTokens'

const GW = `Green Tide (1995 points)

Orks
War Horde (3 Detachment Points)
Strike Force (2000 points)
Take and Hold

ATTACHED UNITS

Attached Unit 1

Warboss (90 points)
  • Warlord
  • Attached as: Leader (Character)
  • 1x Attack squig
  • Enhancement: Follow Me Ladz

Boyz (80 points)
  • Attached as: Bodyguard ()
  • 9x Boy
    ◦ 9x Choppa

BATTLELINE

Gretchin (40 points)
  • 10x Gretchin`

const NR = `+++ Green Tide (1995 pts) +++
+ FACTION KEYWORD: Xenos - Orks
+ DETACHMENT: War Horde (3 DP)
+ TOTAL ARMY POINTS: 1995pts
+ BATTLE SIZE: Strike Force (2000 point limit)
+ WARLORD: Char1: Warboss
+++++++++++++

Char1: 1x Warboss (90 pts): Warlord, Attack squig
Enhancement: Follow Me Ladz (+25 pts)

10x Boyz (80 pts)
Led by: Char1: Warboss
9 with Choppa, Slugga

10x Gretchin (40 pts)`

const LISTFORGE = `Green Tide - Orks - War Horde (1995 Points)

Battle Size: Strike Force (2000 point limit)

Character:
Warboss (90 pts)
• Warlord
• E: Follow Me Ladz
• B: Attack squig
Battleline:
Boyz (80 pts)
• B: 9x Choppa, 9x Slugga
Gretchin (40 pts)`

const DISCORD = `**Green Tide** - Orks - War Horde (1995 points)
Strike Force (2000 points) - Take and Hold

Warboss (90 points) - Warlord - Enhancement: Follow Me Ladz
+ 10x Boyz (80 points)
10x Gretchin (40 points)`

const WAR_ORGAN = `Green Tide [1995 pts]
Orks
Battle Size: Strike Force (2000 point limit)
Detachment: War Horde

Warboss [90 pts]: Warlord
• Attack squig, Follow Me Ladz [+25 pts]
Boyz [80 pts]
• 9 Boyz with Choppa and Slugga
Gretchin [40 pts]
Created with WarOrgan`

const BATTLESCRIBE = `<?xml version="1.0"?><!DOCTYPE roster [<!ENTITY evil "Gretchin">]>
<roster name="Green &amp; Tide" battleScribeVersion="2.03"><forces><force catalogueName="Xenos - Orks"><selections>
<selection name="Battle Size" type="upgrade"><selections><selection name="Strike Force (2000 Point limit)"/></selections></selection>
<selection name="Detachment" type="upgrade"><selections><selection name="War Horde"/></selections></selection>
<selection name="Warboss" type="model" number="1"><profiles><profile typeName="Unit"/></profiles><costs><cost name="pts" value="90"/></costs>
<selections><selection name="Warlord" type="upgrade"/><selection name="Attack squig" type="upgrade" number="1"/>
<selection name="Follow Me Ladz" type="upgrade"><costs><cost name="pts" value="25"/></costs></selection></selections></selection>
<selection name="Boyz" type="unit"><profiles><profile typeName="Unit"/></profiles><costs><cost name="pts" value="80"/></costs>
<selections><selection name="Boy" type="model" number="9"/><selection name="Boss Nob" type="model" number="1"/></selections></selection>
<selection name="&evil;" type="unit"><costs><cost name="pts" value="40"/></costs>
<selections><selection name="Gretchin" type="model"><profiles><profile typeName="Unit"/></profiles></selection></selections></selection>
</selections></force></forces></roster>`

const asset = (name: string, kind: string, more: object = {}) => ({ name, classification: kind, ...more })
const rosterizer = JSON.stringify({
  name: 'Green Tide',
  classIdentity: 'Roster§Roster',
  info: { name: 'Orks' },
  tracked: { maxPoints: 2000 },
  stats: { Detachment: { value: 'War Horde' } },
  assets: {
    included: [
      asset('WL Warboss', 'Unit', {
        stats: { Points: { value: 90 } },
        assets: { traits: [asset('Attack squig', 'Wargear'), asset('Follow Me Ladz', 'Enhancement')] },
      }),
      asset('Boyz', 'Unit', {
        stats: { Points: { value: '80' } },
        assets: {
          included: [
            asset('Boy', 'Model', { quantity: 9, assets: { traits: [asset('Choppa', 'Melee Weapon')] } }),
          ],
        },
      }),
      asset('Gretchin', 'Unit', { stats: { Points: { processed: { format: { current: '40' } } } } }),
    ],
  },
})

test.each([
  ['gw', GW],
  ['nr', NR],
  ['listforge', LISTFORGE],
  ['discord', DISCORD],
  ['warorgan', WAR_ORGAN],
  ['battlescribe', BATTLESCRIBE],
  ['rosterizer', rosterizer],
])('a list from %s is read with its units and their details', (format, text) => {
  const { army, format: found } = parseArmy(text)
  expect(found).toBe(format)
  expect(army.name).toMatch(/^Green .*Tide$/)
  expect([...(army.factionCandidates ?? []), army.factionName]).toContain('Orks')
  expect(army).toMatchObject({ detachments: ['War Horde'], pointsLimit: 2000 })
  const [boss, boyz, grots] = army.units
  expect(boss).toMatchObject({ name: 'Warboss', points: 90, warlord: true, enhancement: 'Follow Me Ladz' })
  expect(boyz).toMatchObject({ name: 'Boyz', points: 80 })
  expect(grots).toMatchObject({ name: format === 'battlescribe' ? '&evil;' : 'Gretchin', points: 40 })
  if (format !== 'discord') expect(boss?.weapons?.map(({ name }) => name)).toContain('Attack squig')
  if (['gw', 'nr', 'discord'].includes(format)) {
    expect([boss, boyz, grots].map((unit) => [unit?.groupId, unit?.attachKind])).toEqual([
      [1, 'leader'],
      [1, 'bodyguard'],
      [undefined, undefined],
    ])
  }
})

test.each([
  ['quoted in a chat', GW.replace(/^/gm, '> ')],
  ['in a block of code', `\`\`\`\n${GW.replace(/^/gm, '    ')}\n\`\`\``],
  ['with Windows line ends and invisible characters', GW.replace(/$/gm, '\u200b\r')],
  ['with non-breaking spaces', GW.replace(/ /g, '\u00a0')],
  ['with wide spaces', GW.replace(/ /g, '  ')],
  ['with bold names', GW.replace(/^([A-Z].*?) \(/gm, '**$1** (')],
  ['in the bold type of a chat', GW.replace(/^([A-Z].*?) \(/gm, '*$1* (').replace(/^Orks$/m, '*Orks*')],
  ['with dashes for bullets', GW.replace(/•/g, '-').replace(/◦/g, '--')],
  ['with emoji', GW.replace(/^(?=[A-Z][a-z]+ \(\d)/gm, '⚔️ ').replace('⚔️ Green', 'Green')],
])('a list %s is read like the original text', (_, text) => {
  expect(parseArmy(text)).toEqual(parseArmy(GW))
})

const HEADS = {
  gw: 'Green Tide (1995 points)\n\nOrks\nWar Horde\n\nBATTLELINE\n',
  nr: '+ FACTION KEYWORD: Orks\n',
  listforge: 'Green Tide - Orks - War Horde (1995 Points)\n',
  warorgan: 'Green Tide [1995 pts]\nOrks\nDetachment: War Horde\n',
}

test.each([
  'Flash Gitz ( 80 points )',
  'Flash Gitz (80 pts)',
  'Flash Gitz [80pts.]',
  'Flash Gitz - 80 pts',
  'Flash Gitz 80',
  'Flash Gitz (80 pts) Snazzgun',
])('the unit in "%s" is read in the layout of every tool', (line) => {
  for (const [format, head] of Object.entries(HEADS)) {
    const { army, format: found } = parseArmy(`${head}Gretchin (40 pts)\n${line}\n• 5x Choppa`)
    expect([format, found]).toEqual([format, format])
    expect(army.units).toMatchObject([
      { name: 'Gretchin', points: 40 },
      { name: 'Flash Gitz', points: 80 },
    ])
    expect(army.units[0]?.weapons).toBeUndefined()
    expect(army.units[1]?.weapons?.at(-1)).toMatchObject({ name: 'Choppa', count: 5 })
  }
})

test.each(Object.entries(HEADS))(
  'a unit whose name begins with an emoji isn’t taken for wargear in the layout %s',
  (_, head) => {
    const { army } = parseArmy(`${head}Gretchin (40 pts)\n🔥Gorbad (80 pts)\n➜ 5x Choppa`)
    expect(army.units.map(({ name, weapons }) => [name, weapons?.length])).toEqual([
      ['Gretchin', undefined],
      ['🔥Gorbad', 1],
    ])
  },
)

test.each([
  ['12x Warrior with flayer: 12 with Blade, Gauss flayer', '12 Blade, 12 Gauss flayer'],
  ['2x Berzerker: Plasma pistol, Chainblade', '2 Plasma pistol, 2 Chainblade'],
  ['4x Terminator: Assault cannon, 3x Storm bolter', '1 Assault cannon, 3 Storm bolter'],
  ['9 with Slugga, 1 with Big choppa', '9 Slugga, 1 Big choppa'],
])('each item in "%s" gets the right number', (line, counted) => {
  const unit: ParsedUnit = { name: '' }
  addWeaponTokens(unit, line)
  expect(unit.weapons?.map(({ count, name }) => `${count} ${name}`).join(', ')).toBe(counted)
})

test.each([
  ['half a Rosterizer file', rosterizer.slice(0, 200), 'rosterizer'],
  ['half a BattleScribe file', BATTLESCRIBE.slice(0, 900), 'battlescribe'],
  ['nothing', '', 'gw'],
])('%s is read as a list without units', (_, text, format) => {
  expect(parseArmy(text)).toEqual({ format, army: { detachments: [], units: [] } })
})

test('a hundred thousand blank lines are read within half a second', () => {
  expect(measureCpuTime(() => parseArmy(`${'\n'.repeat(100_000)}${GW}`))).toBeLessThan(500)
})

test.each([' ', '\u00a0', '7', '(', '[', '·', '(1', '- ', 'a,', '× '])(
  'a very long line of %j is read quickly',
  (piece) => {
    const line = piece.repeat(100_000 / piece.length)
    const rest = `\nFaction: Orks\nBattle Size: Strike Force (2000 pts)\nBoyz (80 pts)\n   · ${piece.repeat(900)}\n`
    detectListLanguage(line)
    const read = (text: string) => {
      detectListLanguage(text)
      normalizeListText(text, 'de')
      parseArmy(text)
    }
    expect(measureCpuTime(() => [line, rest + line].forEach(read))).toBeLessThan(200)
  },
)

test('a text that ends in “Built with Quorvel” and an address is recognised as the app’s own', () => {
  expect(parseArmy('My list\nBuilt with Quorvel · https://example.org').format).toBe('quorvel')
})

test('a German list of the official app reads like an English one', () => {
  const german = `Angriffsverband (2000 Punkte)
Truppenaufstellung: Take and Hold
ANGESCHLOSSENE EINHEITEN
Angeschlossene Einheit 1
Shield-Captain (120 Punkte)
  • Kriegsherr
  • Optimierung: Auric Mantle
  • Angeschlossen als: Anführer (Charakter)
Kontingent (1 Kontingentpunkt)`
  expect(detectListLanguage(german)).toBe('de')
  expect(normalizeListText(german, 'de')).toBe(`Strike Force (2000 points)
Force Disposition: Take and Hold
ATTACHED UNITS
Attached unit 1
Shield-Captain (120 points)
  • Warlord
  • Enhancement: Auric Mantle
  • Attached as: Leader
Kontingent (1 Detachment Point)`)
  expect(detectListLanguage('Faction: X\nTotal: 5 pts')).toBe('en')
})

test('names are compared regardless of articles and punctuation, and shown in title case', () => {
  expect(nameKey('The Emperor’s Children')).toBe(nameKey("Emperor's Children"))
  expect(nameKey('The')).toBe('')
  expect(detachmentNameFrom('Gladius (2 DP) [note]')).toBe('Gladius')
  expect(detachmentNameFrom('Librarius (Codex)')).toBe('Librarius (Codex)')
  const titles = [
    ['captain of the guard', 'Captain of the Guard'],
    ['STRIKE FORCE ALPHA', 'Strike Force Alpha'],
    ['HQ list', 'HQ List'],
    ['my army: of doom', 'My Army: Of Doom'],
    ['man-of-war pick-up', 'Man-of-War Pick-up'],
    ['2nd company of McDonald', '2nd Company of McDonald'],
    ['(the lost) über  alles', '(The Lost) Über  Alles'],
  ]
  expect(titles.map(([typed]) => titleCaseName(typed))).toEqual(titles.map(([, shown]) => shown))
})
