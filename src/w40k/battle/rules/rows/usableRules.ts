import { memoize } from '@/basics/memoize'
import { codexGamesMeet } from '@/w40k/data/codex'
import { AGENDAS, CRUSADE_BLESSINGS } from '@/w40k/data/crusadeTables'
import type { UnitScope } from '@/w40k/data/records'
import { armyRulesInForce, getFactionData, getUnit } from '@/w40k/data/registry'
import { scopeApplies } from '@/w40k/datasheets/ruleScopes'
import {
  type CombatPatrol,
  patrolArmyRules,
  patrolInSelection,
  patrolUnits,
} from '@/w40k/lists/formats/patrols'
import { wargearRuleKey } from '@/w40k/lists/loadout/kitRules'
import { memoByRecord } from '@/w40k/lists/memo'
import { editionRules } from '@/w40k/lists/playRules'
import { CRUSADE_GAME_WINDOWS, type CrusadePromptTime } from '@/w40k/lists/stats/crusadeTable'
import type { MarkedUnit } from '@/w40k/lists/unitMarks'
import type { BattleArmy, BattleForce, DetachmentStratagem, ForceUnit, PhaseTrigger } from '../../force'
import type { CpClaim } from '../../records'
import { type AbilityAllowance, abilityAllowanceOf } from './activations'
import {
  armyRuleTriggers,
  datasheetTriggers,
  detachmentCardKey,
  type FactionTriggers,
  phaseTriggers,
  triggerKey,
} from './phaseTriggers'
import { roundsStartingAt, ruleTimes } from './ruleTimes'
import { firesOnADeath, meets, type StratagemNeed, stratagemNeeds } from './stratagemNeeds'
import { stratagemRules } from './stratagemVerdicts'

/**
 * A rule that a force could use at some point in the battle. Computed once: turn, casualties and uses are checked
 * later.
 */
export interface UsableRule {
  row: PhaseTrigger
  /** The player whose army has the rule; only set in doubles. */
  owner?: string
  /** Groups of units. The rule can only be used while each group has a unit that is still alive. */
  needs: readonly (readonly MarkedUnit[])[]
  /** Can be used even if its unit is destroyed. */
  evenDead?: boolean
  /** How often the unit can use the rule before it is spent. */
  allowance?: AbilityAllowance
}

// ---- Rules of army and detachment ----

/**
 * The units that an army's rules affect: in doubles, also the teammate's, unless the two factions are unrelated (a
 * "force of convenience").
 */
const reachOf = (force: BattleForce, army: BattleArmy): readonly ForceUnit[] =>
  force.reach === 'convenience' ? army.units : force.units

const inScope = (units: readonly ForceUnit[], scope: UnitScope | undefined): readonly ForceUnit[] =>
  scope ? units.filter((unit) => scopeApplies(scope, unit)) : units

const armyRuleRows = ({ edition, factionId, detachments }: BattleArmy): readonly PhaseTrigger[] =>
  armyRulesInForce(getFactionData(edition, factionId), detachments).flatMap(armyRuleTriggers)

/**
 * Rules that can still be used once their units are destroyed, since they count destroyed units or bring in new ones.
 */
const COUNTS_THE_DEAD = new Set(['murderous agenda', 'numberless horde'])

const detachmentRules = (
  force: BattleForce,
  army: BattleArmy,
  { detachments }: FactionTriggers,
): UsableRule[] =>
  army.detachments
    .flatMap((name) => detachments.get(name) ?? [])
    .map((row) => ({
      row,
      needs: row.appliesTo && !army.unitsUnknown ? [inScope(reachOf(force, army), row.appliesTo)] : [],
      evenDead: COUNTS_THE_DEAD.has(triggerKey(row.name)),
    }))

// ---- Abilities, Enhancements and Upgrades ----

const hasGear = (unit: ForceUnit, name: string | undefined): boolean =>
  !name || Boolean(unit.battlegear?.includes(wargearRuleKey(name)))

export const carries = (unit: ForceUnit, row: PhaseTrigger): boolean =>
  hasGear(unit, row.battlegear) &&
  (!row.enhancement || triggerKey(unit.enhancement ?? '') === triggerKey(row.enhancement)) &&
  (!row.upgrade || triggerKey(unit.upgrade ?? '') === triggerKey(row.upgrade))

/** Matches abilities that are used after the model's death, such as one that brings it back. */
const REVIVES =
  /\bno longer destroyed\b|\bfirst time (?:in a battle round )?that [^.]* is destroyed\b|\bphase in which (?:this|the equipped) model was destroyed\b|\bif this model has been destroyed\b/i

