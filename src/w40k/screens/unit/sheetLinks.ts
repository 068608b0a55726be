import { webService } from '@/platform/webService'
import { PRESENT_EDITION } from '@/w40k/data/editionIds'
import type { EditionId } from '@/w40k/data/records'

/** The edition whose datasheets can be linked to, since links don't name an edition. */
export const DATASHEET_LINK_EDITION: EditionId = PRESENT_EDITION

const encodable = (id: string) => id !== '' && !id.includes(':')

/** The public link of a datasheet; nothing for units that only exist in a player's own lists. */
export function datasheetLink(
  factionId: string,
  unitId: string,
  service: string = webService,
): string | undefined {
  if (!service || !encodable(factionId) || !encodable(unitId)) return undefined
  return `${service}/d/${encodeURIComponent(factionId)}/${encodeURIComponent(unitId)}`
}
