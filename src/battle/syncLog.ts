import { createStore } from 'zustand/vanilla'

// A log of the live link's latest actions, to find out why two phones don't connect. Never stored.

const LINES_AT_MOST = 80
const LENGTH_AT_MOST = 300

/** Oldest line first. */
export const syncLogStore = createStore<readonly string[]>(() => [])

let tag = ''

/** Sets the tag that marks all later lines. */
export function setSyncTag(next: string): void {
  tag = next
}

export function logSync(message: string): void {
  const time = new Date().toISOString().slice(11, 19)
  const line = [time, ...(tag ? [`[${tag}]`] : []), message].join(' ').slice(0, LENGTH_AT_MOST)
  syncLogStore.setState((lines) => [...lines, line].slice(-LINES_AT_MOST), true)
  console.log(`[live-sync] ${line}`)
}

export const getSyncLog = (): string[] => [...syncLogStore.getState()]
