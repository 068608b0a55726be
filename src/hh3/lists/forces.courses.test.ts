/*
 * Plays random sequences of changes on a force in a store and then checks that the force survives
 * being shared as a code and as text. Each move first looks at the current force and picks a
 * change that is possible now, then passes a function to the store's `edit`. `changes` wraps such
 * a choice for the whole force, `ofUnit` for one of its units and `configures` for that unit's
 * configuration. At the end, totals and sorted text are compared, because a force read back
 * needn't keep its order.
 */
import { readFileSync } from 'node:fs'
import { expect, vi } from 'vitest'
import { type CourseMove, playRandomCourses, type RandomSource } from '@/platform/testing/courses'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import type { HH3Data, HH3Unit } from '../data/records'
import { hh3RosterToText } from '../sharing/listText'
import { parseHH3List } from '../sharing/readListText'
import { decodeHH3Share, encodeHH3Share, hh3ShareToImport } from '../sharing/shareCode'
import { primeAdvantageChoices, setFillAdvantage, setFillAdvantageRole } from './advantages'
import {
  addDetachment,
  availableDetachments,
  primaryDetachmentDefs,
  swapPrimaryDetachment,
} from './detachments'
import {
  fillOfSlot,
  HH3_POINTS_LIMITS,
  newHH3Roster,
  removeDetachment,
  setFillConfig,
  unitOfFill,
} from './force'
import { createForcesStore, type ForcesStore } from './forcesStore'
import { offerCtxFor, unitCtx, upgradeOpen } from './gates'
import { modelStepMax, modelStepMin } from './modelCounts'
import {
  oathNamed,
  oathSystemFor,
  setOathChoice,
  setOathLegion,
  setOaths,
  setSubFaction,
  subFactionFor,
  subFactionsOf,
  toggledWithLimit,
} from './muster'
import { drawsOneOf, offeredGroups, optionHeadroom } from './offers'
import { picksInGroup } from './optionGroups'
import { allegiancesOf, canFormForce } from './pack'
import { chooseOne, setModelCount, setPick, toggleUpgrade, withPicksInOpenGroups } from './picks'
import {
  type HH3Detachment,
  type HH3Fill,
  type HH3FillConfig,
  type HH3Roster,
  PRIMARY_DETACHMENT_KEY,
  WARLORD_DETACHMENT_KEY,
} from './records'
import { rosterTotals } from './rosterTotals'
import {
  alliedLists,
  canBeFilled,
  clearSlot,
  duplicateFill,
  fillSlot,
  slotCandidates,
  warlordDetachmentShown,
} from './slotFilling'
import { detSlots, grantRoleChoices, isInPrimeSlot, slotChoiceOf } from './slots'
import { maxSubFactions } from './swornOaths'

// Vitest hoists these mocks above the imports, so the modules behind the store load with an empty
// backend and an activity hook that never calls its listener.
vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {} }))

/**
 * The path is relative to the working directory, so the tests have to run from the folder that
 * contains `server`.
 */
const data: HH3Data = JSON.parse(readFileSync('server/files/data/hh3.json', 'utf8'))

interface Table {
  forces: ForcesStore
  id: string
}

/**
 * Can't be undefined here: `begin` saves the force under this id, and none of the moves removes
 * it.
 */
const forceOn = ({ forces, id }: Table) => forces.get(id)!

/** The name of a change, and the function that makes it. */
type Change = [name: string, next: (force: HH3Roster) => HH3Roster]

/**
 * Turns a choice into a move. The choice returns undefined if nothing suitable is possible; the
 * move then edits nothing and returns no name.
 */
const changes =
  (choose: (force: HH3Roster, chance: RandomSource) => Change | undefined): CourseMove<Table> =>
  (table, chance) => {
    const [name, next] = choose(forceOn(table), chance) ?? []
    if (next) table.forces.edit(table.id, next)
    return name
  }

