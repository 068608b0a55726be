import { foldName, lowerKey } from '@/basics/names'
import { tr, trk } from '@/i18n/tr'
import type { Datasheet, Enhancement } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import type { Roster, RosterUnit, ValidationIssue } from '../records'
import { error, warning } from '../rules/findings'
import { type CombatPatrol, PATROL_TYPE, patrolById, patrolsFor, patrolUnits } from './patrols'

export const PATROL = {
  name: trk('Combat Patrol'),
  points: 500,
  /** How many of the box's Enhancements a list carries. */
  enhancements: 1,
  barredCoreStratagems: ['Crushing Impact', 'Explosives', 'Rapid Ingress'],
  /** The terrain layout for a D6 roll. */
  layoutFor: (roll: number): 'A' | 'B' | 'C' => (roll <= 2 ? 'A' : roll <= 4 ? 'B' : 'C'),
  battleRounds: 5,
  boardInches: { width: 44, depth: 30 },
  reserveShare: 0.5,
  primaryMax: 45,
  primaryRoundMax: 15,
  battleReady: 10,
} as const

type Format = Pick<Roster, 'gameType' | 'edition'>

/** Boxed forces are played in the 11th edition only. */
export const isPatrol = (roster: Format | null | undefined): boolean =>
  roster?.gameType === PATROL_TYPE && rosterEdition(roster) === '11e'

export const rosterPatrol = (roster: Roster): CombatPatrol | undefined =>
  isPatrol(roster) ? patrolById('11e', roster.patrolId) : undefined

export const rosterPatrolUnits = (roster: Roster): Datasheet[] => patrolUnits(rosterPatrol(roster))

export const patrolEnhancements = (roster: Roster): Enhancement[] =>
  rosterPatrol(roster)?.detachment.enhancements ?? []

export function patrolSizeLine(roster: Roster): string {
  const box = rosterPatrol(roster)
  return box ? `${PATROL.name}: ${box.name}` : PATROL.name
}

// ---- A list as its box ----

export function patrolBoxUnits(box: CombatPatrol, newUid: () => string): RosterUnit[] {
  const names = new Map(patrolUnits(box).map((sheet) => [sheet.id, sheet.name]))
  const units: RosterUnit[] = []
  for (const { unitId, count } of box.box) {
    const name = names.get(unitId)
    if (name === undefined) continue
    for (let copy = 0; copy < count; copy++) {
      units.push({ uid: newUid(), unitId, name, tierIndex: 0, points: 0 })
    }
  }
  const warlord = units.find((unit) => unit.unitId === box.warlord)
  return units.map((unit) => (unit === warlord ? { ...unit, warlord: true } : unit))
}

/** The list rebuilt from the box. What a player may choose within the same box stays as it was. */
export function patrolRosterTx(roster: Roster, box: CombatPatrol, newUid: () => string): Roster {
  const sameBox = roster.gameType === PATROL_TYPE && roster.patrolId === box.id
  const unmatched = sameBox ? [...roster.units] : []
  const rebuilt = patrolBoxUnits(box, newUid).map(({ warlord: boxWarlord, ...fresh }) => {
    const at = unmatched.findIndex((unit) => unit.unitId === fresh.unitId)
    const old = at < 0 ? undefined : unmatched.splice(at, 1)[0]
    const unit: RosterUnit = {
      ...fresh,
      ...(old && { uid: old.uid }),
      ...(old?.enhancementName && { enhancementName: old.enhancementName, enhancementPoints: 0 }),
    }
    return { unit, old, boxWarlord }
  })
  const uids = new Set(rebuilt.map(({ unit }) => unit.uid))
  const lord =
    rebuilt.find((entry) => entry.old?.warlord) ?? rebuilt.find((entry) => entry.boxWarlord) ?? rebuilt[0]
  const units = rebuilt.map((entry): RosterUnit => {
    const target = entry.old?.attachedToUid
    return {
      ...entry.unit,
      ...(target && uids.has(target) && { attachedToUid: target }),
      ...(entry === lord && { warlord: true }),
    }
  })
  const { disposition: _, dispositionAuto: __, ...kept } = roster
  return {
    ...kept,
    edition: '11e',
    factionId: box.factionId,
    gameType: PATROL_TYPE,
    patrolId: box.id,
    pointsLimit: PATROL.points,
    dpLimit: Math.max(1, box.detachment.dp ?? 1),
    detachmentNames: [box.detachment.name],
    units,
  }
}

/** What may not differ from the box. JSON writes an absent value in a list as null. */
const boxShape = (unit: RosterUnit) => [
  unit.unitId,
  unit.alliedFactionId,
  unit.tierIndex,
  unit.comp,
  unit.wargear,
  unit.upgradeName,
  unit.characterUpgrade,
  unit.keywordChoice,
]

const sortedShapes = (units: readonly RosterUnit[]) =>
  units.map((unit) => JSON.stringify(boxShape(unit))).sort()

export function matchesBox(roster: Roster): boolean {
  const box = rosterPatrol(roster)
  if (!box) return false
  const boxed = sortedShapes(patrolBoxUnits(box, () => ''))
  return JSON.stringify(boxed) === JSON.stringify(sortedShapes(roster.units))
}

