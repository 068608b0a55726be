// Builds the app's Kill Team data, `src/killteam/data/teams.json` and `rules.json`:
// `npx tsx --tsconfig tools/tsconfig.json tools/game-data/killteam/build.ts [SOURCES] [--release]`
// SOURCES is the folder with the catalogues. Without it, only the rules are rebuilt, from `texts`.
// --release records all names and ids as released. Later builds fail if one of them is missing.
// Nothing is written if the data breaks a rule that the app relies on.
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { KTTeam } from '@/killteam/data/records'
import { killTeamData, ktTeam } from '@/killteam/data/teams'
import { checkKillTeamData } from './breaches'
import { convertTeams } from './convert'
import { isTeamReleased, writeReleasedNames } from './ids'
import { readSourceRules, readTeamCatalogues, unmatchedNames } from './sources'
import { teamRulesFrom, textsOf } from './texts'

const OUT = join(import.meta.dirname, '../../../src/killteam/data')

const WEAPON_RULES = [
  'Devastating x',
  'Piercing x',
  'Blast x',
  'Ceaseless',
  'Range x',
  'Balanced',
  'Saturate',
  'Accurate x',
  'Brutal',
  'Heavy',
  'Hot',
  'Lethal x+',
  'Limited x',
  'Punishing',
  'Relentless',
  'Rending',
  'Seek',
  'Severe',
  'Shock',
  'Silent',
  'Stun',
  'Torrent x',
]

/** Writes one line for each team, in plain ASCII: engines store such text with one byte per character. */
function write(file: string, records: readonly unknown[]): void {
  const ascii = (value: unknown) =>
    JSON.stringify(value).replace(
      /[\u0080-\uffff]/g,
      (char) => `\\u${char.charCodeAt(0).toString(16).padStart(4, '0')}`,
    )
  writeFileSync(join(OUT, file), `[\n${records.map((record) => ascii(ascii(record))).join(',\n')}\n]\n`)
}

/** Reports a mistake in the texts in one line, without a stack trace, and exits. */
function orExit<T>(read: () => T): T {
  try {
    return read()
  } catch (error) {
    if (!(error instanceof Error) || error.name !== 'Error') throw error
    console.error(error.message)
    process.exit(1)
  }
}

const sources = process.argv.slice(2).find((word) => !word.startsWith('--'))
const universal = textsOf('universal')!
const shared = textsOf('all')!
const universalEquipment = universal.equipment.map(({ name }) => name)
const converted = sources ? orExit(() => convertTeams(readTeamCatalogues(sources))) : []
// Keep the current data of all teams that weren't converted: some teams have no catalogue.
const others = killTeamData().teams.filter(({ id }) => !converted.some((team) => team.id === id))
const teams: readonly KTTeam[] = [...converted, ...others].sort((a, b) => (a.name < b.name ? -1 : 1))
const rules = new Map(
  orExit(() =>
    teams.flatMap((team) => {
      const own = textsOf(team.id)
      return own ? [[team.id, teamRulesFrom(team, own, shared)] as const] : []
    }),
  ),
)
const printed = sources ? readSourceRules(sources) : undefined
for (const { id } of converted.filter((team) => !isTeamReleased(team.id) && rules.has(team.id)))
  for (const line of unmatchedNames(printed?.get(id) ?? [], rules.get(id)!)) console.log(`${id}: ${line}`)
for (const { id, operatives } of converted) {
  const before = new Set(ktTeam(id)?.operatives.map((card) => JSON.stringify(card)))
  const newer = operatives.filter((card) => !before.has(JSON.stringify(card))).map(({ name }) => name)
  if (newer.length) console.log(`${id}: newer datacards of ${newer.join(', ')}`)
}
const breaches = checkKillTeamData(teams, rules)
for (const breach of breaches) console.error(breach)
if (breaches.length) {
  console.error(`${breaches.length} breaches, nothing written`)
  process.exit(1)
}
if (sources) write('teams.json', [{ weaponRules: WEAPON_RULES, universalEquipment }, ...teams])
write('rules.json', [{ firefight: universal.firefight, equipment: universal.equipment }, ...rules])
if (process.argv.includes('--release')) writeReleasedNames(teams, rules)
console.log(`${teams.length} teams written`)
