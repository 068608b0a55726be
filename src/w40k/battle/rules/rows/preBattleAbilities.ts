/*
 * Each exported lookup binds one pattern and returns the full name of the matching ability, or
 * undefined. The datasheet is tried first, then the rules of the chosen detachments, then the
 * Enhancement or Upgrade, and the first match ends the search.
 */
import type { Datasheet, Detachment, Faction, RuleGrant } from '@/w40k/data/records'
import { scopeApplies } from '@/w40k/datasheets/ruleScopes'

// Finds out whether a unit has Scouts or Infiltrators, from its datasheet, its detachment, its Enhancement or its
// Upgrade.

const grantNamed = (grants: readonly RuleGrant[] | undefined, form: RegExp): string | undefined =>
  grants?.find(({ name }) => form.test(name))?.name

const itemsOf = ({ enhancements = [], upgrades = [] }: Detachment) => [...enhancements, ...upgrades]

const grantedAbility =
  (form: RegExp) =>
  (
    datasheet: Datasheet | undefined,
    faction: Faction | undefined,
    chosen: readonly string[],
    enhancement?: string,
    upgrade?: string,
  ): string | undefined => {
    if (!datasheet) return undefined
    const own = datasheet.abilities.find(({ name }) => form.test(name))
    if (own) return own.name
    const all = faction?.detachments ?? []
    const detachments = all.filter(({ name }) => chosen.includes(name))
    for (const { grants, appliesTo } of detachments.flatMap(({ rules = [] }) => rules)) {
      const granted = grantNamed(grants, form)
      // A matching grant whose scope leaves this unit out doesn't end the loop, so a later rule
      // can still give the ability.
      if (granted && scopeApplies(appliesTo, datasheet)) return granted
    }
    if (!enhancement && !upgrade) return undefined
    // Chosen detachments go first, so their item wins if another detachment offers one with the
    // same name.
    const offered = [...detachments, ...all.filter(({ combatPatrol }) => !combatPatrol)].flatMap(itemsOf)
    return grantNamed(offered.find(({ name }) => name === enhancement || name === upgrade)?.grants, form)
  }

/**
 * The `\b` accepts “Scouts 6"” but not “Scouting Party”.
 */
export const scoutAbilityFor = grantedAbility(/^\s*scouts?\b/i)
export const infiltratorsAbilityFor = grantedAbility(/^\s*infiltrators?\b/i)
