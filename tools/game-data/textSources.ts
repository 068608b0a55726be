/** The source wordings, and every place of the data where one of them stands. Read by the checks, never shipped. */
import fs from 'node:fs'
import path from 'node:path'
import { foldName, type TextKind, type Texts, textFolders } from './texts'

export interface Place {
  faction: string
  kind: TextKind | 'stratagem'
  owner: string
  name: string
}

export interface SourceText {
  wording: string
  places: Place[]
}

/** Rules that every player knows by their name: their text stays empty. */
export const CORE_RULES =
  /^(?:Leader|Support|Feel No Pain.*|Deadly Demise.*|Deep Strike|Lone Operative.*|Fights First|Infiltrators|Scouts.*|Firing Deck.*|Stealth|Devastating Wounds|Sustained Hits|Ignores Cover|Lethal Hits|Assault|Blast|Lance|Twin-linked|Anti|Precision|Hazardous|Heavy|Torrent|Rapid Fire|Melta)$/i

/** Rules of the catalogues that stand on datasheets without being the army's: they are written as abilities. */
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
  units: { name: string; abilities?: { name: string; description: string }[]; composition?: unknown }[]
  detachments: {
    name: string
    rules?: { name: string; description: string }[]
    enhancements?: { name: string; text: string }[]
    upgrades?: { name: string; text: string }[]
  }[]
}

export function readSources(dir: string): SourceText[] {
  const wordings = new Map<string, SourceText>()
  const alike = new Map<string, SourceText>()
  const rules: { key: string; place: Place }[] = []
  for (const file of fs.readdirSync(path.join(dir, 'texts'))) {
    const faction = file.replace('.tsv', '')
    for (const row of fs
      .readFileSync(path.join(dir, 'texts', file), 'utf8')
      .split('\n')
      .slice(1)) {
      const [key, kind, name, , wording] = row.split('\t')
      if (!key || !name || !wording || wording.startsWith('Refer to ')) continue
      if (!wordings.has(key)) {
        // Wordings that differ in signs alone are one rule.
        const same = plain(wording)
          .toLowerCase()
          .replace(/[^a-z0-9"+]+/g, ' ')
          .trim()
        if (!alike.has(same)) alike.set(same, { wording: plain(wording), places: [] })
        wordings.set(key, alike.get(same)!)
      }
      if (kind === 'rule' && !CORE_RULES.test(name)) {
        const kind = SHEET_RULES.test(name) ? 'ability' : 'army'
        rules.push({ key, place: { faction, kind, owner: '', name } })
      }
    }
  }
  for (const file of fs.readdirSync(path.join(dir, 'facts'))) {
    const faction = file.replace('.json', '')
    const facts = JSON.parse(fs.readFileSync(path.join(dir, 'facts', file), 'utf8')) as FactsFile
    const add = (kind: TextKind, owner: string, name: string, text: unknown) => {
      const key = typeof text === 'string' ? /^\{([0-9a-f]{12})\}$/.exec(text)?.[1] : undefined
      const places = key ? wordings.get(key)?.places : undefined
      const same = (place: Place) => place.faction === faction && place.owner === owner && place.name === name
      if (!places) return false
      if (!places.some(same)) places.push({ faction, kind, owner, name })
      return true
    }
    const walk = (owner: string, node: unknown) => {
      if (!node || typeof node !== 'object') return
      for (const value of Object.values(node)) {
        if (!add('ability', owner, (node as { name?: string }).name ?? '', value)) walk(owner, value)
      }
    }
    for (const unit of facts.units) {
      for (const ability of unit.abilities ?? []) add('ability', unit.name, ability.name, ability.description)
      walk(unit.name, unit.composition)
    }
    for (const detachment of facts.detachments) {
      for (const rule of detachment.rules ?? []) {
        if (!CORE_RULES.test(rule.name)) add('detachment', detachment.name, rule.name, rule.description)
      }
      for (const card of [...(detachment.enhancements ?? []), ...(detachment.upgrades ?? [])]) {
        add('enhancement', detachment.name, card.name, card.text)
      }
    }
  }
  for (const { key, place } of rules) {
    const places = wordings.get(key)!.places
    if (places.every((other) => other.kind === place.kind)) places.push(place)
  }
  const found = [...alike.values()].filter((source) => source.places.length)
  return [...found, ...stratagems(dir)]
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
function stratagems(dir: string): SourceText[] {
  const offered = new Map<string, string>()
  for (const file of fs.readdirSync(path.join(dir, 'facts'))) {
    const faction = file.replace('.json', '')
    const facts = JSON.parse(fs.readFileSync(path.join(dir, 'facts', file), 'utf8')) as FactsFile
    for (const detachment of facts.detachments) {
      offered.set(`${faction}|${foldName(detachment.name)}`, detachment.name)
    }
  }
  const found: SourceText[] = []
  const rows = fs
    .readFileSync(path.join(dir, '10e-tables', 'Stratagems.tsv'), 'utf8')
    .split('\n')
    .slice(1)
  for (const row of rows) {
    const [code, name, , type, cost, turn, , detachment, , description] = row.split('\t')
    if (!name || !detachment || !description) continue
    const places = (STRATAGEM_FACTIONS[code!] ?? []).flatMap((faction): Place[] => {
      const owner = offered.get(`${faction}|${foldName(detachment)}`)
      return owner ? [{ faction, kind: 'stratagem', owner, name }] : []
    })
    const label = type?.split(' – ').at(-1)?.replace(' Stratagem', '')
    const wording = `[${cost}CP | ${label} | ${turn}] ${plain(description)}`
    if (places.length) found.push({ wording, places })
  }
  return found
}

const FILE_OF = {
  ability: 'abilities',
  army: 'army',
  detachment: 'detachments',
  enhancement: 'enhancements',
  stratagem: 'stratagems',
}

/** The file in which a source's text belongs: the narrowest folder that all its factions read. */
export function fileFor(source: SourceText): string {
  const factions = [...new Set(source.places.map((place) => place.faction))]
  const folder = textFolders(factions[0]!).find((each) =>
    factions.every((faction) => textFolders(faction).includes(each)),
  )
  return `${folder}/${FILE_OF[source.places[0]!.kind]}.txt`
}

/** One text to write: a source wording of one kind, with the heading under which the reader will find it. */
export interface Wanted {
  file: string
  names: string[]
  /** Set when another text of the same name stands in the way. */
  owners: string[]
  wording: string
  places: Place[]
}

/** A Leader's list of units is written by the build; only what stands beyond the list needs a text. */
const isLeaderList = (source: SourceText) =>
  source.places[0]?.name === 'Leader' && !/\b(?:even if|You must|cannot)\b/.test(source.wording)

export function wantedTexts(sources: SourceText[]): Wanted[] {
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
    ])
  for (const source of perKind) {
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

export const hasText = (texts: Texts, place: Place) => {
  const entry = texts.entryFor(place)
  return Boolean(entry?.text || entry?.json?.omit)
}
