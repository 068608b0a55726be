/*
 * Rebuilds a force from pasted list text and collects messages about what it couldn't use. The
 * head is read first, since it sets the legion that detachments and units are later looked up
 * with. `ListReading` then goes through the body, replacing `force` at each step, while `current`
 * and `open` say which detachment and unit the next line belongs to. A unit stays open while its
 * details arrive, with a candidate for each army list that has its name and a slot for it. The
 * next unit, detachment or choice closes it, and only then does one candidate become part of the
 * force.
 */
import { messageOf } from '@/backend/errors'
import { joinWithColon, tr } from '@/i18n/tr'
import { cleanPastedText } from '@/lists/pastedText'
import type { HH3Allegiance, HH3Data, HH3DetachmentDef, HH3OathSystem, HH3Unit } from '../data/records'
import { setFillAdvantage, setFillAdvantageRole } from '../lists/advantages'
import { addDetachment, swapPrimaryDetachment, swapWarlordDef } from '../lists/detachments'
import {
  canHaveLinkedDetachments,
  detachmentOf,
  detLegion,
  detListOf,
  fillOfSlot,
  newHH3Roster,
  setFillConfig,
  touch,
  USUAL_POINTS_LIMIT,
} from '../lists/force'
import { offerCtxFor } from '../lists/gates'
import {
  designationsFor,
  detSubFaction,
  oathNamed,
  oathSystemFor,
  oathSystemForLegion,
  setDesignation,
  setDetOathChoice,
  setDetOathLegion,
  setDetOaths,
  setDetSubFaction,
  setOathChoice,
  setOathLegion,
  setOaths,
  setRitePackage,
  setSubFaction,
  subFactionFor,
} from '../lists/muster'
import { comparableName } from '../lists/names'
import { pickedOptions, pickedUpgrades } from '../lists/optionGroups'
import {
  advantageNamed,
  detachmentDef,
  detachmentDefs,
  factionById,
  LEGIONS_SHARED_LIST,
} from '../lists/pack'
import {
  type HH3Detachment,
  type HH3Roster,
  PRIMARY_DETACHMENT_KEY,
  WARLORD_DETACHMENT_KEY,
} from '../lists/records'
import { fillSlot, slotFillBlock } from '../lists/slotFilling'
import { detSlots, fitsSlot, type HH3Slot, isInPrimeSlot, slotChoiceOf } from '../lists/slots'
import { unitCost } from '../lists/unitCost'
import { isUnitDetailLine, type KitReader, readKit } from './printedKit'
import type { ImportedForce } from './shareCode'

// Reads the text that `hh3RosterToText` writes, even after people have edited it, as a new force.

export const isHH3ListText = (text: string): boolean => /game:\s*the\s+horus\s+heresy/i.test(text)

const RULE = /^─{3,}$/
const HEADER =
  /^(Game|Faction|Rite of War|Oaths of Moment|Panoply of Old|Total|Warlord Pool|Allies):\s*(.*)$/i
/**
 * These two keys are also in `HEADER`. There they set the oaths of the whole force, while below a
 * detachment's heading they belong to that detachment alone.
 */
const SWORN = /^(Oaths of Moment|Panoply of Old):\s*(.*)$/i
const CHOICE = /^([^:]+):\s*(.+)$/
const DETAIL = /^[·•*–-]\s+(.+)$/
/**
 * Captures the name, the points and the optional tags. "Tactical Squad — 100 pts · Prime" gives
 * "Tactical Squad", "100" and "Prime". The spaces around the dash are required, so a hyphen within
 * a name doesn't end it.
 */
const UNIT = /^(.+?) [—-] (\d+(?:\.\d+)?) pts(?: · (.+))?$/
const SEPARATOR = ' · '

/** Removes the indentation, and undoes the typographic apostrophes that phones insert. */
const plainLine = (line: string) => line.replaceAll('\u00a0', '').replaceAll('’', "'").trim()
const piecesOf = (text: string) =>
  text
    .split(SEPARATOR)
    .map((piece) => piece.trim())
    .filter(Boolean)

/* ---- The head ---- */

