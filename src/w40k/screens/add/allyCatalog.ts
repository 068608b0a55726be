import { norm } from '@/basics/names'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { codexBaseName } from '@/w40k/data/codex'
import type { Datasheet } from '@/w40k/data/records'
import { getFactionData, rosterEdition } from '@/w40k/data/registry'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import { offeredDetachments } from '@/w40k/lists/formats/patrols'
import type { Roster } from '@/w40k/lists/records'
import { SUMMONED_CONTINGENT } from '@/w40k/lists/rules/allies/allies'
import {
  alliedUnitSources,
  allyCapAt,
  allyRuleAdmits,
  allyRuleOfDetachment,
} from '@/w40k/lists/rules/allies/listAllies'
import { unitMatch } from '@/w40k/lists/unitSearch'
import type { ListRuleFields } from './datasheetRules'

/** A datasheet that the list may take as an ally. */
export interface AllyOffer {
  unit: Datasheet
  factionId: string
  factionName: string
}

/** A detachment that would allow further allies. */
export interface DetachmentDoor {
  detachment: string
  dp?: number
  factionName: string
  /** Points that the list may spend on these allies. */
  cap: number
  /** Names of the datasheets that the detachment would allow; those that match the search come first. */
  units: string[]
}

export type UnitPredicate = (unit: Datasheet) => boolean
export type FitsInListPredicate = (unit: Datasheet, alliedFactionId?: string) => boolean

const always = () => true

const byName = (a: Datasheet, b: Datasheet) => a.name.localeCompare(b.name)

/** Excludes datasheets whose names begin with the faction's name: they are its own versions of units, not allies. */
const notOwnVersion = (factionName: string): UnitPredicate => {
  const prefix = norm(factionName)
  return (unit) => !norm(unit.name).startsWith(prefix)
}

export function allyCatalog(
  roster: Roster,
  factionName: string,
  { shown = always, fits = always }: { shown?: UnitPredicate; fits?: FitsInListPredicate } = {},
): { allied: AllyOffer[]; legendsAllied: AllyOffer[] } {
  const edition = rosterEdition(roster)
  const foreign = notOwnVersion(factionName)
  // Names of units that aren't offered as allies: a faction such as World Eaters has datasheets of its own for the
  // daemons that it can summon.
  const summoned = new Set(
    SUMMONED_CONTINGENT.has(roster.factionId)
      ? getFactionData(edition, roster.factionId)?.units.map(({ name }) => norm(name))
      : [],
  )
  const offers = alliedUnitSources(roster.factionId, roster.detachmentNames, edition).flatMap(
    ({ factionId, rule }) => {
      const faction = getFactionData(edition, factionId)
      return (faction?.units ?? [])
        .filter(
          (unit) =>
            shown(unit) &&
            foreign(unit) &&
            !summoned.has(norm(unit.name)) &&
            (!rule || allyRuleAdmits(rule, unit)) &&
            fits(unit, factionId),
        )
        .map((unit): AllyOffer => ({ unit, factionId, factionName: faction?.name ?? '' }))
    },
  )
  offers.sort((a, b) => byName(a.unit, b.unit))
  return {
    allied: offers.filter(({ unit }) => !unit.legends),
    legendsAllied: offers.filter(({ unit }) => unit.legends),
  }
}

/** Reads the data of the possible allies in advance, so that the catalog opens without waiting for it. */
export function preloadAllies({ edition, factionId, detachmentNames }: ListRuleFields): void {
  for (const source of alliedUnitSources(factionId, detachmentNames, rosterEdition({ edition }))) {
    getFactionData(rosterEdition({ edition }), source.factionId)
  }
}

/** The detachments that aren't chosen yet and would allow further allies. */
export function detachmentDoors(
  roster: Roster,
  factionName: string,
  { shown = always, nameFirst = '' }: { shown?: UnitPredicate; nameFirst?: string } = {},
): DetachmentDoor[] {
  if (isPatrol(roster)) return []
  const edition = rosterEdition(roster)
  const own = getFactionData(edition, roster.factionId)
  const met = new Set(roster.detachmentNames.map(codexBaseName))
  const rules = offeredDetachments(own, roster).flatMap((detachment) => {
    const rule = allyRuleOfDetachment(roster.factionId, detachment.name, edition)
    const name = codexBaseName(detachment.name)
    if (!rule || met.has(name)) return []
    // Suggest a detachment only once, even if there is a preview of its next version.
    met.add(name)
    return [{ detachment, rule }]
  })
  if (!rules.length) return []

  const { allied, legendsAllied } = allyCatalog(roster, factionName, { shown })
  const offered = new Set([...allied, ...legendsAllied].map(({ unit }) => unit))
  const ownNames = new Set(own?.units.map((unit) => norm(unit.name)))
  const foreign = notOwnVersion(factionName)
  const namedFirst = (unit: Datasheet) => (nameFirst && unitMatch(unit, nameFirst)?.kind === 'name' ? 0 : 1)

  return rules.flatMap(({ detachment: { name, dp }, rule }) => {
    const faction = getFactionData(edition, rule.factionId)
    const opened = (faction?.units ?? []).filter(
      (unit) =>
        foreign(unit) &&
        !ownNames.has(norm(unit.name)) &&
        allyRuleAdmits(rule, unit) &&
        shown(unit) &&
        !offered.has(unit),
    )
    if (!faction || !opened.length) return []
    opened.sort((a, b) => namedFirst(a) - namedFirst(b) || byName(a, b))
    return [
      {
        detachment: name,
        ...(dp !== undefined && { dp }),
        factionName: faction.name,
        cap: allyCapAt(rule.caps, roster.pointsLimit, edition),
        units: opened.map((unit) => unit.name),
      },
    ]
  })
}

export function detachmentDoorLine(door: DetachmentDoor, searching: boolean): string {
  const { dp, cap, units } = door
  const detachment = tg(door.detachment)
  const cost = dp ? ` (${tr('{dp} DP', { dp })})` : ''
  if (!searching) {
    return tr('Take the {detachment} detachment{cost} to add up to {cap} points of {faction} units.', {
      detachment,
      cost,
      cap,
      faction: tg(door.factionName),
    })
  }
  const [first = '', ...others] = units
  const values = { detachment, cost, unit: tg(first) }
  if (!others.length) return tr('Take the {detachment} detachment{cost} to add {unit}.', values)
  return trn(
    others.length,
    'Take the {detachment} detachment{cost} to add {unit} and {n} more.',
    'Take the {detachment} detachment{cost} to add {unit} and {n} more.',
    values,
  )
}
