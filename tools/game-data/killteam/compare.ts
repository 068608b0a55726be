// Prints what the sources say about a team's rules, each with our text below it.
//
//     npx tsx --tsconfig tools/tsconfig.json tools/game-data/killteam/compare.ts SOURCES kommandos [--missing]
import { ktTeamRules } from '@/killteam/data/rules'
import { ktTeam } from '@/killteam/data/teams'
import { fold } from '../source/names'
import { readSourceRules, rulesOfTeam } from './sources'

/**
 * These are taken by position, so the folder and the team must come first and --missing after
 * them.
 */
const [dir = '', team = ''] = process.argv.slice(2)
const onlyMissing = process.argv.includes('--missing')
const rules = ktTeamRules(team)
const ours = [
  ...(rules ? [...rules.rules, ...rules.strategy, ...rules.firefight, ...rules.equipment] : []),
  ...Object.values(rules?.abilities ?? {}),
  ...Object.values(rules?.actions ?? {}),
]
for (const { kind, name, text } of rulesOfTeam(readSourceRules(dir), team)) {
  // Both names go through `fold` here, while the bearers below are found by the exact name.
  const told = ours.find((rule) => fold(rule.name) === fold(name))
  if (told && onlyMissing) continue
  // Abilities are plain names and actions are objects with a name, so both are brought into one
  // list. If no datacard has the rule, the heading shows only its kind.
  const bearers = (ktTeam(team)?.operatives ?? []).filter((op) =>
    [...(op.abilities ?? []), ...(op.actions ?? []).map((action) => action.name)].includes(name),
  )
  console.log(
    `## ${name} (${kind}${bearers.length ? `: ${bearers.map((op) => op.name).join(', ')}` : ''})\n${text}`,
  )
  if (told) console.log(`  > ${told.when.join(' ')}: ${told.line} ${JSON.stringify(told.fx ?? '')}`)
}
