/*
 * Plays random series of changes on one list that is open in two windows over the same storage,
 * and compares the app with a simple model of what should have happened. The model is `past`, the
 * list's content after each step that the current window can undo. Moves made with `changes`
 * extend it, `takesBack` walks along it, and reopening the app starts it afresh. After the moves,
 * the list's points are added up independently, and the list must come back unchanged from its
 * share code and, if it has units, from its exported text.
 */
import { readFileSync } from 'node:fs'
import { isDeepStrictEqual } from 'node:util'
import { expect, vi } from 'vitest'
import { installContent } from '@/i18n/content'
import { installDataLanguage, LANGUAGES, type Lang } from '@/i18n/tr'
import { type CourseMove, playRandomCourses, type RandomSource } from '@/platform/testing/courses'
import { createMemoryStore, type MemoryStore } from '@/platform/testing/memoryStore'
import { loadCatalog } from '@/prefs/language'
import { offlineCloud } from '@/sync/testing/cloud'
import type { Datasheet } from '../data/records'
import { getEditionFactions, installEdition, pricingFor } from '../data/registry'
import { parseTenthPayload } from '../data/tenth'
import { type AllyOffer, allyCatalog } from '../screens/add/allyCatalog'
import { attachmentOf } from '../screens/editor/entry/attachment'
import { enhancementOffersOf } from '../screens/editor/entry/offers'
import { withRandomTap } from '../screens/editor/loadout/testing'
import { exportAndReimport, seen } from '../sharing/testing'
import { detachmentsOfferedTo } from './formats/patrols'
import { createListStore } from './listStore'
import { clampComp } from './loadout/clamp'
import { unitLoadout } from './loadout/defaults'
import { editionAndFactionOf, unitAsAdded } from './loadout/initialLoadout'
import { wargearCost } from './loadout/kitCost'
import { rosterPoints } from './loadout/points'
import { compositionAndSizeOf } from './loadout/unitSizes'
import { createListOperations, type ListOperations } from './operations'
import type { Roster, RosterUnit } from './records'
import { addLimitFor } from './rules/addLimits'
import { unitStatusInList } from './rules/unitStatusInList'
import { compactToRoster, decodeRosterShare, encodeRosterShare } from './shareCode'
import { compForTierChange } from './transactions'
import { unitData } from './unitData'

vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {} }))
/**
 * Mock factories run before the rest of this module, so the set they share has to be hoisted with
 * them.
 */
const windows = vi.hoisted(() => new Set<(message: unknown) => void>())
vi.mock('@/platform/windows', () => ({
  tellOtherWindows(message: unknown) {
    // Copied at once, as a message between real windows would be, so the receiver shares no
    // objects with the sender. Delivery takes 20 ms on the timers, and the sender's own listener
    // hears the message too.
    const copy = structuredClone(message)
    setTimeout(() => {
      for (const hear of windows) hear(copy)
    }, 20)
  },
  onOtherWindow(hear: (message: unknown) => void) {
    windows.add(hear)
    return () => windows.delete(hear)
  },
}))

// The path is relative to the working directory, so the tests have to be started from the
// project's root.
installEdition(parseTenthPayload(readFileSync('server/files/data/10e.json', 'utf8')))

/** One of two browser windows. `past`: the list after each change that can be undone in this window. */
interface AppWindow {
  lists: ListOperations
  close(): void
  /**
   * The first entry is the content when the window opened and can't be undone, so three entries
   * mean two steps.
   */
  past: unknown[]
}

/** The window that the player is using, and the other open one. */
interface Table extends AppWindow {
  storage: MemoryStore
  id: string
  /**
   * Shares `storage` with the current window but has its own store and its own undo history.
   */
  other: AppWindow
}

/**
 * Without an id, `past` stays empty; `begin` uses that for the window that creates the list. The
 * wait lets the lists load, since `store.get` would otherwise not find the list yet.
 */
async function open(storage: MemoryStore, id?: string): Promise<AppWindow> {
  const store = createListStore(storage, offlineCloud)
  store.follow('anon', null)
  await vi.advanceTimersByTimeAsync(0)
  return { lists: createListOperations(store), close: store.stop, past: id ? [whole(store.get(id)!)] : [] }
}

