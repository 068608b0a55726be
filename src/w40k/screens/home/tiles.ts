/*
 * Defines the HQ's tiles and decides which of them can be offered. hqTiles builds a tile for every
 * key from the state it is given, then filters the keys by edition, by the data of the latest
 * update and by whether the rules reference is visible. The player's own order and hidden tiles
 * play no part here; they are applied to the result afterwards.
 */
import { tr, trn } from '@/i18n/tr'
import type { IconName } from '@/ui/icons'
import { LATEST_UPDATE } from '@/w40k/data/latestUpdate'
import type { EditionId } from '@/w40k/data/records'
import { editionRules } from '@/w40k/lists/playRules'
import { rulesReferenceVisible } from '../rules/rulesReference'

/** The tiles of the home page (the HQ) in their default order, one for each feature. */
export const HQ_TILE_KEYS = [
  'forces',
  'search',
  'battle',
  'missions',
  'stats',
  'collection',
  'events',
  'community',
  'keywords',
  'update',
  'crusade',
  'rules',
] as const

/**
 * Derived from the array, so a key added there must also get a tile in hqTiles before the code
 * compiles.
 */
export type HqTileKey = (typeof HQ_TILE_KEYS)[number]

export interface HqTile {
  title: string
  sub: string
  icon: IconName
  path: string
}

/**
 * Without a round the battle tile starts a new battle; without owned models the collection tile
 * falls back to a general subtitle.
 */
interface HqState {
  edition: EditionId
  /** How many factions the edition has. */
  factions: number
  /** Round of the running battle. */
  round?: number
  /** How many models the player has, and of how many factions. */
  owned?: { models: number; factions: number }
}

/** Size of the collection: "120 models · 2 factions". */
export const ownedModelsText = ({ models, factions }: { models: number; factions: number }): string =>
  trn(factions, '{models} models · {n} faction', '{models} models · {n} factions', { models })

/** The tiles that can be shown now. Leaves out those whose page isn't available. */
export function hqTiles({ edition, factions, round, owned }: HqState): Partial<Record<HqTileKey, HqTile>> {
  // Only undefined means that no battle is running. Round 3 gives "Resume Battle" and the path
  // /battle/round/3.
  const battle =
    round === undefined
      ? { title: tr('Start Battle'), sub: tr('Track a game'), path: '/battle/start' }
      : { title: tr('Resume Battle'), sub: tr('In progress'), path: `/battle/round/${round}` }
  // Built on each call, since the subtitles depend on the state and the texts go through tr.
  const tiles: Record<HqTileKey, HqTile> = {
    forces: {
      title: tr('Browse Forces'),
      sub: trn(factions, '{n} faction', '{n} factions'),
      icon: 'forces',
      path: '/explore',
    },
    search: { title: tr('Search'), sub: tr('Units, rules, stratagems'), icon: 'search', path: '/search' },
    battle: { ...battle, icon: 'battle' },
    missions: {
      title: tr('Missions'),
      sub: tr('Primaries & battlefields'),
      icon: 'laurel',
      path: '/missions',
    },
    stats: { title: tr('Statistics'), sub: tr('Results & win rates'), icon: 'star', path: '/stats' },
    collection: {
      title: tr('Collection'),
      sub: owned?.models ? ownedModelsText(owned) : tr('Your models'),
      icon: 'shield',
      path: '/collection',
    },
    events: { title: tr('Events'), sub: tr('Organized play'), icon: 'banner', path: '/events' },
    community: {
      title: tr('Community'),
      sub: tr('Friends, clubs, venues'),
      icon: 'community',
      path: '/community',
    },
    keywords: {
      title: tr('Keywords'),
      sub: tr('What each one does'),
      icon: 'keywords',
      path: '/rules/glossary',
    },
    update: {
      title: tr('Latest Update'),
      sub: tr('What the publisher last changed'),
      icon: 'redo',
      path: '/latest-update',
    },
    crusade: { title: tr('Crusade'), sub: tr('Track a Crusade force'), icon: 'crusade', path: '/crusade' },
    rules: { title: tr('Rules Reference'), sub: tr('Look up a rule'), icon: 'patch-notes', path: '/rules' },
  }
  // A key that isn't listed here counts as not hidden.
  const hidden: Partial<Record<HqTileKey, boolean>> = {
    update: !LATEST_UPDATE.factions.length,
    rules: !rulesReferenceVisible(),
  }
  // Both conditions must hold: even an edition with all tiles loses update if the latest update
  // names no factions. Forces and search remain in every edition.
  const mayShow = (key: HqTileKey) =>
    !hidden[key] && (editionRules(edition).hqTiles === 'all' || key === 'forces' || key === 'search')
  // Filtering HQ_TILE_KEYS keeps the default order and leaves unavailable keys out of the result
  // entirely, so callers can test for a tile with tiles.battle or list the tiles with Object.keys.
  return Object.fromEntries(HQ_TILE_KEYS.filter(mayShow).map((key) => [key, tiles[key]]))
}
