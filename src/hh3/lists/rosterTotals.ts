/*
 * Adds up what a force costs and lists the rules it breaks. `rosterTotals` first looks up the unit
 * and definition behind each fill, then sums the points and pools, and then joins the sentences of
 * all checks in a fixed order. The first and the last check also record the slot of each issue,
 * and `slotsOfIssues` uses their position in the list to lead from an issue back to its slot.
 * Results are cached by data and force, so an edit has to give a new force record: totals of a
 * force changed in place would be out of date.
 */
import { memoizePair } from '@/basics/memoize'
import { joinWithColon, tr } from '@/i18n/tr'
import type { HH3Data, HH3DetachmentDef, HH3OptionGroup, HH3Unit } from '../data/records'
import { allowance } from './credits'
import { fillsFromForeignLists, noLongerUnlocked } from './detachments'
import { exclusivePicks } from './exclusions'
import {
  advantageIssues,
  detachmentDemandIssues,
  slotFitIssues,
  unavailableOptionIssues,
  unitConfigIssues,
} from './fillChecks'
import { contingentOf, detachmentOf, detLegion, linkedLordOfWarDetachment, unitOfFill } from './force'
import { offerCtxFor } from './gates'
import { configuredLoadout } from './loadout'
import { detOaths } from './muster'
import { unarmedIssues } from './offers'
import { exchangedPicks, groupsOfPresentModels, optionNamed } from './optionGroups'
import { DAEMONS, detachmentDef, MECHANICUM } from './pack'
import {
  type HH3Detachment,
  type HH3Fill,
  type HH3Roster,
  MAIN_CONTINGENT,
  PRIMARY_DETACHMENT_KEY,
} from './records'
import { effectiveRules } from './rulesInEffect'
import {
  DOMINIONS,
  MECHANICUM_TRAITS,
  RULE_ARMY_CAPS,
  SPECIAL_ASSIGNMENT,
  UNLIMITED_ALLIES,
} from './ruleTables'
import {
  provenanceRefusal,
  unitCountWithLimitedRule,
  WARLORD_DETACHMENT_MIN_POINTS,
  wrongAllegianceText,
} from './slotFilling'
import { detSlots, slotOf } from './slots'
import { oathIssues, subFactionIssues } from './swornOaths'
import { armyWideRulesOf, maxDetachmentCopies } from './terms'
import { unitCost } from './unitCost'
import { hasParagonModel, unitFitsRole, unitHasRule } from './unitTraits'

/**
 * `points` already includes what is in the two pools, so they must not be added to it. One unit
 * can count towards both pools.
 */
export interface HH3Totals {
  points: number
  /** Points spent on the Warlord and Lords of War. */
  warlordLowPool: number
  /**
   * A quarter of the points limit, rounded up. Spending exactly this much is allowed.
   */
  warlordLowCap: number
  /**
   * Points spent on allied contingents, except those whose list the force may ally with freely.
   */
  alliedPool: number
  /**
   * Half of the points limit, rounded up.
   */
  alliedCap: number
  /** Every breach of the rules, as sentences in a fixed order. */
  issues: readonly string[]
}

/**
 * The sentences in `poolIssues` spell out 25% and 50%, so they have to change together with these
 * shares.
 */
const LOW_SHARE = 0.25
const ALLIED_SHARE = 0.5

/**
 * A fill with its detachment, definition and unit already looked up, so that the checks can share
 * one lookup.
 */
interface TakenSlot {
  detachment: HH3Detachment
  /**
   * Undefined if the game data no longer has the definition.
   */
  def?: HH3DetachmentDef
  fill: HH3Fill
  /** Undefined if the game data no longer has the unit. */
  unit?: HH3Unit
}

/**
 * Keeps the order of detachments and fills, which also decides the order of issues within a check.
 * Fills with an unknown unit stay in the list, so each reader has to handle a missing `unit`.
 */
