import { foldName, lowerKey } from '@/basics/names'
import { PATROL } from './patrolLists'
import { type CombatPatrol, patrolsFor, patrolUnits } from './patrols'

/** Matches "Combat Patrol: name" or "Combat Patrol (name)". A number in brackets is a points limit, not a box. */
const PATROL_LINE_RE = /^\s*combat patrol\s*(?::\s*(\S.*?)\s*$|\(\s*([^\d\s)](?:[^)]*[^\s)])?)\s*\)\s*$)/i

/** The name of the Combat Patrol box in a line, even if the app doesn't know that box. */
export function patrolNameFromLine(line: string): string | undefined {
  const match = PATROL_LINE_RE.exec(line)
  return match?.[1] ?? match?.[2]
}

export function patrolFromLine(line: string | undefined, factionId?: string): CombatPatrol | undefined {
  const wanted = foldName(patrolNameFromLine(line ?? '') ?? '')
  if (!wanted) return undefined
  return patrolsFor(PATROL.edition, factionId).find((box) =>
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
/** Matches "Warlord" on a line of its own, or among the remarks after a unit's name. */
const WARLORD_MARK = /(?:^|[,·:-] *)warlord(?:[:.]?$| *[,·-])/
const NO_UNIT_LINE = /^(?:attached|faction|detachment|battle size|combat patrol)\b/

/** Finds the box's units in a pasted text, with the Enhancement and Warlord that it gives them. */
export function readPatrolPicks(text: string, box: CombatPatrol): PatrolPick[] {
  // The longest name first, so that a shorter name inside it doesn't match the line.
  const sheets = patrolUnits(box)
    .map((datasheet) => ({ unitId: datasheet.id, name: lowerKey(datasheet.name) }))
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
    if (sheet && !NO_UNIT_LINE.test(line)) {
      const [, enhancement] = [...enhancements].find(([key]) => line.includes(key)) ?? []
      picks.push({
        unitId: sheet.unitId,
        ...(enhancement && { enhancement }),
        ...(marked && { warlord: true }),
      })
    } else if (!sheet && marked && latest) latest.warlord = true
  }
  const lord = warlordText && sheetIn(warlordText)
  const named = lord && picks.find((pick) => pick.unitId === lord.unitId)
  if (named) named.warlord = true
  return picks
}
