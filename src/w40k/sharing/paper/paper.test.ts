/*
 * Checks the printed documents, and in places the picture, by rendering small rosters and
 * searching the result. The rosters mostly use real Astra Militarum datasheets, so expected
 * figures are taken from the same views that the cards use, while expected names are written out.
 * The helpers build units and lists, render a reference and reduce its cards to visible text.
 * Changes to class names or to the order of text within a card can therefore break these tests.
 */
import { expect, test } from 'vitest'
import type { ReferenceOptions } from '@/paper/referenceLayouts'
import { getFactionData } from '@/w40k/data/registry'
import { unitViewInList, unitViewMemberOf } from '@/w40k/datasheets/derived/unitViewInList'
import { patrolBoxes } from '@/w40k/lists/formats/patrolBoxes'
import { patrolRosterTx } from '@/w40k/lists/formats/patrolLists'
import { unitAsAdded } from '@/w40k/lists/loadout/initialLoadout'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { entry, list } from '@/w40k/lists/testing'
import { layoutPrettyImage } from '../picture/prettyImage'
import { battleReferenceHtml } from './battleReference'
import { prettyExportHtml } from './prettySheet'

const GUARD = 'astra-militarum'
const COLOURS = { accent: '#6E7A3A', accentBright: '#A0AE5C' }
/**
 * Contains a tag, a double quote, an ampersand and an apostrophe, so that text put into a document
 * unescaped shows up as a real img element.
 */
const EVIL = '<img src=x onerror=1>"&'

/**
 * Throws if the datasheet is missing, so a renamed unit fails with its name. The uid is the name
 * too, which lets other units attach to it by name. Two units with the same datasheet need their
 * own uids in the second argument, whose values win.
 */
function unit(name: string, more: Partial<RosterUnit> = {}): RosterUnit {
  const datasheet = getFactionData('11e', GUARD)?.units.find((sheet) => sheet.name === name)
  if (!datasheet) throw new Error(`no ${name}`)
  return { uid: name, ...unitAsAdded(datasheet, undefined, { edition: '11e', factionId: GUARD }), ...more }
}

const guard = (units: RosterUnit[], more: Partial<Roster> = {}): Roster =>
  list(units, {
    factionId: GUARD,
    factionName: 'Astra Militarum',
    detachmentNames: ['Combined Arms'],
    ...more,
  })

const squad = 'Cadian Shock Troops'
/**
 * Two units attached to one squad give a card with three members. The awkward text is in the
 * nickname and in the model names, which are printed in different places.
 */
const family = guard([
  unit('Cadian Castellan', { attachedToUid: squad, enhancementName: 'Drill Commander', warlord: true }),
  unit('Commissar', { attachedToUid: squad }),
  unit(squad, { nickname: EVIL, modelNames: { 'Shock Trooper': [EVIL], 'Shock Trooper Sergeant': [EVIL] } }),
])

/**
 * The two colours are the only options set by default, so each test shows the options that it
 * depends on.
 */
const reference = (roster: Roster, options: Partial<ReferenceOptions> = {}) =>
  battleReferenceHtml(roster, { ...COLOURS, ...options })

/** The visible text of each card. */
const cardsOf = (document: string): string[] =>
  [...document.matchAll(/<article.*?<\/article>/gs)].map(([card]) =>
    card
      .replace(/<[^>]*>/g, ' ')
      .replace(/&quot;/g, '"')
      .replace(/\s+/g, ' ')
      .trim(),
  )

