/*
 * Turns a game played without the app into a record for the battle log. The form is never changed
 * in place: a choice that affects other fields goes through a function that returns a new form.
 * gameOf works out from the form and the current lists what the form doesn't hold, such as the
 * boxes, the missions and whether the game can be saved. recordFromForm builds on gameOf, so the
 * record follows the same rules. It doesn't look at `canSave` itself, so check that before saving.
 */
import { withFields } from '@/basics/fields'
import { resultFromScores } from '@/basics/gameResult'
import { clampPointsLimit } from '@/basics/pointsLimit'
import type { BySide, Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { canonDisposition } from '@/w40k/data/missions'
import { primaryMissionFor } from '@/w40k/data/primaryMissions'
import type { EditionId } from '@/w40k/data/records'
import { getFactionData, rosterEdition } from '@/w40k/data/registry'
import { isKotc } from '@/w40k/lists/formats/kotc'
import { isPatrol, PATROL } from '@/w40k/lists/formats/patrolLists'
import { type CombatPatrol, offeredDetachments, patrolById, patrolsFor } from '@/w40k/lists/formats/patrols'
import { editionRules, playRulesOf } from '@/w40k/lists/playRules'
import type { Roster } from '@/w40k/lists/records'
import type { BattleRecord, BattleResult, GameType, TournamentTag } from '../records'
import { teamLabel } from '../rules/formats/teams'
import { listAsPlayed, type NewBattleRecord, todayISO } from '../store/battleRecord'
import { type TournamentRunView, tagFor } from './tournamentRuns'

/** A game played without the app, as the player enters it for the log. */
export interface GameForm {
  date: string
  result: BattleResult
  /**
   * A copy of the list's main data, so that the form still names the army if the list is deleted.
   * gameOf looks up the list itself by this id.
   */
  army?: { id: string; name: string; factionId: string; edition: EditionId }
  detachments: string[]
  /** Empty if unknown, like every text in the form. */
  disposition: string
  pointsLimit: number
  /**
   * May name a format that the army's edition doesn't have. Use the `format` from gameOf to decide
   * anything.
   */
  gameType?: GameType
  /**
   * The player's choice, which gameOf overrides in a special format.
   */
  doubles: boolean
  partnerName: string
  partnerFactionId: string

  opponentName: string
  opponentFactionId: string
  /**
   * The id of a box. If it is missing or isn't offered for the opponent's faction, the first box
   * offered applies.
   */
  opponentBox?: string
  opponentDetachments: string[]
  opponentDisposition: string
  opponentPartnerName: string
  opponentPartnerFactionId: string

  /** The scores as typed. */
  scores: BySide<string>
  secondaries: string
  firstTurn?: Side
  defender?: Side
  place: PlayedAt
  /** A venue's name as typed so far. It is saved if no other place is chosen. */
  typedPlace: string
  tournament?: TournamentTag
}

/**
 * Goes into the record as it is. An empty object means that no place has been chosen.
 */
export type PlayedAt = Pick<
  BattleRecord,
  'venueId' | 'venueName' | 'organizerKind' | 'organizerId' | 'organizerName'
>

/** The data on which the choices in the form depend. */
export interface GameFormInputs {
  /** Applies until a list is chosen. */
  edition: EditionId
  lists: readonly Roster[]
}

const armyOf = (list: Roster) => ({
  id: list.id,
  name: list.name,
  factionId: list.factionId,
  edition: rosterEdition(list),
})

/**
 * Undefined for an ordinary list and for none at all, so it also tells whether a list has a
 * special format.
 */
const typeOf = (list: Roster | undefined): GameType | undefined =>
  isKotc(list) ? 'kotc' : isPatrol(list) ? 'combat-patrol' : undefined

/**
 * Without an active list, the form has no army and can't be saved yet. The result starts as a win,
 * and stays so until both scores are filled in or the player chooses another.
 */
export const emptyGameForm = (active: Roster | undefined): GameForm => ({
  date: todayISO(),
  result: 'win',
  army: active && armyOf(active),
  detachments: active?.detachmentNames ?? [],
  disposition: canonDisposition(active?.disposition) ?? '',
  pointsLimit: clampPointsLimit(active?.pointsLimit),
  gameType: typeOf(active),
  doubles: false,
  partnerName: '',
  partnerFactionId: '',
  opponentName: '',
  opponentFactionId: '',
  opponentDetachments: [],
  opponentDisposition: '',
  opponentPartnerName: '',
  opponentPartnerFactionId: '',
  scores: { me: '', opponent: '' },
  secondaries: '',
  place: {},
  typedPlace: '',
})

// ---- Choices that change other fields ----

/**
 * Chooses a list. Turns doubles off for a special format, which is one against one, and clears the opponent's
 * detachments if the edition changes.
 */
export const withChosenList = (form: GameForm, list: Roster): GameForm => ({
  ...form,
  ...(form.army?.edition !== rosterEdition(list) && { opponentDetachments: [] }),
  doubles: form.doubles && !typeOf(list),
  army: armyOf(list),
  detachments: list.detachmentNames ?? [],
  disposition: canonDisposition(list.disposition) ?? form.disposition,
  pointsLimit: clampPointsLimit(list.pointsLimit),
  gameType: typeOf(list),
})

/**
 * Detachments belong to a faction, so the old ones have to go. `opponentBox` can stay, since
 * gameOf ignores a box that the new faction doesn't offer.
 */
export const withOpponentFaction = (form: GameForm, opponentFactionId: string): GameForm => ({
  ...form,
  opponentFactionId,
  opponentDetachments: [],
})

/**
 * An empty text gives undefined rather than the 0 that Number('') would give, so a score not yet
 * typed differs from a typed '0'.
 */
const number = (text: string): number | undefined => (text ? Number(text) : undefined)

/** The scores decide the result, until the player chooses another one. */
export function withScore(form: GameForm, side: Side, typed: string): GameForm {
  // Only digits are left, three at most, so `number` can't get NaN from them and a score ends at
  // 999.
  const scores = { ...form.scores, [side]: typed.replace(/\D/g, '').slice(0, 3) }
  const [mine, theirs] = [number(scores.me), number(scores.opponent)]
  const decided = mine !== undefined && theirs !== undefined
  // With one score still empty, the result stays as it was. Once both are filled in, typing in
  // either one sets the result again.
  return { ...form, scores, result: decided ? resultFromScores(mine, theirs) : form.result }
}

/** Fills in the form for a round of a tournament, or for the next one if `round` can't be read. */
export function withTournament(
  form: GameForm,
  { run, nextRound, games }: TournamentRunView,
  round: string | undefined,
  lists: readonly Roster[],
): GameForm {
  const asked = Number.parseInt(round ?? '', 10)
  // An unreadable round is NaN, which fails the comparison just as 0 and negative numbers do. In a
  // run of 5 rounds, '9' gives 5. Without a next round, the fallback is 1.
  const inRound = Math.min(run.rounds, asked > 0 ? asked : (nextRound ?? 1))
  const { armyId: id, armyName: name, factionId, edition } = run
  const list = lists.find((each) => each.id === id)
  // The last game played with the tournament's list. If the list has been deleted, its detachments are taken from this
  // game.
  const played = games.findLast(({ rosterId }) => rosterId === id)
  // The current list goes before the run's own copy of its data. If there is neither a list nor a
  // faction in the run, the form keeps its army, detachments and disposition. The tag, points and
  // format come from the run in either case.
  return {
    ...form,
    ...((list || factionId) && {
      army: list ? armyOf(list) : { id, name, factionId, edition },
      detachments: (list ? list.detachmentNames : played?.myDetachments) ?? [],
      disposition: canonDisposition(list?.disposition) ?? '',
    }),
    tournament: tagFor(run, inRound),
    pointsLimit: run.pointsLimit,
    gameType: run.gameType,
  }
}

// ---- Values derived from the form ----

export interface EnteredGame {
  edition: EditionId
  /** Combat Patrol or King of the Colosseum, if the edition has that format. */
  format?: GameType
  /**
   * Missing if no list is chosen, or if the chosen one is no longer among the lists.
   */
  list?: Roster
  boxes: { me?: CombatPatrol; opponent?: CombatPatrol; offered: CombatPatrol[] }
  /**
   * Empty if the edition has no mission cards, except in Combat Patrol, where the missions come
   * from the boxes.
   */
  missions: Partial<BySide<string>>
  doubles: boolean
  /** Combat Patrol is chosen, but the list isn't one. */
  needsPatrol: boolean
  canSave: boolean
}

export function gameOf(form: GameForm, { lists, ...surroundings }: GameFormInputs): EnteredGame {
  const { army, disposition, opponentDisposition } = form
  // The list's edition goes before the general one, so a game with an older list follows the older
  // rules.
  const edition = army?.edition ?? surroundings.edition
  // Keeps the form's type only if the edition has that format. For example, 'kotc' with a 10e list
  // gives undefined, and the game counts as an ordinary one.
  const format = playRulesOf({ edition, gameType: form.gameType }).format && form.gameType
  const list = lists.find(({ id }) => id === army?.id)
  const isPatrolGame = format === 'combat-patrol'
  // Empty until the opponent's faction is chosen. The boxes come from the format's own edition,
  // not from the army's.
  const offered =
    isPatrolGame && form.opponentFactionId ? patrolsFor(PATROL.edition, form.opponentFactionId) : []
  const boxes = {
    me: isPatrolGame ? patrolById(PATROL.edition, list?.patrolId) : undefined,
    opponent: offered.find(({ id }) => id === form.opponentBox) ?? offered[0],
    offered,
  }
  // Stays false without an army, which keeps `canSave` false by itself.
  const needsPatrol = isPatrolGame && army !== undefined && !isPatrol(list)
  // The mission of each player depends on both dispositions, with the player's own first, so the
  // two calls swap the arguments.
  return {
    edition,
    format,
    list,
    boxes,
    missions: isPatrolGame
      ? { me: boxes.me?.mission.name, opponent: boxes.opponent?.mission.name }
      : editionRules(edition).missionCards
        ? {
            me: primaryMissionFor(disposition, opponentDisposition),
            opponent: primaryMissionFor(opponentDisposition, disposition),
          }
        : {},
    doubles: form.doubles && !format,
    needsPatrol,
    canSave: army !== undefined && !needsPatrol,
  }
}

export const opponentDetachmentsOffered = (factionId: string, edition: EditionId): string[] =>
  factionId ? offeredDetachments(getFactionData(edition, factionId), {}).map(({ name }) => name) : []

// ---- The record ----

export function recordFromForm(form: GameForm, surroundings: GameFormInputs): NewBattleRecord {
  const { army, scores, opponentName } = form
  // Takes `doubles` and `format` from here, not from the form, so that partners entered before a
  // change to a special format aren't saved.
  const { format, list, boxes, missions, doubles } = gameOf(form, surroundings)
  const isPatrolGame = format === 'combat-patrol'
  const opponent = opponentName.trim()
  // A box has one detachment, given as a single name, while the form has a list of names. `some`
  // takes both.
  const theirDetachments = isPatrolGame ? (boxes.opponent?.detachment.name ?? []) : form.opponentDetachments
  // Makes a list of a single name, and undefined of an empty text or list, so that the record
  // leaves the field out.
  const some = (names: string | string[]) => (names.length ? [names].flat() : undefined)
  // Has no keys if neither box is known, and is then left out of the record below.
  const patrols = withFields({ me: boxes.me?.id, opponent: boxes.opponent?.id })
  // Undefined values are left out, which is why `doubles` is saved as true or not at all. An empty
  // score is saved as 0. `venueName` has to follow the spread place: the name of a chosen place
  // wins over the typed one, and the typed one fills in if the place has none.
  return withFields<NewBattleRecord>({
    date: form.date,
    startedOn: form.date,
    myName: doubles ? teamLabel([tr('You'), form.partnerName], tr('You')) : undefined,
    opponentName: doubles ? teamLabel([opponent, form.opponentPartnerName], opponent) : opponent,
    opponentFactionId: form.opponentFactionId,
    doubles: doubles || undefined,
    myPartnerFactionId: (doubles && form.partnerFactionId) || undefined,
    opponentPartnerFactionId: (doubles && form.opponentPartnerFactionId) || undefined,
    rosterId: army?.id,
    rosterName: army?.name ?? '',
    myFactionId: army?.factionId ?? '',
    ...listAsPlayed(list),
    myDetachments: some(form.detachments),
    opponentDetachments: some(theirDetachments),
    result: form.result,
    myScore: number(scores.me) ?? 0,
    opponentScore: number(scores.opponent) ?? 0,
    primaryMission: missions.me ?? '',
    opponentPrimaryMission: missions.opponent,
    secondaryMission: isPatrolGame ? '' : form.secondaries.trim(),
    pointsLimit: isPatrolGame ? PATROL.points : form.pointsLimit,
    gameType: format,
    patrols: isPatrolGame && Object.keys(patrols).length ? patrols : undefined,
    firstTurn: form.firstTurn,
    defender: form.defender,
    tournament: form.tournament,
    ...form.place,
    venueName: (form.place.venueName ?? form.typedPlace.trim()) || undefined,
  })
}