interface Head {
  name: string
  /**
   * Undefined if the text names no faction that the data knows, or if it names the shared list,
   * which isn't a legion.
   */
  legion?: string
  allegiance: HH3Allegiance
  pointsLimit: number
  hereticus: boolean
  oaths: readonly string[]
  armoury?: string
}

const factionNamed = (data: HH3Data, name: string) =>
  data.factions.find((faction) => comparableName(faction.name) === comparableName(name))

/** Reads the details in the first lines, and returns them with the lines that follow. */
function readHead(data: HH3Data, lines: readonly string[]): { head: Head; body: readonly string[] } {
  // If this is 0 or -1, the lookups below read before the start of the array and get undefined,
  // which counts as no horizontal line.
  const game = lines.findIndex(isHH3ListText)
  // Look for the name right above the horizontal line, since people may write a greeting at the top.
  const isRuled = RULE.test(lines[game - 1]?.trim() ?? '') && lines[game - 2]?.trim()
  const first = isRuled ? game - 2 : lines.findIndex((line) => line.trim())
  const named = first >= 0 && !RULE.test(lines[first]!.trim())
  const head: Head = {
    name: named ? lines[first]!.trim() : tr('Imported Force'),
    allegiance: 'loyalist',
    pointsLimit: USUAL_POINTS_LIMIT,
    hereticus: false,
    oaths: [],
  }
  // Without a name, start on the line that was found, since it may already be part of the head.
  // Blank and horizontal lines are skipped, and the first other line that isn't a known header
  // ends the head and begins the body.
  let at = named ? first + 1 : Math.max(0, first)
  for (; at < lines.length; at++) {
    const line = plainLine(lines[at]!)
    if (!line || RULE.test(line)) continue
    const [, key, value] = HEADER.exec(line) ?? []
    if (key === undefined || value === undefined) break
    // "Game", "Warlord Pool" and "Allies" have no case here. They still have to match `HEADER`, or
    // the loop would stop at them and leave the headers after them to the body.
    switch (key.toLowerCase()) {
      case 'faction': {
        const [label = '', side = ''] = value.split(SEPARATOR)
        const id = factionNamed(data, label)?.id
        head.legion = id === LEGIONS_SHARED_LIST ? undefined : id
        if (/traitor/i.test(side)) head.allegiance = 'traitor'
        break
      }
      case 'rite of war':
        head.hereticus ||= /hereticus/i.test(value)
        break
      case 'oaths of moment':
        head.oaths = piecesOf(value)
        break
      case 'panoply of old':
        head.armoury = value.trim() || undefined
        break
      case 'total':
        // Takes the limit after the slash, not the cost before it: "2950 / 3000 pts" gives 3000.
        // Without such a number, the limit stays as it was.
        head.pointsLimit = Number(/\/\s*(\d+)\s*pts/i.exec(value)?.[1] ?? head.pointsLimit)
        break
    }
  }
  return { head, body: lines.slice(at) }
}

/* ---- Oaths ---- */

/** Finds the oath and its choice in a text such as "Old Grudge (Xenos)". Names that the data lacks stay as printed. */
function readOath(system: HH3OathSystem | undefined, text: string): { name: string; choice?: string } {
  // Only a last pair of brackets at the very end counts as the choice. "Old Grudge (Xenos)" gives
  // "Old Grudge " and "Xenos", so the name still has to be trimmed if the data doesn't have it.
  const [, before, inside] = /^(.*)\(([^()]*)\)\s*$/.exec(text) ?? []
  const named = (printed: string) =>
    system?.options.find(({ name, display }) =>
      [name, display].some((own) => own !== undefined && comparableName(own) === comparableName(printed)),
    )?.name
  // Look for the whole text first, since some oaths have brackets in their names.
  const whole = named(text)
  if (whole !== undefined || before === undefined) return { name: whole ?? text }
  const name = named(before) ?? before.trim()
  const offered = oathNamed(system, name)?.choices
  const choice = offered?.find((own) => comparableName(own) === comparableName(inside!)) ?? inside!.trim()
  return { name, choice }
}

/** The name as the data has it, or as printed if the data doesn't have it. */
const knownName = (known: readonly { name: string }[], printed: string): string =>
  known.find(({ name }) => comparableName(name) === comparableName(printed))?.name ?? printed

/* ---- Detachments and units ---- */

