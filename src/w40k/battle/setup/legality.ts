import { memoize } from '@/basics/memoize'
import type { Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { joinWithColon, tr, trn } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import type { EditionId } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import { sharedArmyToRoster } from '@/w40k/lists/armyAsList'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { KOTC } from '@/w40k/lists/formats/kotc'
import { isPatrol, PATROL } from '@/w40k/lists/formats/patrolLists'
import { defaultDp, rosterPoints } from '@/w40k/lists/loadout/points'
import { memoByRecord } from '@/w40k/lists/memo'
import type { Roster, ValidationIssue } from '@/w40k/lists/records'
import { battleSizeFor, validationSummary } from '@/w40k/lists/rules/sizes'
import { validateRoster } from '@/w40k/lists/rules/validate'
import type { GameType } from '../records'
import { PATROL_SETUP_LINES } from '../rules/formats/patrolBattle'
import { doublesMusterIssues } from '../rules/formats/teamMuster'
import { opponentDetachments, opponentDisposition, opponentPatrolBox } from './opponent'
import { armiesOfSide } from './pairs'
import { playedGameType, type Setup } from './setup'

// Whether armies are legal for the game that is set up.

type Finding = Pick<ValidationIssue, 'message' | 'detail'> & Partial<Pick<ValidationIssue, 'id'>>

interface Legality {
  /** The army has units that can be checked. */
  known: boolean
  errors: Finding[]
  warnings: Finding[]
  points: number
}

export interface ArmyLegality extends Legality {
  side: Side
  /** Whose army it is, such as "Your army". */
  who: string
  listName: string
  limit: number
  sizeName: string
}

const UNKNOWN: Legality = { known: false, errors: [], warnings: [], points: 0 }

export const isIllegal = ({ errors }: Legality): boolean => errors.length > 0

function sizeNameOf(limit: number, game: GameType | undefined, edition: EditionId): string {
  if (game === 'kotc') return tr(KOTC.name)
  return game === 'combat-patrol' ? tr(PATROL.name) : tr(battleSizeFor(limit, edition).name)
}

// ---- One list ----

function patrolLegality(list: Roster, game: GameType | undefined): Legality {
  const isBox = isPatrol(list)
  if (isBox && game === 'combat-patrol')
    return { known: true, points: 0, ...validationSummary(validateRoster(list)) }
  const message = isBox
    ? tr('This list is a Combat Patrol and plays only Combat Patrol games.')
    : tr(PATROL_SETUP_LINES.needsPatrol)
  return { ...UNKNOWN, known: true, errors: [{ message }] }
}

function checkedList(list: Roster, limit: number, game: GameType | undefined): Legality {
  if (!list.units.length) return UNKNOWN
  if (game === 'combat-patrol' || isPatrol(list)) return patrolLegality(list, game)
  const played: Roster = { ...list, pointsLimit: limit, dpLimit: defaultDp(limit) }
  delete played.gameType
  if (game) played.gameType = game
  const points = rosterPoints(played)
  const { errors, warnings } = validationSummary(validateRoster(played))
  const tooMany: Finding = {
    message: tr('{points} / {limit} pts, {v} over the limit for this game', {
      points,
      limit,
      v: points - limit,
    }),
    detail: tr('{sizeName} is a {limit} pt game; this list is built for {pointsLimit}.', {
      sizeName: sizeNameOf(limit, game, rosterEdition(list)),
      limit,
      pointsLimit: list.pointsLimit,
    }),
  }
  return {
    known: true,
    points,
    errors: errors.map((issue) => (issue.id === 'points-over' ? tooMany : issue)),
    warnings,
  }
}

const checksOf = memoByRecord((_: Roster) => new Map<string, Legality>())

/** Cached by list, size and game type. */
function legalityOf(list: Roster, limit: number, game?: GameType): Legality {
  const checks = checksOf(list)
  const key = `${limit} ${game}`
  const known = checks.get(key) ?? checkedList(list, limit, game)
  checks.set(key, known)
  return known
}

/** Leaves out findings about unattached units. */
const asIfAttached = memoize((legality: Legality): Legality => {
  const others = (findings: Finding[]) =>
    findings.filter(({ id }) => !/^(support|join)-unattached-/.test(id ?? ''))
  return { ...legality, errors: others(legality.errors), warnings: others(legality.warnings) }
})

/** A shared army as a list that can be checked. Crusade armies may have Enhancements of any detachment. */
const listOf = memoByRecord((army: SharedArmy): Roster => {
  const list = sharedArmyToRoster(army)
  return army.crusade ? { ...list, crusadeArmyOf: list.id } : list
})

function sharedLegality(army: SharedArmy, limit: number, game?: GameType): Legality {
  if (!army.units.length) return UNKNOWN
  const legality = legalityOf(listOf(army), limit, game)
  return army.attachmentsUnknown ? asIfAttached(legality) : legality
}

// ---- Both sides ----

const copiesOf = memoByRecord((_: SharedArmy) => new Map<string, SharedArmy>())

/** The opponent's army with the detachments and disposition picked in the setup; cached until those change. */
function opponentArmyPlayed({ choices }: Setup): SharedArmy | undefined {
  const { opponentArmy } = choices
  if (!opponentArmy) return undefined
  const picked = {
    detachments: opponentDetachments(choices),
    disposition: opponentDisposition(choices),
  }
  const copies = copiesOf(opponentArmy)
  const key = JSON.stringify(picked)
  const copy = copies.get(key) ?? { ...opponentArmy, ...picked }
  copies.set(key, copy)
  return copy
}

/** Checks one army by itself. An army that was entered by hand has nothing to check. */
export function armyLegality(setup: Setup, side: Side): ArmyLegality {
  const { choices, list } = setup
  const { pointsLimit: limit } = choices
  const game = playedGameType(setup)
  const head = { side, limit, sizeName: sizeNameOf(limit, game, rosterEdition(list)) }
  if (side === 'me') {
    const legality = list ? legalityOf(list, limit, game) : UNKNOWN
    return { ...head, ...legality, who: tr('Your army'), listName: list?.name ?? '' }
  }
  const army = opponentArmyPlayed(setup)
  const faction = Factions[choices.opponentFactionId]?.name
  const v = choices.opponentName.trim() || (faction ? tg(faction) : tr('Your opponent'))
  return {
    ...head,
    // A Combat Patrol that was picked is always legal.
    ...(army
      ? sharedLegality(army, limit, game)
      : { ...UNKNOWN, known: opponentPatrolBox(setup) !== undefined }),
    who: tr('{v}’s army', { v }),
    listName: army?.name ?? '',
  }
}

/** Checks a doubles team, whose two armies share one points limit. */
function pairLegality(setup: Setup, side: Side): ArmyLegality {
  const { choices } = setup
  const { pointsLimit: limit } = choices
  const [own, partner] = armiesOfSide(setup, side)
  const armies = [side === 'me' ? own : opponentArmyPlayed(setup), partner].flatMap((army) => army ?? [])
  const checks = armies.map((army) => sharedLegality(army, Math.round(limit / 2)))
  const named = (findings: 'errors' | 'warnings') =>
    checks.flatMap((check, at) => {
      const name = armies[at]?.name || (at === 0 ? tr('first army') : tr('second army'))
      return check[findings].map(({ message, detail }) => ({
        message,
        detail: joinWithColon(name, detail ?? message),
      }))
    })
  const disposition = side === 'me' ? choices.teamDisposition : choices.opponentDisposition
  const muster = doublesMusterIssues(armies, disposition || undefined)
  const mustered = (level: 'error' | 'warning') =>
    muster.filter((issue) => issue.level === level).map(({ message }) => ({ message }))
  const points = checks.reduce((sum, check) => sum + check.points, 0)
  const tooMany: Finding = {
    message: tr('{points} / {teamLimit} pts, {v} over the limit for this game', {
      points,
      teamLimit: limit,
      v: points - limit,
    }),
    detail: tr('A Doubles team shares one limit; the two armies total {points}.', { points }),
  }
  return {
    side,
    limit,
    sizeName: sizeNameOf(limit, undefined, rosterEdition(setup.list)),
    known: checks.length === 2 && checks.every(({ known }) => known),
    errors: [...named('errors'), ...mustered('error'), ...(points > limit ? [tooMany] : [])],
    warnings: [...named('warnings'), ...mustered('warning')],
    points,
    who:
      side === 'me'
        ? tr('Your force')
        : tr('{v}’s force', { v: choices.opponentName.trim() || tr('Your opponent') }),
    listName: armies.map(({ name }) => name).join(' + '),
  }
}

/** Checks everything that a side brings: one army, or two in doubles. */
export const sideLegality = (setup: Setup, side: Side): ArmyLegality =>
  setup.choices.doubles ? pairLegality(setup, side) : armyLegality(setup, side)

/** The first error, and how many more there are; undefined if there are none or nothing can be checked. */
export function legalityLine({ known, errors: [first, ...rest] }: ArmyLegality): string | undefined {
  if (!known || !first) return undefined
  const { message } = first
  return rest.length
    ? trn(rest.length, '{message} (+{n} more)', '{message} (+{n} more)', { message })
    : message
}

export const legalityIssueText = ({ message, detail }: Finding): string =>
  detail ? joinWithColon(message, detail) : message
