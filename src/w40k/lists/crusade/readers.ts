import { asRecord, isNumber, isText, isTexts, type UnknownRecord, within } from '@/basics/readers'
import {
  type FieldRule,
  type FieldRulesOf,
  isIdIn,
  isOneOf,
  LONG_AGO,
  optionalField,
  repairedEntries,
  repairedRecord,
  requiredField,
  withChangedFields,
} from '@/basics/repaired'
import { RELIC_TIERS } from '@/w40k/data/crusadeTables'
import { cleanEffect } from '../stats/customEffect'
import { RP_CAP } from './cards'
import {
  type BattleHonour,
  type BattleScar,
  type CrusadeCard,
  type CrusadeForce,
  type CrusadeLogEntry,
  HONOUR_KINDS,
} from './records'

// Validates the Crusade records of lists from this device, the cloud and other phones.

const isCount = (value: unknown): boolean => Number.isSafeInteger(value) && (value as number) >= 0
const count = requiredField(isCount, 0)
const text = requiredField(isText, '')
const isName = (value: unknown): boolean => isText(value) && (value as string).trim() !== ''
const isFlag = (value: unknown): boolean => value === true

const SCAR: FieldRulesOf<BattleScar, 'id' | 'name' | 'effect'> = { at: text, text: optionalField(isText) }

const HONOUR: FieldRulesOf<BattleHonour, 'id' | 'name' | 'effect'> = {
  ...SCAR,
  kind: requiredField(isOneOf(...HONOUR_KINDS), 'custom'),
  points: requiredField(isNumber, 1),
  table: optionalField(isText),
  weapon: optionalField(isText),
  mods: optionalField(isTexts),
  tier: optionalField(isIdIn(RELIC_TIERS)),
}

/** Cleans up an effect; returns the same record if nothing changes. */
function repairedEffect(value: unknown): unknown {
  const clean = cleanEffect(asRecord(value))
  return JSON.stringify(clean) === JSON.stringify(value) ? value : clean
}

const takenOf = (value: unknown, rules: Record<string, FieldRule>): UnknownRecord[] =>
  repairedEntries(value, 'id', (entry) =>
    isName(entry.name)
      ? withChangedFields(repairedRecord(entry, rules), { effect: repairedEffect(entry.effect) })
      : undefined,
  )

const CARD: FieldRulesOf<CrusadeCard, 'honours' | 'scars'> = {
  xp: count,
  battles: count,
  survived: count,
  destroyed: count,
  honoursDue: count,
  addedAt: text,
  legendaryVeterans: optionalField(isFlag),
}

/** Repairs a unit's card; returns the same record if it is undamaged. */
export function repairedCrusadeCard(value: unknown): CrusadeCard | undefined {
  const card = asRecord(value)
  if (!card) return undefined
  const sound = withChangedFields(repairedRecord(card, CARD), {
    honours: takenOf(card.honours, HONOUR),
    scars: takenOf(card.scars, SCAR),
  })
  return sound as unknown as CrusadeCard
}

const ENTRY: FieldRulesOf<CrusadeLogEntry, 'id'> = {
  at: text,
  kind: text,
  rp: optionalField(isNumber),
  req: optionalField(isText),
  uid: optionalField(isText),
  unitName: optionalField(isText),
  name: optionalField(isText),
  battleId: optionalField(isText),
  result: optionalField(isText),
  text: optionalField(isText),
}

const FORCE: FieldRulesOf<CrusadeForce, 'log' | 'rp'> = {
  v: requiredField(isNumber, 1),
  battles: count,
  wins: count,
  draws: count,
  losses: count,
  startedAt: requiredField(isText, LONG_AGO),
  notes: optionalField(isText),
  campaign: optionalField(isText),
  armyRosterId: optionalField(isText),
  mustered: optionalField(isTexts),
}

/** Repairs a force; returns the same record if it is undamaged. */
export function repairedCrusadeForce(value: unknown): CrusadeForce | undefined {
  const force = asRecord(value)
  if (!force) return undefined
  const log = repairedEntries(force.log, 'id', (entry) => repairedRecord(entry, ENTRY))
  const rp = within(force.rp, 0, RP_CAP)
  return withChangedFields(repairedRecord(force, FORCE), { log, rp }) as unknown as CrusadeForce
}