const fillsSlot = changes((force, chance) => {
  const detachment = chance.oneOf(
    force.detachments.filter((each) => warlordDetachmentShown(data, force, each)),
  )
  const slot = chance.oneOf(
    detSlots(data, force, detachment).filter((each) => !fillOfSlot(detachment, each.slotKey)),
  )
  // Undefined if every slot of the detachment is already filled.
  if (!slot) return
  const { key } = detachment
  const sheet = chance.oneOf(slotCandidates(data, force, key, slot.slotKey))
  return (
    sheet && [
      `${key}/${slot.slotKey}: ${sheet.unit.name}`,
      (now) => fillSlot(data, now, key, slot.slotKey, sheet.factionId, sheet.unitId),
    ]
  )
})

const addsDetachment = changes((force, chance) => {
  const def = chance.oneOf(availableDetachments(data, force).filter((each) => canBeFilled(data, force, each)))
  if (!def) return
  const ally = def.kind === 'allied' ? chance.oneOf(alliedLists(data, force, def)) : undefined
  // An allied detachment needs a list of its own to draw units from, so without a possible ally
  // there is nothing to add.
  if (def.kind === 'allied' && !ally) return
  return [
    `adds ${def.name} ${ally?.name ?? ''}`,
    (now) => addDetachment(data, now, def.id, ally && { legion: ally.id }),
  ]
})

const choosesPrimary = changes((force, chance) => {
  const def = chance.oneOf(primaryDetachmentDefs(data, force))
  return (
    def && [
      `chooses ${def.name} as the primary detachment`,
      (now) => swapPrimaryDetachment(data, now, def.id),
    ]
  )
})

const dropsDetachment = changes((force, chance) => {
  // Only detachments that were added can be dropped; the primary and the warlord detachment stay.
  const added = chance.oneOf(
    force.detachments.filter(({ key }) => key !== PRIMARY_DETACHMENT_KEY && key !== WARLORD_DETACHMENT_KEY),
  )
  return added && [`drops ${added.key}`, (now) => removeDetachment(now, added.key)]
})

interface Place {
  force: HH3Roster
  detachment: HH3Detachment
  fill: HH3Fill
  unit: HH3Unit
}

const ofUnit = (choose: (place: Place, chance: RandomSource) => Change | undefined) =>
  changes((force, chance) => {
    // Lists the filled slots of all detachments together, so an empty detachment can't be picked
    // and end the move early.
    const places = force.detachments.flatMap((detachment) =>
      detachment.fills.map((fill) => ({ detachment, fill })),
    )
    const place = chance.oneOf(places)
    return place && choose({ ...place, force, unit: unitOfFill(data, place.fill)! }, chance)
  })

const clears = ofUnit(({ force, detachment: { key }, fill: { slotKey }, unit }) =>
  // Skip forces with added detachments. Removing a unit could leave one that only its own units unlock, and reading the
  // force's text then reports an issue.
  force.detachments.length > 2 ? undefined : [`removes ${unit.name}`, (now) => clearSlot(now, key, slotKey)],
)

const copies = ofUnit(({ force, detachment, fill, unit }) => {
  // The copy is made while choosing, because only its result tells whether copying is possible.
  // The change then ignores its argument and returns the finished force, which is fine as nothing
  // else edits the force in between.
  const { roster } = duplicateFill(data, force, detachment.key, fill.slotKey)
  return roster && [`copies ${unit.name}`, () => roster]
})

/** A move that changes the configuration of a unit, like a tap on the unit's page. */
const configures = (choose: (place: Place, chance: RandomSource) => [string, HH3FillConfig] | undefined) =>
  ofUnit((place, chance) => {
    const { detachment, fill, unit } = place
    const [name, config] = choose(place, chance) ?? []
    if (!config) return
    // Every new configuration goes through `withPicksInOpenGroups` before it is stored, so the
    // moves built on this one needn't do that themselves.
    return [
      `${unit.name}: ${name}`,
      (now) =>
        setFillConfig(now, detachment.key, fill.slotKey, withPicksInOpenGroups(unit, config, fill.advantage)),
    ]
  })