/**
 * Reads the list anew, because a change replaces the list's object instead of altering it.
 */
const listOn = ({ lists, id }: Table) => lists.getRoster(id)!

/** The list's content without ids and times, so that copies can be compared. */
function whole({ units, ...roster }: Roster): unknown {
  const list = { ...roster, units, id: '', createdAt: '', updatedAt: '', editedAt: '' }
  // Drops empty values such as false, 0 and '' from objects, so a switch that was turned off
  // equals one that was never set.
  const text = JSON.stringify(list, (_, value) => value || undefined)
  // Replaces each unit's uid by its place in the list wherever it occurs, including references
  // from other units. The second unit becomes "1" in both copies, so attachments can be compared
  // although the uids differ.
  return JSON.parse(units.reduce((now, { uid }, place) => now.replaceAll(uid, `${place}`), text))
}

/**
 * Adds up a list's points from datasheets and cards, to check the app's total. Wargear prices come from the list
 * itself.
 */
function reckoned(roster: Roster): number {
  const chosen = detachmentsOfferedTo(roster).filter(({ name }) => roster.detachmentNames.includes(name))
  // An Enhancement remembers its detachment, because two detachments may have cards of the same
  // name at different prices. An upgrade has none, which matches a unit without
  // `enhancementDetachment`.
  const cards = chosen.flatMap(({ name: from, enhancements = [], upgrades = [] }) => [
    ...enhancements.map((card) => ({ ...card, from })),
    ...upgrades.map((card) => ({ ...card, from: undefined })),
  ])
  const copies = new Map<Datasheet, number>()
  const prices = roster.units.map((unit) => {
    const sheet = unitData(roster, unit)!
    const allied = unit.alliedFactionId !== undefined
    // Counts units with the same datasheet in list order, because a requisition raises the price
    // from a certain copy on. If `from` is 3, the first two units cost the normal price and the
    // third the raised one.
    const copy = (copies.get(sheet) ?? 0) + 1
    copies.set(sheet, copy)
    // These defaults only keep the destructuring from failing. Without a requisition the check
    // below picks the normal prices, even though `from` is then 1. Allied prices fall back to the
    // ordinary raised ones.
    const { from = 1, pricing = [], alliedPricing = pricing } = sheet.requisition ?? {}
    const raised = allied ? alliedPricing : pricing
    const rows = sheet.requisition && copy >= from ? raised : pricingFor(sheet, allied)
    const held = unit.enhancementName ?? unit.upgradeName
    const card = cards.find(({ name, from }) => name === held && from === unit.enhancementDetachment)
    // A unit without a card, or whose card no chosen detachment offers, adds nothing for it.
    return rows[unit.tierIndex]!.points + (card?.points ?? 0) + (unit.wargearPoints ?? 0)
  })
  return prices.reduce((sum, price) => sum + price, 0)
}

/** Switches the app and the names in the game data to a language, as on a player's phone. */
async function speak(language: Lang) {
  // The catalog has to be loaded before the names in the game data can be switched. English reads
  // no content file and passes null instead.
  installDataLanguage(language, (await loadCatalog(language))!)
  installContent(
    language === 'en' ? null : JSON.parse(readFileSync(`server/files/i18n/${language}.json`, 'utf8')),
  )
}

type Change = (roster: Roster, table: Table, chance: RandomSource) => string | undefined

/**
 * Wraps a change so that `past` stays in step with the app. The change returns a description, or
 * undefined if it found nothing to do.
 */
const changes =
  (change: Change): CourseMove<Table> =>
  (table, chance) => {
    // Changes in quick succession would be a single undo step.
    vi.advanceTimersByTime(1000)
    const roster = listOn(table)
    const did = change(roster, table, chance)
    const now = whole(listOn(table))
    // A change may leave the content as it was, for instance by choosing the size a unit already
    // has. That must not count as an undo step.
    if (!isDeepStrictEqual(now, table.past.at(-1))) table.past.push(now)
    // A new list object means that the change also reaches the other window, which then forgets
    // its history. This compares objects, not content, so it applies even if the content is the
    // same.
    if (listOn(table) !== roster) table.other.past = [now]
    return did
  }

