import { packCode, unpackCode } from '@/basics/packedCode'
import { asRecord, finiteNumber, isNumber, isText, type UnknownRecord } from '@/basics/readers'
import { cutText } from '@/i18n/cutText'
import { joinWithColon, tr } from '@/i18n/tr'
import { factionName, NECRO_FACTIONS } from '../data/factions'
import { FIGHTER_ROLES, FIGHTER_STATES, hasLeftGang, roleName } from '../data/fighters'
import { BLANK_PROFILE, NECRO_STATS, type NecroProfile } from '../data/profile'
import { skillName } from '../data/skills'
import { gangRating, NAME_MAX, nameBeginsWith } from './gang'
import type { NecroAdvance, NecroFighter, NecroGang, NecroInjury, NecroTactic, NecroWeapon } from './records'
import { readGang } from './savedGangs'

const MAGIC = 'QVNE1'

/** Codes with more fighters are refused: no real gang has so many, and reading them would only keep the phone busy. */
const MAX_FIGHTERS = 200
const MAX_ENTRIES = 500

const LINE_MAX = 200
export const TACTIC_NOTE_MAX = 240
const NOTES_MAX = 2000
const VALUE_MAX = 12
const SKILL_MAX = 80
const ID_MAX = 40

// ---- Writing ----

const withoutId = <T extends { id: string }>({ id: _, ...rest }: T) => rest

function shared({ id: _, createdAt: __, weapons, advances, injuries, ...fighter }: NecroFighter) {
  return {
    ...fighter,
    weapons: weapons.map(withoutId),
    advances: advances.map(withoutId),
    injuries: injuries.map(withoutId),
  }
}

/** The share code of a gang, without its notes, its log and all ids. */
export const encodeGang = (gang: NecroGang): string =>
  packCode(MAGIC, {
    v: 1,
    n: gang.name,
    f: gang.factionId,
    c: gang.credits,
    r: gang.reputation,
    y: gang.cycle,
    s: gang.stash,
    t: gang.territories,
    k: (gang.tactics ?? []).map(({ name, note }) => ({ name, ...(note && { note }) })),
    x: gang.fighters.map(shared),
  })

// ---- Reading ----

const textOf = (value: unknown, longest = LINE_MAX): string =>
  isText(value) ? cutText(value as string, longest) : ''

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value.slice(0, MAX_ENTRIES) : [])

const textsOf = (value: unknown): string[] =>
  listOf(value)
    .filter(isText)
    .map((entry) => textOf(entry))

const recordsOf = (value: unknown): UnknownRecord[] =>
  listOf(value)
    .map(asRecord)
    .filter((entry) => entry !== undefined)

const idIn = <Id extends string>(rows: readonly { id: Id }[], value: unknown, otherwise: Id): Id =>
  rows.find(({ id }) => id === value)?.id ?? otherwise

/** Copies those of the named fields that contain a text, cut to `longest` characters. */
function textsIn<Name extends string>(record: UnknownRecord, names: readonly Name[], longest: number) {
  const found = names.map((name) => [name, textOf(record[name], longest)] as const)
  return Object.fromEntries(found.filter(([, text]) => text)) as Partial<Record<Name, string>>
}

const numberIn = <Name extends string>(record: UnknownRecord, name: Name) =>
  (isNumber(record[name]) ? { [name]: record[name] } : {}) as Partial<Record<Name, number>>

type NewId = (prefix: string) => string

function profileOf(value: unknown): NecroProfile {
  const given = asRecord(value) ?? {}
  const own = (key: string) => (Object.hasOwn(given, key) ? given[key] : undefined)
  const entries = NECRO_STATS.map(({ key }) => [key, finiteNumber(own(key), BLANK_PROFILE[key])])
  return Object.fromEntries(entries) as NecroProfile
}

