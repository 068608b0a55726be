import { memo } from 'react'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette } from '@/theme/tokens'
import type { IconProps } from './Icon'
import { Icons } from './icons'

export { ICON_CREDIT, type IconName, Icons } from './icons'

/** Keeps the icon from shrinking beside a long text; on phones, it doesn't shrink anyway. */
const KEPT = { flexShrink: 0 }

/** Inline SVG: the browser needs no parser for it. */
export const Icon = memo(function Icon({ name, size = 20, color }: IconProps) {
  useThemeRepaint()
  const { viewBox, body } = Icons[name]
  return (
    <svg
      aria-hidden
      viewBox={`0 0 ${viewBox} ${viewBox}`}
      width={size}
      height={size}
      style={KEPT}
      color={String(color ?? Palette.text)}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: the pictures are our own.
      dangerouslySetInnerHTML={{ __html: body }}
    />
  )
})