/**
 * Picks a random unit for the change. In a list without units there is nothing to pick and the
 * move does nothing.
 */
const ofUnit = (
  change: (unit: RosterUnit, roster: Roster, table: Table, chance: RandomSource) => string | undefined,
) =>
  changes((roster, table, chance) => {
    const unit = chance.oneOf(roster.units)
    return unit && change(unit, roster, table, chance)
  })

const adds = changes((roster, { lists, id }, chance) => {
  const { units } = getEditionFactions(roster.edition!).find((faction) => faction.id === roster.factionId)!
  const sheet = chance.oneOf(units)
  // Stops at the limit for this datasheet, as `addsAlly` and `copies` do too, so the list doesn't
  // grow past it.
  if (addLimitFor(roster, sheet).atMax) return
  lists.addUnit(id, unitAsAdded(sheet, undefined, editionAndFactionOf(roster)))
  return `adds ${sheet.name}`
})

const addsAlly = changes((roster, { lists, id }, chance) => {
  const { allied } = allyCatalog(roster, roster.factionName)
  const ally = chance.oneOf(allied)
  if (!ally || addLimitFor(roster, ally.unit, ally.factionId).atMax) return
  // Skip an ally that two factions offer at the same price: an exported text doesn't name the ally's faction.
  const offer = ({ unit }: AllyOffer) => JSON.stringify([unit.name, pricingFor(unit, true)])
  // The filter finds the ally itself as well, so a count above 1 means that another faction has
  // the same offer.
  if (allied.filter((other) => offer(other) === offer(ally)).length > 1) return
  lists.addUnit(id, unitAsAdded(ally.unit, ally.factionId, editionAndFactionOf(roster, ally.factionId)))
  return `adds the ally ${ally.unit.name} of ${ally.factionName}`
})

const removes = ofUnit((unit, _, { lists, id }) => {
  lists.removeUnit(id, unit.uid)
  return `removes ${unit.name}`
})

const copies = ofUnit((unit, roster, { lists, id }) => {
  if (addLimitFor(roster, unitData(roster, unit)!, unit.alliedFactionId).atMax) return
  lists.duplicateUnit(id, unit.uid)
  return `copies ${unit.name}`
})

const resizes = ofUnit((unit, roster, { lists, id }, chance) => {
  const sheet = unitData(roster, unit)!
  // Picks any price row, the current one included. If there are no rows, `tier` is undefined and
  // the move ends.
  const tierIndex = chance.below(pricingFor(sheet, Boolean(unit.alliedFactionId)).length)
  const tier = pricingFor(sheet, Boolean(unit.alliedFactionId))[tierIndex]
  if (!tier) return
  // The size, its points and the models have to change together, or the unit's points would belong
  // to another size than its models.
  lists.updateUnit(id, unit.uid, {
    tierIndex,
    points: tier.points,
    ...compForTierChange(sheet, unit, tierIndex),
  })
  return `makes ${unit.name} ${tier.models} models strong`
})

const arms = ofUnit((unit, roster, { lists, id }, chance) => {
  const sheet = unitData(roster, unit)!
  const { composition, size } = compositionAndSizeOf(sheet, unit)
  // Starts from the unit's present loadout and makes one random tap on it. The result is empty if
  // the datasheet has no composition or the tap yields nothing.
  const chosen =
    composition &&
    withRandomTap({ composition, size, comp: unitLoadout(composition, size, unit.comp) }, chance)
  if (!chosen) return
  const comp = clampComp(composition, size, chosen)
  // The wargear price is worked out from the clamped loadout, the one that is stored. `reckoned`
  // takes this price over from the unit, so a wrong one here would go unnoticed there.
  lists.setUnitComp(id, unit.uid, { comp, wargearPoints: wargearCost(composition, comp, sheet.wargear) })
  return `arms ${unit.name}: ${JSON.stringify(comp)}`
})

/** A random choice out of everything that the list's units can be given now. */
function anyOffer<T>({ units }: Roster, chance: RandomSource, offersTo: (unit: RosterUnit) => readonly T[]) {
  // Chooses among pairs of unit and offer, not among units first. A unit with five offers is
  // therefore five times as likely as a unit with one, and the result is missing only if no unit
  // has an offer.
  return chance.oneOf(units.flatMap((unit) => offersTo(unit).map((offer) => ({ unit, offer }))))
}

