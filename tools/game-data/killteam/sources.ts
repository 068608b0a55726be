import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { WEAPON_RULES } from '@/killteam/data/game'
import type { KTTeamRules } from '@/killteam/data/records'
import { type Catalogues, type Node, readCatalogues } from '../source/catalogue'
import { fold, slug } from '../source/names'
import { cleanRuleName } from './convert'
import { ACTION_NAMES } from './corrections'

/** A team's rule as worded in the sources, for writing and checking our own text. */
export interface SourceRule {
  kind: string
  name: string
  text: string
}

interface ListedAbility {
  abilityName: string
  description: string
}

interface ListedTeam {
  killteamName: string
  ploys: { ployType: string; ployName: string; description: string }[]
  teamAbilities?: ListedAbility[]
  opTypes: { abilities: ListedAbility[] }[]
  equipments: { eqName: string; description: string }[]
}

const plain = (text: string): string =>
  text
    .replace(/\*\*/g, '')
    .replace(/[ \t]+/g, ' ')
    .replace(/\s*\n\s*/g, '\n')
    .trim()

const NAMED_OTHERWISE = new Map([
  ['goremongers', 'goremonger'],
  ['ratlings', 'ratling'],
  ['sanctifiers', 'sanctifier'],
  ['xv26-stealth-battlesuits', 'xv26-battlesuits'],
])

/** Rules that are repeated in every catalogue. */
const REPEATED = /^Universal Equipment$/

/**
 * Reads the teams' catalogues from `dir/teams`. Without that folder, `dir` must be a copy of the catalogues'
 * repository, in which the file names begin with "2024 - ".
 */
export function readTeamCatalogues(dir: string): Catalogues {
  const folder = join(dir, 'teams')
  const catalogues = existsSync(folder) ? readCatalogues(folder) : readCatalogues(dir, '2024 - ')
  if (!catalogues.files.size) throw new Error(`no catalogues in ${dir}`)
  return catalogues
}

/** Throws if the team is unknown: otherwise a mistyped id would look like a team without missing texts. */
export function rulesOfTeam(teams: ReadonlyMap<string, SourceRule[]>, id: string): SourceRule[] {
  const found = teams.get(id)
  if (!found) throw new Error(`no team "${id}": ${[...teams.keys()].join(', ')}`)
  return found
}

/** Team rules and ploys that are only in the sources, or only in our texts. */
export function unmatchedNames(printed: SourceRule[], rules: KTTeamRules): string[] {
  const isPloy = ({ kind }: SourceRule) => kind.endsWith(' ploy')
  // Skip the check if the sources have no ploys: it would report every ploy in our texts.
  if (!printed.some(isPloy)) return []
  const ours = [...rules.rules, ...rules.strategy, ...rules.firefight]
  const told = [
    ...ours.flatMap((rule) => [rule, ...(rule.options ?? [])]),
    ...Object.values({ ...rules.abilities, ...rules.actions }),
  ]
  const isAmong = (list: { name: string }[], name: string) =>
    list.some((each) => fold(each.name) === fold(name))
  return [
    ...printed
      .filter((rule) => (isPloy(rule) || rule.kind.endsWith('rule')) && !isAmong(told, rule.name))
      .map(({ kind, name }) => `no text for the ${kind} ${name}`),
    ...ours.filter(({ name }) => !isAmong(printed, name)).map(({ name }) => `no source has "${name}"`),
  ]
}

export function readSourceRules(dir: string): Map<string, SourceRule[]> {
  const catalogues = readTeamCatalogues(dir)
  const teams = new Map<string, SourceRule[]>()
  for (const root of catalogues.files.values()) {
    const found = new Map<string, SourceRule>()
    const seen = new Set<string>()
    const add = (kind: string, name: string, text: string) => {
      const clean = cleanRuleName(name)
      const action = kind === 'Unique Actions' ? ACTION_NAMES.get(clean) : undefined
      const printed = { kind, name: action ?? clean, text: text.trim() }
      if (printed.text && !WEAPON_RULES.some((rule) => rule.name === printed.name))
        found.set(`${kind} ${printed.name} ${printed.text}`, printed)
    }
    const look = (node: Node, isEquipment = false) => {
      if (seen.has(node.id)) return
      seen.add(node.id)
      for (const link of [...(node.infoLinks ?? []), ...(node.entryLinks ?? [])]) {
        const target = catalogues.byId.get(link.targetId ?? '')
        if (target) read(target, link.type === 'rule', isEquipment)
        // A link can hold entries of its own, such as a team's equipment.
        look(link, isEquipment)
      }
      const { sharedRules = [] } = node as Node & { sharedRules?: Node[] }
      for (const profile of node.profiles ?? []) read(profile, false, isEquipment)
      for (const rule of [...(node.rules ?? []), ...sharedRules]) read(rule, true)
      const { selectionEntries = [], selectionEntryGroups = [], sharedSelectionEntries = [] } = node
      const entries = [...selectionEntries, ...selectionEntryGroups, ...sharedSelectionEntries]
      for (const entry of [...entries, ...(node.sharedSelectionEntryGroups ?? [])])
        read(entry, false, isEquipment)
    }
    const read = (node: Node, isRule: boolean, isEquipment = false) => {
      const figures = (node.characteristics ?? []).map(({ $text = '' }) => String($text))
      if (isRule) add('rule', node.name ?? '', node.description ?? '')
      else if (node.typeName === 'Weapons') {
        if (isEquipment) add('weapon', node.name ?? '', figures.join(' '))
      } else if (node.typeName) {
        if (node.typeName !== 'Operative') add(node.typeName, node.name ?? '', figures.join(' / '))
      } else if (!REPEATED.test(node.name ?? '')) {
        look(node, isEquipment || /^Faction Equipment$/i.test(node.name ?? ''))
      }
    }
    look(root)
    teams.set(
      slug(root.name ?? ''),
      [...found.values()].filter(({ name }) => !/^(Shape Reference)$/.test(name)),
    )
  }
  const folders = ['rules-2026-02', 'killteamjson'].map((name) => join(dir, name, 'teams')).filter(existsSync)
  for (const file of folders.flatMap((folder) => readdirSync(folder).map((name) => join(folder, name)))) {
    const team = JSON.parse(readFileSync(file, 'utf8')) as ListedTeam
    const id = slug(team.killteamName)
    const printed = teams.get(NAMED_OTHERWISE.get(id) ?? id)
    if (!printed) continue
    // Rules of a whole team are listed separately or among each operative's abilities, so skip those already added.
    const known = new Set(printed.map(({ name }) => name.toLowerCase()))
    const add = (kind: string, name: string, text: string) => {
      if (known.has(name.toLowerCase())) return
      known.add(name.toLowerCase())
      printed.push({ kind, name, text: plain(text) })
    }
    const abilities = [...(team.teamAbilities ?? []), ...team.opTypes.flatMap((op) => op.abilities)]
    for (const { abilityName, description } of abilities)
      add('team rule', cleanRuleName(abilityName), description)
    for (const { ployType, ployName, description } of team.ploys)
      printed.push({
        kind: ployType === 'S' ? 'strategy ploy' : 'firefight ploy',
        name: cleanRuleName(ployName),
        text: plain(description),
      })
    for (const { eqName, description } of team.equipments) add('equipment', eqName, description)
  }
  return teams
}
