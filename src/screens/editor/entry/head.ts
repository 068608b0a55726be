import type { Datasheet } from '@/data/records'
import { tg } from '@/i18n/content'
import { ordinalLabel, tr, trn } from '@/i18n/tr'
import { isPatrol } from '@/rosters/formats/patrolLists'
import { datasheetOf, requisitionInfo, unitPointsInRoster } from '@/rosters/loadout/points'
import { loadoutSummary } from '@/rosters/loadout/summary'
import { modelsFielded, rosterShape } from '@/rosters/loadout/tiers'
import type { Roster, RosterUnit } from '@/rosters/records'
import { addLimitFor } from '@/rosters/rules/addLimits'
import {
  attachedGroups,
  attachersOf,
  attachRoleOf,
  attachVerbFor,
  bodyguardOf,
  canAttachUnit,
  isSupportUnit,
} from '@/rosters/rules/attachment'
import { fieldedDatasheet } from '@/rosters/rules/muster'
import { halvesShort, splitPlan, splitShown } from '@/rosters/rules/split'
import { unitLabel } from './attachment'
import { memoByUnit, memoOfUnit } from './memoByUnit'

/** What the row of a unit shows: plain values, so that a row is drawn again only when one of them changes. */
export interface UnitHeadModel {
  name: string
  allied: boolean
  legends: boolean
  summoned: boolean
  warlord: boolean
  nickname?: string
  enhancement?: string
  upgrade?: string
  /** "5 models · Split 5 + 5" */
  count: string
  loadout: string
  /** Whom it leads and who leads it: lines, of which those that name a unit begin with an arrow. */
  relations: string
  /** How it stands that it fights alone. */
  alone?: 'support' | 'free'
  points: number
  /** Why this copy costs more than the first. */
  surcharge?: string
  /** No further copy may go in, and the reason in a few words. */
  atMax: boolean
  maxLabel?: string
  /** The units of a box are neither priced nor changed. */
  boxFixed: boolean
}

export const POINTER = '↳ '

function countLine(roster: Roster, unit: RosterUnit, data: Datasheet | undefined): string {
  const { size, tier } = rosterShape(data, unit.tierIndex, Boolean(unit.alliedFactionId))
  const halves = unit.split && splitShown(splitPlan(roster), unit)
  const models = modelsFielded(data, unit, size)
  const count = tier ? trn(models, '{n} model', '{n} models') : tr('n/a')
  return halves ? `${count} · ${halvesShort(halves)}` : count
}

const loadoutLine = memoOfUnit((roster, unit): string => {
  const data = datasheetOf(roster, unit)
  const { composition, size } = rosterShape(data, unit.tierIndex, Boolean(unit.alliedFactionId))
  return composition ? loadoutSummary(composition, size, unit.comp, true).map(tg).join(' · ') : ''
})

function relationLines(roster: Roster, unit: RosterUnit): string[] {
  const target = bodyguardOf(roster, unit)
  const pointTo = (other: RosterUnit) => POINTER + unitLabel(roster, other)
  return [
    ...(target ? [attachVerbFor(attachRoleOf(roster, unit)), pointTo(target)] : []),
    ...attachedGroups(roster, attachersOf(roster, unit.uid)).flatMap(({ label, units }) => [
      label,
      ...units.map(pointTo),
    ]),
  ]
}

function aloneMark(roster: Roster, unit: RosterUnit): UnitHeadModel['alone'] {
  if (bodyguardOf(roster, unit) || !canAttachUnit(roster, unit)) return undefined
  return isSupportUnit(roster, unit) ? 'support' : 'free'
}

export const unitHead = memoByUnit((roster, unit): UnitHeadModel => {
  const data = fieldedDatasheet(roster, unit)
  const dear = requisitionInfo(roster, unit)
  const limit = data ? addLimitFor(roster, data, unit.alliedFactionId) : undefined
  return {
    name: tg(unit.name),
    allied: Boolean(unit.alliedFactionId),
    legends: Boolean(data?.legends),
    summoned: Boolean(data?.keywords.includes('Summoned')),
    warlord: Boolean(unit.warlord),
    nickname: unit.nickname,
    enhancement: unit.enhancementName && tg(unit.enhancementName),
    upgrade: unit.upgradeName && tg(unit.upgradeName),
    count: countLine(roster, unit, data),
    loadout: loadoutLine(roster, unit),
    relations: relationLines(roster, unit).join('\n'),
    alone: aloneMark(roster, unit),
    points: unitPointsInRoster(roster, unit),
    surcharge:
      dear === null
        ? undefined
        : tr('▲ {copy} COPY +{surcharge}', { copy: ordinalLabel(dear.copy), surcharge: dear.surcharge }),
    atMax: limit?.atMax ?? false,
    maxLabel: limit?.label,
    boxFixed: isPatrol(roster),
  }
})

export function unitHeadIn(roster: Roster | undefined, uid: string): UnitHeadModel | undefined {
  const unit = roster?.units.find((entry) => entry.uid === uid)
  return roster && unit && unitHead(roster, unit)
}
