import { withFields } from '@/basics/fields'
import { asRecord, finiteNumber } from '@/basics/readers'
import type { BySide, Side } from '@/battle/sides'
import { createSignal } from '@/platform/signal'
import { storage } from '@/platform/storage'
import { createTextQueue } from '@/platform/textQueue'
import { onOtherWindow, tellOtherWindows } from '@/platform/windows'
import type { TrackingMode } from '@/prefs/trackingMode'
import { ANON } from '@/sync/signedOut'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { FriendListSource } from '@/w40k/sharing/friendLists'
import type { BattleCrusade, GameType, LayoutLetter, SecondaryMode, TournamentTag, UnitRef } from '../records'

// The player's choices for the next battle. They survive a restart of the app; after 12 hours, only the link to a room
// is left.

export interface SetupDraft {
  army?: { id: string; name: string; factionId: string }
  pointsLimit?: number
  gameType?: GameType
  twistRollOff?: Side
  kotcTable?: 'colosseum' | 'other'

  opponentName?: string
  opponentFactionId?: string
  opponentDetachments?: string[]
  opponentDisposition?: string
  opponentBattleReady?: boolean
  opponentArmy?: SharedArmy
  opponentListFrom?: FriendListSource
  patrols?: Partial<BySide<string>>

  mode?: SecondaryMode
  /** The opponent's secondary mode; absent if it is the same as the player's. */
  oppMode?: SecondaryMode
  /** Absent, like the next three, if the player's preferences apply. */
  tracking?: TrackingMode
  battlePoints?: boolean
  manualDraws?: boolean
  oppManualDraws?: boolean
  fixed?: string[]
  oppFixed?: string[]

  firstTurn?: Side
  defender?: Side
  twist?: string
  noTwist?: true
  /** The primary mission that both players share if the twist is Mirrored World. */
  twistMission?: string
  terrainLayout?: LayoutLetter
  layoutRoll?: number
  /** Agendas and blessings of a Crusade army. */
  crusadeGame?: BattleCrusade

  doubles?: true
  myPartnerArmy?: SharedArmy
  opponentPartnerArmy?: SharedArmy
  teamDisposition?: string
  teamWarlord?: UnitRef
  oppTeamWarlord?: UnitRef
  myRoomTeam?: 'host' | 'away'
  /** The player is alone on a doubles team. */
  soloTeam?: true
  /** Id of the phone whose proposal begins the battle. */
  proposer?: string
  /**
   * The player's army in a battle that a teammate tracks, with the code of the battle's room. The army is a copy, since
   * the list may be deleted in the meantime.
   */
  watched?: { room: string; army: SharedArmy }

  linkedCode?: string
  eventId?: string
  eventPairingId?: string
  eventName?: string
  eventKind?: string
  eventOpponentId?: string
  tournament?: TournamentTag
  /** Ids of the moves before the battle that are ticked. */
  prepDone?: string[]
}

const KEY = 'quorvel.battleSetup.v1'
const ANON_KEY = `${KEY}:${ANON}`
const SAVE_DELAY_MS = 400
/** After this long, the choices no longer apply to the next battle. */
const EXPIRES_AFTER_MS = 12 * 60 * 60_000

let key = KEY
let draft: SetupDraft | null = null
let chosenAt = 0
let saveTimer: ReturnType<typeof setTimeout> | undefined
let loads = 0
/** Whether the stored draft has been read. Until then it isn't overwritten, since it may hold the link to a room. */
let isRead = false
let isLoaded = false
const queue = createTextQueue(storage)
const loaded = createSignal()
const changedElsewhere = createSignal()
const watchedEnd = createSignal<string>()

/**
 * Subscribes to the moment when the draft has loaded, or loading has failed. Returns the function that unsubscribes.
 */
export const onSetupDraftLoaded = loaded.on

/** Subscribes to changes that another window makes to the draft. Returns the function that unsubscribes. */
export const onSetupDraftChangedElsewhere = changedElsewhere.on

/** Subscribes to the end of battles that this phone has only watched. Listeners get the room's code. */
export const onWatchedBattleEnd = watchedEnd.on

export const getSetupDraft = (): SetupDraft | null => draft

/** Whether loading the stored draft is over, even if it failed. */
export const isSetupDraftLoaded = (): boolean => isLoaded

const keep = (): void => queue.put(key, draft && JSON.stringify({ ...draft, chosenAt }))

