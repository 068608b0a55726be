// Checks the app's game data.
// - `npm run data:check` checks whether the data keeps every rule that the app relies on.
// - `npm run data:check -- SOURCES` also counts the differences from the printed cards, by faction.
// - `npm run data:check -- SOURCES necrons` lists the differences of one faction.
import { join } from 'node:path'
import { ktRulesData } from '@/killteam/data/rules'
import { killTeamData } from '@/killteam/data/teams'
import { builtinEdition } from '@/w40k/data/builtin'
import { unacceptedDifferences } from './acceptedDifferences'
import { builtinFactions, builtinPatrols, printedBooks } from './books'
import { checkEdition, checkPatrols } from './breaches'
import { folderOf, textsNeedingWork } from './checkedTexts'
import { choicesWithoutOptions } from './choiceLists'
import { builtinCrucibles, checkCrucibles } from './crucible'
import { DIFFERENCE_KINDS } from './differences'
import { builtinEffectBreaches } from './effects/carried'
import { missingDatasheetIds } from './ids'
import { inconsistencies } from './inconsistencies'
import { checkKillTeamData } from './killteam/breaches'
import { printedTexts } from './printedTexts'
import { checkTables, missingCommandPointRows } from './ruleTables'
import { type WantedText, wantedTexts } from './textSources'

// Exit quietly if the reader of the output closes the pipe early, as `head` does.
process.stdout.on('error', () => process.exit())

const { factions } = builtinEdition(() => {})
const breaches = [
  ...checkEdition(factions),
  ...checkTables(factions),
  ...missingCommandPointRows(factions),
  ...inconsistencies(factions),
  ...checkPatrols(builtinPatrols()),
  ...choicesWithoutOptions(factions),
  ...missingDatasheetIds(factions),
  ...checkCrucibles(builtinCrucibles(), factions),
  ...checkKillTeamData(killTeamData().teams, ktRulesData().teams),
  ...builtinEffectBreaches(),
]
for (const breach of breaches) console.error(breach)
console.log(`${factions.length} factions, ${breaches.length} breaches`)

const [sourceDir, only] = process.argv.slice(2)
const differenceCount = sourceDir ? compareWithCards(sourceDir) : 0
process.exitCode = breaches.length || differenceCount ? 1 : 0

/**
 * Prints where the app's data differs from the printed cards, except for accepted differences, and returns the number
 * of findings.
 */
function compareWithCards(dir: string): number {
  const [carried, cards] = [builtinFactions(), printedBooks(dir)]
  const { open, needless } = unacceptedDifferences(carried, cards)
  const printed = wantedTexts(printedTexts(carried, cards))
  if (only && !open.has(only)) throw new Error(`no cards of "${only}": ${[...open.keys()].join(', ')}`)
  const { missing, reworded } = textsNeedingWork(join(import.meta.dirname, 'texts'), printed)
  for (const { faction = 'all', owner = '', text = '' } of needless)
    console.log(`${faction}: needlessly accepted: ${owner} ${text}`)
  if (only) {
    const own = open.get(only) ?? []
    for (const { owner, kind, text } of own) console.log(`${owner}: ${kind} ${text}`)
    console.log(`${own.length} differences; compare.ts shows the texts`)
  } else {
    const textsIn = (folder: string, list: WantedText[]) =>
      list.filter((text) => folderOf(text) === folder).length
    const row = (id: string) => ({
      ...Object.fromEntries(
        DIFFERENCE_KINDS.map((kind) => [
          kind,
          open.get(id)?.filter((each) => each.kind === kind).length ?? '',
        ]),
      ),
      'no text': textsIn(id, missing),
      reworded: textsIn(id, reworded),
    })
    const folders = new Set([...open.keys(), ...printed.map(folderOf)])
    console.table(Object.fromEntries([...folders].sort().map((id) => [id, row(id)])))
  }
  return needless.length + [...open.values()].flat().length + missing.length + reworded.length
}
