import { useRouter } from 'expo-router'
import { createContext, type ReactNode, use, useCallback, useMemo, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { useAuth } from '@/account/AuthProvider'
import { useQuery } from '@/community/useQuery'
import { type FollowedEvent, followEvent } from '@/events/follower'
import { handReportRefusal } from '@/events/handReports'
import type { Event, EventPlayer, EventRunner } from '@/events/records'
import { registrationOf } from '@/events/registrations'
import { type EventServiceResult, STALE_WRITE } from '@/events/service/answers'
import { subscribeEventAdmins } from '@/events/service/live'
import { eventAdminsAvailable, listEventRunners } from '@/events/service/reads'
import { tr } from '@/i18n/tr'
import { usePageEffect } from '@/ui/pageOpening'
import { useFocusEffect } from '@/ui/useFocusEffect'
import { useEventGameAdapter, useOwnLists } from './game'

/** The event shown on the page, and the reader's own role in it. */
export interface EventView extends FollowedEvent {
  event: Event
  userId: string | undefined
  /** The user's own entry in the event; undefined if they haven't joined. */
  me: EventPlayer | undefined
  /** Everybody who runs the event, the organizer first. */
  runners: readonly EventRunner[]
  /** Whether the reader runs the event. */
  runs: boolean
  /** Whether players log their own games, instead of playing only in the organizer's rounds. */
  isOpen: boolean
  /** Name of an entry; "BYE" for null. */
  nameOf: (entry: string | null) => string
  reload: () => Promise<void>
}

const EventContext = createContext<EventView | null>(null)

export function useEvent(): EventView {
  const view = use(EventContext)
  if (!view) throw new Error('An event’s section is used outside its page')
  return view
}

const NO_RUNNERS: readonly EventRunner[] = []

/** People who run the event. Until they load, the organizer is listed unnamed, so that the page doesn't shift. */
function useRunners(event: Event | undefined): readonly EventRunner[] {
  const organizerId = event?.organizerId
  const unnamed = useMemo<readonly EventRunner[]>(
    () => (organizerId ? [{ userId: organizerId, role: 'organizer' }] : NO_RUNNERS),
    [organizerId],
  )
  const { latest, reload } = useQuery<readonly EventRunner[]>(
    event && `${event.id}|${event.organizerId}`,
    async () => {
      if (!(await eventAdminsAvailable())) return { data: NO_RUNNERS, error: null }
      const { data, error } = await listEventRunners(event!.id, event!.organizerId)
      // After an error, don't use `data`: it lacks the co-organizers, who would lose the organizer's panel and the text
      // they are typing there.
      return error === null ? { data, error } : { data: null, error }
    },
  )
  const id = event?.id
  usePageEffect(() => (id ? subscribeEventAdmins(id, reload) : undefined), [id, reload])
  // While a new list loads, keep showing the previous one.
  return latest ?? unnamed
}

/** Locks the list that the player has entered for as long as the organizer locks lists. */
function useListLock({ event }: FollowedEvent, me: EventPlayer | undefined, userId: string | undefined) {
  const { loaded, syncSubmissions } = useOwnLists(({ loaded, syncSubmissions }) => ({
    loaded,
    syncSubmissions,
  }))
  usePageEffect(() => {
    if (loaded && userId && event) syncSubmissions(me ? [registrationOf(event, me)] : [], [event.id])
  }, [loaded, userId, event, me, syncSubmissions])
}

function useRulings({ pairings }: FollowedEvent, me: EventPlayer | undefined) {
  const { followRulings } = useEventGameAdapter()
  const id = me?.id
  usePageEffect(() => {
    if (id) followRulings(pairings, id)
  }, [pairings, id, followRulings])
}

interface EventProviderProps {
  code: string
  /** Renders the page while there is no event to show. */
  without: (state: FollowedEvent, reload: () => Promise<void>) => ReactNode
  children: ReactNode
}

/** Loads the event, and keeps it up to date while the page is open. */
export function EventProvider({ code, without, children }: EventProviderProps) {
  const router = useRouter()
  const { user, loading } = useAuth()
  const userId = user?.id
  const [follower] = useState(() => followEvent(code))
  const { reload, follow, store } = follower
  const state = useStore(store)
  usePageEffect(() => follow(), [follow])
  // Load the event again when the account changes, since that decides what may be read.
  // biome-ignore lint/correctness/useExhaustiveDependencies: reload for each account
  usePageEffect(() => {
    if (!loading) void reload()
  }, [loading, userId, reload])
  const { movedTo } = state
  // Wait until this page is in front: otherwise the new address would replace the page above it, such as a running
  // battle.
  useFocusEffect(
    useCallback(() => {
      if (movedTo) router.replace({ pathname: '/events/[code]', params: { code: movedTo } })
    }, [movedTo, router]),
  )

  const me = userId ? state.players.find((player) => player.userId === userId) : undefined
  useListLock(state, me, userId)
  useRulings(state, me)
  const runners = useRunners(state.event)
  const view = useMemo((): EventView | null => {
    const { event } = state
    if (!event) return null
    const names = new Map(state.players.map(({ id, name }) => [id, name]))
    const runs =
      userId !== undefined && [event.organizerId, ...runners.map((row) => row.userId)].includes(userId)
    return {
      ...state,
      event,
      userId,
      me,
      runners,
      runs,
      isOpen: event.pairing === 'open',
      nameOf: (entry) => (entry === null ? tr('BYE') : (names.get(entry) ?? tr('n/a'))),
      reload,
    }
  }, [state, userId, me, runners, reload])
  return view ? <EventContext value={view}>{children}</EventContext> : without(state, reload)
}

/** Runs one change at a time and then fetches the event again. An error is shown until the next change begins. */
export function useEventAction() {
  const { reload } = useEvent()
  const [busy, setBusy] = useState(false)
  const [problem, setProblem] = useState<string>()
  const running = useRef(false)
  /** Returns whether the change worked. */
  const run = async (change: () => Promise<EventServiceResult<unknown>>): Promise<boolean> => {
    if (running.current) return false
    running.current = true
    setBusy(true)
    setProblem(undefined)
    const { error } = await change()
    if (error !== null)
      setProblem(
        error === STALE_WRITE
          ? tr('This has since changed. Check it and try again.')
          : handReportRefusal(error),
      )
    await reload()
    running.current = false
    setBusy(false)
    return error === null
  }
  return { busy, problem, run }
}

/** What a sheet needs to change the event. The sheet shows the error text itself, since it covers the page. */
export type EventAction = ReturnType<typeof useEventAction>

/** Lets a section of the page change the event. The page itself shows the error text, above the section. */
export type EventActionRunner = Pick<EventAction, 'busy' | 'run'>
