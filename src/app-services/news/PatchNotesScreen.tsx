/*
 * Lists the releases as panels that the player can fold open, each with its date, platforms, title
 * and lead, and below them the grouped changes. The screen holds the open state for all panels and
 * passes each one its own flag and toggle, so a release keeps no state itself. Texts come as
 * spans, which are translated one by one and may be strong.
 */
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { printedDateLocal, tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { FontFamily, Palette, Spacing, themedSheet } from '@/theme/tokens'
import { useCollapsedGroups } from '@/ui/Collapsible'
import { Icon } from '@/ui/Icon'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { SheetRule } from '@/ui/SheetHeader'
import { Tag } from '@/ui/Tag'
import { Text, type TextProps } from '@/ui/Text'
import { type NoteSpan, PATCH_NOTES, type PatchNote } from './patchNotes'

/** The changes of each release, newest first. */
export function PatchNotesScreen() {
  // isOpen and toggle both receive `at === 0`, which singles out the newest release. Keep the two
  // arguments alike if you change one, or a panel's first press may not match what is on screen.
  const { isOpen, toggle } = useCollapsedGroups()
  return (
    <Screen>
      <ScreenHeader title={tr('Patch Notes')} overline="Quorvel" />
      <Text tone="secondary">{tr('What’s new in Quorvel.')}</Text>
      {PATCH_NOTES.map((note, at) => {
        // Identifies the release both for React and for its open state. The date alone would clash
        // if two releases came out on one day.
        const key = `${note.date}-${note.title}`
        return (
          <Release
            key={key}
            note={note}
            open={isOpen(key, at === 0)}
            onToggle={() => toggle(key, at === 0)}
          />
        )
      })}
    </Screen>
  )
}

interface ReleaseProps {
  note: PatchNote
  open: boolean
  onToggle: () => void
}

/**
 * The header is the button and stays visible; the groups and the footnote are rendered only while
 * the release is open. They lie outside the button, so pressing them doesn't fold the panel.
 */
function Release({ note, open, onToggle }: ReleaseProps) {
  const { accent } = useFactionTheme().faction
  // Used twice: shown in the header and read out in the button's label, between the title and
  // whether the panel is expanded.
  const date = printedDateLocal(note.date)
  return (
    <Panel accent>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={[tg(note.title), date, open ? tr('expanded') : tr('collapsed')].join(', ')}
        accessibilityState={{ expanded: open }}
        onPress={onToggle}
        style={styles.column}
      >
        <View style={styles.row}>
          <Text variant="label" tone="accent">
            {date}
          </Text>
          {note.platforms.map((name) => (
            <Tag key={name} label={name} />
          ))}
          <View style={styles.chevron}>
            <Icon name={open ? 'chevron-down' : 'chevron-right'} size={18} color={accent} />
          </View>
        </View>
        <Text variant="heading">{tg(note.title)}</Text>
        <Spans spans={note.lead} />
      </Pressable>
      {open && (
        <View style={styles.groups}>
          {note.groups.map(({ title, items }) => (
            <View key={title} style={styles.column}>
              <GroupHeading title={title} />
              {items.map((item) => (
                <View key={item.title} style={[styles.item, { borderLeftColor: accent }]}>
                  <Text variant="subheading">{tg(item.title)}</Text>
                  {item.body.length > 0 && <Spans spans={item.body} />}
                </View>
              ))}
            </View>
          ))}
          {note.foot && (
            <View style={styles.foot}>
              <Spans spans={note.foot} variant="caption" tone="muted" />
            </View>
          )}
        </View>
      )}
    </Panel>
  )
}

/**
 * The rule takes the width that the title leaves free, so it runs from the title to the edge of
 * the panel.
 */
const GroupHeading = ({ title }: { title: string }) => (
  <View style={styles.row}>
    <Text variant="label" tone="accent" accessibilityRole="header">
      {tg(title)}
    </Text>
    <View style={styles.rule}>
      <SheetRule />
    </View>
  </View>
)

/**
 * Variant and tone are optional and default to the look of body text; the footnote passes its own,
 * smaller and muted.
 */
interface SpansProps extends Pick<TextProps, 'variant' | 'tone'> {
  spans: readonly NoteSpan[]
}

/**
 * Strong spans become nested texts, so they flow within the same paragraph. They are translated
 * with tg, the rest with tr. The index can serve as key because a note's spans are neither
 * reordered nor edited.
 */
const Spans = ({ spans, variant = 'bodySm', tone = 'secondary' }: SpansProps) => (
  <Text variant={variant} tone={tone}>
    {spans.map(({ text, strong }, at) =>
      strong ? (
        <Text key={at} variant={variant} tone={tone} style={styles.strong}>
          {tg(text)}
        </Text>
      ) : (
        tr(text)
      ),
    )}
  </Text>
)

/**
 * `chevron` grows to fill the rest of the header row and aligns its icon to the end, which keeps
 * the arrow at the right edge however many platform tags come before it.
 */
const styles = themedSheet(() => ({
  column: { gap: Spacing.two },
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  chevron: { flexGrow: 1, alignItems: 'flex-end' },
  groups: { gap: Spacing.four, marginTop: Spacing.four },
  rule: { flex: 1 },
  item: { gap: Spacing.one, paddingLeft: Spacing.two, borderLeftWidth: 2 },
  foot: { paddingTop: Spacing.two, borderTopWidth: 1, borderTopColor: Palette.line },
  strong: { fontFamily: FontFamily.semibold },
}))
