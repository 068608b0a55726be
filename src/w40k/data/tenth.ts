/*
 * Loads the 10th edition on demand: the pack is fetched, parsed and then installed in the
 * registry, which also tells whether it is already there.
 */
import { type DataPack, loadDataPack } from '@/backend/dataPack'
import { ShownError } from '@/backend/errors'
import { createOnceLoader } from '@/backend/onceLoader'
import { tr, trk } from '@/i18n/tr'
import type { Edition } from './records'
import { editionReady, installEdition } from './registry'

const TENTH_SUPPORTED_SCHEMA = 1
const TENTH_SCHEMA_MESSAGE = trk(
  'The 10th Edition data needs a newer app version. Update Quorvel and try again.',
)

/**
 * Parses the downloaded 10th edition. Its records aren't checked one by one, because the pack's hash has been checked.
 */
export function parseTenthPayload(text: string): Edition {
  // The text may be valid JSON and still be `null`, hence the `?.` in the next check.
  const data: Partial<Edition> | null = JSON.parse(text)
  if (data?.id !== '10e' || !Array.isArray(data.factions)) throw new Error('10th edition data is malformed')
  // Negated on purpose: a missing version becomes NaN, for which `< 1` would be false too, letting
  // the pack through.
  if (!(Number(data.schemaVersion) >= 1)) throw new Error('10th edition data carries no schema version')
  // `trk` only marks the message, so it is translated here, when it is thrown.
  if (Number(data.schemaVersion) > TENTH_SUPPORTED_SCHEMA) throw new ShownError(tr(TENTH_SCHEMA_MESSAGE))
  return data as Edition
}

const PACK: DataPack<Edition> = {
  manifest: '/data/10e-manifest.json',
  files: { data: 'tenth-data.json', meta: 'tenth-meta.json' },
  schema: TENTH_SUPPORTED_SCHEMA,
  tooNew: TENTH_SCHEMA_MESSAGE,
  parse: parseTenthPayload,
  onNewer: installEdition,
}

/**
 * The edition is installed within the loading promise, so whoever awaits it finds the edition
 * ready.
 */
const load = createOnceLoader(
  () => editionReady('10e'),
  (onProgress) => loadDataPack(PACK, onProgress).then(installEdition),
)

/** Downloads and installs the 10th edition, if it isn't there yet. */
export const ensureTenth = load.ensure

export const TENTH_EDITION_DOWNLOAD = {
  isReady: load.isReady,
  ensure: ensureTenth,
  // Called when the text is needed, so it follows the language in use then.
  fetching: () => tr('Fetching the 10th Edition datasheets.'),
  failed: () => tr('The 10th Edition data could not be loaded.'),
}