/**
 * Detachments by normalised name. If several have the same name, the legion's own takes precedence, then one that is
 * open to all.
 */
function detachmentNames(data: HH3Data, legion: string | undefined): ReadonlyMap<string, HH3DetachmentDef> {
  // Without a legion, a definition without a gate also counts as own, since both sides are then
  // undefined.
  const isOwn = ({ gate }: HH3DetachmentDef) => gate?.legion === legion
  const defs = new Map<string, HH3DetachmentDef>()
  for (const def of detachmentDefs(data)) {
    const key = comparableName(def.name)
    const held = defs.get(key)
    // An own definition is never replaced, and on a tie the first one stays. For example, a
    // definition gated to another legion gives way to one without a gate, and that one gives way
    // only to the legion's own.
    if (!held || (!isOwn(held) && (isOwn(def) || (!def.gate && held.gate)))) defs.set(key, def)
  }
  return defs
}

interface FoundUnit {
  factionId: string
  unit: HH3Unit
}

/** Units with this name in all army lists: the legion's own first, then the shared list's. */
function unitsNamed(data: HH3Data, name: string, legion: string | undefined): FoundUnit[] {
  const folded = comparableName(name)
  // The set keeps the order of insertion and drops repeats, so the legion's list and the shared
  // list come first and aren't searched again among the factions. `closeUnit` falls back on this
  // order when price and wargear don't settle which unit is meant.
  const lists = new Set([legion, LEGIONS_SHARED_LIST, ...data.factions.map(({ id }) => id)])
  return [...lists].flatMap((factionId) => {
    const unit = factionById(data, factionId)?.units.find((entry) => comparableName(entry.name) === folded)
    return unit ? [{ factionId: factionId!, unit }] : []
  })
}

interface PrintedUnit {
  name: string
  points: number
  prime: boolean
  advantage?: string
  role?: string
}

function readUnitLine(data: HH3Data, [, name, points, tags = '']: RegExpExecArray): PrintedUnit {
  const pieces = piecesOf(tags)
  // Whatever remains without "Prime" is the advantage, perhaps with a role in brackets. The
  // brackets are split off only if the name before them is a known advantage that lets the player
  // choose a slot. Otherwise they stay, as part of the advantage's name.
  const text = pieces.filter((piece) => piece !== 'Prime').join(SEPARATOR)
  const unit = { name: name!.trim(), points: Number(points), prime: pieces.includes('Prime') }
  const [, before, role] = /^(.*)\(([^)]+)\)$/.exec(text) ?? []
  const withRole = advantageNamed(data, before?.trim())
  if (withRole && slotChoiceOf(withRole)) return { ...unit, advantage: withRole.name, role: role!.trim() }
  return text ? { ...unit, advantage: text } : unit
}

/** A unit that a line of the text may mean, placed in a slot of `force`. */
interface SeatedUnit {
  unit: HH3Unit
  slotKey: string
  /**
   * The whole force with this unit already in its slot. Each candidate has its own, and the
   * reading adopts just the one that `closeUnit` chooses.
   */
  force: HH3Roster
  kit: KitReader
  issues: readonly string[]
}

interface OpenUnit extends PrintedUnit {
  detKey: string
  /**
   * Never empty, since `unit` opens a unit only if it found a seat. `closeUnit` relies on this
   * when it falls back on the first one.
   */
  seats: readonly SeatedUnit[]
}

/** Reads a list line by line into a force. Lines that can't be read are reported in `issues`. */
class ListReading {
  readonly issues: string[] = []
  private readonly defs: ReadonlyMap<string, HH3DetachmentDef>
  private force: HH3Roster
  /**
   * Key of the detachment that the next lines belong to. Until the first heading it is undefined,
   * so unit lines aren't recognised and choices apply to the whole force.
   */
  private current?: string
  private open?: OpenUnit
  private readonly primes: { detKey: string; slotKey: string; name: string }[] = []
  /**
   * Set once the text states a sub-faction itself. From then on `provenance` infers nothing, so
   * that a guess can't overrule what is printed.
   */
  private tellsSubFactions = false
  /**
   * The detachments that no heading has claimed yet. The first heading of such a kind takes over
   * the existing detachment, and later ones of the same kind add another.
   */
  private readonly unclaimed = new Set<string>([PRIMARY_DETACHMENT_KEY, WARLORD_DETACHMENT_KEY])

