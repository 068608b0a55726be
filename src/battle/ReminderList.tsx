import { memo, useState } from 'react'
import { View } from 'react-native'
import { joinWithColon, tr, trn } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { fadingEdgeProps } from '@/platform/fadingEdgeProps'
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

/** A reminder for a moment of a battle, with the texts to show. */
export interface ReminderRow {
  /** Unique within its list. */
  key: string
  name: string
  tags?: readonly ReminderTag[]
  /** Names of the models that the reminder concerns. */
  who?: readonly string[]
  line: string
  more?: string
  options?: readonly { name: string; line: string }[]
  /** The rule has been used up, so the row is paler than the others. */
  spent?: boolean
  action?: ReminderAction
}

export interface ReminderTag {
  label: string
  /** Colour of the tag; muted if undefined. */
  tone?: 'accent' | 'danger'
  /** The tag is still shown when the reminder is collapsed to its name. */
  kept?: boolean
}

export interface ReminderAction {
  label: string
  onPress: () => void
  /**
   * Draws a frame around the button, for an action that costs something or a label that could be mistaken for a state.
   */
  framed?: boolean
  disabled?: boolean
  /** The button undoes an earlier action. */
  undo?: boolean
  /** The button is a switch that marks the rule as used. This is its state. */
  on?: boolean
}

interface ReminderListProps {
  rows: readonly ReminderRow[]
  /** Shown if there are no reminders. */
  empty: string
}

/** The reminders for a moment. Only one row at a time shows its options. */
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
  /** Keys of the reminders that are due right now. They start open. */
  due?: readonly string[]
  /** Puts the names in one row that scrolls sideways, for places where several rows would take too much room. */
  inOneRow?: boolean
}

/** Reminders collapsed to their names, to keep what is below within reach. A tap on a name opens its reminder. */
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
          <SideScroll {...fadingEdgeProps} contentContainerStyle={styles.strip}>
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

/**
 * Whether a reminder can skip re-rendering. Its functions aren't compared: they do the same as long as its texts are
 * equal.
 */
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
  // Ignore the second tap of a double tap, which would undo the first.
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
  /** Name of the moment in the battle that the reminders are for, such as “Initiative”. */
  title: string
  onClose: () => void
}

/** Sheet with rules to remember, which opens by itself at certain moments of a battle, such as the start of a phase. */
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
  // Applied to a used rule's texts, but not to the button that undoes its use.
  pale: { opacity: 0.6 },
  texts: { gap: Spacing.one },
  head: { flexDirection: 'row', alignItems: 'flex-start', gap: Spacing.two },
  title: { flex: 1, minWidth: 0, gap: Spacing.one },
  tags: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one },
}))