function fighterOf(entry: UnknownRecord, newId: NewId, time: string): NecroFighter {
  const weapon = (each: UnknownRecord): NecroWeapon => ({
    id: newId('w'),
    name: textOf(each.name, NAME_MAX),
    melee: Boolean(each.melee),
    ...textsIn(each, ['short', 'long', 's', 'ap', 'l', 'ammo'], VALUE_MAX),
    ...textsIn(each, ['traits'], LINE_MAX),
  })
  const advance = (each: UnknownRecord): NecroAdvance => {
    const stat = NECRO_STATS.find(({ key }) => key === each.stat)?.key
    return {
      id: newId('adv'),
      at: textOf(each.at, ID_MAX) || time,
      line: textOf(each.line),
      ...numberIn(each, 'roll'),
      ...(stat && { stat }),
      ...textsIn(each, ['skill'], SKILL_MAX),
    }
  }
  const injury = (each: UnknownRecord): NecroInjury => {
    const was = FIGHTER_STATES.find(({ id }) => id === each.was)?.id
    return {
      id: newId('inj'),
      at: textOf(each.at, ID_MAX) || time,
      band: textOf(each.band, ID_MAX),
      ...numberIn(each, 'd66'),
      ...textsIn(each, ['note'], LINE_MAX),
      ...(was && { was }),
      ...(each.healed === true && { healed: true }),
    }
  }
  return {
    id: newId('f'),
    name: textOf(entry.name, NAME_MAX),
    type: textOf(entry.type, NAME_MAX),
    role: idIn(FIGHTER_ROLES, entry.role, 'ganger'),
    cost: finiteNumber(entry.cost),
    profile: profileOf(entry.profile),
    weapons: recordsOf(entry.weapons).map(weapon),
    wargear: textsOf(entry.wargear),
    skills: textsOf(entry.skills),
    xp: finiteNumber(entry.xp),
    ...numberIn(entry, 'startXp'),
    advances: recordsOf(entry.advances).map(advance),
    injuries: recordsOf(entry.injuries).map(injury),
    state: idIn(FIGHTER_STATES, entry.state, 'ready'),
    ...textsIn(entry, ['notes'], NOTES_MAX),
    createdAt: time,
  }
}

export type DecodedGang = { error: string; gang?: undefined } | { error?: undefined; gang: NecroGang }

/** Reads a new gang from any text that contains a code. Invalid parts are left out or made harmless. */
export function decodeGang(text: string, newId: NewId, time: string): DecodedGang {
  const code = asRecord(unpackCode(MAGIC, text))
  if (code?.v !== 1 || !Array.isArray(code.x) || code.x.length > MAX_FIGHTERS) {
    return { error: tr('That is not a Necromunda gang code.') }
  }
  const tactic = ({ name, note }: UnknownRecord): NecroTactic | [] =>
    isText(name)
      ? { id: newId('tac'), name: textOf(name, NAME_MAX), ...textsIn({ note }, ['note'], TACTIC_NOTE_MAX) }
      : []
  return {
    // `readGang` also updates old entries, which codes of earlier versions may contain.
    gang: readGang({
      id: newId('gang'),
      name: textOf(code.n, NAME_MAX) || tr('Shared Gang'),
      factionId: idIn(NECRO_FACTIONS, code.f, 'other'),
      credits: finiteNumber(code.c),
      reputation: finiteNumber(code.r),
      cycle: Math.max(1, finiteNumber(code.y, 1)),
      stash: textsOf(code.s),
      territories: textsOf(code.t),
      tactics: recordsOf(code.k).flatMap(tactic),
      fighters: recordsOf(code.x).map((entry) => fighterOf(entry, newId, time)),
      log: [],
      createdAt: time,
      updatedAt: time,
    })!,
  }
}

// ---- Readable text ----

/** "House Escher · Rating 840" */
export const gangLine = ({ factionId, fighters }: NecroGang): string =>
  `${tr(factionName(factionId))} · ${tr('Rating')} ${gangRating(fighters)}`

/** "Old Hanna (Ganger)", or "Ganger 2" alone. */
export function fighterLabel({ name, type, role }: NecroFighter): string {
  const kind = type || tr(roleName(role))
  if (!name) return kind
  return nameBeginsWith(name, kind) ? name : `${name} (${kind})`
}

function fighterLine(fighter: NecroFighter): string {
  const { weapons, wargear, skills } = fighter
  const label = fighterLabel(fighter)
  const gear = [...weapons.map((weapon) => weapon.name), ...wargear].join(', ')
  const has = [gear, skills.map(skillName).join(', ')].filter(Boolean).join(' · ')
  return has ? joinWithColon(label, has) : label
}

/** The gang as readable text, with its code at the end. */
export const gangText = (gang: NecroGang): string =>
  [
    gang.name,
    gangLine(gang),
    '',
    ...gang.fighters.filter((fighter) => !hasLeftGang(fighter)).map(fighterLine),
    '',
    encodeGang(gang),
  ].join('\n')
