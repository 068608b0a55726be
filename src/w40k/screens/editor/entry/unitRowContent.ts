import { tg, tgRule } from '@/i18n/content'
import { gearLine } from '@/i18n/gearNames'
import { ordinalLabel, tr, trc, trn } from '@/i18n/tr'
import { copyKeyFor } from '@/photos/listPhotos'
import type { Datasheet } from '@/w40k/data/records'
import { decodeCrucibleId } from '@/w40k/lists/formats/crucibleIds'
import { requisitionInfo, unitPointsInRoster } from '@/w40k/lists/loadout/points'
import { loadoutSummary } from '@/w40k/lists/loadout/summary'
import { compositionAndSizeOf, modelsFielded } from '@/w40k/lists/loadout/unitSizes'
import { memoByUnit, memoByUnitAlone } from '@/w40k/lists/memoByUnit'
import { playRulesOf } from '@/w40k/lists/playRules'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { addLimitFor } from '@/w40k/lists/rules/addLimits'
import {
  attachedGroups,
  attachersOf,
  attachRoleOf,
  attachVerbFor,
  bodyguardOf,
  canAttachUnit,
  isSupportUnit,
} from '@/w40k/lists/rules/attachment/attachment'
import { fieldedDatasheet } from '@/w40k/lists/rules/muster'
import { splitPlan, splitShown } from '@/w40k/lists/rules/split'
import { halvesShort } from '@/w40k/lists/rules/splitTexts'
import { unitData } from '@/w40k/lists/unitData'
import { unitLabel } from './attachment'
import { abilitiesForBodyguard, abilitiesForLeaders, PAIR_LINE_MAX } from './pairLines'

/** What the row of a unit shows: plain values, so that the row re-renders only when one of them changes. */
export interface UnitRowContent {
  name: string
  allied: boolean
  legends: boolean
  summoned: boolean
  warlord: boolean
  nickname?: string
  enhancement?: string
  upgrade?: string
  /** Number of models, and how the unit is split: "5 models · Split 5 + 5". */
  count: string
  loadout: string
  /**
   * Abilities that this unit gives to the units it is attached to or led by; if it gives none, the names of those
   * units. One per line, below headings.
   */
  relations: string
  /**
   * Set if the unit isn't attached to another one: `free` if it may fight alone, `support` if it has to be attached.
   */
  alone?: 'support' | 'free'
  points: number
  /** Why this copy costs more than the first. */
  surcharge?: string
  /** Whether the list can't take another copy; `maxLabel` says why. */
  atMax: boolean
  maxLabel?: string
  /** Whether the unit comes from a box: it then has no price and can't be changed. */
  boxFixed: boolean
  /** Archetype of a character that the player has created. */
  archetype?: string
  /** Key of the player's own picture. */
  photoKey: string
}

const POINTER = '↳ '
const INDENT = '\u2003'

/** Whether a line of `relations` belongs below a heading. The others are headings. */
export const isLineBelowHeading = (line: string): boolean =>
  line.startsWith(POINTER) || line.startsWith(INDENT)

/** The row's content, apart from the unit's name, as a screen reader announces it. */
export function spokenUnitSummary(head: UnitRowContent): string {
  const { allied, legends, summoned, warlord, nickname, enhancement, upgrade, loadout, relations } = head
  return [
    nickname,
    head.count,
    !head.boxFixed && tr('{n} pts', { n: head.points }),
    allied && trc('unit', 'Allied'),
    legends && tr('Legends'),
    summoned && tr('Summoned'),
    warlord && tr('Warlord'),
    enhancement && `${tr('Enhancement')} ${enhancement}`,
    upgrade && `${tr('Upgrade')} ${upgrade}`,
    loadout,
    ...relations.split('\n').map((line) => line.replace(POINTER, '').trim()),
    head.alone && unattachedText(head.alone),
  ]
    .filter(Boolean)
    .join(', ')
}

export const unattachedText = (alone: 'support' | 'free') =>
  alone === 'support' ? tr('⚠ Support · Must attach to a unit') : tr('Fighting alone')

function countLine(roster: Roster, unit: RosterUnit, data: Datasheet | undefined): string {
  const { size, tier } = compositionAndSizeOf(data, unit)
  const halves = unit.split && splitShown(splitPlan(roster), unit)
  const models = modelsFielded(data, unit, size)
  const count = tier ? trn(models, '{n} model', '{n} models') : tr('n/a')
  return halves ? `${count} · ${halvesShort(halves)}` : count
}

const loadoutLine = memoByUnitAlone((roster, unit): string => {
  const data = unitData(roster, unit)
  const { composition, size } = compositionAndSizeOf(data, unit)
  return composition ? gearLine(loadoutSummary(composition, size, unit.comp, true)) : ''
})

function pairLines(label: string, names: readonly string[]): string[] {
  const more = names.length - PAIR_LINE_MAX
  return [
    label,
    ...names.slice(0, PAIR_LINE_MAX).map((name) => POINTER + tgRule(name)),
    ...(more > 0 ? [INDENT + trn(more, '+{n} more', '+{n} more')] : []),
  ]
}

function bodyguardLines(roster: Roster, unit: RosterUnit): string[] {
  const target = bodyguardOf(roster, unit)
  if (!target) return []
  const abilities = abilitiesForBodyguard(roster, unit, target)
  return abilities.length
    ? pairLines(trn(abilities.length, 'Ability', 'Abilities'), abilities)
    : [attachVerbFor(attachRoleOf(roster, unit)), POINTER + unitLabel(roster, target)]
}

function leaderLines(roster: Roster, unit: RosterUnit): string[] {
  const leaders = attachersOf(roster, unit.uid)
  const abilities = leaders.length ? abilitiesForLeaders(roster, unit, leaders) : []
  if (abilities.length) return pairLines(trn(abilities.length, 'Unit ability', 'Unit abilities'), abilities)
  return attachedGroups(roster, leaders).flatMap(({ label, units }) => [
    label,
    ...units.map((other) => POINTER + unitLabel(roster, other)),
  ])
}

function aloneMark(roster: Roster, unit: RosterUnit): UnitRowContent['alone'] {
  if (bodyguardOf(roster, unit) || !canAttachUnit(roster, unit)) return undefined
  return isSupportUnit(roster, unit) ? 'support' : 'free'
}

export const unitRowContent = memoByUnit((roster, unit): UnitRowContent => {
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
    enhancement: unit.enhancementName && tgRule(unit.enhancementName),
    upgrade: unit.upgradeName && tgRule(unit.upgradeName),
    count: countLine(roster, unit, data),
    loadout: loadoutLine(roster, unit),
    relations: [...bodyguardLines(roster, unit), ...leaderLines(roster, unit)].join('\n'),
    alone: aloneMark(roster, unit),
    points: unitPointsInRoster(roster, unit),
    surcharge:
      dear === null
        ? undefined
        : tr('▲ {copy} COPY +{surcharge}', { copy: ordinalLabel(dear.copy), surcharge: dear.surcharge }),
    atMax: limit?.atMax ?? false,
    maxLabel: limit?.label,
    boxFixed: playRulesOf(roster).units === 'fixed',
    archetype: decodeCrucibleId(unit.unitId)?.archetype,
    photoKey: copyKeyFor(roster, unit),
  }
})

export function unitRowContentById(roster: Roster | undefined, uid: string): UnitRowContent | undefined {
  const unit = roster?.units.find((entry) => entry.uid === uid)
  return roster && unit && unitRowContent(roster, unit)
}
