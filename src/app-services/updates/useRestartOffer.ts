import { useEffect, useMemo, useRef, useState } from 'react'
import { messageOf } from '@/backend/errors'
import { restartApp } from '@/backend/restart'
import { appUpdates } from '@/platform/appUpdates'
import { track } from '../telemetry'
import {
  noteLoop,
  type RestartHistory,
  readRepeatState,
  recordRestart,
  repeatVerdict,
  restartCameBack,
  UPDATE_WITHOUT_ID,
  type Verdict,
} from './restarts'
import { useAppUpdateState } from './updateWork'
import { useUpdateHold } from './useUpdateHold'

const SETTLE_MS = 300
const STALLED_MS = 8000
const DETAIL_MAX = 120
/**
 * Within this time after the start, the app restarts into an update without asking, as that costs the player nothing.
 */
const UNASKED_MS = 60_000
const startedAt = Date.now()

/** The kind of notice that is shown. */
export type RestartOffer = 'ask' | 'failed' | 'stalled' | 'loop'

/** Decides when a restart into a newer version is offered, and reports how it ended. */
export function useRestartOffer() {
  const { runningId, embedded, enabled } = appUpdates
  const { checking, pending, downloadedId, availableId } = useAppUpdateState()
  const pendingId = downloadedId ?? availableId ?? UPDATE_WITHOUT_ID
  const { held, inBattle, putAway } = useUpdateHold(`${pendingId} ${pending} ${checking}`)
  const [gone, setGone] = useState<readonly string[]>([])
  const [repeat, setRepeat] = useState<RestartHistory>()
  const [restarting, setRestarting] = useState(false)
  const [failure, setFailure] = useState<string>()
  const [stalled, setStalled] = useState(false)
  const [settled, setSettled] = useState(false)
  const reported = useRef<string>(undefined)
  const isRestartDone = useRef(false)

  useEffect(() => {
    let wanted = true
    void readRepeatState().then((found) => wanted && setRepeat(found))
    return () => {
      wanted = false
    }
  }, [])

  // Once no update is waiting, forget that the player dismissed one without an id. Otherwise, the next update without
  // an id would stay hidden.
  useEffect(() => {
    if (!pending) setGone((ids) => ids.filter((id) => id !== UPDATE_WITHOUT_ID))
  }, [pending])

  const due = enabled && pending && !gone.includes(pendingId)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the time counts, so check again for each waiting update
  const verdict = useMemo<Verdict>(
    () => (repeat ? repeatVerdict({ ...repeat, pendingId, runningId, now: Date.now() }) : 'quiet'),
    [repeat, pendingId, pending, runningId],
  )

  const wanted = due && !held && verdict !== 'quiet'
  useEffect(() => {
    if (!wanted) return
    const timer = setTimeout(() => setSettled(true), SETTLE_MS)
    return () => {
      clearTimeout(timer)
      setSettled(false)
    }
  }, [wanted])

  async function restart() {
    setRestarting(true)
    setFailure(undefined)
    const error = await restartApp(async () => {
      if (pendingId !== UPDATE_WITHOUT_ID)
        await recordRestart({ at: Date.now(), from: runningId, to: pendingId })
      await appUpdates.reload()
    }, STALLED_MS)
    const detail =
      error === undefined ? 'Quorvel kept running after the restart was requested' : messageOf(error)
    setRestarting(false)
    setStalled(error === undefined)
    setFailure(detail)
    track('ota_restart', {
      outcome: error === undefined ? 'stalled' : 'failed',
      detail: detail.slice(0, DETAIL_MAX),
    })
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: check only when one of these changes
  useEffect(() => {
    if (!due || inBattle || restarting || isRestartDone.current || !repeat || !embedded) return
    if (Date.now() - startedAt > UNASKED_MS || restartCameBack(pendingId, runningId, repeat.last)) return
    isRestartDone.current = true
    void restart()
  }, [due, inBattle, restarting, pendingId, repeat])

  useEffect(() => {
    if (!due || verdict !== 'loop' || reported.current === pendingId) return
    reported.current = pendingId
    track('ota_restart', { outcome: 'repeat' })
  }, [due, verdict, pendingId])

  function dismiss() {
    setGone((ids) => [...ids, pendingId])
    putAway()
    if (verdict !== 'loop') return
    setRepeat((now) => ({ ...now, loopNoted: pendingId }))
    void noteLoop(pendingId)
  }

  const offer: RestartOffer = stalled ? 'stalled' : verdict === 'loop' ? 'loop' : failure ? 'failed' : 'ask'
  return { visible: wanted && settled, offer, failure, restarting, restart, dismiss }
}
