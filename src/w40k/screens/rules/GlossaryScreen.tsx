/*
 * Explains weapon abilities and unit keywords in one searchable page with a panel for each kind.
 * The entries are read once when the module loads; the search filters them, and the hits are then
 * split by kind. Titles and texts are translated when drawn, with their placeholders turned into
 * letters or a default.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tg } from '@/i18n/content'
import { allGlossaryEntries, type GlossaryEntry, glossaryKey, placeholdersAsLetters } from '@/i18n/glossary'
import { tr, trk } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { searchText } from '@/w40k/lists/unitSearch'
import { ReferencePage } from './ReferencePage'
import { rulesReferenceVisible } from './rulesReference'
import { useTextSearch } from './useTextSearch'

/**
 * Also sets the order of the panels. An entry of a kind not listed here would be counted by the
 * search but never drawn.
 */
const KINDS = [
  { kind: 'weapon', title: trk('Weapon abilities') },
  { kind: 'keyword', title: trk('Unit keywords') },
] as const

const ENTRIES = allGlossaryEntries()
const textOf = ({ title, text }: GlossaryEntry) => searchText(title, text)

/** Explains the abilities of weapons and the keywords of units. */
export function GlossaryScreen() {
  const search = useTextSearch(ENTRIES, textOf, glossaryKey)
  return (
    <ReferencePage
      title={tr('Keywords & Abilities')}
      overline={rulesReferenceVisible() ? tr('Rules Reference') : undefined}
      placeholder={tr('Search a keyword or what it does…')}
      search={search}
    >
      {KINDS.map(({ kind, title }) => {
        const entries = search.found.filter((entry) => entry.kind === kind)
        // Compares with 0 because a bare length of 0 would be rendered as a number, which React
        // Native rejects outside a text element. A kind without hits gives false and draws
        // nothing.
        return (
          entries.length > 0 && (
            <Panel key={kind} title={tr(title)}>
              <View style={styles.entries}>
                {entries.map((entry) => (
                  <Entry key={entry.title} entry={entry} />
                ))}
              </View>
            </Panel>
          )
        )
      })}
    </ReferencePage>
  )
}

/**
 * Translation comes first, on the text as stored, and the placeholders are replaced in the result.
 * Only the explanation receives the entry's default value; the title is converted without one.
 */
const Entry = memo(function Entry({ entry }: { entry: GlossaryEntry }) {
  useThemeRepaint()
  return (
    <View>
      <Text variant="subheading" tone="accent" numberOfLines={1}>
        {placeholdersAsLetters(tg(entry.title))}
      </Text>
      <RulesText text={placeholdersAsLetters(tg(entry.text), entry.defaultX)} variant="caption" />
    </View>
  )
})

const styles = themedSheet(() => ({ entries: { gap: Spacing.twoAndHalf } }))
