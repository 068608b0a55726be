// Reads the original wordings of the rules, and where each is used. Only for checks, never shipped.
import fs from 'node:fs'
import path from 'node:path'
import { wordingHash } from './source/factions'
import { CORE_RULES_PATTERN } from './source/names'
import { foldName, type RulesTexts, type TextKind, textFolders } from './texts'

export interface TextPlace {
  faction: string
  kind: TextKind | 'stratagem'
  owner: string
  name: string
}

export interface SourceText {
  wording: string
  places: TextPlace[]
}

/** Rules whose texts belong to the abilities of datasheets, not to the army rules. */
const SHEET_RULES =
  /^(?:Hover|Titanic Walker|Super-Heavy Walker|Kill Team|Supreme Commander|Grot Crew|Curse of the Wulfen|Assigned Agents|Independent Power)$/i

const plain = (wording: string) =>
  wording
    .replace(/\^\^|\*\*/g, '')
    .replace(/\\n/g, '\n')
    .replace(/[\u2010\u2011]/g, '-')
    .replace(/[\u2018\u2019]/g, "'")
    .replace(/\s+/g, ' ')
    .trim()

interface FactsFile {
  id: string
  units: { name: string; abilities: { name: string }[]; wordings: Record<string, string> }[]
  detachments: { name: string; rules?: { name: string }[]; wordings: Record<string, string> }[]
}

const FACTS = path.join(import.meta.dirname, 'facts')
const readFacts = () =>
  fs
    .readdirSync(FACTS)
    .filter((file) => file.endsWith('.json'))
    .map(
      (file): FactsFile => ({
        ...(JSON.parse(fs.readFileSync(path.join(FACTS, file), 'utf8')) as FactsFile),
        id: file.replace('.json', ''),
      }),
    )

