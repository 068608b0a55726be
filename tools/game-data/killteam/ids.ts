/*
 * Turns teams and their rules into lines of text, and compares these with the lines of a text file
 * or merges them into it. Checking and writing build their lines with the same function, so
 * changing its format would make released names look lost. The file is read afresh on each call,
 * and counts as empty if it doesn't exist.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { KTRule, KTTeam, KTTeamRules } from '@/killteam/data/records'

/**
 * The names and ids that rosters, share codes and battles may contain. Once released they must not change, so they are
 * all kept in this list.
 */
const file = join(import.meta.dirname, 'ids.txt')

const optionsOf = (rules: KTRule[]) =>
  rules.flatMap(({ name, options = [] }) => options.map((option) => `${name}/${option.name}`))

function stored(teams: readonly KTTeam[], rules: ReadonlyMap<string, KTTeamRules>): string[] {
  return teams.flatMap((team) => {
    const own = rules.get(team.id)
    const named = (kind: string, list: readonly { name: string }[] = []) =>
      list.map(({ name }) => `${kind} ${name}`)
    // The team's id goes in front of each entry, so equal names in two teams stay apart. A picked
    // option becomes "team/pick rule/option".
    return [
      ...team.operatives.flatMap((op) => [
        op.id,
        ...(op.choices ?? []).flatMap((choice) =>
          choice.options.map((option) => `${op.id} ${choice.id} ${option.id}`),
        ),
      ]),
      ...named(
        'equipment',
        team.equipment.map((name) => ({ name })),
      ),
      ...named('rule', own?.rules),
      ...optionsOf([...(own?.rules ?? []), ...(own?.strategy ?? [])]).map((name) => `pick ${name}`),
      ...named('ploy', [...(own?.strategy ?? []), ...(own?.firefight ?? [])]),
      ...named('ability', Object.values(own?.abilities ?? {})),
      ...named('pool', own?.pools),
      ...named('mark', own?.marks),
    ].map((name) => `${team.id}/${name}`)
  })
}

const releasedNames = (): string[] =>
  existsSync(file) ? readFileSync(file, 'utf8').split('\n').filter(Boolean) : []

/** Whether the team has been released, so that rosters may contain it. */
export const isTeamReleased = (team: string): boolean =>
  releasedNames().some((name) => name.startsWith(`${team}/`))

/**
 * Works in one direction only: names that are new and not yet in the file aren't reported.
 */
export function missingReleasedNames(
  teams: readonly KTTeam[],
  rules: ReadonlyMap<string, KTTeamRules>,
): string[] {
  const known = new Set(stored(teams, rules))
  return releasedNames()
    .filter((name) => !known.has(name))
    .map((name) => `"${name}" is gone: stored rosters and battles hold it`)
}

export function writeReleasedNames(teams: readonly KTTeam[], rules: ReadonlyMap<string, KTTeamRules>): void {
  // Old names are kept even if no team has them now, so writing can't hide a loss. The set removes
  // duplicates.
  writeFileSync(file, `${[...new Set([...releasedNames(), ...stored(teams, rules)])].sort().join('\n')}\n`)
}
