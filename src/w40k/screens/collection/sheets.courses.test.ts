import { ownershipUnitId } from '@/collection/queries'
import { W40K } from '@/collection/records'
import { importRandomSheets } from '@/collection/spreadsheet/testing'
import { getEditionFactions } from '@/w40k/data/registry'
import { csvNames } from './csvNames'

const names = csvNames('11e')
const units = getEditionFactions('11e').flatMap(({ id, name: faction, units }) =>
  units.map((unit) => ({
    factionId: id,
    unitId: ownershipUnitId(unit),
    factions: [faction, faction.toLowerCase(), id],
    names: [unit.name, unit.name.toLowerCase(), unit.name.replace(/ Squad$/, 's')],
  })),
)

importRandomSheets(units, { '11e': names, hh3: names }, W40K)