  constructor(
    private readonly data: HH3Data,
    head: Head,
  ) {
    this.force = newHH3Roster(data, head)
    this.defs = detachmentNames(data, head.legion)
    if (head.hereticus) this.force = setRitePackage(this.force, 'hereticus')
    if (head.oaths.length) {
      // The oath system is looked up from the force, so the force must exist by now. The names are
      // set before the choices, since each choice belongs to one of these oaths.
      const oaths = head.oaths.map((text) => readOath(oathSystemFor(data, this.force), text))
      this.force = setOaths(
        this.force,
        oaths.map(({ name }) => name),
      )
      for (const { name, choice } of oaths) if (choice) this.force = setOathChoice(this.force, name, choice)
    }
    if (head.armoury) this.force = setOathLegion(this.force, head.armoury)
  }

  private readonly tell = (issue: string) => {
    this.issues.push(issue)
  }

  finish(): HH3Roster {
    // No further line closes the last unit, so without this call it would be missing from the
    // force.
    this.closeUnit()
    // Report units that are printed as Prime but aren't in a prime slot. Wait until the end, since later units can make
    // a slot Prime.
    for (const { detKey, slotKey, name } of this.primes) {
      const detachment = detachmentOf(this.force, detKey)!
      if (!isInPrimeSlot(this.data, this.force, detachment, fillOfSlot(detachment, slotKey)!))
        this.tell(tr('{name}: printed as Prime but no prime slot was open', { name }))
    }
    return this.force
  }

  private readonly headed = (line: string) => this.defs.get(comparableName(line.split(SEPARATOR)[0]!))

  /**
   * Reads the lines of a force's text. The Warlord's detachment comes first, since a unit in it can change the slots of
   * the other detachments.
   */
  lines(lines: readonly string[]): void {
    const heads = lines.flatMap((line, at) => (this.headed(line) ? [at] : []))
    // Each block runs from its start to the next heading. With headings at 2 and 5, the starts are
    // 0, 2 and 5 and the ends are 2, 5 and undefined, which means up to the last line. The first
    // block holds what precedes all headings. It may be empty, but it must stay first, as its
    // choices are for the whole force.
    const blocks = [0, ...heads].map((start, place) => lines.slice(start, heads[place]))
    const isCourt = ([head = '']: readonly string[]) => this.headed(head)?.kind === 'warlord'
    const [before = [], ...detachments] = blocks
    const ordered = [...detachments.filter(isCourt), ...detachments.filter((block) => !isCourt(block))]
    for (const line of [before, ...ordered].flat()) this.line(line)
  }

  private line(line: string): void {
    const detail = DETAIL.exec(line)?.[1]
    const [, oathKey, oathValue = ''] = (this.current && SWORN.exec(line)) || []
    const [, ...rest] = line.split(SEPARATOR)
    const def = this.headed(line)
    const unit = this.current ? UNIT.exec(line) : null
    // The order of these tests matters. An oath line also has the form of a choice, so it is
    // tested earlier. A unit whose name has a comma would pass as a detail line of the unit above,
    // so `UNIT` goes before that test. `choice` comes last, since it reports whether it could use
    // the line.
    if (detail !== undefined) this.detail(detail)
    else if (oathKey !== undefined) this.sworn(oathKey, oathValue.trim())
    else if (def) this.detachment(def, rest.join(SEPARATOR).trim())
    else if (unit) this.unit(readUnitLine(this.data, unit))
    else if (this.open && isUnitDetailLine(line)) this.detail(line)
    else if (!this.choice(line)) this.tell(tr('unrecognized line: "{bare}"', { bare: line }))
  }

  private detail(content: string): void {
    if (comparableName(content) === 'empty') return
    // Every candidate gets the line, since it isn't known yet which of them the text means.
    if (this.open) for (const { kit } of this.open.seats) kit.line(content)
    else this.tell(tr('detail with no unit above it: "{content}"', { content }))
  }

