import { memoize } from '@/basics/memoize'
import type { Datasheet, Detachment, EditionId, Faction } from '@/w40k/data/records'
import { getFactionData, rosterEdition } from '@/w40k/data/registry'
import type { Roster, RosterUnit } from '../records'
import { unitData } from '../unitData'
import { sentencesIn } from './phrases'
import { conferredKeywords, keywordPhrasesOfFaction, rosterWarlord } from './warlord'

/** The parts of a list that decide the role of a datasheet. */
export interface RoleContext {
  factionId: string
  edition: EditionId
  warlord?: Datasheet | null
}

export const hasRole = (datasheet: Datasheet | undefined, role: string): boolean =>
  datasheet?.role === role || Boolean(datasheet?.keywords.includes(role))

/** Cached by the array of names, which a list keeps as long as its detachments stay the same. */
const detachmentsNamed = memoize((faction: Faction) =>
  memoize((names: readonly string[]) =>
    (faction.detachments ?? []).filter(({ name }) => names.includes(name)),
  ),
)

/** The detachments with these names. */
export function chosenDetachments(
  edition: EditionId,
  factionId: string,
  detachmentNames: readonly string[],
): Detachment[] {
  const faction = detachmentNames.length ? getFactionData(edition, factionId) : undefined
  return faction ? detachmentsNamed(faction)(detachmentNames) : []
}

/** The detachments that the list has chosen. */
export const rosterDetachments = (roster: Roster): Detachment[] =>
  chosenDetachments(rosterEdition(roster), roster.factionId, roster.detachmentNames)

const NAMED_WARLORDS = /^(.+) must be in your army, and one of them must be its Warlord\.?$/

export interface NamedWarlords {
  names: string[]
  /** The sentence of the detachment's rule that names the possible Warlords. */
  sentence: string
}

/** The datasheets of which one must be the Warlord, according to a detachment's rule. */
export const namedWarlords = (roster: Roster): NamedWarlords | undefined =>
  rosterDetachments(roster)
    .flatMap(({ rules = [] }) => rules.flatMap(({ description }) => sentencesIn(description)))
    .flatMap((sentence) => {
      const names = NAMED_WARLORDS.exec(sentence)?.[1]?.split(/, | or /)
      return names ? [{ names, sentence }] : []
    })[0]

/** Whether a chosen detachment's rules make the datasheet Battleline. */
function dataGrantedBattleline(
  factionId: string,
  edition: EditionId,
  detachmentNames: readonly string[],
  datasheet: Datasheet | undefined,
  warlord?: Datasheet | null,
): boolean {
  if (!datasheet || !detachmentNames.length) return false
  const detachments = chosenDetachments(edition, factionId, detachmentNames)
  const phrases = keywordPhrasesOfFaction(edition, factionId)
  return conferredKeywords(detachments, datasheet, phrases, warlord).includes('Battleline')
}

export const isBattleline = (
  datasheet: Datasheet | undefined,
  detachmentNames: readonly string[],
  { factionId, edition, warlord }: RoleContext,
): boolean =>
  hasRole(datasheet, 'Battleline') ||
  dataGrantedBattleline(factionId, edition, detachmentNames, datasheet, warlord)

const KEPT_ROLES: readonly string[] = ['Epic Hero', 'Character', 'Battleline', 'Dedicated Transport']

/** The role under which the list shows the unit. */
export function rosterRole(
  roster: Roster,
  unit: Pick<RosterUnit, 'unitId' | 'alliedFactionId'>,
  datasheet: Datasheet | undefined = unitData(roster, unit),
): string {
  if (unit.alliedFactionId) return 'Allied'
  const role = datasheet?.role ?? 'Other'
  if (!datasheet || KEPT_ROLES.includes(role)) return role
  const { factionId, detachmentNames } = roster
  const context = { factionId, edition: rosterEdition(roster), warlord: rosterWarlord(roster) }
  return isBattleline(datasheet, detachmentNames, context) ? 'Battleline' : role
}
