import { memo } from 'react'
import { View } from 'react-native'
import { type JsxAST, parse, SvgAst } from 'react-native-svg'

export interface SvgPictureProps {
  svg: string
  /** Width over height. */
  aspect: number
  /** For screen readers. */
  label: string
}

const KEPT = 8
const drawings = new Map<string, JsxAST | null>()

function drawingOf(svg: string): JsxAST | null {
  const drawing = drawings.get(svg) ?? parse(svg)
  drawings.delete(svg)
  drawings.set(svg, drawing)
  if (drawings.size > KEPT) drawings.delete(drawings.keys().next().value!)
  return drawing
}

/** Reads a picture ahead of its use: that takes longer than writing its text. */
export const prepareSvg = (svg: string): unknown => drawingOf(svg)

/** A picture given as SVG text, as wide as its place. It is drawn anew only when the text changes. */
export const SvgPicture = memo(function SvgPicture({ svg, aspect, label }: SvgPictureProps) {
  return (
    <View accessible accessibilityRole="image" accessibilityLabel={label} style={{ aspectRatio: aspect }}>
      <SvgAst ast={drawingOf(svg)} override={{ width: '100%', height: '100%' }} />
    </View>
  )
})
