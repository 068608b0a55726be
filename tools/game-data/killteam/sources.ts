import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { WEAPON_RULES } from '@/killteam/data/game'
import { type Node, readCatalogues } from '../source/catalogue'
import { slug } from '../source/names'
import { cleanName } from './convert'
import { ACTION_NAMES } from './corrections'

/** What the sources say about the rules of each team, to write our texts from and to hold them against. */
export interface Printed {
  kind: string
  name: string
  text: string
}

interface ListedTeam {
  killteamname: string
  ploys: Record<string, { ployname: string; description: string }[]>
  fireteams: { operatives: { abilities: { title: string; description: string }[] }[] }[]
  equipments: { eqname: string; eqcategory: string; eqdescription: string }[]
}

const ENTITIES: Record<string, string> = {
  '&nbsp;': ' ',
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#39;': "'",
}

const plain = (html: string): string =>
  html
    .replace(/<li>|<br\s*\/?>|<\/p>|<\/tr>|<\/h\d>/g, '\n')
    .replace(/<[^>]+>/g, ' ')
    .replace(/&[#\w]+;/g, (entity) => ENTITIES[entity] ?? ' ')
    .replace(/[ \t]+/g, ' ')
    .replace(/\s*\n\s*/g, '\n')
    .trim()

const NAMED_OTHERWISE = new Map([
  ['ratlings', 'ratling'],
  ['tempestus-aquilon', 'tempestus-aquilons'],
  ['warp-coven', 'warpcoven'],
])

/** What every catalogue repeats. */
const REPEATED = /^Universal Equipment$/

export function printedRules(dir: string): Map<string, Printed[]> {
  const catalogues = readCatalogues(join(dir, 'teams'))
  const teams = new Map<string, Printed[]>()
  for (const root of catalogues.files.values()) {
    const found = new Map<string, Printed>()
    const seen = new Set<string>()
    const add = (kind: string, name: string, text: string) => {
      const clean = cleanName(name)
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
  const lists = JSON.parse(readFileSync(join(dir, 'rules-2025-01.json'), 'utf8')) as {
    killteams: ListedTeam[]
  }[]
  for (const team of lists.flatMap(({ killteams }) => killteams)) {
    const id = slug(team.killteamname)
    const printed = teams.get(NAMED_OTHERWISE.get(id) ?? id)
    if (!printed) continue
    // The rules of a whole team stand there among the abilities of each operative.
    const known = new Set(printed.map(({ name }) => name.toLowerCase()))
    for (const { title, description } of team.fireteams.flatMap(({ operatives }) =>
      operatives.flatMap((op) => op.abilities),
    )) {
      const name = cleanName(title)
      if (known.has(name.toLowerCase())) continue
      known.add(name.toLowerCase())
      printed.push({ kind: 'team rule', name, text: plain(description) })
    }
    for (const [kind, name] of [
      ['strat', 'strategy ploy'],
      ['tac', 'firefight ploy'],
    ] as const)
      for (const ploy of team.ploys[kind] ?? [])
        printed.push({ kind: name, name: cleanName(ploy.ployname), text: plain(ploy.description) })
    for (const { eqcategory, eqname, eqdescription } of team.equipments)
      if (!/universal/i.test(eqcategory) && !known.has(eqname.toLowerCase()))
        printed.push({ kind: eqcategory, name: eqname, text: plain(eqdescription) })
  }
  return teams
}