const countsModels = configures(({ fill: { config }, unit }, chance) => {
  const name = chance.oneOf(unit.models)?.name ?? ''
  const least = modelStepMin(unit, config, name)
  // Both limits can be reached: with a minimum of 5 and a maximum of 10, `below(6)` adds 0 to 5.
  const models = least + chance.below(modelStepMax(unit, config, name) - least + 1)
  return models >= 0 ? [`${models} ${name}`, setModelCount(config, name, models)] : undefined
})

const upgrades = configures(({ force, detachment, fill, unit }, chance) => {
  const here = unitCtx(offerCtxFor(data, force, detachment, fill), unit.models)
  // Leaves out upgrades that are fixed or belong to a group, and those with neither points nor a
  // weapon. The gates are checked against the types of all the unit's models together.
  const open = (unit.upgrades ?? []).filter(
    (each) => !each.fixed && !each.group && (each.points || each.weapon) && upgradeOpen(each, here),
  )
  const upgrade = chance.oneOf(open)
  return upgrade && [upgrade.name, toggleUpgrade(fill.config, upgrade.name)]
})

const takesWargear = configures(({ force, detachment, fill, unit }, chance) => {
  const { config } = fill
  const offer = chance.oneOf(offeredGroups(unit, config, offerCtxFor(data, force, detachment, fill)))
  const option = offer && chance.oneOf(offer.choosable)
  if (!option) return
  // For wargear taken per model, whether only one option can be drawn depends on what is already
  // picked in the group. In other groups, a cap of 1 decides it. Such options replace each other
  // through `chooseOne`, while the rest get a number.
  const single = offer.scope === 'model' ? drawsOneOf(offer, picksInGroup(config, offer.key)) : offer.cap <= 1
  if (single) return [option.name, chooseOne(config, offer.key, option.name)]
  // With room for 3, this gives 0 to 3. A 0 is wanted too, since it also tries out taking an
  // option away.
  const n = chance.below(optionHeadroom(unit, config, offer, option.name) + 1)
  return [`${n} ${option.name}`, setPick(config, offer.key, option.name, n)]
})

const takesAdvantage = ofUnit((place, chance) => {
  const { force, detachment, fill, unit } = place
  // Prime advantages belong to units in prime slots, so other units make no move.
  if (!isInPrimeSlot(data, force, detachment, fill)) return
  const open = primeAdvantageChoices({ data, ...place }).filter(({ blocked }) => blocked === undefined)
  const advantage = chance.oneOf(open)?.advantage
  if (!advantage) return
  // Only an advantage that grants a slot of the player's choice needs a role; for others this is
  // undefined and no role is set.
  const role = slotChoiceOf(advantage) && chance.oneOf(grantRoleChoices(data, force, advantage))
  return [
    `${unit.name}: ${advantage.name} ${role ?? ''}`,
    (now) => {
      // The advantage comes first, because the role is set on the fill that already carries it.
      const led = setFillAdvantage(now, detachment.key, fill.slotKey, advantage.name)
      return role ? setFillAdvantageRole(led, detachment.key, fill.slotKey, role) : led
    },
  ]
})

const takesSubFaction = changes((force, chance) => {
  const system = subFactionFor(data, force)
  // An option without an allegiance takes the force's own as its default, so it is open to both
  // sides.
  const options = system?.options.filter(
    ({ allegiance = force.allegiance }) => allegiance === force.allegiance,
  )
  const option = options && chance.oneOf(options)
  // Never deselect a sub-faction: reading its wargear from the force's text would select it again.
  if (!option || subFactionsOf(force).includes(option.name)) return
  return [
    `chooses the sub-faction ${option.name}`,
    (now) =>
      setSubFaction(
        now,
        ...toggledWithLimit(subFactionsOf(now), option.name, maxSubFactions(data, now, system!)),
      ),
  ]
})

