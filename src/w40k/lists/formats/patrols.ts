/*
 * Connects the packed Combat Patrol boxes with the faction data and hands the result to the
 * registry. Boxes are found by id, faction, detachment name or unit id; their detachments are
 * added to the loaded factions, and their datasheets and army rules are completed with the
 * faction's texts. Loading the module registers these functions, so the registry can use them
 * without a direct call from elsewhere. Names are compared in folded form, while ids must match
 * exactly.
 */
import { memoize } from '@/basics/memoize'
import { foldName } from '@/basics/names'
import type { ArmyRule, Datasheet, Detachment, EditionId, Faction } from '@/w40k/data/records'
import { getFactionData, providePatrols, rosterFaction } from '@/w40k/data/registry'
import { memoByRecord } from '../memo'
import type { Roster } from '../records'
import type { CombatPatrol } from './patrolBoxes'
import { patrolBox, patrolBoxes } from './patrolBoxes'

export type { CombatPatrol } from './patrolBoxes'

/** The `gameType` of Combat Patrol lists. */
export const PATROL_TYPE = 'combat-patrol'
/** The only edition with Combat Patrol boxes. */
export const PATROL_EDITION: EditionId = '11e'

export const patrolsFor = (edition: EditionId, factionId?: string): CombatPatrol[] =>
  edition === PATROL_EDITION ? patrolBoxes(factionId) : []

/**
 * The id of a discontinued box gives its replacement, so the box returned can have another id than
 * `boxId`.
 */
export function patrolById(edition: EditionId, boxId: string | undefined): CombatPatrol | undefined {
  return boxId === undefined || edition !== PATROL_EDITION ? undefined : patrolBox(boxId)
}

export function patrolForDetachment(
  edition: EditionId,
  factionId: string,
  detachmentName: string | undefined,
): CombatPatrol | undefined {
  if (!detachmentName) return undefined
  const wanted = foldName(detachmentName)
  return patrolsFor(edition, factionId).find((box) => foldName(box.detachment.name) === wanted)
}

/**
 * The first name that belongs to a box decides; names of ordinary detachments are passed over.
 */
export function patrolInSelection(
  edition: EditionId,
  factionId: string,
  detachmentNames: readonly string[],
): CombatPatrol | undefined {
  for (const name of detachmentNames) {
    const box = patrolForDetachment(edition, factionId, name)
    if (box) return box
  }
  return undefined
}

/** The detachments that a list can choose. A Combat Patrol list only has the one from its box. */
export function offeredDetachments(
  faction: Faction | undefined,
  roster: Pick<Roster, 'gameType' | 'patrolId'>,
): Detachment[] {
  // Outside Combat Patrol a leftover `patrolId` is ignored, so the list gets the ordinary
  // detachments.
  const boxId = roster.gameType === PATROL_TYPE ? roster.patrolId : undefined
  return (faction?.detachments ?? []).filter((detachment) =>
    boxId ? detachment.combatPatrol === boxId : !detachment.combatPatrol,
  )
}

export const detachmentsOfferedTo = (roster: Roster): Detachment[] =>
  offeredDetachments(rosterFaction(roster), roster)

/** Adds the detachments of Combat Patrol boxes to their factions, but never twice. */
export function installCombatPatrols(edition: EditionId, factions: readonly Faction[]): void {
  for (const faction of factions) {
    const boxes = patrolsFor(edition, faction.id)
    // Detachments from an earlier call are removed before the boxes' are added again, which makes
    // repeated calls harmless.
    const own = faction.detachments?.filter((detachment) => !detachment.combatPatrol)
    // With no boxes to add and none to remove, the faction keeps its array, or stays without one.
    if (!boxes.length && own?.length === faction.detachments?.length) continue
    faction.detachments = [
      ...(own ?? []),
      ...boxes.map((box) => ({ ...box.detachment, combatPatrol: box.id })),
    ]
  }
}

const currentRules = (faction: Faction | undefined): ArmyRule[] =>
  (faction?.armyRules ?? []).filter((rule) => !rule.codexPreview)

const ruleNamed = (rules: readonly ArmyRule[], name: string | undefined) =>
  name === undefined ? undefined : rules.find((rule) => foldName(rule.name) === foldName(name))

