/*
 * Checks how readPatrols splits one faction's card file into boxes. The test writes a small card
 * folder to a temporary directory, reads it back and compares the boxes and the flat list of
 * units. Cards go to a box by keyword, and leaders and Warlords are then worked out within that
 * box.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { readPatrols } from './patrols'

/**
 * `more` is spread last, so an override of `keywords` must repeat the box's keyword, or the card
 * lands in no box.
 */
const card = (name: string, box: string, count: number, more: object = {}) => ({
  name,
  keywords: [box],
  stats: [{ name, m: '6"', t: '5', sv: '3+', w: '4', ld: '6+', oc: '1' }],
  abilities: {},
  composition: [`• ${count} ${name} models`],
  loadout: 'Every model is equipped with: 1 Claw.',
  ...more,
})

test('two boxes of a faction share one file of cards, but each gets its own units', () => {
  const dir = mkdtempSync(join(tmpdir(), 'boxes-'))
  mkdirSync(join(dir, '11e-cards', 'combat-patrol'), { recursive: true })
  writeFileSync(join(dir, '11e-cards', 'names.tsv'), 'en\tde\nThe Pack\tDas Rudel\n')
  // Names a squad from each box, but only units in the chief's own box are searched, so Hawks
  // drops out.
  const chief = {
    keywords: ['Pack', 'Character'],
    leader: 'This model can be attached to the following units: ■ **WOLVES** ■ **HAWKS**',
  }
  const file = {
    name: 'Beasts',
    detachments: [{ name: 'The Pack' }, { name: 'Flock' }],
    datasheets: [
      card('Wolves', 'Pack', 5, { abilities: { core: [{ name: 'Damaged 2' }] } }),
      card('Hawks', 'Flock', 3),
      card('Wolf Chief', 'Pack', 1, chief),
      card('Hawk Chief', 'Flock', 1, { keywords: ['Flock', 'Character'] }),
    ],
  }
  writeFileSync(join(dir, '11e-cards', 'combat-patrol', 'orks.json'), JSON.stringify(file))

  const { boxes, units } = readPatrols(dir)
  expect(boxes).toMatchObject([
    {
      id: 'the-pack',
      names: { de: 'Das Rudel' },
      factionId: 'orks',
      keyword: 'Pack',
      box: [
        { unitId: 'patrol11:the-pack:wolves', count: 1, models: 5 },
        { unitId: 'patrol11:the-pack:wolf-chief', count: 1, models: 1 },
      ],
      warlord: 'patrol11:the-pack:wolf-chief',
    },
    { id: 'flock', box: [{ models: 3 }, { models: 1 }], warlord: 'patrol11:flock:hawk-chief' },
  ])
  // Units are grouped by box: Wolf Chief comes before Hawks, although the file lists them the
  // other way round.
  expect(units.map(({ name, attachTo }) => [name, attachTo])).toEqual([
    ['Wolves', undefined],
    ['Wolf Chief', ['Wolves']],
    ['Hawks', undefined],
    ['Hawk Chief', undefined],
  ])
  // The number in "Damaged 2" becomes the upper end of the range.
  expect(units[0]!.abilities.map(({ name }) => name)).toEqual(['Damaged: 1-2 Wounds Remaining'])
})
