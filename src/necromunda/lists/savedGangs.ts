import { GAME_RESULTS } from '@/basics/gameResult'
import {
  asRecord,
  asText,
  finiteNumber,
  isListOf,
  isMapOf,
  isNumber,
  isRecord,
  isText,
  isTexts,
  optional,
  rowOf,
  type UnknownRecord,
  validEntries,
} from '@/basics/readers'
import {
  type FieldRule,
  type FieldRulesOf,
  isIdIn,
  isOneOf,
  optionalField,
  repairedEntries,
  repairedRecord,
  repairedTimestamps,
  requiredField,
  withChangedFields,
} from '@/basics/repaired'
import { tr } from '@/i18n/tr'
import type { SkirmishGameStoreConfig } from '@/lists/skirmishGameStore'
import { FIGHTER_ROLES, FIGHTER_STATES } from '../data/fighters'
import { BLANK_PROFILE } from '../data/profile'
import { migratedSkill } from '../data/skills'
import { BATTLE_STATUSES } from '../data/statuses'
import {
  type BattleTactic,
  type D66,
  NECRO_BATTLE_STEPS,
  type NecroAdvance,
  type NecroAftermath,
  type NecroBattle,
  type NecroCrewEntry,
  type NecroFighter,
  type NecroGang,
  type NecroGangEvent,
  type NecroInjury,
  type NecroTactic,
  type NecroWeapon,
  type RoundEnd,
} from './records'

// Validates gangs and battles from the device, the account and codes.

const isFlag = (value: unknown) => typeof value === 'boolean'
const areFlags = isListOf(isFlag)
const numberOr = (otherwise: number): FieldRule => requiredField(isNumber, otherwise)
const text = requiredField(isText, '')

const FIGHTER: FieldRulesOf<
  NecroFighter,
  'id' | 'profile' | 'weapons' | 'wargear' | 'skills' | 'advances' | 'injuries'
> = {
  name: text,
  type: text,
  role: requiredField(isIdIn(FIGHTER_ROLES), 'ganger'),
  cost: numberOr(0),
  xp: numberOr(0),
  startXp: optionalField(isNumber),
  state: requiredField(isIdIn(FIGHTER_STATES), 'ready'),
  notes: optionalField(isText),
  createdAt: text,
}

const WEAPON: FieldRulesOf<NecroWeapon, 'id'> = {
  name: text,
  melee: requiredField(isFlag, false),
  short: optionalField(isText),
  long: optionalField(isText),
  s: optionalField(isText),
  ap: optionalField(isText),
  l: optionalField(isText),
  ammo: optionalField(isText),
  traits: optionalField(isText),
}

const ADVANCE: FieldRulesOf<NecroAdvance, 'id'> = {
  at: text,
  line: text,
  roll: optionalField(isNumber),
  stat: optionalField(isOneOf(...Object.keys(BLANK_PROFILE))),
  skill: optionalField(isText),
}

const INJURY: FieldRulesOf<NecroInjury, 'id'> = {
  at: text,
  band: text,
  d66: optionalField(isNumber),
  note: optionalField(isText),
  was: optionalField(isIdIn(FIGHTER_STATES)),
  back: optionalField(isText),
  healed: optionalField(isFlag),
}
const TACTIC: FieldRulesOf<NecroTactic, 'id'> = { name: text, note: optionalField(isText) }

const EVENT: FieldRulesOf<NecroGangEvent, 'id'> = {
  at: text,
  kind: requiredField(isText, 'credits'),
  text,
  result: optionalField(isOneOf(...GAME_RESULTS)),
  credits: optionalField(isNumber),
  reputation: optionalField(isNumber),
}

const listOf = (value: unknown, rules: Record<string, FieldRule>) =>
  repairedEntries(value, 'id', (entry) => repairedRecord(entry, rules))

const isCount = (value: unknown): value is number => isNumber(value)
const isProfile = isMapOf(isCount)

function soundProfile(value: unknown): UnknownRecord {
  const profile = asRecord(value)
  if (isProfile(profile) && Object.keys(BLANK_PROFILE).every((key) => Object.hasOwn(profile, key)))
    return profile
  return Object.fromEntries(
    Object.entries(BLANK_PROFILE).map(([key, blank]) => [key, finiteNumber(profile?.[key], blank)]),
  )
}

function readSkills(value: unknown): string[] {
  const skills = validEntries<string>(value, isText)
  const present = skills.map(migratedSkill)
  return present.every((id, at) => id === skills[at]) ? skills : [...new Set(present)]
}

function readAdvance(record: UnknownRecord): UnknownRecord {
  const advance = repairedRecord(record, ADVANCE)
  const skill = asText(advance.skill)
  return skill ? withChangedFields(advance, { skill: migratedSkill(skill) }) : advance
}

