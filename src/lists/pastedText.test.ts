/*
 * Checks both sides of cleaning pasted text: lines broken by an e-mail program are joined again,
 * while breaks that belong to the list stay. The first group wraps a known list and expects it
 * back, the second expects each text unchanged, and the third covers asterksks for bold type.
 */
import { expect, test } from 'vitest'
import { cleanPastedText } from './pastedText'
import { wrappedText } from './testing/sentText'

const LIST = `Saturday - Orks - War Horde, Da Big Hunt and the Green Tide of Ullanor (1100 points)

Warboss (75 pts) - Warlord - Enhancement: Follow Me Ladz, Every Last One of You
• Kombi-weapon, power klaw, twin slugga, attack squig and a very big banner
Flash Gitz in a Hurry, with all their Shiniest Gunz and Teef (80 pts) - Enhancement: Git-spotter Squig
• 5x Snazzgun, 5x choppa, 5x stikkbombs, gitfinda squig, ammo runt, boss & banner
Nobz on Foot with Bigger Choppas than all the other Nobz have (105 pts) with a Waaagh! banner`

/**
 * A width of 72 lies within the 70 to 80 characters at which the cleaning expects mails to be
 * broken.
 */
const mailed = wrappedText(LIST, 72)

// The answer begins with a line of 90 characters, longer than a wrapped one may be. The list is
// still joined, because widths are measured only from the first line with points.
test.each([
  ['a mail', mailed],
  ['a mail that marks its breaks', mailed.replace(/(?<=\S)\n(?=[^\n•])/g, ' \n')],
  ['an answer', `${'Looks good to me! '.repeat(5)}\n\n${mailed.replace(/^/gm, '> ')}`],
])('lines that an e-mail program has broken are joined again: %s', (_, text) => {
  // Blanks before a break stay where two lines aren't joined, so they are removed before
  // comparing. `toContain` allows for the sentence above the list in the answer.
  expect(cleanPastedText(text).replace(/ $/gm, '')).toContain(LIST)
})

// Different rules keep these breaks. For the title, it is length: the line above has 83
// characters, more than 80, although its dash and the 2000 points below would otherwise look like
// a title broken in two.
test.each([
  [
    'the next unit',
    '• Heavy bolt pistol, master-crafted bolter and master-crafted blade\nIntercessors (80 pts)',
  ],
  [
    'a unit without points',
    'Terminators: thunder hammers, storm shields, cyclone missile launcher\nIntercessors',
  ],
  [
    'a heading',
    '• Heavy bolt pistol, master-crafted bolter and master-crafted blade\nBATTLELINE\nBoyz (80 pts)',
  ],
  [
    'the Enhancement',
    'Boyz (80 pts): slugga, choppa, big shoota, rokkit launcha, big choppa\nEnhancement: Headwoppa',
  ],
  [
    'the unit that is led',
    'Char1: 1x Overlord (85 pts): Voidscythe, Resurrection Orb and Warlord\nLeading Necron Warriors',
  ],
  [
    'the unit that is supported',
    'Char1: 1x Biophagus (50 pts): Injector goad, Autopistol, Chemical vials\nSupporting Aberrants',
  ],
  [
    'a line about the tool that made the list',
    '1x Chaos Rhino (65 pts): Armoured tracks, Havoc launcher, Combi-weapon\nCreated with a tool',
  ],
  ['a remark', '3x Ironkin Steeljacks with Heavy Volkanite Disintegrators (80 points)\nnot painted yet'],
  [
    'a link',
    'Boyz (80 pts)\nhttps://example.org/lists/a-link-that-is-longer-than-any-line-of-a-mail/1234567',
  ],
  [
    'the first unit',
    'That is what I bring on Saturday - tell me what you think about it, please\nWarboss (75 pts)',
  ],
  [
    'a title',
    'That is what I bring on Saturday - tell me what you think about it before I glue it\nOrks (2000 points)\nBoyz (80 pts)',
  ],
  [
    'a unit that costs as much as a small list',
    'Those two hold the home objective while all the others run as fast as they can\nMastodon (540 pts)\nBoyz (80 pts)',
  ],
  [
    'a unit whose points were left out, as others were',
    'Boyz (80 pts), slugga, choppa\nGretchin\nWarboss (75 pts), kombi-weapon, power klaw, twin slugga and attack squig\nNobz',
  ],
])('a line that was not broken isn’t joined with %s', (_, text) => {
  expect(cleanPastedText(text)).toBe(text)
})

// A dash and a number after bold type is a price, so the asterisks go. A dash and a word, as in
// the last row, marks a title, which keeps them.
test.each([
  ['**Boyz** (85 pts)', 'Boyz (85 pts)'],
  ['**Boyz (85 pts)**', 'Boyz (85 pts)'],
  ['**Boyz** - 85 pts', 'Boyz - 85 pts'],
  ['**Green Tide (new)** - Orks (85 pts)', '**Green Tide (new)** - Orks (85 pts)'],
])('asterisks for bold type are removed, but not from a title: %s', (text, plain) => {
  expect(cleanPastedText(text)).toBe(plain)
})
