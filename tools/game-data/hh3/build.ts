/*
 * Converts the sources and checks the result, partly against the pack from an earlier build,
 * before anything is written. Problems are only printed, while breaches go back to the caller and
 * stop both writes. An empty array therefore means that the build went through.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { HH3Data } from '@/hh3/data/records'
import { writePack } from '../pack'
import { readHeresySources } from './catalogues.ts'
import { checkHeresyData } from './check.ts'
import { convertHeresy, SCHEMA_VERSION } from './convert.ts'
import { missingUnitIds, renamedModels, writeUnitIds } from './ids.ts'
import { keepOptionOrder } from './places.ts'

/** Converts the sources in a folder into the pack that the app downloads. */
export function buildHeresy(sourceDir: string, out: string): string[] {
  const { data: fresh, ids, problems, breaches: lost } = convertHeresy(readHeresySources(sourceDir))
  for (const problem of problems) console.log(problem)
  const last = join(out, 'hh3.json')
  // Without an earlier pack, the fresh data keeps its own order and the comparison of model names
  // is skipped.
  const before: HH3Data | undefined = existsSync(last) ? JSON.parse(readFileSync(last, 'utf8')) : undefined
  const data = before ? keepOptionOrder(before, fresh) : fresh
  // The checks get the reordered data, since that is what goes into the pack.
  const breaches = [
    ...lost,
    ...missingUnitIds(ids, data),
    ...(before ? renamedModels(before, data) : []),
    ...checkHeresyData(data),
  ]
  if (breaches.length) return breaches
  writeUnitIds(ids)
  writePack(out, data, SCHEMA_VERSION)
  const units = data.factions.reduce((sum, faction) => sum + faction.units.length, 0)
  console.log(`${units} units of ${data.factions.length} army lists of the Horus Heresy are in ${out}`)
  return []
}
