import { useSyncExternalStore } from 'react'
import { type DataPack, loadDataPack } from '@/backend/dataPack'
import { ShownError } from '@/backend/errors'
import { createOnceLoader, type LoadState, useOnceLoader } from '@/backend/onceLoader'
import { tr, trk } from '@/i18n/tr'
import { createSignal } from '@/platform/signal'
import { loadWithRuleTexts } from '@/prefs/language'
import type { HH3Data, HH3Faction, HH3Unit } from './records'

export const HH3_SUPPORTED_SCHEMA = 4
export const HH3_SCHEMA_MESSAGE = trk(
  'The Horus Heresy data needs a newer app version. Update Quorvel and try again.',
)

/** Doesn't validate the records, since the pack's hash has been checked. */
export function parseHH3Payload(text: string): HH3Data {
  const data: Partial<HH3Data> | null = JSON.parse(text)
  if (data?.id !== 'hh3' || !Array.isArray(data.factions)) throw new Error('hh3 data is malformed')
  if (Number(data.schemaVersion) > HH3_SUPPORTED_SCHEMA) throw new ShownError(tr(HH3_SCHEMA_MESSAGE))
  return data as HH3Data
}

let held: HH3Data | undefined
const changed = createSignal()

function hold(data: HH3Data): void {
  held = data
  changed.emit()
}

const PACK: DataPack<HH3Data> = {
  manifest: '/data/hh3-manifest.json',
  files: { data: 'hh3-data.json', meta: 'hh3-meta.json' },
  schema: HH3_SUPPORTED_SCHEMA,
  tooNew: HH3_SCHEMA_MESSAGE,
  parse: parseHH3Payload,
  onNewer: hold,
}

const load = createOnceLoader(
  () => held !== undefined,
  (onProgress) => loadWithRuleTexts(loadDataPack(PACK, onProgress)).then(hold),
)

export const getHH3 = (): HH3Data | undefined => held

/**
 * Resolves with the data, from the device or the web service. Callers that wait for a download can follow its progress.
 */
export const ensureHH3 = async (...args: Parameters<typeof load.ensure>): Promise<HH3Data> => {
  await load.ensure(...args)
  return held!
}

export const getHH3Faction = (id: string): HH3Faction | undefined =>
  held?.factions.find((faction) => faction.id === id)

/** Finds a unit by its id, or else by its name. */
export function getHH3Unit(factionId: string, key: string): HH3Unit | undefined {
  const units = getHH3Faction(factionId)?.units
  return units?.find(({ id }) => id === key) ?? units?.find(({ name }) => name === key)
}

/** Passes the data to `take` once it is there, and again whenever newer data replaces it. */
export function onHH3DataLoaded(take: (data: HH3Data) => void): void {
  if (held) take(held)
  changed.on(() => held && take(held))
}

/** Re-renders the screen whenever newer data replaces what was there. */
export const useHH3Swap = () => void useSyncExternalStore(changed.on, getHH3, getHH3)

const failed = () => tr('The Horus Heresy data could not be loaded.')

/** The data for a screen. The first screen that needs it starts loading it. */
export function useHH3Data(): LoadState & { data: HH3Data | undefined } {
  useHH3Swap()
  return { data: held, ...useOnceLoader(load, held !== undefined, failed) }
}

const DISPLAY_ROLES = new Set([
  'High Command',
  'Command',
  'Retinue',
  'Elites',
  'War-engine',
  'Troops',
  'Support',
  'Transport',
  'Heavy Assault',
  'Heavy Transport',
  'Armour',
  'Recon',
  'Fast Attack',
  'Warlord',
  'Lord of War',
  'Primarch',
])

/** The roles that a datasheet shows. Units can have others, such as "Siege Breaker", which unlock detachments. */
export const hh3DisplayRoles = ({ roles }: Pick<HH3Unit, 'roles'>): string[] =>
  (roles ?? []).filter((role) => DISPLAY_ROLES.has(role.replace(/^Prime /, '')))

/** The role under which a unit is browsed. */
export const hh3BrowseRole = (unit: Pick<HH3Unit, 'roles'>): string =>
  hh3DisplayRoles(unit)[0] ?? unit.roles?.[0] ?? 'Other'