const leads = changes((roster, { lists, id }, chance) => {
  const seat = anyOffer(roster, chance, (unit) => attachmentOf(roster, unit).bgOptions)
  if (!seat) return
  lists.setUnitAttachment(id, seat.unit.uid, seat.offer.uid)
  return `attaches ${seat.unit.name} to ${seat.offer.name}`
})

const takesEnhancement = changes((roster, { lists, id }, chance) => {
  const card = anyOffer(roster, chance, (unit) => {
    const { eligibleForEnh, atEnhCap, attachedEnhBlock, enhancements } = enhancementOffersOf(roster, unit)
    // A unit that can't take an Enhancement, a list that has reached its cap, or a block from an
    // attached unit each leave this unit without offers.
    if (!eligibleForEnh || atEnhCap || attachedEnhBlock) return []
    // Only Enhancements with a unique name. An exported text can't tell the others apart.
    return enhancements.filter((card) =>
      enhancements.every((other) => other === card || other.name !== card.name),
    )
  })
  if (!card) return
  lists.setUnitEnhancement(id, card.unit.uid, card.offer)
  return `gives ${card.offer.name} to ${card.unit.name}`
})

const takesUpgrade = changes((roster, { lists, id }, chance) => {
  const card = anyOffer(roster, chance, (unit) => enhancementOffersOf(roster, unit).availableUpgrades)
  if (!card) return
  lists.setUnitUpgrade(id, card.unit.uid, card.offer)
  return `gives ${card.offer.name} to ${card.unit.name}`
})

const choosesDetachment = changes((roster, { lists, id }, chance) => {
  // Detachments that the list already has aren't filtered out, so a tap can land on one of them as
  // well.
  const offered = detachmentsOfferedTo(roster)
  const detachment = chance.oneOf(offered)
  // Another detachment could rule out an ally, which would then not be read back from the exported text.
  if (!detachment || roster.units.some(({ alliedFactionId }) => alliedFactionId)) return
  lists.toggleDetachment(id, detachment.name, offered)
  return `taps the detachment ${detachment.name}`
})

const choosesKeyword = changes((roster, { lists, id }, chance) => {
  const choice = anyOffer(
    roster,
    chance,
    (unit) => unitStatusInList(roster, unit).data?.keywordChoice?.options ?? [],
  )
  if (!choice) return
  lists.setKeywordChoice(id, choice.unit.uid, choice.offer)
  return `gives ${choice.unit.name} the keyword ${choice.offer}`
})

const becomesCharacter = ofUnit((unit, roster, { lists, id }) => {
  const { canBecomeCharacter, cuAtCap } = unitStatusInList(roster, unit)
  // Skips units that can't be upgraded and lists at the cap. No move takes the upgrade away again;
  // only an undo does.
  if (!canBecomeCharacter || cuAtCap) return
  lists.setCharacterUpgrade(id, unit.uid, true)
  return `makes ${unit.name} a Character`
})

const getsName = ofUnit((unit, _, { lists, id }, chance) => {
  // Letters outside ASCII, commas, quotes and brackets are what a share code or an exported text
  // could garble, and both must return the name intact.
  const nickname = chance.oneOf(['Żar', 'The 9th, "Old" (heavy)'])
  lists.updateUnit(id, unit.uid, { nickname })
  return `calls ${unit.name} ${nickname}`
})

const namesWarlord = ofUnit((unit, roster, { lists, id }) => {
  if (!unitStatusInList(roster, unit).canBeWarlord) return
  lists.setWarlord(id, unit.uid)
  return `makes ${unit.name} Warlord`
})

/**
 * Not wrapped in `changes`, which would add the undone state to `past` as if it were a new change.
 */
