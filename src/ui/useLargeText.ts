import { useWindowDimensions } from 'react-native'
import { textZoom } from '@/platform/textZoom'
import { TextScales } from '@/theme/appearance'
import { useTextScale } from '@/theme/ThemeProvider'

/** Whether texts are so large, by the app's setting and the device's, that what stands beside them needs a line below. */
export function useLargeText(): boolean {
  const textScale = useTextScale()
  const { fontScale } = useWindowDimensions()
  return TextScales[textScale] * fontScale * textZoom() >= TextScales.largest
}
