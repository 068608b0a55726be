import type { Detachment } from '@/w40k/data/records'

export interface DetachmentRow {
  detachment: Detachment
  chosen: boolean
  /** Why matched play doesn't allow this detachment in addition to the chosen ones. */
  barredBy?: 'tag' | 'points'
  /** Whether this detachment is chosen together with another one that has the same tag. */
  clashes: boolean
  /** Heading above the detachments of an upcoming codex. */
  codex?: string
}

interface Picking {
  selected: readonly string[]
  dpLimit: number
  single: boolean
  openPlay: boolean
}

export const usedDetachmentPoints = (
  detachments: readonly Detachment[],
  selected: readonly string[],
): number => detachments.reduce((sum, { name, dp = 0 }) => (selected.includes(name) ? sum + dp : sum), 0)

export function detachmentRows(detachments: readonly Detachment[], picking: Picking): DetachmentRow[] {
  const { selected, dpLimit, single, openPlay } = picking
  const dpUsed = usedDetachmentPoints(detachments, selected)
  const free = openPlay || single
  const sharesTag = ({ name, tag }: Detachment) =>
    tag !== undefined &&
    detachments.some((other) => other.tag === tag && other.name !== name && selected.includes(other.name))
  return detachments.map((detachment, at) => {
    const chosen = selected.includes(detachment.name)
    const tagTaken = !free && sharesTag(detachment)
    const tooDear = !free && selected.length > 0 && dpUsed + (detachment.dp ?? 0) > dpLimit
    const { codexPreview } = detachment
    return {
      detachment,
      chosen,
      ...(!chosen && tagTaken && { barredBy: 'tag' as const }),
      ...(!chosen && !tagTaken && tooDear && { barredBy: 'points' as const }),
      clashes: chosen && tagTaken,
      ...(codexPreview && codexPreview !== detachments[at - 1]?.codexPreview && { codex: codexPreview }),
    }
  })
}

/** Whether matched play allows no further detachment. */
export const isDetachmentLimitReached = (detachments: readonly Detachment[], picking: Picking): boolean =>
  picking.single
    ? picking.selected.length > 0
    : detachmentRows(detachments, picking).every(({ chosen, barredBy }) => chosen || barredBy)