  private closeUnit(): void {
    // Call this before any other change to the force. The candidates hold copies of the force from
    // when the unit's line was read, and adopting one would undo whatever was changed in between.
    if (!this.open) return
    const { detKey, seats, points, prime, advantage, role } = this.open
    this.open = undefined
    // Finishing a kit is also what fills the seat's `issues`, so they can't be judged earlier. If
    // 120 points are printed and the candidates come to 135 and 120, the second is meant, provided
    // that all its wargear found a place. If none matches, the first is used and its issues are
    // reported.
    const read = seats.map((seat) => ({ ...seat, config: seat.kit.finish() }))
    // Several lists may have a unit of this name: its wargear and its price show which one is meant.
    const isMeant = ({ unit, config, issues }: (typeof read)[number]) =>
      !issues.length && unitCost(unit, config) === points
    const { unit, slotKey, force, config, issues } = read.find(isMeant) ?? read[0]!
    this.force = force
    if (prime) this.primes.push({ detKey, slotKey, name: unit.name })
    this.issues.push(...issues)
    if (config) this.force = setFillConfig(this.force, detKey, slotKey, config)
    const taken = [...pickedOptions(unit, config).map(({ group }) => group), ...pickedUpgrades(unit, config)]
    for (const each of taken) this.provenance(detKey, each)
    if (advantage) this.force = setFillAdvantage(this.force, detKey, slotKey, advantage)
    if (advantage && role) this.force = setFillAdvantageRole(this.force, detKey, slotKey, role)
  }

  /** Reads the oaths of one detachment. */
  private sworn(key: string, value: string): void {
    this.closeUnit()
    const detKey = this.current!
    if (/^panoply/i.test(key)) {
      if (value) this.force = setDetOathLegion(this.force, detKey, value)
      return
    }
    // The detachment's own legion decides which oaths it can swear, and this may differ from the
    // legion of the force.
    const system = oathSystemForLegion(this.data, detachmentOf(this.force, detKey)?.legion)
    const oaths = piecesOf(value).map((text) => readOath(system, text))
    if (!oaths.length) return
    this.force = setDetOaths(
      this.force,
      detKey,
      oaths.map(({ name }) => name),
    )
    for (const { name, choice } of oaths) {
      if (choice) this.force = setDetOathChoice(this.force, detKey, name, choice)
    }
  }

  /**
   * Reads a choice such as "Cohort Doctrine: Iron Pattern Cohort", for the detachment above it or else for the force.
   */
  private choice(line: string): boolean {
    const { data, current } = this
    const [, label = '', value = ''] = CHOICE.exec(line) ?? []
    if (comparableName(label) === 'designation') {
      this.closeUnit()
      this.force = setDesignation(this.force, knownName(designationsFor(data, this.force), value))
      return true
    }
    const system = data.forceSystem?.subFactions?.find(
      (each) => comparableName(each.label) === comparableName(label),
    )
    // False makes `line` report the text as unrecognised. The open unit isn't closed in that case,
    // so detail lines further down still reach it.
    if (!system) return false
    this.closeUnit()
    const { force } = this
    const chosen = piecesOf(value).map((name) => knownName(system.options, name))
    this.force = current ? setDetSubFaction(force, current, ...chosen) : setSubFaction(force, ...chosen)
    this.tellsSubFactions = true
    return true
  }