/** An army rule that only this Combat Patrol has. Cached, because screens compare rules by identity. */
const ownRule = memoize(
  ({ name, text = '' }: CombatPatrol['factionAbilities'][number]): ArmyRule => ({ name, description: text }),
)

/** The army rules of a Combat Patrol box. */
export function patrolArmyRules(box: CombatPatrol, faction: Faction): ArmyRule[] {
  const current = currentRules(faction)
  // Counted after previews are dropped. With two main rules, no details are added for either.
  const soleMainRule = current.filter((rule) => !rule.detail).length === 1
  const rules = new Map<string, ArmyRule>()
  // The first rule of a name wins, and the map keeps the order in which rules were added.
  const add = (rule: ArmyRule) => {
    const key = foldName(rule.name)
    if (!rules.has(key)) rules.set(key, rule)
  }
  for (const ability of box.factionAbilities) {
    const rule = ruleNamed(current, ability.rule)
    add(rule ?? ownRule(ability))
    if (rule && !rule.detail && soleMainRule) {
      current.filter((entry) => entry.detail && !entry.musterOnly).forEach(add)
    }
  }
  return [...rules.values()]
}

/**
 * Ids of 10e are recognised as Combat Patrol units although that edition has no boxes here, so
 * looking up their box gives undefined.
 */
const PREFIXES: readonly (readonly [prefix: string, edition: EditionId])[] = [
  ['patrol11:', PATROL_EDITION],
  ['patrol10:', '10e'],
]

const patrolEditionOfId = (unitId: string): EditionId | undefined =>
  PREFIXES.find(([prefix]) => unitId.startsWith(prefix))?.[1]

const isPatrolUnitId = (unitId: string): boolean => patrolEditionOfId(unitId) !== undefined

/** A box's datasheets, with the texts of the faction's army rules filled in. */
const installedUnits = memoByRecord((box: CombatPatrol): Datasheet[] => {
  const rules = currentRules(getFactionData(box.edition, box.factionId))
  // Only abilities that name a `rule` count; those with the box's own text are left out.
  const played = new Set(box.factionAbilities.flatMap(({ rule }) => (rule ? [foldName(rule)] : [])))
  return box.units.map((datasheet) => ({
    ...datasheet,
    combatPatrol: box.id,
    abilities: datasheet.abilities.map((ability) => {
      // The box's own wording stays. A blank text is filled only for a rule the box plays, and
      // stays empty if the faction has no such rule.
      if (ability.description || !played.has(foldName(ability.name))) return ability
      return { ...ability, description: ruleNamed(rules, ability.name)?.description ?? '' }
    }),
  }))
})

/** Finds the box of a unit by its id, which contains the id of the box. */
function patrolOfUnit(edition: EditionId, unitId: string): CombatPatrol | undefined {
  if (edition !== patrolEditionOfId(unitId)) return undefined
  // For 'patrol11:rustfang-mob:boyz' the middle part, 'rustfang-mob', is the id of the box.
  const box = patrolById(edition, unitId.split(':')[1])
  // The box found may be a replacement that lacks this unit, so the full id is checked as well.
  return box?.units.some((datasheet) => datasheet.id === unitId) ? box : undefined
}

export const patrolUnits = (box: CombatPatrol | undefined): Datasheet[] => (box ? installedUnits(box) : [])

export const patrolUnit = (edition: EditionId, unitId: string): Datasheet | undefined =>
  patrolUnits(patrolOfUnit(edition, unitId)).find((datasheet) => datasheet.id === unitId)

/** All datasheets of the box that this datasheet belongs to. */
export function patrolUnitPool(edition: EditionId, datasheet: Datasheet): Datasheet[] | undefined {
  const box = patrolOfUnit(edition, datasheet.id)
  return box && patrolUnits(box)
}

/**
 * Searches the boxes of all factions, so the first call parses each one not read yet. If boxes
 * share a mission name, the first box's mission is used.
 */
export const patrolMissionInfo = (missionName: string) =>
  patrolBoxes().find((box) => box.mission.name === missionName)?.mission.info

// Runs once, when the module is first imported. A caller that needs Combat Patrol data from the
// registry must make sure this module is loaded, as the late-loading test does with a bare import.
providePatrols<CombatPatrol>({
  installInto: (faction) => installCombatPatrols(faction.edition, [faction]),
  isPatrolUnitId,
  patrolOfUnit,
  patrolUnit,
  patrolInSelection,
  patrolArmyRules,
})
