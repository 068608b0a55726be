import { readFileSync } from 'node:fs'
import { HH3 } from '@/collection/records'
import { importRandomSheets } from '@/collection/spreadsheet/testing'
import { parseHH3Payload } from '../../data/pack'
import { hh3CsvNames } from './csvNames'

const data = parseHH3Payload(readFileSync('server/files/data/hh3.json', 'utf8'))
const names = hh3CsvNames(data)
const units = data.factions.flatMap(({ id, name: faction, units }) =>
  units.map((unit) => ({
    factionId: id,
    unitId: unit.id,
    factions: [faction, faction.toLowerCase()],
    names: [unit.name, unit.name.toLowerCase(), unit.name.replace(/ Squad$/, 's')],
  })),
)

importRandomSheets(units, { '11e': names, hh3: names }, HH3)
