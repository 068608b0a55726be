import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { parse } from 'yaml'
import { normalizedSpelling, printedTitle } from './names.ts'

/** The publisher's points document of one faction. */
export interface PointsDocument {
  name: string
  version: string
  firstSeen: string
  units: PricedUnit[]
  detachments: PricedDetachment[]
}

export interface PointsTier {
  models: number
  points: number
  /** The models that this price covers, if the document fixes them: "3 Wolf Guard Headtakers, 3 Hunting Wolves". */
  parts?: { count: number; name: string }[]
}

export interface PricedUnit {
  name: string
  legends: boolean
  support: boolean
  tiers: PointsTier[]
  /** The prices of later copies of the unit, starting with copy number `from`. */
  later?: { from: number; tiers: PointsTier[] }
  /** From this copy of the unit on, an army pays a third price. The app can only store two. */
  laterStill?: number
  allied?: PointsTier[]
  /** What later copies of the unit cost in another faction's army, starting with copy number `later.from`. */
  alliedLater?: PointsTier[]
  /** Models that come on top of the unit's size. */
  addons: { name: string; models: number; points: number }[]
  wargear: { item: string; points: number }[]
  leads: string[]
}

export interface PricedDetachment {
  name: string
  dp: number
  objective?: string
  /** Set if there are several objectives to choose from. */
  objectives?: string[]
  tag?: string
  items: { name: string; points: number; upgrade: boolean; onePerArmy?: boolean; leads?: string[] }[]
}

/** Extra models, by unit, that the points document lists as if they were a unit size of one model. */
const LISTED_AS_SIZE: Record<string, string> = {
  'Bike Squad': 'Attack Bike',
  'Shadow Spectres': 'Shadow Spectre Exarch',
}

interface RawCost {
  models: number
  points: number
  desc?: string
  addon?: boolean
}

interface RawUnit {
  name: string
  groupTitle?: string
  legends?: boolean
  role?: string
  pricing: { range?: string; costs: RawCost[] }[]
  /** Newer documents sometimes use "name" instead of "item". */
  wargear?: { item?: string; name?: string; points: number }[]
  attachTo?: string[]
}

interface RawDocument {
  name: string
  version: string
  firstSeen: string
  units: RawUnit[]
  detachments: {
    name: string
    dp: number
    objective?: string
    objectives?: string[]
    unique?: string
    enhancements?: { name: string; points: number; leaderTo?: string[]; supportTo?: string[] }[]
  }[]
}

/** Also matches a misspelling on one Chapter's page. */
export const UPGRADE_SUFFIX = / \(Upg(?:ra|ar)de\)$/
export const ONE_PER_ARMY_REMARK = / \(one per army\)/i

const objectiveOf = (name?: string) => OBJECTIVES.find((each) => each.toUpperCase() === name)

const OBJECTIVES = ['Take and Hold', 'Disruption', 'Purge the Foe', 'Priority Assets', 'Reconnaissance']

/** A second price of a unit under this heading is what it costs as an ally. */
const ALLIED = /imperium keyword/i

function tiersOf(costs: RawCost[]): PointsTier[] {
  const madeUp = costs.some((cost) => !cost.addon && cost.desc?.includes(','))
  return costs
    .filter((cost) => !cost.addon)
    .map(({ models, points, desc }) => {
      const parts = (desc ?? '').split(/,\s*/).flatMap((part) => {
        const match = /^(\d+) (.+)$/.exec(part)
        return match ? [{ count: Number(match[1]), name: match[2]!.replace(/Wolves$/, 'Wolf') }] : []
      })
      return { models, points, ...(madeUp && parts.length && { parts }) }
    })
}

const firstCopy = ({ range = '' }: RawUnit['pricing'][number]) => Number(/\d+/.exec(range)?.[0])

