import { View } from 'react-native'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Segments } from '@/ui/Segments'
import { Text } from '@/ui/Text'
import { CODEX_VIEWS, type CodexViewMode } from '@/w40k/data/codex'
import { codexViewHint, codexViewTitle } from '@/w40k/data/codexView'

interface CodexViewPickerProps {
  /** Name of the upcoming codex, as in the game data. */
  label: string
  view: CodexViewMode
  onChange: (view: CodexViewMode) => void
}

/** Chooses between the current units and those of the faction's upcoming codex. */
export function CodexViewPicker({ label, view, onChange }: CodexViewPickerProps) {
  const options = CODEX_VIEWS.map((value) => ({
    value,
    label: codexViewTitle(value),
    accessibilityLabel: codexViewHint(value, label),
  }))
  return (
    <View style={styles.picker}>
      <Segments options={options} value={view} onChange={onChange} />
      <Text variant="caption" tone="muted">
        {codexViewHint(view, label)}
      </Text>
    </View>
  )
}

const styles = themedSheet(() => ({ picker: { gap: Spacing.one } }))
