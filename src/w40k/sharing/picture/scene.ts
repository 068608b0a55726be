import { FontFamily } from '@/theme/tokens'
import type { QrSymbol } from '@/ui/qr'

/** A picture as a flat list of shapes; a later one lies over an earlier one. */
export interface Scene {
  width: number
  height: number
  prims: ScenePrim[]
}

interface Box {
  x: number
  y: number
  w: number
  h: number
  /** Radius of the corners. */
  rx?: number
}

interface Seen {
  /** Opacity. */
  o?: number
}

/** Fonts for the texts in a picture, by their role. */
export const PICTURE_FONTS = {
  display: FontFamily.display,
  semibold: FontFamily.semibold,
  regular: FontFamily.regular,
  mono: FontFamily.mono,
  stat: FontFamily.stat,
} as const

export type TextRole = keyof typeof PICTURE_FONTS

/** Font, size and spacing of a text. */
export interface TextStyle {
  /** Font size. */
  s: number
  f: TextRole
  /** Letter spacing. */
  ls?: number
}

export interface TextPrimitive extends TextStyle, Seen {
  k: 'text'
  x: number
  /** Baseline of the text. */
  y: number
  t: string
  fill: string
  /** Right-aligned: `x` is the right end. */
  anchor?: 'end'
}

/** Shapes with a known height that can be drawn at any place. */
export interface PictureBlock {
  height: number
  at: (x: number, y: number) => ScenePrim[]
}

export type ScenePrim =
  | ({ k: 'rect'; fill?: string; stroke?: string; sw?: number } & Box & Seen)
  /** A gradient from left to right (`h`) or from top to bottom (`v`). */
  | ({ k: 'grad'; dir: 'h' | 'v'; from: string; to: string } & Box & Seen)
  | { k: 'glow'; cx: number; cy: number; r: number; color: string; o: number }
  | TextPrimitive
  | ({ k: 'line'; x1: number; y1: number; x2: number; y2: number; stroke: string; sw: number } & Seen)
  /** A fine line that fades out to the right. */
  | { k: 'linefade'; x: number; y: number; w: number; from: string }
  | ({ k: 'img'; src: string } & Omit<Box, 'rx'> & Seen)
  | ({ k: 'dot'; cx: number; cy: number; r: number; fill: string } & Seen)
  | { k: 'qr'; x: number; y: number; size: number; symbol: QrSymbol; fill: string }