function save(ms = 0): void {
  clearTimeout(saveTimer)
  const store = () => {
    if (!isRead) return void readStored()
    keep()
    tellOtherWindows({ setup: key, draft, chosenAt })
  }
  if (ms) saveTimer = setTimeout(store, ms)
  else store()
}

/** The armies that belong to the joined room: the opponent's or, in doubles, those of both teams. */
const armiesOf = ({ doubles, army, opponentArmy, myPartnerArmy, opponentPartnerArmy }: SetupDraft) =>
  doubles ? { army, myPartnerArmy, opponentArmy, opponentPartnerArmy } : { opponentArmy }

const roomFields = (whole: SetupDraft): SetupDraft => {
  const { linkedCode, doubles, myRoomTeam, soloTeam, prepDone } = whole
  return withFields<SetupDraft>({ linkedCode, doubles, myRoomTeam, soloTeam, prepDone, ...armiesOf(whole) })
}

/** The part of a stored draft that still applies: all of it for 12 hours, then only the link to a room. */
function stillValidPart({ chosenAt: at, ...stored }: SetupDraft & { chosenAt?: number }): SetupDraft | null {
  if (Math.abs(Date.now() - finiteNumber(at)) < EXPIRES_AFTER_MS) return stored
  return stored.linkedCode ? roomFields(stored) : null
}

/** Adds the joined room to the new choices, unless they have a room of their own. */
function keepingLink(next: SetupDraft, before: SetupDraft | null): SetupDraft {
  if (!before?.linkedCode || next.linkedCode) return next
  const { linkedCode, doubles, myRoomTeam, soloTeam } = before
  const seat = withFields({ doubles, myRoomTeam, soloTeam })
  return { ...seat, ...withFields(next), ...withFields(armiesOf(before)), linkedCode }
}

/** Loads the draft of a user. */
export function loadSetupDraft(identity: string): Promise<void> {
  clearTimeout(saveTimer)
  key = identity ? `${KEY}:${identity}` : KEY
  draft = null
  isRead = false
  isLoaded = false
  return readStored()
}

let owner: string | null = null

/** Switches to the draft of whoever is signed in. */
export function followSetupDraft(identity: string | null): void {
  if (identity === owner) return
  owner = identity
  if (identity) void loadSetupDraft(identity)
}

async function readStored(): Promise<void> {
  const own = ++loads
  try {
    const [text, signedOut] = await queue.read([key, ANON_KEY])
    if (own !== loads) return
    isRead = true
    // After signing in, take over the draft made while signed out, so that its room stays joined.
    const comesAlong = !text && signedOut && key !== ANON_KEY
    if (comesAlong) queue.put(ANON_KEY, null)
    const stored = asRecord(JSON.parse((comesAlong ? signedOut : text) || 'null'))
    const before = stored ? stillValidPart(stored) : null
    // If the player has already made choices, keep them, and take only the joined room from the stored draft.
    if (draft) draft = keepingLink(draft, before)
    else {
      draft = before
      chosenAt = finiteNumber(stored?.chosenAt)
    }
    clearTimeout(saveTimer)
    if (stored || draft) keep()
  } catch (error) {
    console.warn('Failed to load battle setup draft', error)
  }
  if (own !== loads) return
  isLoaded = true
  loaded.emit()
}

export function setSetupDraft(next: SetupDraft): void {
  draft = keepingLink(next, draft)
  chosenAt = Date.now()
  save(SAVE_DELAY_MS)
}

/** Clears the choices. `next`: choices that were put aside earlier and now apply again. */
export function clearSetupDraft(next: SetupDraft | null = null): void {
  draft = next
  chosenAt = Date.now()
  isRead = true
  save()
}

// Take over changes from other windows: each window saves the whole draft, and would otherwise overwrite a room that
// another one has joined.
onOtherWindow((message) => {
  const told = message as { setup?: string; draft: SetupDraft | null; chosenAt: number }
  if (told.setup !== key) return
  clearTimeout(saveTimer)
  draft = told.draft
  chosenAt = told.chosenAt
  changedElsewhere.emit()
})

/** Call when a watched battle is over, so that the next battle begins without its room and armies. */
export function endWatchedBattle(code: string): void {
  if (draft?.linkedCode === code) clearSetupDraft()
  watchedEnd.emit(code)
}

export function clearDraftLink(): void {
  if (!draft?.linkedCode) return
  const { linkedCode: _, ...rest } = draft
  draft = rest
  save()
}
