/*
 * Lists the core rules by chapter and opens the official document at the page of a tapped rule.
 * The search narrows the entries first, then the hits are grouped into chapters, so a chapter
 * without a hit has no panel. The page frame gets the same search object and draws the search box
 * and counts from it.
 */
import { Fragment, memo } from 'react'
import { groupBy } from '@/basics/grouping'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import type { CoreRulesEntry } from '@/w40k/data/coreRules'
import { INDEX_ENTRIES, searchTextOfRule } from './indexEntries'
import { openRules } from './openRules'
import { ReferencePage } from './ReferencePage'
import { officialRulesUrl } from './rulesSettings'
import { useTextSearch } from './useTextSearch'

/** An index of the core rules. A tap opens the publisher's document at the rule. */
export function CoreRulesIndexScreen() {
  const search = useTextSearch(INDEX_ENTRIES, searchTextOfRule)
  // The array form lets each chapter look at the one before it. A part heading is drawn where the
  // part differs from that of the previous listed chapter; the first has no predecessor and so
  // gets one. Chapter 3 is numbered 03.
  const chapters = [...groupBy(search.found, ({ chapter }) => chapter)]
  return (
    <ReferencePage
      title={tr('Core Rules Index')}
      overline={tr('Rules Reference')}
      placeholder={tr('Search a rule, or what you want to do…')}
      search={search}
      note={tr(
        'Tapping a rule opens the publisher’s own free rules download at that page. Quorvel stores no rules text, only where to find it.',
      )}
    >
      {chapters.map(([chapter, listed], at) => (
        <Fragment key={chapter.n}>
          {chapter.part !== chapters[at - 1]?.[0].part && (
            <Text variant="label" tone="muted">
              {tg(chapter.part).toUpperCase()}
            </Text>
          )}
          <Panel title={`${String(chapter.n).padStart(2, '0')} · ${tg(chapter.title)}`}>
            {listed.map(({ entry }) => (
              <Entry key={entry.ref} entry={entry} />
            ))}
          </Panel>
        </Fragment>
      ))}
    </ReferencePage>
  )
}

/**
 * The memo spares unchanged entries a new render on each keystroke. It would also hold back a
 * change of theme, so the entry subscribes to that itself.
 */
const Entry = memo(function Entry({ entry: { ref, title, page } }: { entry: CoreRulesEntry }) {
  useThemeRepaint()
  return (
    <Pressable
      accessibilityRole="link"
      onPress={() => openRules(officialRulesUrl(page))}
      style={({ pressed }) => [styles.entry, pressed && styles.pressed]}
    >
      <Text variant="mono" tone="accent" style={styles.ref}>
        {ref}
      </Text>
      <Text style={styles.title}>{tg(title)}</Text>
      {page !== undefined && (
        <Text variant="caption" tone="muted">
          {tr('pg {page}', { page })}
        </Text>
      )}
      <Icon name="share" size={14} color={Palette.textMuted} />
    </Pressable>
  )
})

/**
 * The row keeps a height of at least 44 even when its title is short, which leaves enough room to
 * tap.
 */
const styles = themedSheet(() => ({
  entry: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, minHeight: 44 },
  pressed: { backgroundColor: Palette.surfaceElevated },
  // Wide enough for every reference, so that the titles line up.
  ref: { minWidth: 44 },
  title: { flex: 1 },
}))