const seatsOf = (data: HH3Data, force: HH3Roster): TakenSlot[] =>
  force.detachments.flatMap((detachment) => {
    const def = detachmentDef(data, detachment.defId)
    return detachment.fills.map((fill) => ({ detachment, def, fill, unit: unitOfFill(data, fill) }))
  })

/**
 * The numbers alone, which `poolIssues` needs before the list of issues exists.
 */
type Pools = Omit<HH3Totals, 'issues'>

function poolsOf(data: HH3Data, force: HH3Roster, seats: readonly TakenSlot[]): Pools {
  // Rounding up favours the player: at 2999 points the caps are 750 and 1500, not 749 and 1499.
  const pools = {
    points: 0,
    warlordLowPool: 0,
    warlordLowCap: Math.ceil(force.pointsLimit * LOW_SHARE),
    alliedPool: 0,
    alliedCap: Math.ceil(force.pointsLimit * ALLIED_SHARE),
  }
  for (const { detachment, def, fill, unit } of seats) {
    // Without its unit a fill has no known cost, so it adds nothing. `brokenUnits` reports it
    // instead.
    if (!unit) continue
    const cost = unitCost(unit, fill.config)
    pools.points += cost
    // Goes by the role stored in the fill. A Warlord counts in whichever detachment it is, a Lord
    // of War only if the definition counts its lords.
    const isLord = fill.role === 'Warlord' || (def?.countsLords && fill.role === 'Lord of War')
    // If the definition sets `lowPool`, that decides for the whole detachment, even when it is
    // false. Only without it does the detachment's kind matter. A unit for which `isLord` holds
    // counts in either case.
    if (isLord || (def && (def.lowPool ?? def.kind === 'lord-of-war'))) pools.warlordLowPool += cost
    // A linked detachment extends an allied one and so shares its pool. Linked Lords of War are
    // the exception: they are hired, not allied.
    const isAlly =
      def?.kind === 'allied' || (detachment.linkedTo && !linkedLordOfWarDetachment(data, force, detachment))
    // The missing list is tested first for a reason: if the force's list has no entry in the table
    // either, both sides of the comparison would be undefined, and the contingent would wrongly
    // pass as unlimited.
    if (isAlly && (!detachment.legion || UNLIMITED_ALLIES[force.legion ?? ''] !== detachment.legion)) {
      pools.alliedPool += cost
    }
  }
  return pools
}

/**
 * Whether the cap on Lords of War matters to the army. Knights and Titans that lead their own army don't count towards
 * it, only other Lords of War that join them.
 */
export const hasLordsCap = (data: HH3Data, force: HH3Roster): boolean =>
  rosterTotals(data, force).warlordLowPool > 0 ||
  !force.detachments.some(
    ({ key, defId }) =>
      key === PRIMARY_DETACHMENT_KEY &&
      detachmentDef(data, defId)?.slots.some(({ role }) => role === 'Lord of War'),
  )

/* ---- The checks, in their order ---- */

/** An issue of a unit, with the unit's slot. */
interface PlacedIssue {
  /**
   * The finished, translated sentence, exactly as it appears in the totals.
   */
  issue: string
  /**
   * Needed beside the slot key, because two detachments can both have a slot "Troops#0".
   */
  detKey: string
  slotKey: string
}