/** Matches effects such as poison, which last for the rest of the battle even if the model that caused them dies. */
const OUTLIVES = /\bfor the rest of the battle\. At the start of each player's Command phase\b/i

const actsWhenDead = ({ text, phase }: PhaseTrigger) =>
  REVIVES.test(text) || (phase === 'command' && OUTLIVES.test(text))

/** An ability that only affects the unit that the character leads. */
const FOR_LED_UNIT = /^While this (?:model|unit) leads an? [^\n]*$/

const boxTriggers = memoByRecord((box: CombatPatrol) => {
  const faction = getFactionData(box.edition, box.factionId)
  return faction && datasheetTriggers(faction, patrolUnits(box), patrolArmyRules(box, faction))
})

function characterTriggers({ edition, factionId }: BattleArmy, unit: ForceUnit) {
  const faction = getFactionData(edition, unit.alliedFactionId ?? factionId)
  const datasheet = faction && unit.crucibleId && getUnit(edition, faction.id, unit.crucibleId)
  return datasheet ? datasheetTriggers(faction, [datasheet]).get(triggerKey(datasheet.name)) : undefined
}

function unitRules(army: BattleArmy): UsableRule[] {
  const box = patrolInSelection(army.edition, army.factionId, army.detachments)
  const cards = phaseTriggers(army.edition, army.factionId)?.cards
  const rowsOfCard = (card: string) =>
    army.detachments.map((name) => cards?.get(detachmentCardKey(name, card))).find(Boolean) ?? []
  return army.units.flatMap((unit) => {
    const triggers = phaseTriggers(army.edition, unit.alliedFactionId ?? army.factionId)
    const abilities =
      (unit.crucibleId
        ? characterTriggers(army, unit)
        : (box ? boxTriggers(box) : triggers?.units)?.get(triggerKey(unit.name))) ?? []
    // Different units may have the same Upgrade, and each gets its own row.
    const items = [unit.enhancement, unit.upgrade].flatMap((item) =>
      (item ? rowsOfCard(item) : []).map((row) => ({
        ...row,
        id: `${row.id}:${triggerKey(unit.name)}`,
      })),
    )
    return [...abilities, ...items]
      .filter((row) => carries(unit, row))
      .map((row) => ({
        row: { ...row, unit: unit.name },
        needs: [
          [unit],
          ...(FOR_LED_UNIT.test(row.text) ? [army.units.filter(({ uid }) => uid === unit.leads)] : []),
        ],
        evenDead: actsWhenDead(row),
        allowance: abilityAllowanceOf(unit, row),
      }))
  })
}

// ---- Crusade ----

const crusadeRow = (
  owner: string,
  name: string,
  text: string,
  { phase, turn, timing, prompt, once, rounds }: CrusadePromptTime,
): PhaseTrigger => ({
  id: ['crusade', owner, triggerKey(name), phase, turn].join(':'),
  name,
  text,
  phase,
  turn,
  source: 'crusade',
  ...(timing && { timing }),
  ...(prompt && { prompt }),
  ...(once && { once }),
  ...(rounds && { rounds }),
})

function crusadeRules({ units, crusadeGame }: BattleArmy): UsableRule[] {
  const ofUnits = units.flatMap((unit) =>
    (unit.crusade ?? []).flatMap(({ name, text, windows }) =>
      windows.map((window) => ({
        row: { ...crusadeRow(unit.uid || unit.name, name, text, window), unit: unit.name },
        needs: [[unit]],
      })),
    ),
  )
  const chosen = [...(crusadeGame?.agendas ?? []), ...(crusadeGame?.blessings ?? [])]
  const ofGame = chosen.flatMap((name) => {
    const text = [...AGENDAS, ...CRUSADE_BLESSINGS].find((rule) => rule.name === name)?.text
    const windows = (text && CRUSADE_GAME_WINDOWS.get(name)) || []
    return windows.map((window) => ({ row: crusadeRow('game', name, text ?? '', window), needs: [] }))
  })
  return [...ofUnits, ...ofGame]
}

// ---- Command points to claim ----

/** When command points can be claimed if no phase is known for them: in the player's Command phase. */
const CLAIMED_AT_LAST = [{ phase: 'command', turn: 'your' }] as const

function claimTimes({ windows = [], text }: CpClaim): readonly Pick<PhaseTrigger, 'phase' | 'turn'>[] {
  const told = windows.flatMap(({ phase, turn }) => (phase ? [{ phase, turn }] : []))
  if (told.length) return told
  const times = ruleTimes(text)
  return times.length ? times : CLAIMED_AT_LAST
}

