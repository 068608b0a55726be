import { detachmentObjectives } from '@/w40k/data/missions'
import type { Datasheet, Faction } from '@/w40k/data/records'
import { getFactionData } from '@/w40k/data/registry'
import { datasheet } from '@/w40k/data/testing'
import { offeredDetachments } from '../formats/patrols'
import { editionAndFactionOf, unitAsAdded } from '../loadout/initialLoadout'
import type { Roster, RosterUnit } from '../records'
import { entry, list } from '../testing'
import { addUnitTx } from '../transactions'
import { stillFits } from './addLimits'
import { isSupport } from './attachment/attachClauses'
import { datasheetBans, requiresWarlord } from './cards/cardBans'
import { enhancementEligibility } from './cards/enhancementEligibility'
import { namedWarlords } from './roles'

/** Replaces the contents of an 11th-edition faction for the tests of one file. */
export function stubFaction(id: string, contents: Partial<Faction>): Faction {
  const faction = getFactionData('11e', id)
  // Reading `units` makes the faction parse its data. Before that, its fields are read-only.
  if (!faction?.units) throw new Error(`no faction ${id}`)
  return Object.assign(faction, { units: [], detachments: [], armyRules: undefined }, contents)
}

/** A datasheet with an ability for each of `texts`. Its id is its name. */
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

/**
 * A list of Space Marines. A unit is given as the name of its datasheet, which is also its uid, or as an object with
 * its fields.
 */
export const army = (units: (string | Partial<RosterUnit>)[] = [], more: Partial<Roster> = {}): Roster =>
  list(
    units.map((unit) => {
      const fields = typeof unit === 'string' ? { uid: unit } : unit
      return entry(fields.unitId ?? fields.uid ?? '', { points: 100, ...fields })
    }),
    { id: 'list', name: 'List', factionId: 'space-marines', factionName: 'Space Marines', ...more },
  )

/** Builds a legal list by repeatedly adding one of each datasheet, as long as the add screen allows it. */
export function musterLegalList(
  faction: Faction,
  detachment = offeredDetachments(faction, {}).find((row) => (row.dp ?? 0) <= 3),
): Roster {
  let list = army([], {
    factionId: faction.id,
    factionName: faction.name,
    detachmentNames: detachment ? [detachment.name] : [],
    disposition: detachment && detachmentObjectives(detachment)[0],
  })
  // Leave out units that must be the Warlord, so that the list has only one error when its Warlord is removed.
  const sheets = faction.units.filter(
    (sheet) => !sheet.legends && !isSupport(sheet) && !requiresWarlord(sheet).required,
  )
  const named = namedWarlords(list)?.names
  const characters = sheets
    .filter(({ name }) => !named || named.includes(name))
    .filter(({ keywords }) => keywords.includes('Character') && !keywords.includes('Summoned'))
    .filter((sheet) => !datasheetBans([], sheet, '11e').warlord)
  for (let round = 0; round < 6; round++) {
    for (const sheet of round ? sheets : characters.filter((sheet) => stillFits(list)(sheet)).slice(0, 1)) {
      if (!stillFits(list)(sheet)) continue
      const uid = `u${list.units.length}`
      const fields = {
        ...unitAsAdded(sheet, undefined, editionAndFactionOf(list)),
        keywordChoice: (sheet.keywordChoice ?? detachment?.musterKeyword)?.options[0],
        warlord: !list.units.length,
      }
      const { mayBear } = enhancementEligibility(list, { ...fields, uid })
      const given = detachment?.enhancements?.find((card) => card.granted && mayBear(card))
      list = addUnitTx(list, { ...fields, enhancementName: given?.name }, uid)
    }
  }
  return list
}