/** Rule breaches of single units in their slots. They come first among the issues of a force. */
const brokenUnits = memoizePair((data: HH3Data, force: HH3Roster): PlacedIssue[] =>
  force.detachments.flatMap((detachment) => {
    const def = detachmentDef(data, detachment.defId)
    // The slots that the detachment has now, which can differ from those it had when the unit was
    // added.
    const slots = detSlots(data, force, detachment)
    const issuesOf = (fill: HH3Fill): string[] => {
      const unit = unitOfFill(data, fill)
      // The remaining checks all need the unit, so this is the only issue of such a fill.
      if (!unit) return [tr('{unitId} no longer exists in the data', { unitId: fill.unitId })]
      const slot = slotOf(slots, fill.slotKey)
      const seat = { data, force, detachment, fill, unit }
      // A slot that still exists is checked for whether the unit fits it. If it is gone, that is
      // the issue, unless the definition is unknown too: then the sentence would have no
      // detachment to name, and nothing is said about the slot.
      const misplaced = slot
        ? slotFitIssues(seat, slot)
        : def
          ? [tr('{name}: fills a slot {name2} no longer has', { name: unit.name, name2: def.name })]
          : []
      return [
        ...misplaced,
        ...unavailableOptionIssues(unit, fill.config, offerCtxFor(data, force, detachment, fill)),
        ...unitConfigIssues(seat),
        ...advantageIssues(seat),
        ...detachmentDemandIssues(seat),
      ]
    }
    // Gives one entry per sentence, not one per unit. `slotsOfIssues` depends on this, since it
    // matches entries and issues by index.
    return detachment.fills.flatMap((fill) =>
      issuesOf(fill).map((issue) => ({ issue, detKey: detachment.key, slotKey: fill.slotKey })),
    )
  }),
)

/**
 * Compared with the names of sworn oaths and with the `oathGate` of option groups, so it must be
 * spelled as in the game data.
 */
const DESPERATION = 'The Weapons of Desperation'

/** Whether both groups exchange the same item. */
const exchangeSame = (a: HH3OptionGroup, b: HH3OptionGroup): boolean =>
  (a.default !== undefined && a.default === b.default) ||
  (a.exchangeSlot !== undefined && a.exchangeSlot === b.exchangeSlot)

/** Names of options and groups that take this group's item away. */
const closersOf = (group: HH3OptionGroup): readonly string[] => [
  ...(group.zeroedBy ?? []),
  ...(optionNamed(group, group.default)?.zeroedBy ?? []),
]

/**
 * Issues with the Weapons of Desperation, which swap a warband's bolters for reclaimed arms: bolters that were kept, or
 * exchanged for something else.
 */
function desperationIssues(data: HH3Data, force: HH3Roster, detachment: HH3Detachment): string[] {
  // Asked for each detachment, since an allied contingent swears oaths of its own.
  if (!detOaths(data, force, detachment).oaths.includes(DESPERATION)) return []
  return detachment.fills.flatMap((fill) => {
    const unit = unitOfFill(data, fill)
    if (!unit) return []
    const { name } = unit
    // Leaves out the groups of models that the unit doesn't have at its present size, so they
    // can't cause an issue.
    const groups = groupsOfPresentModels(unit, fill.config)
    const reclaimed = groups.filter(({ group }) => group.oathGate === DESPERATION)
    // Works out what the models carry after all picks. The picks alone wouldn't show whether one
    // of the models still has its default weapon.
    const loadout = configuredLoadout(unit, fill.config, offerCtxFor(data, force, detachment, fill))
    const carried = new Set(loadout.flatMap(({ lines }) => lines.map((line) => line.name)))
    // True as soon as a default weapon of a reclaimed group is still carried by anyone. A band
    // without any picks is reported for this reason.
    const kept = reclaimed.some(({ group }) => group.default !== undefined && carried.has(group.default))
    // Looks for an ordinary group of the same model that gives up the same item as a reclaimed
    // group. It counts as used if something was picked in it, or if a pick elsewhere takes its
    // item away. Picking a Chainblade in such a group is an issue even if the band has taken its
    // reclaimed arms.
    const exchanged = groups.some(
      ({ key, group, model }) =>
        group.oathGate !== DESPERATION &&
        reclaimed.some((other) => other.model === model && exchangeSame(group, other.group)) &&
        exchangedPicks(fill.config, key, group) + exclusivePicks(unit, fill.config, closersOf(group), group) >
          0,
    )
    // The two issues don't exclude each other: a unit can have kept some of its weapons and
    // exchanged others.
    return [
      ...(kept
        ? [
            tr(
              '{name}: The Weapons of Desperation swaps its bolters and bolt pistols; pick the reclaimed arms',
              { name },
            ),
          ]
        : []),
      ...(exchanged
        ? [
            tr(
              '{name}: The Weapons of Desperation bars its bolters and bolt pistols from other exchange lists',
              { name },
            ),
          ]
        : []),
    ]
  })
}

