import { type ReactNode, useState, useSyncExternalStore } from 'react'
import { newId } from '@/basics/ids'
import { showWindow } from '@/platform/showWindow'
import { createSignal } from '@/platform/signal'
import { isWebApp } from '@/platform/webApp'
import { whenAnswered } from '@/platform/whenAnswered'
import { buildAhead } from './buildAhead'
import { BuiltAheadContext, windowsSettled } from './Modal'
import type { Way } from './preparedPage'

interface Shown<T> {
  item?: T
  isOpen?: boolean
  /** Built before it opened. */
  isAhead?: boolean
  /** Each time the sheet is made anew. */
  turn: number
}

function createSheet<T>() {
  const id = newId('sheet')
  let shown: Shown<T> = { turn: 0 }
  const changed = createSignal()
  const show = (next: Omit<Shown<T>, 'turn'>, isNew = false) => {
    shown = { ...next, turn: shown.turn + (isNew ? 1 : 0) }
    changed.emit()
  }
  let callOff = () => {}

  function prepare(item: T) {
    callOff()
    if (!isWebApp || shown.isOpen) return
    // What an earlier touch has built may be out of date by now.
    if (shown.isAhead) show({}, true)
    callOff = buildAhead(
      () => show({ item, isAhead: true }, true),
      () => show({}, true),
    )
  }

  function open(item: T, onOpen?: () => void) {
    callOff()
    // A phone takes a while to show it, and who taps again still hits the button.
    if (shown.isOpen && shown.item === item) return
    const isBuilt = shown.isAhead && shown.item === item
    if (isBuilt && windowsSettled() && showWindow(id)) {
      // React hears of it after the frame; the next touch, which may come before, finds it open.
      shown = { ...shown, isOpen: true }
      whenAnswered(() => {
        changed.emit()
        onOpen?.()
      })
      return
    }
    show({ item, isOpen: true, isAhead: isBuilt }, !isBuilt)
    onOpen?.()
  }

  function close() {
    callOff()
    const { item, isOpen, isAhead } = shown
    // What was only touched has nothing to fade.
    show({ item: isAhead && !isOpen ? undefined : item })
  }

  return {
    id,
    listen: changed.on,
    get: () => shown,
    close,
    /** What a button needs that opens the sheet: a browser builds it while the finger still rests. */
    way: (item: T, onOpen?: () => void): Way => ({
      onPressIn: () => prepare(item),
      onPress: () => open(item, onOpen),
    }),
  }
}

/** A sheet about one of several things. The page around it isn't drawn anew when it opens or closes. */
export type SheetOf<T> = ReturnType<typeof createSheet<T>>

export const useSheetOf = <T,>(): SheetOf<T> => useState(createSheet<T>)[0]

interface SheetHostProps<T> {
  of: SheetOf<T>
  /** Goes on showing its item while the sheet goes away. */
  children: (item: T, isOpen: boolean) => ReactNode
}

export function SheetHost<T>({ of, children }: SheetHostProps<T>) {
  const { item, isOpen = false, isAhead = false, turn } = useSyncExternalStore(of.listen, of.get)
  if (item === undefined) return null
  return (
    <BuiltAheadContext key={turn} value={isAhead ? of.id : undefined}>
      {children(item, isOpen)}
    </BuiltAheadContext>
  )
}
