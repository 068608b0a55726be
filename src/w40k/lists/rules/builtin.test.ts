import { expect, test } from 'vitest'
import { detachmentObjectives } from '@/w40k/data/missions'
import type { Detachment, Faction } from '@/w40k/data/records'
import { getEditionFactions } from '@/w40k/data/registry'
import { offeredDetachments } from '../formats/patrols'
import { addedAt, unitAsAdded } from '../loadout/asItComes'
import { rosterPoints } from '../loadout/points'
import type { Roster } from '../records'
import { addUnitTx } from '../transactions'
import { stillFits } from './addLimits'
import { ARMY_RULE_ALLIES, DETACHMENT_ALLIES } from './allies'
import { isSupport } from './attachClauses'
import { leadTargets } from './attachTargets'
import { datasheetBans, requiresWarlord } from './cardBans'
import { admittedAllies } from './listAllies'
import { army } from './testing'
import { validateRoster } from './validate'
import { CHARACTER_GRANT_DETACHMENTS, grantsCharacterKeyword } from './warlord'

const factions = getEditionFactions('11e')

/** Leaders that find none of the units the points document names for them, and why. */
const KNOWN_GAPS = new Map<string, string>([])

test('every built-in leader can lead a unit that is named for it', () => {
  const gaps = factions.flatMap((faction) =>
    faction.units
      .filter((unit) => unit.attachTo?.length && !leadTargets(faction.units, unit).names.length)
      .map((unit) => `${faction.id}: ${unit.name}`),
  )
  expect(gaps).toEqual([...KNOWN_GAPS.keys()])
})

test('the tables of allies and of granted Characters reach datasheets', () => {
  const closed = [...DETACHMENT_ALLIES, ...ARMY_RULE_ALLIES].flatMap(([factionId, rules]) =>
    [...rules.keys()].filter(
      (source) => !admittedAllies(army([], { factionId, detachmentNames: [source] })).length,
    ),
  )
  const units = factions.flatMap((faction) => faction.units)
  const idle = [...CHARACTER_GRANT_DETACHMENTS.keys()].filter(
    (name) => !units.some((unit) => grantsCharacterKeyword([name], unit, '11e')),
  )
  expect([...closed, ...idle]).toEqual([])
})

/** Takes one more of each datasheet in turn, as long as the add screen would let it in. */
function muster(faction: Faction, detachment: Detachment): Roster {
  let list = army([], {
    factionId: faction.id,
    factionName: faction.name,
    detachmentNames: [detachment.name],
    disposition: detachmentObjectives(detachment)[0],
  })
  // Units that must be the Warlord stay out, so that the list without its mark has one finding only.
  const sheets = faction.units.filter(
    (sheet) => !sheet.legends && !isSupport(sheet) && !requiresWarlord(sheet).required,
  )
  const characters = sheets.filter(
    (sheet) => sheet.keywords.includes('Character') && !datasheetBans([], sheet, '11e').warlord,
  )
  for (let round = 0; round < 6; round++) {
    for (const sheet of round ? sheets : characters.slice(0, 1)) {
      if (!stillFits(list)(sheet)) continue
      const fields = {
        ...unitAsAdded(sheet, undefined, addedAt(list)),
        keywordChoice: (sheet.keywordChoice ?? detachment.musterKeyword)?.options[0],
        warlord: !list.units.length,
      }
      list = addUnitTx(list, fields, `u${list.units.length}`)
    }
  }
  return list
}

test.each(factions.map((faction) => [faction.id, faction] as const))(
  'a legal list of %s with each of its detachments',
  (_, faction) => {
    for (const detachment of offeredDetachments(faction, {})) {
      const list = muster(faction, detachment)
      expect([detachment.name, validateRoster(list)]).toEqual([detachment.name, []])
      expect(rosterPoints(list)).toBeGreaterThan(1800)
      const leaderless = { ...list, units: list.units.map((unit) => ({ ...unit, warlord: false })) }
      expect(validateRoster(leaderless).map((issue) => issue.id)).toEqual(['no-warlord'])
    }
  },
)