const takesBack: CourseMove<Table> = (table, chance) => {
  const { lists, id, past } = table
  // Between one and four steps, but no more than the window can undo. With three entries in `past`
  // the most is two: the first undo must give the second entry and the second undo the first.
  const steps = Math.min(1 + chance.below(4), past.length - 1)
  if (!steps) return
  for (let step = 1; step <= steps; step++) {
    lists.undoRoster(id)
    expect(whole(listOn(table))).toEqual(past.at(-1 - step))
  }
  const goesOn = chance.oneIn(2)
  // Either the list stays as it is and the undone entries leave the model, or as many redos lead
  // back to the last entry.
  if (goesOn) past.length -= steps
  else for (let step = 0; step < steps; step++) lists.redoRoster(id)
  expect(whole(listOn(table))).toEqual(past.at(-1))
  // Undo and redo reach the other window like any other change, so its history starts over from
  // the present content.
  table.other.past = past.slice(-1)
  return `undoes ${steps} changes${goesOn ? '' : ' and redoes them'}`
}

const reopensApp: CourseMove<Table> = async (table) => {
  const before = whole(listOn(table))
  // Gives pending writes time to finish, since the reopened window knows only what is in the
  // storage.
  await vi.advanceTimersByTimeAsync(1000)
  table.close()
  // Replaces the window's store and history inside the same table object and leaves the other
  // window open. Undo doesn't survive a restart, so `past` begins again with one entry.
  Object.assign(table, await open(table.storage, table.id))
  expect(whole(listOn(table))).toEqual(before)
  return 'restarts the app'
}

const goesToOtherWindow: CourseMove<Table> = async (table) => {
  const { lists, close, past } = table
  const before = whole(listOn(table))
  // Longer than the 20 ms a message takes, so the other window has heard of the last change before
  // the player looks at it.
  await vi.advanceTimersByTimeAsync(1000)
  // The two windows swap places and each keeps its own history. The old window's fields were read
  // above, before this overwrites them.
  Object.assign(table, table.other, { other: { lists, close, past } })
  expect(whole(listOn(table))).toEqual(before)
  return 'switches to the other window'
}

playRandomCourses('a list can be restored from its share code and its text, and each change can be undone', {
  times: 20,
  length: 30,
  async begin(chance) {
    await speak(chance.oneOf(LANGUAGES).code)
    const storage = createMemoryStore()
    // This window only creates the list and its first detachment. Both windows of the game open
    // afterwards, so neither can undo these steps.
    const { lists, close } = await open(storage)
    const edition = chance.oneIn(3) ? '10e' : '11e'
    const { id: factionId, name: factionName } = chance.oneOf(getEditionFactions(edition))
    const pointsLimit = chance.oneOf([500, 1000, 2000, 3000])
    const id = lists.createRoster({ name: factionName, edition, factionId, factionName, pointsLimit })
    const offered = detachmentsOfferedTo(lists.getRoster(id)!)
    if (offered.length) lists.toggleDetachment(id, chance.oneOf(offered).name, offered)
    await vi.advanceTimersByTimeAsync(1000)
    close()
    return { storage, id, ...(await open(storage, id)), other: await open(storage, id) }
  },
  moves: [
    [8, adds],
    [2, addsAlly],
    [1, removes],
    [2, copies],
    [3, resizes],
    [6, arms],
    [3, leads],
    [3, takesEnhancement],
    [2, takesUpgrade],
    [3, choosesDetachment],
    [3, choosesKeyword],
    [2, becomesCharacter],
    [1, getsName],
    [1, namesWarlord],
    [1, takesBack],
    [1, reopensApp],
    [1, goesToOtherWindow],
  ],
  // Undo must be on offer exactly when the model has a step to take back. This notices both lost
  // history and steps that should have been forgotten.
  always: ({ lists, id, past }) => expect(lists.canUndoRoster(id)).toBe(past.length > 1),
  end(table) {
    const roster = listOn(table)
    expect(rosterPoints(roster)).toBe(reckoned(roster))
    // `whole` leaves out ids and times, which may differ in the decoded copy. The rest has to be
    // equal.
    expect(whole(compactToRoster(decodeRosterShare(encodeRosterShare(roster))!))).toEqual(whole(roster))
    // A list without units is left out of the round trip through text.
    if (roster.units.length) expect(seen(exportAndReimport(roster))).toEqual(seen(roster))
  },
  async clear({ close, other }) {
    // Wait for pending writes, which would otherwise happen during the next random test run.
    await vi.advanceTimersByTimeAsync(1000)
    // Closes both windows, whichever of them the player used last.
    close()
    other.close()
  },
})
