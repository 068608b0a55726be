import type { Datasheet, Faction } from '@/data/records'
import { getFactionData } from '@/data/registry'
import { datasheet } from '../loadout/testing'
import type { Roster, RosterUnit } from '../records'

/** Gives a faction of the 11th edition other contents, for the tests of one file. */
export function stageFaction(id: string, contents: Partial<Faction>): Faction {
  const faction = getFactionData('11e', id)
  // Its records are parsed at the first look; only then can they be replaced.
  if (!faction?.units) throw new Error(`no faction ${id}`)
  return Object.assign(faction, { units: [], detachments: [], armyRules: undefined }, contents)
}

/** A datasheet whose id is its name, with one ability of each text. */
export const sheet = (
  name: string,
  keywords: string[] = [],
  more: Partial<Datasheet> = {},
  ...texts: string[]
): Datasheet =>
  datasheet(name, {
    keywords,
    pricing: [{ models: 5, points: 100 }],
    abilities: texts.map((description, at) => ({ name: `Ability ${at + 1}`, description })),
    ...more,
  })

/** A list of Space Marines. Each unit is a datasheet's name, which is its uid too, or an entry with fields of its own. */
export function army(units: (string | Partial<RosterUnit>)[] = [], more: Partial<Roster> = {}): Roster {
  return {
    id: 'list',
    name: 'List',
    factionId: 'space-marines',
    factionName: 'Space Marines',
    detachmentNames: [],
    dpLimit: 3,
    pointsLimit: 2000,
    createdAt: '2026-01-01T00:00:00.000Z',
    updatedAt: '2026-01-01T00:00:00.000Z',
    ...more,
    units: units.map((entry) => {
      const fields = typeof entry === 'string' ? { uid: entry } : entry
      const name = fields.unitId ?? fields.uid ?? ''
      return { uid: name, unitId: name, name, tierIndex: 0, points: 100, ...fields }
    }),
  }
}
