import { backend } from '@/backend/client'
import { kvGet, kvSet } from '@/platform/kv'

// URLs of the publisher's own rules. The backend can replace them, and the last ones loaded are stored for offline use.

export interface RulesRefConfig {
  /** Has no effect, but the backend may send it. */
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

/** The URL of the rules document, at a page if one is given. Without a document, the URL of the downloads page. */
export function officialRulesUrl(page?: number): string {
  const { pdfUrl, downloadsUrl } = current
  if (!pdfUrl) return downloadsUrl
  return page ? `${pdfUrl}#page=${page}` : pdfUrl
}

/** Accepts only web addresses, since they are opened outside the app. An empty text means that there is no page. */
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

/** Loads the stored settings, then the backend's. Never fails. */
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