function eligibilityIssues(data: HH3Data, force: HH3Roster, { detachment, fill, unit }: TakenSlot): string[] {
  if (!unit) return []
  const issues: string[] = []
  // A unit without an allegiance serves either side.
  if (unit.allegiance && unit.allegiance !== force.allegiance) issues.push(wrongAllegianceText(unit))
  // The refusal comes as a function that builds its sentence, so it has to be called to get the
  // text.
  const closed = provenanceRefusal(data, force, detachment, unit)
  if (closed) issues.push(closed())
  // Units that are a Command choice as well need no special assignment, so only those that fit
  // High Command alone are meant.
  const assignable = !unitFitsRole(unit, 'Command') && unitFitsRole(unit, 'High Command')
  // Uses the stored role. A marshal placed in a Command slot without the advantage gets this issue
  // in addition to the one in `brokenUnits` about its slot.
  if (fill.role === 'Command' && fill.advantage !== SPECIAL_ASSIGNMENT && assignable) {
    issues.push(
      tr('{name} is a High Command choice and may hold a Command Slot only through Special Assignment', {
        name: unit.name,
      }),
    )
  }
  return issues
}

function riteIssues(data: HH3Data, force: HH3Roster): string[] {
  // A rite only counts for a force that has a list of its own. All others are treated as following
  // the usual one.
  const rite = (force.legion && force.ritePackage) || 'astartes'
  // Reads the force's field and not `rite`, so the allegiance is checked even if the force has no
  // list.
  const disloyal = force.ritePackage === 'hereticus' && force.allegiance !== 'traitor'
  const closed = force.detachments.flatMap((detachment) => {
    const def = detachmentDef(data, detachment.defId)
    if (!def?.riteGate || def.riteGate === rite) return []
    // An empty warlord detachment isn't fielded, and in a small force it isn't even shown.
    if (def.kind === 'warlord' && detachment.fills.length === 0) return []
    const v = def.riteGate === 'hereticus' ? tr('Hereticus') : tr('Astartes')
    return [tr('{name} is only allowed under the Legiones {v} Rite of War', { name: def.name, v })]
  })
  return [...(disloyal ? [tr('the Legiones Hereticus rite requires the Traitor allegiance')] : []), ...closed]
}

function warlordIssues(data: HH3Data, force: HH3Roster, detachment: HH3Detachment): string[] {
  const def = detachmentDef(data, detachment.defId)
  // Forces start with an empty warlord detachment. Without this test, each small force would be
  // told that it needs 3,000 points.
  if (def?.kind !== 'warlord' || detachment.fills.length === 0) return []
  const { name, requiredWarlord } = def
  const issues: string[] = []
  // A force of exactly the minimum passes. The sentence spells the number out, so it has to change
  // along with the constant.
  if (force.pointsLimit < WARLORD_DETACHMENT_MIN_POINTS) {
    issues.push(tr('the {name} may only be selected in a 3,000 point or larger army', { name }))
  }
  const units = detachment.fills.map((fill) => unitOfFill(data, fill))
  // One Paragon anywhere in the detachment is enough. A unit that the data lacks can't count as
  // one.
  if (!units.some((unit) => unit && hasParagonModel(unit))) {
    issues.push(tr('the {name} must include at least one Paragon', { name }))
  }
  // If no fill has the Warlord role, the index is -1 and the leader undefined. A court with a
  // required warlord then reports that he is missing.
  const leader = units[detachment.fills.findIndex((fill) => fill.role === 'Warlord')]
  if (requiredWarlord && leader?.name !== requiredWarlord) {
    issues.push(tr('the {name} must be led by {requiredWarlord}', { name, requiredWarlord }))
  }
  return issues
}

