import { View } from 'react-native'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Segments } from '@/ui/Segments'
import { Text } from '@/ui/Text'
import { CODEX_VIEWS, type CodexView } from '@/w40k/data/codex'
import { codexViewHint, codexViewTitle } from '@/w40k/data/codexView'

interface CodexViewPickerProps {
  /** The coming book's name, as the data spells it. */
  label: string
  view: CodexView
  onChange: (view: CodexView) => void
}

/** Chooses between the units of today and those of the faction's coming codex. */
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
