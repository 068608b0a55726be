/*
 * Lets the player pick the language of exported lists and keeps the choice in a preference. It
 * shows nothing when the game data is already in English, since both options would then be the
 * same.
 */
import { View } from 'react-native'
import { dataLanguage, LANGUAGES, tr } from '@/i18n/tr'
import { listLanguage } from '@/prefs/commonPrefs'
import { usePref } from '@/prefs/usePref'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Segments } from '@/ui/Segments'
import { Text } from '@/ui/Text'

/** Chooses whether lists are exported in the language of the game data or in English. */
export function ListLanguageToggle() {
  const [language, setLanguage] = usePref(listLanguage)
  const local = dataLanguage()
  if (local === 'en') return null
  // Falls back to the bare code if the language has no row, so a segment is never left without a
  // label.
  const nameOf = (code: string) => LANGUAGES.find((row) => row.code === code)?.name ?? code
  return (
    <View style={styles.block}>
      <Text variant="label" tone="secondary">
        {tr('List language')}
      </Text>
      <Segments
        options={[
          { value: 'local', label: nameOf(local) },
          { value: 'en', label: nameOf('en') },
        ]}
        value={language}
        onChange={setLanguage}
      />
      <Text variant="caption" tone="muted">
        {tr('The other formats stay in English, for the tools that read them.')}
      </Text>
    </View>
  )
}

const styles = themedSheet(() => ({ block: { gap: Spacing.two, paddingBottom: Spacing.two } }))