  private detachment(def: HH3DetachmentDef, allyName: string): void {
    this.closeUnit()
    const { data } = this
    const { name, kind, id } = def
    const ally = allyName ? factionNamed(data, allyName) : undefined
    if (allyName && !ally) this.tell(tr('{name}: unknown allied legion "{allyName}"', { name, allyName }))

    // `delete` returns true only the first time. The kind then also serves as the detachment's
    // key, so the swap has to keep that key. If the swap throws, the force stays as it was, and
    // the units below go into the detachment that was already there.
    if (this.unclaimed.delete(kind)) {
      this.current = kind
      if (detachmentOf(this.force, kind)?.defId === id) return
      try {
        this.force = (kind === 'warlord' ? swapWarlordDef : swapPrimaryDetachment)(data, this.force, id)
      } catch (error) {
        this.tell(messageOf(error))
      }
      return
    }

    // A legion's name after the heading has two meanings. On an allied detachment it is that
    // detachment's own legion. On any other kind it points to a contingent of that legion, which
    // must already be in the force to be linked to.
    const linked = ally && kind !== 'allied'
    const contingent = linked
      ? this.force.detachments.find(
          (each) =>
            canHaveLinkedDetachments(data, this.force, each) && detListOf(this.force, each) === ally.id,
        )?.key
      : undefined
    if (linked && contingent === undefined) {
      const values = { name, name2: ally.name }
      this.tell(tr('{name}: prints {name2} but no allied contingent of that legion precedes it', values))
    }
    const options = linked
      ? { ...(contingent !== undefined && { linkedTo: contingent }) }
      : { ...(ally && { legion: ally.id }) }
    try {
      this.force = addDetachment(data, this.force, id, options)
    } catch (error) {
      // The detachment is added by hand even if the rules refuse it, since the units below would
      // otherwise land in the one before it. The number of detachments keeps the key distinct:
      // with three in the force, it ends in "-import-3".
      const message = messageOf(error)
      this.tell(tr('{name}: added despite the engine ({message})', { name, message }))
      const added: HH3Detachment = {
        key: `${id}-import-${this.force.detachments.length}`,
        defId: id,
        fills: [],
        ...(ally && { legion: ally.id }),
        ...(contingent !== undefined && { linkedTo: contingent }),
      }
      this.force = { ...touch(this.force), detachments: [...this.force.detachments, added] }
    }
    this.current = this.force.detachments.at(-1)!.key
  }

  /** Older lists don't print provenances, so infer them from units and weapons that require one. */
  private provenance(detKey: string, { subFactionGate: gate }: { subFactionGate?: string } = {}): void {
    const { data, force } = this
    if (!gate || this.tellsSubFactions) return
    const { system, subFactions } = detSubFaction(data, force, detachmentOf(force, detKey))
    // There is room for one sub-faction, or for two if the system has `secondWith`. A gate that is
    // already chosen or no longer fits changes nothing.
    if (subFactions.includes(gate) || subFactions.length >= (system?.secondWith ? 2 : 1)) return
    const chosen = [...subFactions, gate]
    // If the detachment follows the same system as the force, the choice is stored for the whole
    // force, otherwise for this detachment only.
    const isOwn = system === subFactionFor(data, force)
    this.force = isOwn ? setSubFaction(force, ...chosen) : setDetSubFaction(force, detKey, ...chosen)
  }

  private unit(printed: PrintedUnit): void {
    this.closeUnit()
    const { data } = this
    const detKey = this.current!
    const legion = detLegion(this.force, detachmentOf(this.force, detKey))
    const named = unitsNamed(data, printed.name, legion)
    // Infer the sub-faction before looking for slots, since both steps depend on the force. This
    // may replace `this.force`, so the detachment is fetched again afterwards.
    this.provenance(detKey, named.find(({ factionId }) => factionId === legion)?.unit)
    const detachment = detachmentOf(this.force, detKey)!
    const seats = named.flatMap((found) => {
      const slot = this.slotFor(detachment, found, printed)
      return slot ? [this.seat(printed, found, slot)] : []
    })
    if (seats.length) {
      this.open = { ...printed, detKey, seats }
      return
    }
    const [first, ...others] = named
    // A missing slot is reported only if it is clear which unit is meant: the name occurs in one
    // list, or its first match is from the legion's or the shared list. Matches in several foreign
    // lists count as not found.
    const isSure = first && (!others.length || [legion, LEGIONS_SHARED_LIST].includes(first.factionId))
    this.tell(isSure ? this.noSlot(detachment, first) : this.notFound(printed.name, legion))
  }

  private seat(printed: PrintedUnit, { factionId, unit }: FoundUnit, { slotKey }: HH3Slot): SeatedUnit {
    const { data } = this
    const detKey = this.current!
    const force = fillSlot(data, this.force, detKey, slotKey, factionId, unit.id)
    // Read the wargear without regard to allegiance and provenances, since not every list states them. The whole force
    // is checked later.
    const filled = detachmentOf(force, detKey)!
    const { allegiance: _, subFactions: __, ...context } = offerCtxFor(data, force, filled, printed)
    // The seat returns this same array, still empty, and the kit adds to it when it is finished. A
    // copy would stay empty and make each candidate look free of issues.
    const issues: string[] = []
    const kit = readKit(unit, context, printed.points, (issue) => issues.push(issue))
    return { unit, slotKey, force, kit, issues }
  }

