import { useWindowDimensions } from 'react-native'
import { textZoom } from '@/platform/textZoom'
import { TextScales } from '@/theme/appearance'
import { useTextScale } from '@/theme/ThemeProvider'

/** Text size as a factor: the app's setting times the device's. */
function useTextSize(): number {
  const textScale = useTextScale()
  const { fontScale } = useWindowDimensions()
  return TextScales[textScale] * fontScale * textZoom()
}

/** Whether texts are so large that anything beside them has to move to a line below. */
export const useLargeText = (): boolean => useTextSize() >= TextScales.largest

/** The height that a sheet needs: about 300 for its head and buttons, the rest for two rows of its list. */
const SHEET_HEIGHT = 480

/**
 * Whether the screen is too low, at this text size, for a sheet to keep its head and buttons in view. `needed`: the
 * height that the sheet needs at normal text size.
 */
export function useShortScreen(needed = SHEET_HEIGHT): boolean {
  const { height } = useWindowDimensions()
  return height / useTextSize() < needed
}
