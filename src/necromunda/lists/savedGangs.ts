import {
  asRecord,
  asText,
  type Fields,
  finite,
  isMapOf,
  isNumber,
  isRecord,
  isText,
  isTexts,
  keepOnly,
  optional,
  rowOf,
} from '@/basics/readers'
import { entriesOf, type FieldRule, having, may, must, oneOf, repaired, timesOf } from '@/basics/repaired'
import { tr } from '@/i18n/tr'
import type { ShelfForm } from '@/lists/systemShelf'
import { FIGHTER_ROLES, FIGHTER_STATES } from '../data/fighters'
import { BLANK_PROFILE } from '../data/profile'
import { BATTLE_STATUSES } from '../data/statuses'
import type { NecroBattle, NecroGang } from './records'

/** The one door for gangs and battles from the device, the account and codes. */

const isFlag = (value: unknown) => typeof value === 'boolean'
const whole = (otherwise: number): FieldRule => must(isNumber, otherwise)
const text = must(isText, '')

const idsOf = (rows: readonly { id: string }[]) => rows.map(({ id }) => id)

const FIGHTER: Record<string, FieldRule> = {
  name: text,
  type: text,
  role: must(oneOf(...idsOf(FIGHTER_ROLES)), 'ganger'),
  cost: whole(0),
  xp: whole(0),
  startXp: may(isNumber),
  state: must(oneOf(...idsOf(FIGHTER_STATES)), 'ready'),
  notes: may(isText),
  createdAt: text,
}

const WEAPON: Record<string, FieldRule> = {
  name: text,
  melee: must(isFlag, false),
  ...Object.fromEntries(
    ['short', 'long', 's', 'ap', 'l', 'ammo', 'traits'].map((name) => [name, may(isText)]),
  ),
}

const ADVANCE: Record<string, FieldRule> = {
  at: text,
  line: text,
  roll: may(isNumber),
  stat: may(oneOf(...Object.keys(BLANK_PROFILE))),
  skill: may(isText),
}

const INJURY: Record<string, FieldRule> = { at: text, band: text, d66: may(isNumber), note: may(isText) }
const TACTIC: Record<string, FieldRule> = { name: text, note: may(isText) }

const EVENT: Record<string, FieldRule> = {
  at: text,
  kind: must(isText, 'credits'),
  text,
  result: may(oneOf('win', 'draw', 'loss')),
  credits: may(isNumber),
  reputation: may(isNumber),
}

const listOf = (value: unknown, rules: Record<string, FieldRule>) =>
  entriesOf(value, 'id', (entry) => repaired(entry, rules))

const isProfile = isMapOf((value): value is number => isNumber(value))

function soundProfile(value: unknown): Fields {
  const profile = asRecord(value)
  if (isProfile(profile) && Object.keys(BLANK_PROFILE).every((key) => Object.hasOwn(profile, key)))
    return profile
  return Object.fromEntries(
    Object.entries(BLANK_PROFILE).map(([key, blank]) => [key, finite(profile?.[key], blank)]),
  )
}

const readFighter = (record: Fields): Fields =>
  having(repaired(record, FIGHTER), {
    profile: soundProfile(record.profile),
    weapons: listOf(record.weapons, WEAPON),
    wargear: keepOnly(record.wargear, isText),
    skills: keepOnly(record.skills, isText),
    advances: listOf(record.advances, ADVANCE),
    injuries: listOf(record.injuries, INJURY),
  })

const GANG: Record<string, FieldRule> = {
  name: text,
  credits: whole(0),
  reputation: whole(0),
  cycle: whole(1),
  notes: may(isText),
}

export function readGang(value: unknown): NecroGang | undefined {
  const record = asRecord(value)
  if (!record || !asText(record.id) || !isText(record.factionId) || !Array.isArray(record.fighters)) return
  const gang = having(repaired(record, GANG), {
    fighters: entriesOf(record.fighters, 'id', readFighter),
    stash: keepOnly(record.stash, isText),
    territories: keepOnly(record.territories, isText),
    log: listOf(record.log, EVENT),
    ...(record.tactics !== undefined && { tactics: listOf(record.tactics, TACTIC) }),
    ...timesOf(record),
  })
  return gang as unknown as NecroGang
}

const CREW: Record<string, FieldRule> = {
  status: must(oneOf(...idsOf(BATTLE_STATUSES)), 'active'),
  wounds: whole(0),
  activated: must(isFlag, false),
  conditions: must(isTexts, []),
  out: must(isTexts, []),
  jammed: must(isTexts, []),
  fled: may(isFlag),
  ooaRound: may(isNumber),
}

const isBattleTactic = rowOf({ name: isText, note: optional(isText), played: optional(isNumber) })

const BATTLE: Record<string, FieldRule> = {
  opponent: text,
  scenario: may(isText),
  round: whole(1),
  startedAt: text,
  theirCrew: may(isNumber),
  theirActivations: may(isNumber),
  activeStart: may(isRecord),
  seen: may(isTexts),
}

export function readBattle(value: unknown): NecroBattle | undefined {
  const record = asRecord(value)
  if (!record || !asText(record.id) || !asText(record.gangId) || !Array.isArray(record.crew)) return
  const battle = having(repaired(record, BATTLE), {
    crew: entriesOf(record.crew, 'fighterId', (entry) => repaired(entry, CREW)),
    log: keepOnly(record.log, isRecord),
    ...(record.tactics !== undefined && {
      tactics: keepOnly(record.tactics, isBattleTactic),
    }),
  })
  return battle as unknown as NecroBattle
}

/** Money spent on two devices can't be added up: of two versions both stay. */
export const GANGS: ShelfForm<NecroGang, NecroBattle> = {
  system: 'necromunda',
  items: 'gangs',
  read: readGang,
  setApart: (gang, id) => ({ ...gang, id, name: tr('{name} (from another device)', { name: gang.name }) }),
  readBattle,
  playedWith: (battle) => battle.gangId,
}
