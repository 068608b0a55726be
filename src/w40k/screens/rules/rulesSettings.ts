import { backend } from '@/backend/client'
import { kvGet, kvSet } from '@/platform/kv'

/** Where the publisher's own rules are. The backend may name other addresses; the last ones read serve offline. */

export interface RulesRefConfig {
  /** Comes with the settings; no screen asks for it. */
  enabled: boolean
  downloadsUrl: string
  /** The core rules document. */
  pdfUrl: string
}

export const DEFAULT_RULES_REF: Readonly<RulesRefConfig> = {
  enabled: true,
  downloadsUrl: 'https://www.warhammer-community.com/en-gb/downloads/warhammer-40000/',
  pdfUrl:
    'https://assets.warhammer-community.com/eng_01-06_warhammer40k_new40k_core_rules-was6fbu1ix-hfewhmxyiy.pdf',
}

const CACHE_KEY = 'quorvel.rulesRef.v1'
let current = DEFAULT_RULES_REF

export const rulesRefConfig = (): Readonly<RulesRefConfig> => current
export const rulesDownloadsUrl = (): string => current.downloadsUrl

/** The rules document, at a page where one is given; without a document, the page that offers it. */
export function officialRulesUrl(page?: number): string {
  const { pdfUrl, downloadsUrl } = current
  if (!pdfUrl) return downloadsUrl
  return page ? `${pdfUrl}#page=${page}` : pdfUrl
}

/** An address is opened outside the app, so it is either a web page or none at all. */
const isAddress = (value: unknown): value is string =>
  typeof value === 'string' && (value === '' || value.startsWith('https://'))

function readSettings(value: unknown): RulesRefConfig {
  const { enabled, downloadsUrl, pdfUrl } = Object(value) as Partial<Record<keyof RulesRefConfig, unknown>>
  return {
    enabled: typeof enabled === 'boolean' ? enabled : DEFAULT_RULES_REF.enabled,
    downloadsUrl: isAddress(downloadsUrl) ? downloadsUrl : DEFAULT_RULES_REF.downloadsUrl,
    pdfUrl: isAddress(pdfUrl) ? pdfUrl : DEFAULT_RULES_REF.pdfUrl,
  }
}

/** Never fails: the settings then stay as they are. */
export async function loadRulesRef(): Promise<void> {
  const cached = await kvGet(CACHE_KEY)
  try {
    if (cached) current = readSettings(JSON.parse(cached))
  } catch {}
  try {
    const { data, error } = await backend
      .from('app_config')
      .select('value')
      .eq('key', 'rules_reference')
      .maybeSingle()
    if (error || data?.value == null) return
    current = readSettings(data.value)
    await kvSet(CACHE_KEY, JSON.stringify(current))
  } catch {}
}
