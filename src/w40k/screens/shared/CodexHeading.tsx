import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette } from '@/theme/tokens'
import { Text } from '@/ui/Text'

/** The heading above the detachments of an upcoming codex. */
export function CodexHeading({ codex }: { codex: string }) {
  useThemeRepaint()
  return (
    <View style={HEADING}>
      <Text variant="label" color={Palette.summoned}>
        {tg(codex)}
      </Text>
      <Text variant="caption" tone="muted">
        {tr('The next book’s detachments. Taking one plays that codex’s army rules and stratagems.')}
      </Text>
    </View>
  )
}

const HEADING = { gap: 2 }
