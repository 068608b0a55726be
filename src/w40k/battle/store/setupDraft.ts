import { withFields } from '@/basics/fields'
import { asRecord, finite } from '@/basics/readers'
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

/** What the player has chosen for the next battle. It outlives the app's run, and the link to a room also the day. */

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
  /** Absent: as the player's own. */
  oppMode?: SecondaryMode
  /** Absent, like the next three: as the player's preferences say. */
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
  /** The mission that both play under a mirror twist. */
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
  /** Alone in a team of a doubles battle. */
  soloTeam?: true
  /** The phone whose proposal the battle begins with. */
  proposer?: string
  /** The player's own army in the battle that a teammate tracks in that room: its list may be deleted meanwhile. */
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
const REST_MS = 400
/** A battle that was prepared longer ago is no longer the next one. */
const LASTS_MS = 12 * 60 * 60_000

let key = KEY
let draft: SetupDraft | null = null
let chosenAt = 0
let resting: ReturnType<typeof setTimeout> | undefined
let loads = 0
/** Until the stored draft has been read, nothing is written over it: it may hold the link to a room. */
let isRead = false
let isLoaded = false
const queue = createTextQueue(storage)
const loaded = createSignal()
const heard = createSignal()
const watchedEnd = createSignal<string>()

/** Returns the function that ends it. */
export const onSetupDraftLoaded = loaded.on

/** Hears that another window has changed the draft; returns the function that ends it. */
export const onSetupDraftHeard = heard.on

/** Hears the room of a battle that this phone has only watched, once it is over. */
export const onWatchedEnd = watchedEnd.on

export const getSetupDraft = (): SetupDraft | null => draft

/** Whether the stored draft has been read, or can't be. */
export const isSetupDraftLoaded = (): boolean => isLoaded

const keep = (): void => queue.put(key, draft && JSON.stringify({ ...draft, chosenAt }))

function save(ms = 0): void {
  clearTimeout(resting)
  const store = () => {
    if (!isRead) return void readStored()
    keep()
    tellOtherWindows({ setup: key, draft, chosenAt })
  }
  if (ms) resting = setTimeout(store, ms)
  else store()
}

/** The armies that came through the room. */
const armiesOf = ({ doubles, army, opponentArmy, myPartnerArmy, opponentPartnerArmy }: SetupDraft) =>
  doubles ? { army, myPartnerArmy, opponentArmy, opponentPartnerArmy } : { opponentArmy }

const linkPart = (whole: SetupDraft): SetupDraft => {
  const { linkedCode, doubles, myRoomTeam, soloTeam, prepDone } = whole
  return withFields<SetupDraft>({ linkedCode, doubles, myRoomTeam, soloTeam, prepDone, ...armiesOf(whole) })
}

/** What is left of a stored draft. */
function stillMeant({ chosenAt: at, ...stored }: SetupDraft & { chosenAt?: number }): SetupDraft | null {
  if (Math.abs(Date.now() - finite(at)) < LASTS_MS) return stored
  return stored.linkedCode ? linkPart(stored) : null
}

/** Whatever else is prepared, the room stays joined. */
function keepingLink(next: SetupDraft, before: SetupDraft | null): SetupDraft {
  if (!before?.linkedCode || next.linkedCode) return next
  const { linkedCode, doubles, myRoomTeam, soloTeam } = before
  const seat = withFields({ doubles, myRoomTeam, soloTeam })
  return { ...seat, ...withFields(next), ...withFields(armiesOf(before)), linkedCode }
}

/** Takes up the draft of a user. */
export function loadSetupDraft(identity: string): Promise<void> {
  clearTimeout(resting)
  key = identity ? `${KEY}:${identity}` : KEY
  draft = null
  isRead = false
  isLoaded = false
  return readStored()
}

let owner: string | null = null

/** Takes up the draft of whoever is signed in. */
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
    // Who signs in stays in the room that was joined signed out.
    const comesAlong = !text && signedOut && key !== ANON_KEY
    if (comesAlong) queue.put(ANON_KEY, null)
    const stored = asRecord(JSON.parse((comesAlong ? signedOut : text) || 'null'))
    const before = stored ? stillMeant(stored) : null
    // The player may have begun to choose meanwhile.
    if (draft) draft = keepingLink(draft, before)
    else {
      draft = before
      chosenAt = finite(stored?.chosenAt)
    }
    clearTimeout(resting)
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
  save(REST_MS)
}

/** `next`: what was put aside until now. */
export function clearSetupDraft(next: SetupDraft | null = null): void {
  draft = next
  chosenAt = Date.now()
  isRead = true
  save()
}

// Each window writes the whole draft, and would write its own over the room that another one has joined.
onOtherWindow((message) => {
  const told = message as { setup?: string; draft: SetupDraft | null; chosenAt: number }
  if (told.setup !== key) return
  clearTimeout(resting)
  draft = told.draft
  chosenAt = told.chosenAt
  heard.emit()
})

/** The next battle begins with neither its room nor its armies. */
export function endWatched(code: string): void {
  if (draft?.linkedCode === code) clearSetupDraft()
  watchedEnd.emit(code)
}

export function clearDraftLink(): void {
  if (!draft?.linkedCode) return
  const { linkedCode: _, ...rest } = draft
  draft = rest
  save()
}