test('names are escaped in every document, and no document loads anything from the network', () => {
  const roster = { ...family, name: EVIL }
  const options = { ...COLOURS, player: EVIL, dateLabel: EVIL, fontCss: '' }
  for (const document of [reference(roster, options), prettyExportHtml(roster, options)]) {
    expect(document).not.toMatch(/<img/)
    // At least five escaped copies must be there, which proves that the names were printed and not
    // just dropped. Text escaped twice would start with &amp;lt; and wouldn't match.
    expect(document.match(/&lt;img src=x onerror=1&gt;&quot;&amp;/g)!.length).toBeGreaterThan(4)
    // The namespace in an encoded SVG looks like an address but is never loaded, so it is removed
    // before the search. The pattern also finds addresses that start with // and have no protocol.
    expect(document.replace(/xmlns%3D%22http[^"]*?svg/g, '')).not.toMatch(
      /(?:src|href)="?(?:https?:)?\/\/|url\(["']?http/,
    )
  }
})

test('the card of an attached unit shows the same figures as its datasheet', () => {
  const [card = ''] = cardsOf(reference(family))
  // The view is requested for the Castellan, while the card is built from the squad at the end of
  // the family. Both have to lead to the same figures.
  const view = unitViewInList(family, family.units[0]!)!
  expect(card).toMatch(/^Cadian Castellan \+ Commissar \+ Cadian Shock Troops/)
  expect(card).toContain(`${view.totalPoints} pts`)
  for (const { uid } of family.units) {
    const { state, points } = unitViewMemberOf(view, family.units.find((entry) => entry.uid === uid)!)!
    expect(card).toContain(`${points} pts`)
    // The three values must stand next to each other in this order. cardsOf turns &quot; back into
    // a quote, so a value with an inch sign can be compared directly.
    for (const { stats } of state.statBlocks) expect(card).toContain(`${stats.M} ${stats.T} ${stats.Sv}`)
    for (const printed of [...state.ranged, ...state.melee]) {
      // The card shows weapons after the effects of the unit's rules, so the expected values go
      // through buffWeapon as well. The arrows that can follow a value on the card are removed
      // before comparing.
      const { weapon } = state.buffWeapon(printed)
      expect(card.replace(/ [▲▼]/g, '')).toContain(
        `${weapon.a} ${weapon.skill} ${weapon.s} ${weapon.ap} ${weapon.d}`,
      )
    }
  }
  // Tags become spaces in cardsOf, so this is the title of the Enhancement's block followed by its
  // kind.
  expect(card).toContain('Drill Commander Enhancement')
  expect(card).toContain('Attached to: Cadian Shock Troops.')
})

test.each([
  ['two identical units as one card', {}, true, ['Chimera ×2']],
  ['two identical units as two cards', {}, false, ['Chimera', 'Chimera']],
  [
    'a unit with a nickname isn’t identical to one without',
    { nickname: 'Rex' },
    true,
    ['Chimera', 'Chimera'],
  ],
])('identical cards are printed once if the player wants that: %s', (_, more, sameOnce, titles) => {
  // Each unit gets its own uid, because the default would give both the same one. Only the
  // nickname in the third case makes the cards differ.
  const pair = guard([unit('Chimera', { uid: 'a' }), unit('Chimera', { uid: 'b', ...more })])
  // Reads each title up to the next tag. A count such as ×2 is part of it only if the placeholder
  // was replaced by text.
  const heads = [...reference(pair, { sameOnce }).matchAll(/class="sname">([^<]*)/g)]
  expect(heads.map(([, title]) => title)).toEqual(titles)
})

test('a gun with a melee profile is listed once', () => {
  const [card] = cardsOf(reference(guard([unit('Ogryn Squad')])))
  // The 2× counts the Ogryn models of this loadout. The gun's name follows as the first item that
  // they carry.
  expect(card).toContain('2× Ogryn Ripper Gun')
  expect(card).not.toContain('Ripper Gun, Ripper Gun')
})

test('a keyword that only one model has is printed with that model’s name', () => {
  const [card] = cardsOf(reference(guard([unit('Cadian Command Squad')])))
  // The chip prints the keyword in capitals, then the model's name and the word only.
  expect(card).toContain('OFFICER Cadian Commander only')
})

test('the god chosen for a unit is named in the reference, on the sheet and in the picture', () => {
  const spawn = { unitId: 'giant-chaos-spawn', name: 'Giant Chaos Spawn', keywordChoice: 'Nurgle' }
  const daemons = list([entry('a', spawn)], { factionId: 'chaos-daemons', factionName: 'Chaos Daemons' })
  const picture = layoutPrettyImage(daemons, COLOURS)
  // The character after Nurgle is part of the check: the next tag in HTML, or the closing quote in
  // JSON. It proves that the god's name ends the text.
  for (const text of [reference(daemons), prettyExportHtml(daemons, { ...COLOURS, fontCss: '' })])
    expect(text).toContain('Churning Fangs and Claws, Nurgle<')
  expect(JSON.stringify(picture)).toContain('Churning Fangs and Claws, Nurgle"')
})

test.each([
  ['a Support supports its unit', ['painboy'], 'SUPPORTS'],
  ['a Leader leads its unit, even beside a Support', ['painboy', 'warboss'], 'LEADS'],
])('the sheet and the picture say that %s', (_, attached, verb) => {
  // The attached units come before the unit they join. In the second case the Painboy is first,
  // yet LEADS is expected, and exec looks only at the first row with └. The Leader's verb must
  // therefore come first, whatever the order in the roster.
  const roster = list([...attached.map((uid) => entry(uid, { attachedToUid: 'boyz' })), entry('boyz')])
  for (const text of [
    prettyExportHtml(roster, { ...COLOURS, fontCss: '' }),
    JSON.stringify(layoutPrettyImage(roster, COLOURS)),
  ])
    expect(/└\s+(\w+)/.exec(text)?.[1]).toBe(verb)
})

test('a unit that the game data lacks keeps its row and its points', () => {
  const document = reference(
    guard([{ uid: 'x', unitId: 'gone', name: 'Lost Legion', tierIndex: 0, points: 95 }]),
  )
  expect(document).toContain('<div class="lp">95</div>')
  expect(cardsOf(document)[0]).toMatch(/^Lost Legion No datasheet in this app/)
})

test('a list made from a Combat Patrol box shows no points, on paper or in a picture', () => {
  const [box] = patrolBoxes()
  let made = 0
  // The counter gives the units of the box distinct uids: u0, u1 and so on.
  const roster = patrolRosterTx(list([], { factionId: box!.factionId }), box!, () => `u${made++}`)
  const picture = layoutPrettyImage(roster, COLOURS).prims.flatMap((prim) =>
    prim.k === 'text' ? prim.t : [],
  )
  // A whole style block is removed before single tags are tried. Otherwise its CSS would remain
  // and be searched like printed text.
  const printed = [reference(roster), prettyExportHtml(roster, { ...COLOURS, fontCss: '' })].map((document) =>
    document.replace(/<style>.*?<\/style>|<[^>]*>/gs, ' '),
  )
  // Looks for a number before pts in either case, or for a limit printed as / 500.
  for (const text of [picture.join('\n'), ...printed]) expect(text).not.toMatch(/\d\s*pts\b|\/ 500/i)
})

test('a stratagem is printed once, and only when a unit of the list can use it', () => {
  const names = (roster: Roster) =>
    [...reference(roster).matchAll(/class="sn">([^<]*)/g)].map(([, name]) => name)
  const all = names(guard([unit('Chimera'), unit(squad), unit('Cadian Castellan')]))
  // A set drops duplicates, so equal sizes mean that no name occurs twice.
  expect(new Set(all).size).toBe(all.length)
  const alone = names(guard([unit('Chimera')]))
  expect(alone).not.toContain('Grenade')
  // Without this, a reference that prints no stratagems at all would pass the checks around it.
  expect(alone.length).toBeGreaterThan(0)
  expect(alone.length).toBeLessThan(all.length)
})

test('only a battle reference printed in colour contains the app’s fonts', () => {
  const fontCss = '@font-face { font-family: X }'
  // The font rule is passed in both calls, so only the themed option decides. Chakra isn't in that
  // rule, so it must come from the document's own styles.
  expect(reference(family, { fontCss })).not.toMatch(/@font-face|Chakra/)
  expect(reference(family, { fontCss, themed: true })).toMatch(/@font-face.*Chakra/s)
})
