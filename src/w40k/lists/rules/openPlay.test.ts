/*
 * Checks which units the Chapter rules keep out of a list and which detachments lend their
 * Enhancements. The stubbed faction is shared by all tests, and its Chapters come from the
 * `chapter` of its detachments.
 */
import { expect, test } from 'vitest'
import { chapterBarring, chapterIssues, enhancementDetachments } from './openPlay'
import { army, sheet, stubFaction } from './testing'

// The Chapter is spelled in capitals on Wolves, and Drakes has it only among
// `cardFactionKeywords`. Both must be recognised.
stubFaction('space-marines', {
  units: [
    sheet('Squad', ['Infantry']),
    sheet('Wolves', ['SPACE WOLVES']),
    sheet('Angels', ['Blood Angels']),
    sheet('Drakes', [], { cardFactionKeywords: ['Adeptus Astartes', 'Salamanders'] }),
  ],
  detachments: [
    { name: 'Gladius' },
    { name: "Forgefather's Seekers", chapter: 'Salamanders' },
    { name: 'Saga', chapter: 'Space Wolves' },
    { name: 'Host', chapter: 'Blood Angels' },
  ],
})

test('an army can have units of one Chapter only', () => {
  // Angels is allied here, so it doesn't count as a second Chapter. The first issue appears once
  // it joins as a unit of the army.
  const list = army(['Squad', 'Wolves', 'Wolves', { uid: 'Angels', alliedFactionId: 'blood-angels' }])
  expect(chapterIssues(list)).toEqual([])
  expect(chapterBarring(list, sheet('Angels', ['Blood Angels']))).toBe('Space Wolves')
  // A unit without a Chapter fits into any army.
  expect(chapterBarring(list, sheet('Squad'))).toBeUndefined()
  expect(chapterIssues(army(['Wolves', 'Angels', 'Squad'])).map((issue) => issue.detail)).toEqual([
    'An army takes units from one Chapter only. In this list: Space Wolves: Wolves; Blood Angels: Angels.',
  ])
})

test('only some detachments of a Chapter bar the units of other Chapters', () => {
  // Both detachments belong to a Chapter, but only Forgefather's Seekers excludes the others, so
  // Saga causes no issue beside Drakes.
  const list = army(['Wolves', 'Drakes'], { detachmentNames: ['Saga', "Forgefather's Seekers"] })
  expect(chapterIssues(list).map(({ id, message }) => [id, message])).toEqual([
    ['chapter-mixed', 'Units from more than one Chapter'],
    ['det-chapter', "Forgefather's Seekers can't include Wolves"],
  ])
  // Space Wolves would bar Angels too, but the detachment is named first.
  expect(chapterBarring(list, sheet('Angels', ['Blood Angels']))).toBe("Forgefather's Seekers")
  expect(
    chapterBarring(army([], { detachmentNames: ['Saga'] }), sheet('Drakes', ['Salamanders'])),
  ).toBeUndefined()
})

test('a Crusade list can use the Enhancements of every detachment, starting with the chosen ones', () => {
  const list = army([], { detachmentNames: ['Host'] })
  const names = (more: object) =>
    enhancementDetachments({ ...list, ...more }).map((detachment) => detachment.name)
  expect(names({})).toEqual(['Host'])
  // The chosen Host leads and isn't repeated, and the others follow in the faction's order.
  expect(names({ crusadeArmyOf: 'x' })).toEqual(['Host', 'Gladius', "Forgefather's Seekers", 'Saga'])
})
