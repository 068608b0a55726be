import { joinWithColon, tr } from '@/i18n/tr'
import type { HH3ArmyWideRules, HH3Data, HH3DetachmentDef, HH3Unit } from '../data/records'
import { detachmentOf } from './force'
import { detachmentDef } from './pack'
import { type HH3Detachment, type HH3Roster, PARTNER_KEY_PREFIX, PRIMARY_DETACHMENT_KEY } from './records'
import {
  allModels,
  modelTypeLine,
  unitFitsRole,
  unitHasModelType,
  unitHasRule,
  unitHasSubType,
} from './unitTraits'

// Rules for the whole army that come with a primary detachment other than the usual one.

interface TermsInForce extends HH3ArmyWideRules {
  /** The name of the detachment. */
  name: string
}

export function armyWideRulesOf(
  data: HH3Data,
  force: HH3Roster,
  primary = PRIMARY_DETACHMENT_KEY,
): TermsInForce | undefined {
  const def = detachmentDef(data, detachmentOf(force, primary)?.defId ?? '')
  return def?.terms && { ...def.terms, name: def.name }
}

/** How many copies of a detachment the primary one allows. All warlord courts share one limit. */
export function maxDetachmentCopies(
  terms: HH3ArmyWideRules | undefined,
  { id, kind }: Pick<HH3DetachmentDef, 'id' | 'kind'>,
): number {
  if (!terms || kind === 'primary') return Number.POSITIVE_INFINITY
  const most = terms.beside[kind === 'warlord' ? kind : id]
  return most === undefined ? 0 : most || Number.POSITIVE_INFINITY
}

const neverMoves = (unit: HH3Unit): boolean =>
  allModels(unit).some(({ statline, vehicle }) => /^[0-]$/.test((statline ?? vehicle)?.M?.trim() ?? ''))

/** An Ordinatus can have passengers aboard its gun, without being a Transport by its type. */
const carriesInGun = (unit: HH3Unit): boolean => allModels(unit).some(({ gun }) => Number(gun?.Transport) > 0)

/** Why the army's primary detachment doesn't allow a unit. */
export function primaryDetachmentRefusal(
  terms: TermsInForce | undefined,
  unit: HH3Unit,
): (() => string) | undefined {
  if (!terms) return
  const { name } = unit
  const { name: detachmentName, never } = terms
  if (never?.includes(name)) {
    return () => joinWithColon(name, tr('never under {oathBan}', { oathBan: detachmentName }))
  }
  const what = missedTerm(terms, unit)
  return what
    ? () => tr('{name}: {detachmentName} asks for {what}', { name, detachmentName, what })
    : undefined
}

function missedTerm({ onlyWith, lordsOf, mobile }: HH3ArmyWideRules, unit: HH3Unit): string | undefined {
  if (onlyWith) {
    const { rule, subTypes, unlessType } = onlyWith
    const isAsked = subTypes
      ? subTypes.some((subType) => unitHasSubType(unit, subType))
      : allModels(unit).some((model) => modelTypeLine(model).type !== unlessType)
    if (isAsked && !unitHasRule(unit, rule)) return rule
  }
  if (lordsOf && unitFitsRole(unit, 'Lord of War') && !unitHasSubType(unit, lordsOf) && !carriesInGun(unit)) {
    return lordsOf
  }
  return mobile && neverMoves(unit) ? tr('movement') : undefined
}

/** Whether a prime advantage may add a slot of this role to a detachment. */
export const mayAddSlot = (terms: HH3ArmyWideRules | undefined, role: string): boolean =>
  !terms || !!terms.addedRoles?.includes(role)

/**
 * The rules that a unit has because of its army's primary detachment. If two forces fight as one, each has its own
 * primary detachment.
 */
export function rulesFromPrimaryDetachment(
  data: HH3Data,
  force: HH3Roster,
  { key }: HH3Detachment,
  role: string,
  unit: HH3Unit,
) {
  const primary = key.startsWith(PARTNER_KEY_PREFIX)
    ? `${PARTNER_KEY_PREFIX}${PRIMARY_DETACHMENT_KEY}`
    : PRIMARY_DETACHMENT_KEY
  const terms = armyWideRulesOf(data, force, primary)
  return (terms?.rules ?? [])
    .filter(({ modelType }) => !modelType || unitHasModelType(unit, modelType))
    .filter(({ roles }) => !roles || roles.includes(role))
    .filter(({ withRule }) => !withRule || (key === primary && unitHasRule(unit, withRule)))
    .map(({ name, description }) => ({ name, description, source: terms!.name }))
}