const readFighter = (record: UnknownRecord): UnknownRecord =>
  withChangedFields(repairedRecord(record, FIGHTER), {
    profile: soundProfile(record.profile),
    weapons: listOf(record.weapons, WEAPON),
    wargear: validEntries(record.wargear, isText),
    skills: readSkills(record.skills),
    advances: repairedEntries(record.advances, 'id', readAdvance),
    injuries: listOf(record.injuries, INJURY),
  })

const GANG: FieldRulesOf<
  NecroGang,
  'id' | 'factionId' | 'fighters' | 'stash' | 'territories' | 'log' | 'tactics' | 'createdAt' | 'updatedAt'
> = {
  name: text,
  credits: numberOr(0),
  reputation: numberOr(0),
  cycle: numberOr(1),
  notes: optionalField(isText),
  returnedAt: optionalField(isText),
}

export function readGang(value: unknown): NecroGang | undefined {
  const record = asRecord(value)
  if (!record || !asText(record.id) || !isText(record.factionId) || !Array.isArray(record.fighters)) return
  const gang = withChangedFields(repairedRecord(record, GANG), {
    fighters: repairedEntries(record.fighters, 'id', readFighter),
    stash: validEntries(record.stash, isText),
    territories: validEntries(record.territories, isText),
    log: listOf(record.log, EVENT),
    ...(record.tactics !== undefined && { tactics: listOf(record.tactics, TACTIC) }),
    ...repairedTimestamps(record),
  })
  return gang as unknown as NecroGang
}

const CREW: FieldRulesOf<NecroCrewEntry, 'fighterId'> = {
  status: requiredField(isIdIn(BATTLE_STATUSES), 'active'),
  wounds: numberOr(0),
  activated: requiredField(isFlag, false),
  began: optionalField(isIdIn(BATTLE_STATUSES)),
  recovered: optionalField(isFlag),
  conditions: requiredField(isTexts, []),
  out: requiredField(isTexts, []),
  jammed: requiredField(isTexts, []),
  fled: optionalField(isFlag),
  ooaRound: optionalField(isNumber),
}

const isBattleTactic = rowOf<BattleTactic>({
  name: isText,
  note: optional(isText),
  played: optional(isNumber),
})

const isD66 = (value: unknown): value is D66 =>
  rowOf<D66>({ tens: optional(isNumber), units: optional(isNumber) })(value)

const BATTLE: FieldRulesOf<NecroBattle, 'id' | 'gangId' | 'crew' | 'log' | 'tactics'> = {
  tracking: optionalField(isOneOf('manual')),
  step: optionalField(isOneOf(...NECRO_BATTLE_STEPS)),
  priority: optionalField(isOneOf('us', 'them')),
  turn: optionalField(isOneOf('us', 'them')),
  activeId: optionalField(isText),
  opponent: text,
  scenario: optionalField(isText),
  round: numberOr(1),
  startedAt: text,
  first: optionalField(isTexts),
  theirCrew: optionalField(isNumber),
  theirActivations: optionalField(isNumber),
  acted: optionalField(isTexts),
  theirFallen: optionalField(areFlags),
  lastRound: optionalField(
    rowOf<RoundEnd>({
      activated: isTexts,
      priority: optional(isOneOf('us', 'them')),
      theirActivations: optional(isNumber),
      acted: optional(isTexts),
      theirFallen: optional(areFlags),
      seen: optional(isTexts),
    }),
  ),
  activeStart: optionalField(isRecord),
  seen: optionalField(isTexts),
  after: optionalField(
    rowOf<NecroAftermath>({
      result: optional(isOneOf(...GAME_RESULTS)),
      credits: optional(isNumber),
      reputation: optional(isNumber),
      xp: optional(isMapOf(isCount)),
      dice: optional(isMapOf(isD66)),
    }),
  ),
}

export function readBattle(value: unknown): NecroBattle | undefined {
  const record = asRecord(value)
  if (!record || !asText(record.id) || !asText(record.gangId) || !Array.isArray(record.crew)) return
  const battle = withChangedFields(repairedRecord(record, BATTLE), {
    crew: repairedEntries(record.crew, 'fighterId', (entry) => repairedRecord(entry, CREW)),
    log: validEntries(record.log, isRecord),
    ...(record.tactics !== undefined && {
      tactics: validEntries(record.tactics, isBattleTactic),
    }),
  })
  return battle as unknown as NecroBattle
}

/** If two devices have changed the same gang, both versions are kept: each may have spent the same credits. */
export const GANG_STORE_CONFIG: SkirmishGameStoreConfig<NecroGang, NecroBattle> = {
  system: 'necromunda',
  items: 'gangs',
  read: readGang,
  setApart: (gang, id) => ({ ...gang, id, name: tr('{name} (other version)', { name: gang.name }) }),
  readBattle,
  playedWith: (battle) => battle.gangId,
  playedOnWith: (battle, gangId) => ({ ...battle, gangId }),
}