/** Wordings that only differ in punctuation count as one rule. */
const withoutPunctuation = (wording: string) =>
  wording
    .toLowerCase()
    .replace(/[^a-z0-9"+]+/g, ' ')
    .trim()

/**
 * Reads the original wordings of the rules from the sources, and finds the datasheets, detachments and armies that use
 * each.
 */
export function readSourceTexts(dir: string): SourceText[] {
  const alike = new Map<string, SourceText>()
  const byMark = new Map<string, SourceText>()
  const rules = new Map<string, { name: string; factions: string[]; text: SourceText }>()
  for (const file of fs.readdirSync(path.join(dir, 'texts'))) {
    for (const row of fs
      .readFileSync(path.join(dir, 'texts', file), 'utf8')
      .split('\n')
      .slice(1)) {
      const [key, kind, name, , wording] = row.split('\t')
      if (!key || !name || !wording || wording.startsWith('Refer to ')) continue
      const same = withoutPunctuation(plain(wording))
      const text = alike.get(same) ?? { wording: plain(wording), places: [] }
      alike.set(same, text)
      byMark.set(wordingHash(wording), text)
      if (kind !== 'rule' || CORE_RULES_PATTERN.test(name)) continue
      const rule = rules.get(key) ?? { name, factions: [], text }
      rules.set(key, { ...rule, factions: [...rule.factions, file.replace('.tsv', '')] })
    }
  }
  const facts = readFacts()
  const put = (text: SourceText | undefined, place: TextPlace) => text?.places.push(place)
  for (const { id: faction, units, detachments } of facts) {
    for (const { name: owner, wordings } of units) {
      for (const [name, mark] of Object.entries(wordings)) {
        // Abilities such as "Feel No Pain 5+" need no text.
        if (/\d/.test(name) && CORE_RULES_PATTERN.test(name)) continue
        put(byMark.get(mark), { faction, kind: 'ability', owner, name })
      }
    }
    for (const { name: owner, rules: own = [], wordings } of detachments) {
      for (const [name, mark] of Object.entries(wordings)) {
        const kind = own.some((rule) => rule.name === name) ? 'detachment' : 'enhancement'
        put(byMark.get(mark), { faction, kind, owner, name })
      }
    }
  }
  for (const { name, factions, text } of rules.values()) {
    for (const { id: faction, units } of facts.filter((each) => factions.includes(each.id))) {
      if (!SHEET_RULES.test(name)) {
        if (!text.places.length || text.places[0]!.kind === 'army')
          put(text, { faction, kind: 'army', owner: '', name })
        continue
      }
      for (const unit of units) {
        const has = unit.abilities.some((ability) => foldName(ability.name) === foldName(name))
        if (has && !unit.wordings[name]) put(text, { faction, kind: 'ability', owner: unit.name, name })
      }
    }
  }
  return [...alike.values(), ...stratagems(dir, facts)].filter((text) => text.places.length)
}

const STRATAGEM_FACTIONS: Record<string, string[]> = {
  AC: ['adeptus-custodes'],
  AE: ['aeldari'],
  AM: ['astra-militarum'],
  AS: ['adepta-sororitas'],
  AdM: ['adeptus-mechanicus'],
  AoI: ['imperial-agents'],
  CD: ['chaos-daemons'],
  CSM: ['chaos-space-marines'],
  DG: ['death-guard'],
  DRU: ['drukhari'],
  EC: ['emperors-children'],
  GC: ['genestealer-cults'],
  GK: ['grey-knights'],
  LoV: ['leagues-of-votann'],
  NEC: ['necrons'],
  ORK: ['orks'],
  QI: ['imperial-knights'],
  QT: ['chaos-knights'],
  SM: ['space-marines', 'black-templars', 'blood-angels', 'dark-angels', 'deathwatch', 'space-wolves'],
  TAU: ['tau-empire'],
  TS: ['thousand-sons'],
  TYR: ['tyranids'],
  WE: ['world-eaters'],
}

/** Stratagems of the detachments that the data still has. */
function stratagems(dir: string, facts: FactsFile[]): SourceText[] {
  const offered = new Map<string, string>()
  for (const faction of facts) {
    for (const { name } of faction.detachments) offered.set(`${faction.id}|${foldName(name)}`, name)
  }
  const found: SourceText[] = []
  const rows = fs
    .readFileSync(path.join(dir, '10e-tables', 'Stratagems.tsv'), 'utf8')
    .split('\n')
    .slice(1)
  for (const row of rows) {
    const [code, name, , type, cost, turn, , detachment, , description] = row.split('\t')
    if (!name || !detachment || !description) continue
    const places = (STRATAGEM_FACTIONS[code!] ?? []).flatMap((faction): TextPlace[] => {
      const owner = offered.get(`${faction}|${foldName(detachment)}`)
      return owner ? [{ faction, kind: 'stratagem', owner, name }] : []
    })
    const label = type?.split(' – ').at(-1)?.replace(' Stratagem', '')
    const wording = `[${cost}CP | ${label} | ${turn}] ${plain(description)}`
    if (places.length) found.push({ wording, places })
  }
  return found
}

const SHARED = /^(?:all|astartes|chaos)\//

const FILE_OF = {
  ability: 'abilities',
  army: 'army',
  detachment: 'detachments',
  enhancement: 'enhancements',
  stratagem: 'stratagems',
}

/** The file to which the text of a source belongs: in the narrowest folder that all its factions use. */
export function fileFor(source: SourceText): string {
  const factions = [...new Set(source.places.map((place) => place.faction))]
  const folder = textFolders(factions[0]!).find((each) =>
    factions.every((faction) => textFolders(faction).includes(each)),
  )
  return `${folder}/${FILE_OF[source.places[0]!.kind]}.txt`
}

/**
 * A rules text that we need in our own words: its wording in the sources, and the file and heading where ours belongs.
 */
export interface WantedText {
  file: string
  names: string[]
  /** The datasheets or detachments with this text. Empty if the text can be found by its name alone. */
  owners: string[]
  wording: string
  places: TextPlace[]
}

/** Whether a text is just a Leader's list of units, which the build writes. Only rules beyond the list need a text. */
const isLeaderList = (source: SourceText) =>
  source.places[0]?.name === 'Leader' && !/\b(?:even if|You must|cannot)\b/.test(source.wording)

export function wantedTexts(sources: SourceText[]): WantedText[] {
  const perKind = sources
    .filter((source) => !isLeaderList(source))
    .flatMap(({ wording, places }) =>
      [...new Set(places.map((place) => place.kind))].map((kind) => ({
        wording,
        places: places.filter((place) => place.kind === kind),
      })),
    )
  const rivals = new Map<string, Set<SourceText>>()
  const keysOf = (source: SourceText) =>
    source.places.flatMap((place) => [
      `${place.faction}|${place.kind}|${foldName(place.name)}`,
      `${fileFor(source)}|${foldName(place.name)}`,
      // Compare names in a shared file with the rules of every faction.
      ...(SHARED.test(fileFor(source)) ? [`${place.kind}|${foldName(place.name)}`] : []),
    ])
  for (const source of perKind) {
    for (const place of source.places) {
      const key = `${place.kind}|${foldName(place.name)}`
      rivals.set(key, (rivals.get(key) ?? new Set()).add(source))
    }
    for (const key of keysOf(source)) rivals.set(key, (rivals.get(key) ?? new Set()).add(source))
  }
  return perKind.map((source) => {
    const names = new Map(source.places.map((place) => [foldName(place.name), place.name]))
    const contested = keysOf(source).some((key) => rivals.get(key)!.size > 1)
    const holders = [...new Set(source.places.map((place) => place.owner))].filter(Boolean)
    const owned = contested || (source.places[0]!.kind !== 'ability' && holders.length > 1)
    const owners = owned || source.places[0]!.kind === 'stratagem' ? holders : []
    return { ...source, file: fileFor(source), names: [...names.values()], owners }
  })
}

export const hasText = (texts: RulesTexts, place: TextPlace) => {
  const entry = texts.entryFor(place)
  return Boolean(entry?.text || entry?.json?.omit)
}
