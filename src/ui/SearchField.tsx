import { startTransition, useState } from 'react'
import { StyleSheet, TextInput, View } from 'react-native'
import { tr } from '@/i18n/tr'
import { noFocusRing } from '@/platform/keyboardFocus'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { FontFamily, Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from './Icon'
import { Text } from './Text'
import { useInputFont } from './TextField'
import { useFirstFocus } from './useFirstFocus'

interface SearchFieldProps {
  value: string
  onChangeText: (text: string) => void
  placeholder?: string
  /** Shown under the field while a query is typed. */
  hint?: string
  accentColor?: string
  accessibilityLabel?: string
  autoFocus?: boolean
}

export function SearchField(props: SearchFieldProps) {
  const { value, onChangeText, placeholder, hint, accentColor, accessibilityLabel, autoFocus } = props
  const { faction } = useFactionTheme()
  const field = useFirstFocus(autoFocus)
  const font = useInputFont([styles.input, noFocusRing])
  const typed = value.trim() !== ''
  const border = hexToRgba(accentColor ?? faction.accent, typed ? 0.55 : 0.3)
  return (
    <View>
      <View style={[styles.field, { borderColor: border }]}>
        {value === '' && placeholder ? (
          <View style={styles.placeholder} aria-hidden>
            <Text
              tone="muted"
              numberOfLines={1}
              adjustsFontSizeToFit
              minimumFontScale={0.8}
              style={styles.placeholderText}
            >
              {placeholder}
            </Text>
          </View>
        ) : null}
        <TextInput
          ref={field}
          accessibilityHint={placeholder}
          accessibilityLabel={accessibilityLabel ?? tr('Search')}
          allowFontScaling={false}
          autoCapitalize="none"
          autoCorrect={false}
          onChangeText={onChangeText}
          returnKeyType="search"
          selectionColor={faction.accent}
          style={font}
          value={value}
        />
        {typed && (
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={tr('Clear search')}
            hitSlop={10}
            onPress={() => onChangeText('')}
            style={styles.clear}
          >
            <Icon name="close" size={13} color={Palette.textMuted} />
          </Pressable>
        )}
      </View>
      {typed && hint ? (
        <Text variant="caption" tone="muted" style={styles.hint}>
          {hint}
        </Text>
      ) : null}
    </View>
  )
}

type SearchBoxProps = Omit<SearchFieldProps, 'value' | 'onChangeText'> & {
  /** The query that is being searched for; the text in the field may already be newer. */
  sought: string
  onSearch: (text: string) => void
}

/** A search field that shows what is typed at once, and passes it on a moment later. */
export function SearchBox({ sought, onSearch, ...field }: SearchBoxProps) {
  const [typed, setTyped] = useState(sought)
  const change = (text: string) => {
    setTyped(text)
    startTransition(() => onSearch(text))
  }
  return <SearchField {...field} value={typed} onChangeText={change} />
}

/** Says why a search result matched. */
export function MatchHint({ hint, lines = 1 }: { hint?: string | null; lines?: number }) {
  const { accent } = useFactionTheme().faction
  if (!hint) return null
  return (
    <View style={styles.match}>
      <Icon name="spark" size={10} color={accent} />
      <Text variant="caption" color={accent} numberOfLines={lines} style={styles.matchText}>
        {hint}
      </Text>
    </View>
  )
}

const styles = themedSheet(() => ({
  field: {
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: Spacing.three,
    borderRadius: Radius.sm,
    borderWidth: StyleSheet.hairlineWidth,
    backgroundColor: Palette.surface,
  },
  placeholder: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    left: Spacing.three,
    right: Spacing.three,
    justifyContent: 'center',
    pointerEvents: 'none',
  },
  placeholderText: { fontSize: 15 },
  input: {
    flex: 1,
    minWidth: 0,
    paddingVertical: Spacing.two + 2,
    paddingHorizontal: 0,
    color: Palette.text,
    fontFamily: FontFamily.regular,
    fontSize: 15,
  },
  clear: { paddingLeft: Spacing.two, paddingVertical: Spacing.two },
  hint: { marginTop: Spacing.one, marginLeft: 2 },
  match: { flexDirection: 'row', alignItems: 'center', gap: Spacing.one, marginTop: 1 },
  matchText: { flexShrink: 1 },
}))