const boxSignature = (roster: Roster) =>
  JSON.stringify([
    roster.gameType,
    roster.patrolId,
    roster.edition,
    roster.factionId,
    roster.detachmentNames,
    roster.pointsLimit,
    roster.units.map((unit) => JSON.stringify([unit.uid, ...boxShape(unit)])).sort(),
  ])

/** Whether an edit leaves a boxed force its box. */
export function patrolEditAllowed(before: Roster, after: Roster): boolean {
  if (!isPatrol(before) && !isPatrol(after)) return true
  if (isPatrol(before) !== isPatrol(after)) return false
  if (boxSignature(before) === boxSignature(after)) return true
  return before.patrolId === after.patrolId && matchesBox(after)
}

// ---- Findings ----

export function patrolIssues(roster: Roster): ValidationIssue[] {
  if (!isPatrol(roster)) return []
  const box = rosterPatrol(roster)
  if (!box) {
    const message = tr('This Combat Patrol is not in this version of Quorvel. Update the app to play it.')
    return [error('patrol-unknown', message)]
  }
  const issues: ValidationIssue[] = []
  if (!matchesBox(roster)) {
    issues.push(
      error(
        'patrol-box',
        tr('This Combat Patrol has changed since this list was made.'),
        tr('Rebuild it from the box to play it.'),
      ),
    )
  }
  const offered = new Set(patrolEnhancements(roster).map((item) => item.name))
  const carriers = roster.units.filter((unit) => unit.enhancementName)
  for (const { uid, name, enhancementName: enhancement = '' } of carriers) {
    if (offered.has(enhancement)) continue
    issues.push(
      error(
        `patrol-enh-${uid}`,
        tr("{enhancement} is not one of this Combat Patrol's Enhancements.", { enhancement }),
        name,
      ),
    )
  }
  if (carriers.length > PATROL.enhancements) {
    issues.push(
      error(
        'patrol-enh-count',
        tr('A Combat Patrol plays one of its two Enhancements.'),
        carriers.map((unit) => `${unit.name}: ${unit.enhancementName}`).join(', '),
      ),
    )
  }
  if (!roster.units.some((unit) => unit.warlord)) {
    issues.push(
      warning('no-warlord', tr('No Warlord chosen'), tr('Designate one Character as your Warlord.')),
    )
  }
  return issues
}

// ---- Pasted lists ----

/** "Combat Patrol: name" or "Combat Patrol (name)"; a points size in brackets names no box. */
export const PATROL_LINE_RE =
  /^\s*combat patrol\s*(?::\s*(\S.*?)\s*$|\(\s*([^\d\s)](?:[^)]*[^\s)])?)\s*\)\s*$)/i

export function patrolFromLine(line: string | undefined, factionId?: string): CombatPatrol | undefined {
  const match = PATROL_LINE_RE.exec(line ?? '')
  const wanted = foldName(match?.[1] ?? match?.[2] ?? '')
  if (!wanted) return undefined
  return patrolsFor('11e', factionId).find((box) =>
    [box.name, ...Object.values(box.names ?? {})].some((name) => foldName(name) === wanted),
  )
}

export interface PatrolPick {
  unitId: string
  enhancement?: string
  warlord?: true
}

const BULLET = /^\s*[•▪◦·‣+-]?\s*/
const WARLORD_HEADER = /^warlord *: *(?:[a-z]+\d+: *)?(.+)$/
const ENHANCEMENT_LINE = /^(?:enhancements?|e) *: *(.+?)(?: *\([^()]*\))?$/
const WARLORD_MARK = /(?:^|, *)warlord[:.]?$/
const NO_UNIT_LINE = /^(?:attached|faction|detachment|battle size|combat patrol)\b/

/** Which of the box's units a pasted text names, and what it gives them. */
export function readPatrolPicks(text: string, box: CombatPatrol): PatrolPick[] {
  // The longest name first, so that a name within another does not take its line.
  const sheets = patrolUnits(box)
    .map((sheet) => ({ unitId: sheet.id, name: lowerKey(sheet.name) }))
    .sort((a, b) => b.name.length - a.name.length)
  const sheetIn = (line: string) => sheets.find((sheet) => line.includes(sheet.name))
  const enhancements = new Map(
    (box.detachment.enhancements ?? []).map((item) => [lowerKey(item.name), item.name]),
  )
  const picks: PatrolPick[] = []
  let warlordText = ''
  for (const raw of text.replace(/\r/g, '').split('\n')) {
    const line = lowerKey(raw.replace(BULLET, ''))
    if (!line) continue
    const header = WARLORD_HEADER.exec(line)
    if (header) {
      warlordText = header[1] ?? ''
      continue
    }
    const latest = picks.at(-1)
    const given = ENHANCEMENT_LINE.exec(line)
    if (given) {
      const enhancement = enhancements.get(given[1] ?? '')
      if (enhancement && latest) latest.enhancement = enhancement
      continue
    }
    const sheet = sheetIn(line)
    const marked = WARLORD_MARK.test(line)
    if (sheet && !NO_UNIT_LINE.test(line))
      picks.push({ unitId: sheet.unitId, ...(marked && { warlord: true }) })
    else if (!sheet && marked && latest) latest.warlord = true
  }
  const lord = warlordText && sheetIn(warlordText)
  const named = lord && picks.find((pick) => pick.unitId === lord.unitId)
  if (named) named.warlord = true
  return picks
}
