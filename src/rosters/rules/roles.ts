/*
 * Decides under which role a list shows a unit, above all whether it counts as Battleline by its
 * datasheet or through a chosen detachment. `rosterRole` first settles allied units and the roles
 * it keeps, and only then goes through `isBattleline` to the keywords that the detachments confer.
 * The detachment records are cached by the array of names, so that array must be replaced, not
 * changed in place, when the choice changes.
 */
import type { Datasheet, Detachment, EditionId, Faction } from '@/data/records'
import { getFactionData, rosterEdition } from '@/data/registry'
import { datasheetOf } from '../loadout/points'
import type { Roster, RosterUnit } from '../records'
import { armyKeywordPhrases, conferredKeywords, rosterWarlord } from './warlord'

/** What of a list decides the role and the copies of a datasheet. */
export interface RoleContext {
  factionId?: string
  edition?: EditionId
  warlord?: Datasheet | null
  gameType?: Roster['gameType']
}

export const hasRole = (datasheet: Datasheet | undefined, role: string): boolean =>
  datasheet?.role === role || Boolean(datasheet?.keywords.includes(role))

/**
 * Held weakly: an entry can go once nothing else holds its array of names.
 */
const chosen = new WeakMap<readonly string[], { of: Faction; detachments: Detachment[] }>()

/** The detachment records of these names. A list keeps its array of names, so the answer is kept with that. */
export function chosenDetachments(
  edition: EditionId,
  factionId: string,
  detachmentNames: readonly string[],
): Detachment[] {
  const faction = detachmentNames.length ? getFactionData(edition, factionId) : undefined
  if (!faction) return []
  let entry = chosen.get(detachmentNames)
  // The same array may be asked about under another edition or faction, so an entry holds only for
  // the faction object it was made from.
  if (entry?.of !== faction) {
    const all = faction.detachments ?? []
    // The result follows the faction's order, not that of the names, and a name without a record
    // is left out.
    entry = { of: faction, detachments: all.filter(({ name }) => detachmentNames.includes(name)) }
    chosen.set(detachmentNames, entry)
  }
  return entry.detachments
}

/** Whether a chosen detachment's rules make the datasheet Battleline. */
export function dataGrantedBattleline(
  factionId: string | undefined,
  edition: EditionId = '11e',
  detachmentNames: readonly string[],
  datasheet: Datasheet | undefined,
  warlord?: Datasheet | null,
): boolean {
  if (!factionId || !datasheet || !detachmentNames.length) return false
  const detachments = chosenDetachments(edition, factionId, detachmentNames)
  const phrases = armyKeywordPhrases(factionId, getFactionData(edition, factionId)?.name)
  return conferredKeywords(detachments, datasheet, phrases, warlord).includes('Battleline')
}

export const isBattleline = (
  datasheet: Datasheet | undefined,
  detachmentNames: readonly string[],
  { factionId, edition, warlord }: RoleContext,
): boolean =>
  hasRole(datasheet, 'Battleline') ||
  dataGrantedBattleline(factionId, edition, detachmentNames, datasheet, warlord)

/**
 * These stand as they are: a Character to whom a detachment grants Battleline is still shown as a
 * Character.
 */
const KEPT_ROLES: readonly string[] = ['Epic Hero', 'Character', 'Battleline', 'Dedicated Transport']

/** The role under which the list shows the unit. */
export function rosterRole(
  roster: Roster,
  unit: Pick<RosterUnit, 'unitId' | 'alliedFactionId'>,
  datasheet: Datasheet | undefined = datasheetOf(roster, unit as RosterUnit),
): string {
  // Comes before any look at the datasheet, so even an allied Epic Hero is shown as Allied.
  if (unit.alliedFactionId) return 'Allied'
  const role = datasheet?.role ?? 'Other'
  if (!datasheet || KEPT_ROLES.includes(role)) return role
  const { factionId, detachmentNames } = roster
  const context = { factionId, edition: rosterEdition(roster), warlord: rosterWarlord(roster) }
  return isBattleline(datasheet, detachmentNames, context) ? 'Battleline' : role
}