const swears = changes((force, chance) => {
  const system = oathSystemFor(data, force)
  const oath = system && chance.oneOf(system.options)
  const { oaths = [] } = force
  // Passes if the oath is new and there is room for it. A system without a maximum gets 99 as its
  // limit.
  if (!oath || oaths.includes(oath.name) || oaths.length >= (system.max ?? 99)) return
  // An oath already sworn can exclude the new one.
  if (oaths.some((name) => oathNamed(system, name)?.excludes?.includes(oath.name))) return
  const choice = oath.choices?.length ? chance.oneOf(oath.choices) : undefined
  const armoury = oath.needsLegion ? chance.oneOf(oath.legions ?? []) : undefined
  return [
    `swears ${oath.name} ${choice ?? armoury ?? ''}`,
    (now) => {
      // The oath is sworn first, then its choice or its legion is set on the force that already
      // contains it.
      const sworn = setOaths(now, [...oaths, oath.name])
      const chosen = choice ? setOathChoice(sworn, oath.name, choice) : sworn
      return armoury ? setOathLegion(chosen, armoury) : chosen
    },
  ]
})

/**
 * The names in a force's text. Sorted, because a force read from text can have its units and items in a different
 * order.
 */
const pieces = (force: HH3Roster) =>
  hh3RosterToText(data, force)
    .split('\n')
    .map((line) => {
      // Strips the indent, the bullet and any trailing mark, then splits the line into items. For
      // example, " · 2× Sword, Axe · ✓" leaves "2× Sword" and "Axe".
      const named = line.replace(/^[\s·]+| · [⚠✓].*/g, '').split(', ')
      // Always matches, since the count is optional and the name may be empty.
      const each = named.map((piece) => /^(?:(\d+)× )?(.*)/.exec(piece)!)
      // Repeats each name by its count, so "2× Sword, Axe" becomes Axe, Sword, Sword. A text that
      // lists the same item twice instead of counting it gives the same result.
      return each.flatMap(([, count = 1, name]) => Array.from({ length: Number(count) }, () => name)).sort()
    })
    .map(String)
    .sort()

playRandomCourses('a force is unchanged after being shared as a code or as text', {
  times: 60,
  length: 40,
  begin(chance) {
    const forces = createForcesStore(createMemoryStore())
    const legion = chance.oneOf(data.factions.filter(({ id }) => canFormForce(data, id))).id
    const force = newHH3Roster(data, {
      name: 'Force',
      legion,
      allegiance: chance.oneOf(allegiancesOf(data, legion)),
      pointsLimit: chance.oneOf(HH3_POINTS_LIMITS),
    })
    // Has to happen before the first move: `edit` changes nothing if the store doesn't know the
    // id.
    forces.saveRoster(force)
    return { forces, id: force.id }
  },
  moves: [
    [8, fillsSlot],
    [2, addsDetachment],
    [1, dropsDetachment],
    [1, choosesPrimary],
    [1, clears],
    [1, copies],
    [3, countsModels],
    [2, upgrades],
    [8, takesWargear],
    [2, takesAdvantage],
    [1, takesSubFaction],
    [1, swears],
  ],
  end({ forces, id }) {
    const force = forces.get(id)!
    // Totals are compared along with the names, so a change in points or issues shows up even if
    // the text is the same.
    const seen = (roster: HH3Roster) => ({ ...rosterTotals(data, roster), pieces: pieces(roster) })
    // A code has to restore the force without issues, even if the force itself breaks rules.
    const shared = hh3ShareToImport(data, decodeHH3Share(encodeHH3Share(force))!)
    expect(shared.issues).toEqual([])
    expect(seen(shared.roster)).toEqual(seen(force))
    const read = parseHH3List(data, hh3RosterToText(data, force))!
    // Text is held to less than a code: it must be read without issues only if the force has none,
    // and names are compared only if reading reported none.
    if (!rosterTotals(data, force).issues.length) expect(read.issues).toEqual([])
    if (!read.issues.length) expect(pieces(read.roster)).toEqual(pieces(force))
  },
  // Each course creates its own store, so each one has to be stopped.
  clear: ({ forces }) => forces.stop(),
})