/** Issues with what the primary detachment demands of the other detachments, and of the army as a whole. */
function termsIssues(data: HH3Data, force: HH3Roster, seats: readonly TakenSlot[]): string[] {
  // Without such terms there is nothing to check here.
  const terms = armyWideRulesOf(data, force)
  if (!terms) return []
  const others = force.detachments.flatMap((detachment) => {
    const def = detachmentDef(data, detachment.defId)
    // An empty warlord court isn't fielded.
    return def && (def.kind !== 'warlord' || detachment.fills.length) ? [def] : []
  })
  // Copies are recognised by identity, which works because `detachmentDef` gives the same object
  // for the same id. The set makes sure that three copies where one is allowed give a single
  // issue.
  const tooMany = [...new Set(others)].filter(
    (def) => others.filter((other) => other === def).length > maxDetachmentCopies(terms, def),
  )
  const { needs, name: notBeside } = terms
  // The unit may be in any detachment, allied ones included.
  const isMissed = needs && !seats.some(({ unit }) => unit && unitHasRule(unit, needs))
  return [
    ...tooMany.map((def) => {
      const { name } = def
      // A maximum of 0 means that the detachment is not allowed at all, which needs a different
      // sentence.
      const hi = maxDetachmentCopies(terms, def)
      return hi
        ? tr('{name}: at most {hi} allowed', { name, hi })
        : tr('{name} is barred by {notBeside}', { name, notBeside })
    }),
    ...(isMissed
      ? [tr('{name} needs {armyRequires} in the army', { name: notBeside, armyRequires: needs })]
      : []),
  ]
}

function poolIssues(data: HH3Data, force: HH3Roster, pools: Pools): string[] {
  const { pointsLimit } = force
  const { points, warlordLowPool, warlordLowCap, alliedPool, alliedCap } = pools
  const issues: string[] = []
  // Here and for both caps, only going over is an issue: 500 of 500 passes, 500 of 499 doesn't.
  if (points > pointsLimit) {
    issues.push(tr('{points} points exceeds the {pointsLimit} limit', { points, pointsLimit }))
  }
  if (warlordLowPool > warlordLowCap) {
    issues.push(
      tr('Warlord and Lords of War total {warlordLowPool}, over the {warlordLowCap} (25%) cap', {
        warlordLowPool,
        warlordLowCap,
      }),
    )
  }
  if (alliedPool > alliedCap) {
    issues.push(
      tr('Allied contingents total {alliedPool}, over the {alliedCap} (50%) cap', { alliedPool, alliedCap }),
    )
  }
  // Counts detachments by kind, whether or not they hold units. A second one is an issue even
  // while it is empty.
  const lords = force.detachments.filter(
    (detachment) => detachmentDef(data, detachment.defId)?.kind === 'lord-of-war',
  )
  if (lords.length > 1) issues.push(tr('an army fields at most one Lord of War Detachment'))
  return issues
}

function drawIssues(data: HH3Data, force: HH3Roster, detachment: HH3Detachment): string[] {
  return fillsFromForeignLists(data, force, detachment).map((fill) => {
    const { factionId } = fill
    // The fill may name a unit that the data lacks, so its id stands in for the name.
    const v = unitOfFill(data, fill)?.name ?? fill.unitId
    const v2 = detachmentDef(data, detachment.defId)?.name ?? tr('this detachment')
    return tr('{v} is from the {factionId} list, which {v2} may not draw from', { v, factionId, v2 })
  })
}

const capIssues = (data: HH3Data, force: HH3Roster): string[] =>
  RULE_ARMY_CAPS.flatMap(({ rule: ruleName, cap }) => {
    const carried = unitCountWithLimitedRule(data, force, ruleName)
    // Gives one issue for each rule, not for each unit: two heralds where one is allowed are
    // reported once, with the number 2.
    if (carried <= cap) return []
    return [
      cap === 1
        ? tr('an army may include only one model with {ruleName}, and this one has {carried}', {
            ruleName,
            carried,
          })
        : tr('an army may include only {cap} models with {ruleName}, and this one has {carried}', {
            cap,
            ruleName,
            carried,
          }),
    ]
  })

