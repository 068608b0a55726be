import { memo, useState } from 'react'
import { View } from 'react-native'
import { joinWithColon, tr, trn } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { fadingEnd } from '@/platform/fadingEnd'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { LinkButton } from '@/ui/LinkButton'
import { Pill } from '@/ui/Pill'
import { SideScroll } from '@/ui/SideScroll'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'

/** Something to remember at a moment of a battle, in the words in which it is shown. */
export interface ReminderRow {
  /** Unique within its list. */
  key: string
  name: string
  tags?: readonly ReminderTag[]
  /** Whom it concerns. */
  who?: readonly string[]
  line: string
  more?: string
  options?: readonly { name: string; line: string }[]
  /** Used up, and paler than the others. */
  spent?: boolean
  action?: ReminderAction
}

export interface ReminderTag {
  label: string
  /** Muted, when absent. */
  tone?: 'accent' | 'danger'
  /** Still shown when the row is folded to its name. */
  kept?: boolean
}

export interface ReminderAction {
  label: string
  onPress: () => void
  /** A button with a frame: it costs something, or would read as a state. */
  framed?: boolean
  disabled?: boolean
  /** Takes back what was done. */
  undo?: boolean
  /** Marks the rule as used, and is on while it is. */
  on?: boolean
}

interface ReminderListProps {
  rows: readonly ReminderRow[]
  /** Shown when there are none. */
  empty: string
}

/** The reminders of a moment. Options are open for one row at a time. */
export function ReminderList({ rows, empty }: ReminderListProps) {
  useFactionTheme()
  const [open, setOpen] = useState<string>()
  if (!rows.length) {
    return (
      <Text variant="caption" tone="muted">
        {empty}
      </Text>
    )
  }
  return (
    <View style={styles.list}>
      {rows.map((row) => (
        <Reminder key={row.key} row={row} isOpen={row.key === open} onOpen={() => setOpen(row.key)} />
      ))}
    </View>
  )
}

interface ReminderNamesProps extends ReminderListProps {
  /** Keys of those that are due at this very moment: they are open until they are folded. */
  due?: readonly string[]
  /** In one row that scrolls sideways, where even the names would take too much room. */
  inOneRow?: boolean
}

/** Reminders folded to their names, so that what lies below stays near. A tap on a name opens its reminder. */
export function ReminderNames({ rows, empty, due = [], inOneRow = false }: ReminderNamesProps) {
  const [turned, setTurned] = useState<readonly string[]>([])
  const isOpen = ({ key }: ReminderRow) => due.includes(key) !== turned.includes(key)
  const turn = ({ key }: ReminderRow) =>
    setTurned((now) => (now.includes(key) ? now.filter((each) => each !== key) : [...now, key]))
  const open = rows.filter(isOpen)
  const names = rows.map((row) => (
    <Pill
      key={row.key}
      unfolds
      label={row.name}
      lines={2}
      tag={row.tags?.find(({ kept }) => kept)?.label}
      dim={row.spent}
      on={isOpen(row)}
      onPress={() => turn(row)}
    />
  ))
  return (
    <View style={styles.list}>
      {rows.length > 0 &&
        (inOneRow ? (
          <SideScroll {...fadingEnd} contentContainerStyle={styles.strip}>
            {names}
          </SideScroll>
        ) : (
          <View style={styles.names}>{names}</View>
        ))}
      {(open.length > 0 || !rows.length) && <ReminderList rows={open} empty={empty} />}
    </View>
  )
}

interface ReminderProps {
  row: ReminderRow
  isOpen: boolean
  onOpen: () => void
}

/** Comparing the row is enough: the button's action follows from it. */
const sameReminder = (before: ReminderProps, now: ReminderProps) =>
  before.isOpen === now.isOpen && JSON.stringify(before.row) === JSON.stringify(now.row)

const Reminder = memo(function Reminder({ row, isOpen, onOpen }: ReminderProps) {
  const { accent } = useFactionTheme().faction
  const { name, tags = [], who = [], line, more, options = [], spent, action } = row
  const colourOf = ({ tone }: ReminderTag) =>
    tone === 'accent' ? accent : tone === 'danger' ? Palette.danger : Palette.textMuted
  return (
    <View style={[styles.row, spent ? styles.spent : { borderColor: hexToRgba(accent, 0.35) }]}>
      <View style={styles.head}>
        <View style={[styles.title, spent && styles.pale]}>
          <Text variant="subheading">{name}</Text>
          {tags.length > 0 && (
            <View style={styles.tags}>
              {tags.map((tag) => (
                <Tag key={tag.label} small lines={2} label={tag.label} color={colourOf(tag)} />
              ))}
            </View>
          )}
          {who.length > 0 && (
            <Text variant="caption" tone="muted" numberOfLines={2}>
              {who.join(', ')}
            </Text>
          )}
        </View>
        {action && <Action name={name} {...action} />}
      </View>
      <View style={[styles.texts, spent && styles.pale]}>
        <Text variant="bodySm" tone="secondary">
          {line}
        </Text>
        {more ? (
          <Text variant="caption" tone="muted">
            {more}
          </Text>
        ) : null}
        {options.length > 0 && !isOpen && (
          <LinkButton
            small
            align="flex-start"
            label={trn(options.length, 'SHOW {n} OPTION', 'SHOW {n} OPTIONS')}
            onPress={onOpen}
          />
        )}
        {isOpen &&
          options.map((option) => (
            <Text key={option.name} variant="bodySm" tone="secondary">
              <Text variant="bodySm" color={accent}>
                {joinWithColon(option.name, '')}
              </Text>
              {option.line}
            </Text>
          ))}
      </View>
    </View>
  )
}, sameReminder)

function Action({ name, label, onPress, framed, disabled, undo, on }: ReminderAction & { name: string }) {
  const spoken = joinWithColon(label, name)
  // The second tap of a double tap would take back what the first one did.
  const press = singleTap(onPress)
  if (framed) {
    return (
      <AccentButton
        size="sm"
        variant="outline"
        title={label}
        accessibilityLabel={spoken}
        disabled={disabled}
        onPress={press}
      />
    )
  }
  return (
    <Pressable
      accessibilityRole={on === undefined ? 'button' : 'switch'}
      accessibilityState={on === undefined ? undefined : { checked: on }}
      accessibilityLabel={spoken}
      hitSlop={12}
      onPress={press}
    >
      <Text variant="label" tone={undo ? 'secondary' : 'accent'}>
        {label}
      </Text>
    </Pressable>
  )
}

interface RemindersSheetProps extends ReminderListProps {
  visible: boolean
  /** The moment. */
  title: string
  onClose: () => void
}

/** Comes up by itself when a moment is reached. */
export const RemindersSheet = ({ visible, title, onClose, ...list }: RemindersSheetProps) => (
  <CrusadeSheet visible={visible} onClose={onClose} eyebrow={tr('REMEMBER')} icon="battle" title={title}>
    <ReminderList {...list} />
  </CrusadeSheet>
)

const styles = themedSheet(() => ({
  list: { gap: Spacing.two },
  names: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one },
  strip: { gap: Spacing.one, paddingRight: 24 },
  row: {
    gap: Spacing.one,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
    backgroundColor: Palette.surfaceElevated,
  },
  spent: { borderColor: Palette.lineStrong },
  // Doesn't dim the button, which takes the use back.
  pale: { opacity: 0.6 },
  texts: { gap: Spacing.one },
  head: { flexDirection: 'row', alignItems: 'flex-start', gap: Spacing.two },
  title: { flex: 1, minWidth: 0, gap: Spacing.one },
  tags: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one },
}))
