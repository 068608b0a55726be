import { trk } from '@/i18n/tr'

/** The page layouts of a printed battle reference, in the order in which they are offered. */
export const REFERENCE_LAYOUTS = [
  {
    id: 'compact',
    label: trk('Compact'),
    hint: trk('Everything in one continuous flow, fewest pages. The one to carry to a table.'),
  },
  {
    id: 'cards',
    label: trk('Datasheet cards'),
    hint: trk('One unit per page with its characteristics in boxes, the way a printed datasheet reads.'),
  },
  {
    id: 'columns',
    label: trk('Two column'),
    hint: trk('The whole reference set in two narrow columns, like a rulebook appendix.'),
  },
] as const

export type ReferenceLayoutId = (typeof REFERENCE_LAYOUTS)[number]['id']

export interface ReferenceOptions {
  /** The display name of the player. */
  player?: string
  /** The text that says when the army was mustered. */
  dateLabel?: string
  /** Prints in the colours of the faction instead of black on white. */
  themed?: boolean
  layout?: ReferenceLayoutId
  /** Prints identical cards only once, with their number after the title. */
  sameOnce?: boolean
  accent: string
  accentBright: string
  /** The font faces of a themed document. */
  fontCss?: string
}
