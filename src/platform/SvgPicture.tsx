import { memo } from 'react'
import { View } from 'react-native'
import { type JsxAST, parse, SvgAst, type XmlAST } from 'react-native-svg'

export interface SvgPictureProps {
  svg: string
  /** Width divided by height. */
  aspect: number
  /** For screen readers. */
  label: string
}

const ENTITIES: Record<string, string> = { '&amp;': '&', '&lt;': '<', '&gt;': '>' }

/** Decodes entities such as "&amp;", which the library would draw literally. */
function readTexts(element: XmlAST): XmlAST {
  element.children = element.children.map((child) =>
    typeof child === 'string' ? child.replace(/&\w+;/g, (sign) => ENTITIES[sign] ?? sign) : readTexts(child),
  )
  return element
}

const MOST_CACHED = 8
const drawings = new Map<string, JsxAST | null>()

function drawingOf(svg: string): JsxAST | null {
  const drawing = drawings.get(svg) ?? parse(svg, readTexts)
  drawings.delete(svg)
  drawings.set(svg, drawing)
  if (drawings.size > MOST_CACHED) drawings.delete(drawings.keys().next().value!)
  return drawing
}

/** Parses a picture before it is needed, since parsing takes longer than producing the SVG text. */
export const prepareSvg = (svg: string): unknown => drawingOf(svg)

/** A picture given as SVG text, as wide as its container. Re-renders only when its props change. */
export const SvgPicture = memo(function SvgPicture({ svg, aspect, label }: SvgPictureProps) {
  return (
    <View accessible accessibilityRole="image" accessibilityLabel={label} style={{ aspectRatio: aspect }}>
      <SvgAst ast={drawingOf(svg)} override={{ width: '100%', height: '100%' }} />
    </View>
  )
})
