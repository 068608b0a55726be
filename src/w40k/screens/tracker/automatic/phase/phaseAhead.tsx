import { Activity, type ReactNode, useSyncExternalStore } from 'react'
import type { StoreApi } from 'zustand'
import { createSignal } from '@/platform/signal'
import { isWebApp } from '@/platform/webApp'
import { whenAnswered } from '@/platform/whenAnswered'
import { buildAhead } from '@/ui/buildAhead'
import { EngineContext, engine, useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { BattleEngine } from '@/w40k/battle/engine/engine'
import type { BattleSession } from '@/w40k/battle/records'

interface Ahead {
  /** Each time that the rows built ahead take the place of the others. */
  turn: number
  /** The rows inside see the next phase as long as the battle is at `from`; after that, the battle as it is. */
  next?: { from: BattleSession | null; data: StoreApi<BattleEngine> }
}

let ahead: Ahead = { turn: 0 }
let callOff = () => {}
const changed = createSignal()
const show = (shown: Ahead) => {
  ahead = shown
  changed.emit()
}
const getAhead = () => ahead
const present = () => engine.data.getState()

/** Keeps the rows built ahead if their phase has come, else drops them. */
function settle() {
  const { turn, next } = ahead
  if (next) show({ turn: next.from === present().session ? turn : turn + 1 })
}

function build() {
  const { session: from } = present()
  const foreseen = engine.foresee()
  if (!foreseen) return
  const getState = () => (present().session === from ? foreseen : present())
  show({ ...ahead, next: { from, data: { ...engine.data, getState } } })
}

/** For the finger's coming down on the button that leads to the next phase: a browser builds its rows while it rests. */
export function preparePhase() {
  callOff()
  settle()
  if (isWebApp) callOff = buildAhead(build, settle)
}

/** For the press itself, which shows them. */
export function phasePressed() {
  callOff()
  callOff = whenAnswered(settle)
}

/** Around the rows of the phase. What of them has to outlive it stands outside. */
export function PhaseRows({ children }: { children: ReactNode }) {
  const { turn, next } = useSyncExternalStore(changed.on, getAhead)
  const hasCome = useBattleEngine(({ session }) => next !== undefined && next.from !== session)
  const rows = (key: number, data: StoreApi<BattleEngine>, isShown: boolean) => (
    <Activity key={key} mode={isShown ? 'visible' : 'hidden'}>
      <EngineContext value={data}>{children}</EngineContext>
    </Activity>
  )
  return [!hasCome && rows(turn, engine.data, true), next && rows(turn + 1, next.data, hasCome)]
}
