// Compares our texts with the sources: reports copied wording, and figures that our texts lack.
// `npx tsx --tsconfig tools/tsconfig.json tools/game-data/killteam/checkTexts.ts SOURCES [TEAM]`
// Exits with 1 if a text repeats its source. A figure may be missing on purpose.
import type { KTRule } from '@/killteam/data/records'
import { ktTeamRules } from '@/killteam/data/rules'
import { copiedWordSequence, lostValues, wordSequencesInSources } from '../checkTexts'
import { fold } from '../source/names'
import { readSourceRules, rulesOfTeam } from './sources'

const [dir = '', only] = process.argv.slice(2)
const wordsOf = (text: string) => text.toLowerCase().match(/[a-z0-9'+"]+/g) ?? []
const textOf = ({ line, more = '', options = [] }: KTRule) =>
  [line, more, ...options.map((option) => `${option.name}: ${option.line}`)].join('\n')

/** How much of a sentence also occurs in a source's sentence, in the same order. */
function likeness(ours: string[], theirs: string[]): number {
  let row = new Array<number>(theirs.length + 1).fill(0)
  for (const word of ours) {
    const next = [0]
    for (const [at, other] of theirs.entries())
      next.push(word === other ? row[at]! + 1 : Math.max(row[at + 1]!, next[at]!))
    row = next
  }
  return row.at(-1)! / Math.max(ours.length, theirs.length)
}

const sentences = (text: string) =>
  text
    .split(/[.\n](?:\s|$)|[;:]\s/)
    .map(wordsOf)
    .filter((words) => words.length > 5)

const sources = readSourceRules(dir)
const runs = wordSequencesInSources([...sources.values()].flat().map(({ text }) => text))
let copied = 0
for (const [team, printed] of only ? [[only, rulesOfTeam(sources, only)] as const] : sources) {
  const rules = ktTeamRules(team)
  if (!rules) continue
  const lists = [rules.rules, rules.strategy, rules.firefight, rules.equipment]
  for (const rule of [...lists.flat(), ...Object.values(rules.abilities), ...Object.values(rules.actions)]) {
    const text = textOf(rule)
    const theirs = printed.filter(({ name }) => fold(name) === fold(rule.name))
    const wordings = theirs.flatMap((each) => sentences(each.text))
    const run = copiedWordSequence(text, runs)
    const alike = sentences(text).find((ours) => wordings.some((other) => likeness(ours, other) >= 0.75))
    if (run || alike) {
      copied++
      console.log(`${team}: ${rule.name} repeats "${run ?? alike!.join(' ')}"`)
    }
    const lost =
      theirs.length === 1 ? lostValues(theirs[0]!.text, `${text} ${JSON.stringify(rule.fx ?? '')}`) : []
    if (lost.length) console.log(`${team}: ${rule.name} lacks ${lost.join(', ')}`)
  }
}
console.log(`${copied} texts repeat their source`)
process.exitCode = copied ? 1 : 0
