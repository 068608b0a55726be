import type { DatasheetAbility, Faction } from '@/w40k/data/records'
import type { CombatPatrol } from '@/w40k/lists/formats/patrols'
import { PATROL_MISSIONS } from './patrolMissions'
import type { FactionFacts } from './source/factions'
import { CORE_RULES_PATTERN, fold } from './source/names'
import { type BoxFacts, PATROLS_ID, type PatrolFacts } from './source/patrols'

/** Boxes that came out with a codex and use its army rules. */
const WITH_CODEX = ['aquilan-talon', 'aquilan-wing']

const isPatrols = (facts: FactionFacts): facts is PatrolFacts => facts.id === PATROLS_ID

/** Separates the Combat Patrol boxes from the factions, and makes a record of each. */
export function separatePatrols(
  facts: FactionFacts[],
  merged: Faction[],
): { factions: Faction[]; patrols: CombatPatrol[] } {
  const factions = merged.filter(({ id }) => id !== PATROLS_ID)
  const all = merged.find(({ id }) => id === PATROLS_ID)
  const boxes = facts.find(isPatrols)?.boxes ?? []
  return { factions, patrols: all ? boxes.map((box) => patrolOf(box, all, factions)) : [] }
}

function patrolOf(facts: BoxFacts, all: Faction, factions: Faction[]): CombatPatrol {
  const { reserves, ...box } = facts
  const mission = PATROL_MISSIONS[box.id]
  const detachment = all.detachments?.find(({ name }) => name === box.name)
  if (!mission || !detachment) throw new Error(`${box.id} has no mission or no detachment`)
  const { rules, enhancements, stratagems } = detachment
  // Prefer the army rules on the box's own cards. Only boxes that came out with a codex use the codex's rules instead.
  const kept = WITH_CODEX.includes(box.id) ? [] : (all.armyRules ?? [])
  const played = [...kept, ...(factions.find(({ id }) => id === box.factionId)?.armyRules ?? [])]
  const ruleOf = ({ name }: { name: string }) =>
    played.find((rule) => fold(rule.name) === fold(name) && !rule.musterOnly)
  // False for abilities that only matter while building an army: a Combat Patrol's units are fixed.
  const counts = (ability: DatasheetAbility) =>
    Boolean(ability.description || CORE_RULES_PATTERN.test(ability.name) || ruleOf(ability))
  const ids = new Set(box.box.map(({ unitId }) => unitId))
  const units = all.units
    .filter(({ id }) => ids.has(id))
    .map((unit) => ({ ...unit, abilities: unit.abilities.filter(counts) }))
  const armyRules = units
    .flatMap(({ abilities }) => abilities.map(ruleOf))
    .filter((rule) => rule !== undefined)
  return {
    ...box,
    edition: '11e',
    detachment: { name: box.name, dp: 1, rules, enhancements, stratagems },
    units,
    factionAbilities: [...new Set(armyRules)].map((rule) =>
      kept.includes(rule)
        ? { name: rule.name, text: rule.description }
        : { name: rule.name, rule: rule.name },
    ),
    ...(reserves.length && { reserves }),
    mission,
  }
}
