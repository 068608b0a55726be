import { memo } from 'react'
import type { ColorValue } from 'react-native'
import { type JsxAST, parse, SvgAst } from 'react-native-svg'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette } from '@/theme/tokens'
import { type IconName, Icons } from './icons'

export { ICON_CREDIT, type IconName, Icons } from './icons'

/** Each picture is parsed once, however often it is drawn. */
const drawings = new Map<IconName, JsxAST | null>()

function drawingOf(name: IconName): JsxAST | null {
  let drawing = drawings.get(name)
  if (drawing === undefined) {
    const { viewBox, body } = Icons[name]
    drawing = parse(
      `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${viewBox} ${viewBox}">${body}</svg>`,
    )
    drawings.set(name, drawing)
  }
  return drawing
}

export interface IconProps {
  name: IconName
  size?: number
  color?: ColorValue
}

export const Icon = memo(function Icon({ name, size = 20, color }: IconProps) {
  useThemeRepaint()
  return (
    <SvgAst ast={drawingOf(name)} override={{ width: size, height: size, color: color ?? Palette.text }} />
  )
})
