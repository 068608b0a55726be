/** The colours of the faction. */
export interface SceneColours {
  accent: string
  accentBright: string
}

/** The colours that are the same in every list's picture. */
export const FIXED_COLOURS = {
  page: '#0A0E14',
  text: '#EAF0F8',
  dim: 'rgba(234,240,248,0.62)',
  faint: 'rgba(234,240,248,0.42)',
  pick: 'rgba(234,240,248,0.88)',
  white: '#FFFFFF',
  card: '#101724',
  innerCard: '#0D141F',
  family: '#131B29',
  tag: '#0E1520',
  hairline: 'rgba(159,194,232,0.10)',
  star: '#9FC2E8',
  code: '#06090E',
} as const
