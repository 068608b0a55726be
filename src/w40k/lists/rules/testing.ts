import type { Datasheet, Faction } from '@/w40k/data/records'
import { getFactionData } from '@/w40k/data/registry'
import { datasheet } from '@/w40k/data/testing'
import type { Roster, RosterUnit } from '../records'
import { entry, list } from '../testing'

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
export const army = (units: (string | Partial<RosterUnit>)[] = [], more: Partial<Roster> = {}): Roster =>
  list(
    units.map((unit) => {
      const fields = typeof unit === 'string' ? { uid: unit } : unit
      return entry(fields.unitId ?? fields.uid ?? '', { points: 100, ...fields })
    }),
    { id: 'list', name: 'List', factionId: 'space-marines', factionName: 'Space Marines', ...more },
  )
