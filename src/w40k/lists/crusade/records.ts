import type { GameResult } from '@/basics/gameResult'
import { randomText } from '@/basics/ids'
import { memoizePair } from '@/basics/memoize'
import { cutText } from '@/i18n/cutText'
import type { RelicTierId, RequisitionId } from '@/w40k/data/crusadeTables'
import type { Roster, RosterUnit } from '../records'
import type { CustomEffect } from '../stats/customEffect'

// A Crusade is stored in its list: the force in the list itself, a card in each of its units. The list's points limit
// is the Supply Limit. For a battle, an army is mustered: a separate, locked list that refers to the force.

export interface CrusadeForce {
  v: 1
  /** Requisition points. */
  rp: number
  battles: number
  wins: number
  draws: number
  losses: number
  startedAt: string
  /** Oldest first. */
  log: CrusadeLogEntry[]
  notes?: string
  campaign?: string
  /** The list that was mustered last, and the uids of its units. */
  armyRosterId?: string
  mustered?: string[]
}

export interface CrusadeCard {
  xp: number
  battles: number
  survived: number
  /** Enemy units that this unit has destroyed, over all battles. */
  destroyed: number
  honours: BattleHonour[]
  scars: BattleScar[]
  /** Battle Honours earned and not yet claimed. */
  honoursDue: number
  addedAt: string
  legendaryVeterans?: true
}

export interface BattleScar {
  id: string
  at: string
  name: string
  text?: string
  effect?: CustomEffect
}

export const HONOUR_KINDS = ['trait', 'weapon-mod', 'relic', 'custom'] as const
export type HonourKind = (typeof HONOUR_KINDS)[number]

export interface BattleHonour extends BattleScar {
  kind: HonourKind
  /** What the honour is worth, in Crusade points. */
  points: number
  /** Id of the trait table that the honour came from. */
  table?: string
  /** The modified weapon, with the names of its modifications. */
  weapon?: string
  mods?: string[]
  tier?: RelicTierId
}

interface LogFields {
  rp?: number
  req?: RequisitionId
  uid?: string
  /** The unit's nickname or name at the time of the entry. */
  unitName?: string
  name?: string
  battleId?: string
  result?: GameResult
  /** The whole entry as text, shown if this version of the app doesn't know its `kind`. */
  text?: string
}

type LogKind = 'start' | 'requisition' | 'honour' | 'scar' | 'removed' | 'battle'

export interface CrusadeLogEntry extends LogFields {
  id: string
  at: string
  kind: LogKind
}

/** The effects of a battle on the force that fought it. */
export interface BattleSettlement {
  battleId: string
  result: GameResult
  units: UnitSettlement[]
  bonusRp: number
}

export interface UnitSettlement {
  uid: string
  destroyed: boolean
  /** Enemy units that this unit destroyed. */
  kills: number
  marked: boolean
  bonusXp: number
  outOfAction?: {
    roll: number
    /** After a failed roll, `blow` takes a Battle Honour away, and `scar` adds a Battle Scar. */
    choice?: 'blow' | 'scar'
    honourId?: string
    scar?: { name: string }
  }
}

/** Supplies ids and the time, so that the rules give the same result for the same input. */
export interface NewEntryTimeAndIds {
  now: string
  newId: () => string
}

const newCrusadeId = (): string => Date.now().toString(36) + randomText(6)

export const newEntryTimeAndIds = (): NewEntryTimeAndIds => ({
  now: new Date().toISOString(),
  newId: newCrusadeId,
})

export type CrusadeList = Roster & { crusade: CrusadeForce }

export const isCrusadeForce = (roster: Roster | null | undefined): roster is CrusadeList =>
  roster?.crusade !== undefined

export const CAMPAIGN_NAME_MAX = 60

export const campaignName = (text: string): string =>
  cutText(text.replace(/\s+/g, ' ').trim(), CAMPAIGN_NAME_MAX)

export const newCard = (addedAt: string): CrusadeCard => ({
  xp: 0,
  battles: 0,
  survived: 0,
  destroyed: 0,
  honours: [],
  scars: [],
  honoursDue: 0,
  addedAt,
})

const BLANK_CARD = newCard('')

/** The unit's Crusade card; a blank one if it joined the force later and has none yet. */
export const cardOf = ({ crusade }: Pick<RosterUnit, 'crusade'>): CrusadeCard => crusade ?? BLANK_CARD

/** Whether the unit has earned anything that would be lost with its card. */
export const hasCrusadeHistory = (unit: Pick<RosterUnit, 'crusade'>): boolean => {
  const { xp, battles, honours, scars } = cardOf(unit)
  return xp + battles + honours.length + scars.length > 0
}

/** The force with a card for every unit. */
export function withCards(roster: Roster, time: string): Roster {
  if (!isCrusadeForce(roster) || roster.units.every(({ crusade }) => crusade)) return roster
  return {
    ...roster,
    units: roster.units.map((unit) => (unit.crusade ? unit : { ...unit, crusade: newCard(time) })),
  }
}

/** A mustered army with the cards that its units have in the force now; the same record if none has changed. */
export const withCardsOfForce = memoizePair((force: CrusadeList, army: Roster): Roster => {
  const listed = new Map(force.units.map((unit) => [unit.uid, unit]))
  const units = army.units.map((unit) => {
    const now = listed.get(unit.uid)
    // If the unit no longer has a card in the force, give it a blank one.
    const card = now && (now.crusade ?? (unit.crusade && newCard(unit.crusade.addedAt)))
    return !card || JSON.stringify(card) === JSON.stringify(unit.crusade) ? unit : { ...unit, crusade: card }
  })
  return units.every((unit, place) => unit === army.units[place]) ? army : { ...army, units }
})

export const unitLabel = ({ nickname, name }: Pick<RosterUnit, 'nickname' | 'name'>): string =>
  nickname || name

export const logEntry = (
  { now, newId }: NewEntryTimeAndIds,
  kind: LogKind,
  fields: LogFields = {},
): CrusadeLogEntry => ({ id: newId(), at: now, kind, ...fields })

/** The fields of a log entry that name its unit. */
export const unitLogFields = (unit: RosterUnit): Pick<LogFields, 'uid' | 'unitName'> => ({
  uid: unit.uid,
  unitName: unitLabel(unit),
})
