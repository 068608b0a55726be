import { View } from 'react-native'
import { joinWithColon } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { HQFigure } from '@/ui/home/HQFigure'
import type { PressHandlers } from '@/ui/wayTo'
import { useLayout } from '@/ui/windowLayout'

/** With `PressHandlers`, the figure is a button, which opens a sheet or page for changing it. */
interface GangFigureProps extends Partial<PressHandlers> {
  label: string
  value: number
  /** The label needs the width of two columns on a phone. */
  isLong?: boolean
}

/** One of the gang's figures, such as its credits. */
export function GangFigure({ label, value, isLong = false, ...way }: GangFigureProps) {
  // On a phone, three numbers share a row, in aligned columns. A number with a long label takes up two columns.
  const width = isLong ? '62%' : '30%'
  const place = useLayout().isWide ? { flexGrow: 1 } : ({ width } as const)
  const figure = <HQFigure label={label} value={String(value)} tone={value < 0 ? 'danger' : undefined} />
  if (!way.onPress) return <View style={place}>{figure}</View>
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={joinWithColon(label, value)}
      hitSlop={6}
      {...way}
      style={({ pressed }) => [place, { opacity: pressed ? 0.6 : 1 }]}
    >
      {figure}
    </Pressable>
  )
}
