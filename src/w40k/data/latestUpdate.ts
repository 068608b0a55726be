import latest from './latestUpdate.json'

// Summary of the publisher's latest update. The tables beside this file are written by tools/game-data.

/** Names of the publisher's documents. `tg` translates them. */
export const UPDATE_DOCS = {
  mfm: 'Munitorum Field Manual',
  pack: 'Faction Pack',
  ppu: 'Printed Product Updates',
  companion: 'Event Companion',
  codex: 'Codex',
} as const

export interface UpdateSection {
  factionId: string
  /** A codex has no version. */
  docs: { doc: keyof typeof UPDATE_DOCS; version?: string }[]
  lead?: string
  /** Other factions whose datasheets the rule changes affect too. */
  alsoFor?: string[]
}

export interface LatestUpdate {
  /** As printed: "22 July 2026", or the month and year alone. */
  date: string
  missionsChanged: boolean
  layoutsChanged: boolean
  factions: UpdateSection[]
}

export const LATEST_UPDATE = latest as LatestUpdate