function creditIssues(data: HH3Data, force: HH3Roster): string[] {
  // A detachment that was never linked is not an orphan. Only a key that no detachment of the
  // force has any more counts.
  const orphans = force.detachments
    .filter(({ linkedTo }) => linkedTo !== undefined && !detachmentOf(force, linkedTo))
    .map(({ defId }) =>
      tr('{v} is linked to an allied detachment that no longer exists', {
        v: detachmentDef(data, defId)?.name ?? defId,
      }),
    )
  const allies = force.detachments
    .filter(({ defId }) => detachmentDef(data, defId)?.kind === 'allied')
    .map(({ key }) => key)
  // The main contingent and each allied one earn and spend separately, so a surplus in one can't
  // make up for a shortage in another. A negative figure means that more was taken than earned.
  const overspent = [MAIN_CONTINGENT, ...allies].filter((contingent) => {
    const { rawAux, rawApex } = allowance(data, force, contingent)
    return rawAux < 0 || rawApex < 0
  })
  const locked = noLongerUnlocked(data, force).map(({ name }) =>
    tr('{name} is no longer unlocked by anything in the force', { name }),
  )
  // Goes by the link alone, so it covers each detachment that extends another.
  const closed = force.detachments
    .filter(({ linkedTo }) => linkedTo)
    .map(({ defId }) => detachmentDef(data, defId))
    .flatMap((def) => (def?.neverAllied ? [tr('{name} is closed to allies', { name: def.name })] : []))
  // The order of the sentences differs from the order of the steps above. Two allied contingents
  // that overspend give the same sentence twice, as it names neither.
  return [
    ...orphans,
    ...locked,
    ...closed,
    ...overspent.map((contingent) =>
      contingent === MAIN_CONTINGENT
        ? tr('more detachments than the force has earned')
        : tr('an allied contingent holds more detachments than it has earned'),
    ),
  ]
}

function traitIssues(data: HH3Data, force: HH3Roster, seats: readonly TakenSlot[]): string[] {
  // The rule compares the army's own Mechanicum with an allied one, so it needs a Mechanicum
  // force.
  if (force.legion !== MECHANICUM) return []
  const allied = seats.filter(
    ({ detachment }) =>
      contingentOf(data, detachment) !== MAIN_CONTINGENT && detLegion(force, detachment) === MECHANICUM,
  )
  if (!allied.length) return []
  // Only the primary detachment matters, not the others of the main contingent.
  const primary = seats.filter(({ detachment }) => detachment.key === PRIMARY_DETACHMENT_KEY)
  const fielded = traitsAmong(data, force, primary, MECHANICUM_TRAITS)
  // The traits of the primary detachment are passed as the ones to look for, so just those that a
  // unit shares with it come back. If both have Reductor, the allied unit is named with it. A seat
  // without a unit gives no traits, which is why `seat.unit!` can't fail.
  return allied.flatMap((seat) =>
    traitsAmong(data, force, [seat], fielded).map((t) =>
      tr(
        '{name}: an allied Mechanicum contingent may not field the {t} Faction Trait the Primary Detachment already fields',
        { name: seat.unit!.name, t },
      ),
    ),
  )
}

/** The given traits that any of the units have, printed or picked. */
function traitsAmong(
  data: HH3Data,
  force: HH3Roster,
  seats: readonly TakenSlot[],
  traits: readonly string[],
): string[] {
  const rules = new Set(
    seats.flatMap(({ detachment, fill, unit }) =>
      unit ? effectiveRules({ data, force, detachment, fill, unit }).map(({ name }) => name) : [],
    ),
  )
  // Filters the given list instead of the units' rules, so the result keeps that list's order, and
  // a trait that several units have appears once.
  return traits.filter((trait) => rules.has(trait))
}

/**
 * Reports units with different traits if they must all share one, like the Daemons of an army and the Mechanicum units
 * in most kinds of detachment.
 */
