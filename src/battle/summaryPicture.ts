import type { BySide } from './sides'

/** The picture that a player shares of a battle: a band with both armies' art, and texts below. It is dark in every mode. */

export const PICTURE_WIDTH = 760
export const BAND_HEIGHT = 300

export interface TextStyle {
  size: number
  colour: string
  weight?: 600 | 700
  spacing?: number
  anchor?: 'middle' | 'end'
}

export interface PictureText extends TextStyle {
  text: string
  x: number
  y: number
}

export interface SummaryPicture {
  height: number
  accents: BySide<string>
  texts: PictureText[]
  rules: { y: number; colour: string }[]
}