  private notFound(unitName: string, legion: string | undefined): string {
    const list = factionById(this.data, legion)?.name ?? 'this force'
    return tr(
      '"{unitName}": not found in {data}, the shared Legiones Astartes list, or any vendored faction',
      {
        unitName,
        data: list,
      },
    )
  }

  private refusal(detachment: HH3Detachment, slot: HH3Slot, { factionId, unit }: FoundUnit) {
    return slotFillBlock(this.data, this.force, detachment, slot, factionId, unit.id)
  }

  private freeSlots(detachment: HH3Detachment): HH3Slot[] {
    return detSlots(this.data, this.force, detachment).filter(
      ({ slotKey }) => !fillOfSlot(detachment, slotKey),
    )
  }

  private noSlot(detachment: HH3Detachment, found: FoundUnit): string {
    const { name, roles } = found.unit
    // If a free slot suits the unit's role, something else must block it, so the message gives
    // that reason instead of claiming that there is no slot.
    const near = this.freeSlots(detachment).find((slot) => fitsSlot(found.unit, slot))
    if (near) return joinWithColon(name, this.refusal(detachment, near, found))
    const v = detachmentDef(this.data, detachment.defId)?.name ?? detachment.key
    return tr('{name}: no open {v} slot takes a {join} choice', { name, v, join: roles.join('/') })
  }

  /** The free slot that the unit most likely had, judging by the text. */
  private slotFor(
    detachment: HH3Detachment,
    found: FoundUnit,
    { prime, advantage }: PrintedUnit,
  ): HH3Slot | undefined {
    const open = this.freeSlots(detachment).filter(
      (slot) => this.refusal(detachment, slot, found) === undefined,
    )
    // An advantage may seat a unit in a slot that isn't of its own role.
    const seat = advantageNamed(this.data, advantage)?.slotRole
    const isMeant = (slot: HH3Slot) =>
      slot.factionOnly !== undefined || (seat === undefined ? fitsSlot(found.unit, slot) : slot.role === seat)
    // Tries four groups and takes the first that isn't empty: meant slots whose prime state is as
    // printed, the other meant slots, then any open slots in the same two steps. A unit printed as
    // Prime may therefore end up in an ordinary slot, which `finish` reports.
    const [suiting] = [open.filter(isMeant), open]
      .flatMap((meant) => [prime, !prime].map((wanted) => meant.filter((slot) => slot.prime === wanted)))
      .filter(({ length }) => length > 0)
    if (!suiting) return
    // Units are printed in the order of their slots, so prefer the next slot after the last one that was filled.
    const places = detSlots(this.data, this.force, detachment).map(({ slotKey }) => slotKey)
    // With slots a, b, c and d, b filled last and a and d suitable, d is chosen. In an empty
    // detachment this is -1, so the first suitable slot is next. If none follows, a slot with a
    // restriction is preferred, then the first.
    const last = places.indexOf(detachment.fills.at(-1)?.slotKey ?? '')
    const next = suiting.find(({ slotKey }) => places.indexOf(slotKey) > last)
    return next ?? suiting.find(({ restriction }) => restriction) ?? suiting[0]
  }
}

/** Reads a force from its text; null for any other text. What can't be placed is left out, and listed in `issues`. */
export function parseHH3List(data: HH3Data, text: string): ImportedForce | null {
  const plain = cleanPastedText(text)
  if (!isHH3ListText(plain)) return null
  const { head, body } = readHead(data, plain.split('\n'))
  const reading = new ListReading(data, head)
  const lines = body.map(plainLine)
  // The head has already skipped its own horizontal lines, so the first one in the body marks the
  // end of this list.
  const end = lines.findIndex((line) => RULE.test(line))
  reading.lines(lines.slice(0, end < 0 ? undefined : end).filter(Boolean))
  const roster = reading.finish()
  const below = end < 0 ? [] : lines.slice(end + 1).filter(Boolean)
  // Another game line below the end means that a second list was pasted along. Its head is read
  // just for the name in the message.
  if (below.some(isHH3ListText)) {
    const names = readHead(data, below).head.name
    reading.issues.push(tr('Not recognised and left out: {names}', { names }))
  }
  return { roster, issues: reading.issues }
}