function mixedTraitIssues(data: HH3Data, force: HH3Roster, seats: readonly TakenSlot[]): string[] {
  // For Daemons, the whole army is compared at once. The rule for single detachments below is then
  // skipped.
  if (force.legion === DAEMONS) {
    const held = traitsAmong(data, force, seats, DOMINIONS)
    // Units without any of these traits don't matter: none or one among all of them is fine, and
    // only a second one is a mix.
    if (held.length < 2) return []
    return [
      tr('an army’s Daemons must share one Ætheric Dominion; these have {join}', {
        join: held.join(', '),
      }),
    ]
  }
  return force.detachments.flatMap((detachment) => {
    const def = detachmentDef(data, detachment.defId)
    if (!def?.sharesTrait || detLegion(force, detachment) !== MECHANICUM) return []
    // Comparing by identity works because the seats hold the detachment objects of this same
    // force.
    const own = seats.filter((seat) => seat.detachment === detachment)
    const held = traitsAmong(data, force, own, MECHANICUM_TRAITS)
    if (held.length < 2) return []
    return [
      tr('{name}: its units must share one Faction Trait; these have {join}', {
        name: def.name,
        join: held.join(', '),
      }),
    ]
  })
}

/** The issues that come last in a force's list: weapons and traits that units still have to choose. */
export const unarmedUnits = memoizePair((data: HH3Data, force: HH3Roster): PlacedIssue[] =>
  seatsOf(data, force).flatMap(({ detachment, fill, unit }) => {
    if (!unit) return []
    const context = offerCtxFor(data, force, detachment, fill)
    const { key: detKey } = detachment
    const { slotKey } = fill
    // The unit's name is put in front, giving sentences such as "Bare: Arms: choose 1".
    return unarmedIssues(unit, fill.config, context).map((issue) => ({
      issue: joinWithColon(unit.name, issue),
      detKey,
      slotKey,
    }))
  }),
)

/** The points of a force and every breach of the rules in it. Cached for each version of a force. */
export const rosterTotals: (data: HH3Data, force: HH3Roster) => HH3Totals = memoizePair(
  (data: HH3Data, force: HH3Roster) => {
    // Looked up once and passed on, so the pools and the checks that take seats all see the same
    // units.
    const seats = seatsOf(data, force)
    const pools = poolsOf(data, force, seats)
    const each = (check: (data: HH3Data, force: HH3Roster, detachment: HH3Detachment) => string[]) =>
      force.detachments.flatMap((detachment) => check(data, force, detachment))
    // `brokenUnits` has to stay first and `unarmedUnits` last, as `slotsOfIssues` finds their
    // issues by position. A new check has to go between them, or issues would lead to the wrong
    // slots.
    const issues = [
      ...brokenUnits(data, force).map(({ issue }) => issue),
      ...subFactionIssues(data, force),
      ...oathIssues(data, force),
      ...each(desperationIssues),
      ...seats.flatMap((seat) => eligibilityIssues(data, force, seat)),
      ...riteIssues(data, force),
      ...each(warlordIssues),
      ...termsIssues(data, force, seats),
      ...poolIssues(data, force, pools),
      ...each(drawIssues),
      ...capIssues(data, force),
      ...creditIssues(data, force),
      ...traitIssues(data, force, seats),
      ...mixedTraitIssues(data, force, seats),
      ...unarmedUnits(data, force).map(({ issue }) => issue),
    ]
    return { ...pools, issues }
  },
)

/** The slot in which each issue can be fixed; undefined for issues of the whole force. */
export const slotsOfIssues = memoizePair((data: HH3Data, force: HH3Roster) => {
  // Both lists are cached, so these are the very entries whose sentences went into the totals.
  const [first, last] = [brokenUnits(data, force), unarmedUnits(data, force)]
  const { length } = rosterTotals(data, force).issues
  // Counts from the front for the first list and from the back for the last. With 4 issues, of
  // which each list has 1, index 0 is `first[0]` and index 3 is `last[3 - 4 + 1]`, so `last[0]`.
  // Index 1 gives `last[-2]`, which is undefined, as it should be for an issue of the whole force.
  return Array.from({ length }, (_, at) => first[at] ?? last[at - length + last.length])
})