const claimRules = ({ triggeredCp, units }: BattleArmy): UsableRule[] =>
  triggeredCp
    .filter(({ uid, battlegear }) => units.some((unit) => unit.uid === uid && hasGear(unit, battlegear)))
    .flatMap((claim) =>
      claimTimes(claim).map(({ phase, turn }) => ({
        row: {
          id: `cp-ability:${triggerKey(claim.unit)}:${triggerKey(claim.ability)}`,
          name: claim.ability,
          text: claim.text,
          phase,
          turn,
          source: 'cp-ability',
          amount: claim.amount,
          unit: claim.unit,
        },
        needs: [[claim]],
      })),
    )

/** All rules except stratagems. */
export const usableAbilitiesOf = memoize((force: BattleForce): UsableRule[] =>
  force.armies.flatMap((army) => {
    const triggers = phaseTriggers(army.edition, army.factionId)
    const rules: UsableRule[] = [
      ...armyRuleRows(army).map((row) => ({ row, needs: [] })),
      ...(triggers ? detachmentRules(force, army, triggers) : []),
      ...unitRules(army),
      ...crusadeRules(army),
      ...claimRules(army),
    ]
    return ownedBy(force, army, rules)
  }),
)

const ownedBy = ({ armies }: BattleForce, { owner }: BattleArmy, rules: UsableRule[]): UsableRule[] =>
  armies.length > 1 && owner ? rules.map((rule) => ({ ...rule, owner })) : rules

// ---- Stratagems ----

const needsIn = memoize((stratagem: DetachmentStratagem) => stratagemNeeds(stratagem, () => true))

/**
 * Whether a requirement found in a stratagem's text is about units: the Warlord, or a datasheet of one of the armies'
 * factions.
 */
const isNeed = (need: StratagemNeed, armies: readonly BattleArmy[]): boolean =>
  'warlord' in need ||
  armies.some(({ edition, factionId }) =>
    getFactionData(edition, factionId)?.units.some((datasheet) => meets(datasheet, need)),
  )

const lines = ({ when, target, effect, restrictions }: DetachmentStratagem): string =>
  [
    when && `WHEN: ${when}`,
    target && `TARGET: ${target}`,
    effect && `EFFECT: ${effect}`,
    restrictions && `LIMITS: ${restrictions}`,
  ]
    .filter(Boolean)
    .join('\n')

/** `pool`: the units that the stratagem can be used on, if they are known. */
function stratagemRows(
  stratagem: DetachmentStratagem,
  pool: readonly ForceUnit[] | undefined,
  armies: readonly BattleArmy[],
): UsableRule[] {
  const { name, cost, appliesTo, codexGame } = stratagem
  const targets = pool && inScope(pool, appliesTo)
  if (codexGame && targets && !targets.some((unit) => codexGamesMeet(unit.codexGame, codexGame))) return []
  const kinds = pool ? needsIn(stratagem).filter((need) => isNeed(need, armies)) : []
  const needs = [targets, ...kinds.map((need) => pool?.filter((unit) => meets(unit, need)))].flatMap(
    (units) => (units ? [units] : []),
  )
  const { windows, limit, fromRound } = stratagemRules(stratagem)
  const evenDead = firesOnADeath(stratagem)
  return windows.flatMap(({ phase, turn }) => {
    if (!phase) return []
    const row: PhaseTrigger = {
      id: `stratagem:${triggerKey(name)}`,
      name,
      text: lines(stratagem),
      phase,
      turn,
      source: 'stratagem',
      cost,
      limit,
      ...(appliesTo && { appliesTo }),
      ...roundsStartingAt(fromRound),
    }
    return [{ row, needs, evenDead }]
  })
}

export const usableStratagemsOf = memoize((force: BattleForce): UsableRule[] => {
  const { armies, barredCore = [], edition } = force
  const { coreStratagems } = editionRules(edition)
  const someUnknown = armies.some(({ unitsUnknown }) => unitsUnknown)
  return [
    ...coreStratagems
      .filter(({ name }) => !barredCore.includes(name))
      .flatMap((stratagem) => stratagemRows(stratagem, someUnknown ? undefined : force.units, armies)),
    ...armies.flatMap((army) => {
      const pool = army.unitsUnknown ? undefined : reachOf(force, army)
      return ownedBy(
        force,
        army,
        army.detachmentStratagems.flatMap((stratagem) => stratagemRows(stratagem, pool, [army])),
      )
    }),
  ]
})