function unitOf(raw: RawUnit, allied?: RawUnit): PricedUnit {
  const [first, later, laterStill] = raw.pricing
  const beside = LISTED_AS_SIZE[raw.name]
  for (const cost of first?.costs ?? [])
    if (beside && cost.models === 1) Object.assign(cost, { addon: true, desc: beside })
  return {
    name: normalizedSpelling(raw.name),
    legends: Boolean(raw.legends),
    support: raw.role === 'support',
    tiers: tiersOf(first?.costs ?? []),
    ...(later && { later: { from: firstCopy(later), tiers: tiersOf(later.costs) } }),
    ...(laterStill && { laterStill: firstCopy(laterStill) }),
    ...(allied && { allied: tiersOf(allied.pricing[0]?.costs ?? []) }),
    ...(allied?.pricing[1] && { alliedLater: tiersOf(allied.pricing[1].costs) }),
    addons: (first?.costs ?? [])
      .filter((cost) => cost.addon)
      .map((cost) => ({ name: cost.desc ?? '', models: cost.models, points: cost.points })),
    wargear: (raw.wargear ?? []).map(({ item, name = '', points }) => ({ item: item ?? name, points })),
    leads: (raw.attachTo ?? []).map(normalizedSpelling),
  }
}

/** Required fields that the document lacks. */
function gapsIn({ name, version, firstSeen, units, detachments }: Partial<RawDocument>): string[] {
  return [
    ...(name ? [] : ['name']),
    // Without quotes, version 1.10 would be read as the number 1.1.
    ...(typeof version === 'string' ? [] : ['version in quotes']),
    ...(Date.parse(String(firstSeen)) ? [] : ['firstSeen as a date']),
    ...(units ? units.filter(({ pricing }) => !pricing).map((unit) => `pricing of ${unit.name}`) : ['units']),
    ...(detachments ? [] : ['detachments']),
  ]
}

export function pointsOf(text: string): PointsDocument {
  const raw = parse(text) as RawDocument
  const gaps = gapsIn(raw ?? {})
  if (gaps.length) throw new Error(`missing: ${gaps.join(', ')}`)
  const second = (unit: RawUnit) =>
    ALLIED.test(unit.groupTitle ?? '') && raw.units.some((o) => o !== unit && o.name === unit.name)
  return {
    name: normalizedSpelling(raw.name),
    version: raw.version,
    firstSeen: String(raw.firstSeen),
    units: raw.units
      .filter((unit) => !second(unit))
      .map((unit) =>
        unitOf(
          unit,
          raw.units.find((other) => other !== unit && other.name === unit.name && second(other)),
        ),
      ),
    detachments: raw.detachments.map((detachment) => ({
      name: printedTitle(detachment.name),
      dp: detachment.dp,
      objective: objectiveOf(detachment.objective),
      ...(detachment.objectives && {
        objectives: detachment.objectives.map(objectiveOf).filter((name) => name !== undefined),
      }),
      tag: detachment.unique,
      items: (detachment.enhancements ?? []).map((item) => ({
        name: normalizedSpelling(item.name.replace(UPGRADE_SUFFIX, '').replace(ONE_PER_ARMY_REMARK, '')),
        points: item.points,
        upgrade: UPGRADE_SUFFIX.test(item.name),
        ...(ONE_PER_ARMY_REMARK.test(item.name) && { onePerArmy: true }),
        leads: item.leaderTo ?? item.supportTo,
      })),
    })),
  }
}

/**
 * Reads a faction's points document. `dir` is a copy of the repository with these documents, or the folder `data` in
 * it.
 */
export function readPoints(dir: string, faction: string): PointsDocument | undefined {
  const file = [join(dir, 'data'), dir].map((each) => join(each, `${faction}.yaml`)).find(existsSync)
  if (!file) return undefined
  try {
    return pointsOf(readFileSync(file, 'utf8'))
  } catch (error) {
    throw new Error(`${file}: ${(error as Error).message}`)
  }
}
