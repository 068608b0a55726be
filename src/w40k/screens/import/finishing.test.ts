/*
 * Checks the two halves of finishing an import: attachments made without asking, and the questions
 * still left for the player. The stub faction holds one squad and two characters that may join it,
 * so the expected results follow from the Support flag and the list format alone.
 */
import { expect, test } from 'vitest'
import { army, sheet, stubFaction } from '@/w40k/lists/rules/testing'
import { dispositionsToChoose, unitsToAttach, withForcedAttachments } from './finishing'

const attachTo = ['Squad']
stubFaction('space-marines', {
  units: [
    sheet('Squad'),
    sheet('Medic', ['Character'], { attachTo, support: true }),
    sheet('Captain', ['Character'], { attachTo }),
  ],
  detachments: [
    { name: 'One', objective: 'Disruption' },
    { name: 'Two', objectiveAlternatives: ['Disruption', 'Purge the Foe'] },
  ],
})
const medic = (uid: string) => ({ uid, unitId: 'Medic', name: 'Medic' })

test('of two Support units that could join the same squad, only the first is attached automatically', () => {
  const { units } = withForcedAttachments(army(['Squad', medic('a'), medic('b')]))
  // Attaching `a` uses up the squad's place for a Support unit, so `b` finds no squad and stays
  // unattached.
  expect(units.map((unit) => unit.attachedToUid)).toEqual([undefined, 'Squad', undefined])
})

test('an import asks only for what the exporting tool leaves out', () => {
  const roster = army(['Squad', 'Captain', medic('a')])
  expect(unitsToAttach(roster, 'nr').map(({ uid }) => uid)).toEqual(['Captain', 'a'])
  // The `gw` format lists attachments, so an unattached Captain is taken at its word and only the
  // Support unit is asked about.
  expect(unitsToAttach(roster, 'gw').map(({ uid }) => uid)).toEqual(['a'])
  const offered = (detachment: string, disposition?: string) =>
    dispositionsToChoose(army([], { detachmentNames: [detachment], disposition })).length
  // One objective leaves nothing to choose, two give two choices, and a disposition already named
  // in the list gives none.
  expect([offered('One'), offered('Two'), offered('Two', 'disruption')]).toEqual([0, 2, 0])
})
