/*
 * Lists the models of one type separately, each with its own picks, which are stored by position
 * under the type's name in inst. A change to one model writes the whole list back through commit,
 * so the other models keep their choices. In a folded list each model has a heading that opens and
 * closes it, and which ones are open is the only state held here. Wargear outside the choices is
 * shown once, above the models.
 */
import { type ReactNode, useState } from 'react'
import { View } from 'react-native'
import { toggled } from '@/basics/toggled'
import { tgModel } from '@/i18n/content'
import { translatedGear } from '@/i18n/gearNames'
import { titleCaseWeapon } from '@/i18n/naming'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import type { CompModel } from '@/w40k/data/records'
import { applyModelFloors, instSharedRoom } from '@/w40k/lists/loadout/edit'
import { optKey } from '@/w40k/lists/loadout/nameKeys'
import type { PickMap } from '@/w40k/lists/records'
import type { LoadoutEditing } from './editing'
import { ModelLoadout } from './ModelLoadout'
import { KitSections } from './WargearSlot'

interface OneByOneProps {
  model: CompModel
  editing: LoadoutEditing
  folded: boolean
  onCopy?: () => void
}

/** Models that are equipped one by one. */
export function ModelsOneByOne({ model, editing, folded, onCopy }: OneByOneProps) {
  const { comp, commit, factsOf } = editing
  const { name } = model
  const count = comp.counts[name] ?? 0
  // The count decides the length, not the stored list. With a count of 3 and one stored entry, the
  // second and third model start with empty picks, and stored entries past the count are ignored.
  const list = Array.from({ length: count }, (_, at) => comp.inst?.[name]?.[at] ?? {})
  // Read only when the component mounts: the first model starts open if its choices can be copied,
  // so the copy button is visible at once. If onCopy appears or goes later, the open models stay
  // as they are.
  const [open, setOpen] = useState<ReadonlySet<number>>(() => new Set(onCopy ? [0] : []))
  // Only the edited model goes through applyModelFloors, which gets its picks from before and
  // after the change. The others are copied as they were, and the list is written in full so that
  // positions stay aligned with the models.
  const change = (at: number, next: PickMap) => {
    const before = list[at] ?? {}
    const changed = list.map((picks, index) =>
      index === at ? applyModelFloors(model, before, next) : { ...picks },
    )
    commit({ ...comp, inst: { ...comp.inst, [name]: changed } })
  }
  // The position identifies a model throughout: it selects the picks, the open state and the room
  // that the rest of the unit leaves for an option.
  const models = list.map((picks, at) => {
    // Numbered from 1, and only if there are several models, so a lone Guard is just 'Guard'.
    const label = count > 1 ? `${tgModel(name)} ${at + 1}` : tgModel(name)
    // Models of a list that isn't folded are shown in full, whatever the open set contains.
    const shown = !folded || open.has(at)
    return (
      <View key={at} style={styles.one}>
        {folded ? (
          <FoldHead
            label={label}
            open={shown}
            summary={pickedNames(model, picks)}
            onPress={() => setOpen(toggled(open, at))}
          />
        ) : (
          count > 1 && (
            <Text variant="bodySm" tone="accent">
              {label}
            </Text>
          )
        )}
        {shown && onCopy && at === 0 && <CopyButton onPress={onCopy} />}
        {shown && (
          <ModelLoadout
            choicesOnly
            model={model}
            picks={picks}
            facts={factsOf(model)}
            roomOf={(option) => instSharedRoom(editing, { model: name, index: at }, optKey(option))}
            onChange={(next) => change(at, next)}
          />
        )}
      </View>
    )
  })
  return (
    <>
      {/* Wargear that every model carries is listed once, above the models. */}
      <KitSections model={{ ...model, weaponGroups: [] }} facts={factsOf(model)} slot={() => null} />
      {models}
    </>
  )
}

/**
 * Summary for a collapsed model, in the order of the groups and their options. An option picked
 * twice is named once, without its number, and a model without picks gets the 'n/a' text.
 */
function pickedNames({ weaponGroups }: CompModel, picks: Readonly<PickMap>): string {
  const names = weaponGroups
    .flatMap((group) => group.options)
    .filter((option) => (picks[optKey(option)] ?? 0) > 0)
    .map((option) => translatedGear(titleCaseWeapon(option.name)))
  return names.join(', ') || tr('n/a')
}

interface FoldHeadProps {
  label: string
  summary: string
  open: boolean
  onPress: () => void
}

/**
 * The summary is blank while the model is open, because its choices are then listed below. The
 * text element itself remains and keeps filling the row.
 */
function FoldHead({ label, summary, open, onPress }: FoldHeadProps): ReactNode {
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityState={{ expanded: open }}
      onPress={onPress}
      style={styles.fold}
    >
      <Icon name={open ? 'chevron-down' : 'chevron-right'} size={14} color={Palette.textMuted} />
      <Text variant="subheading">{label}</Text>
      <Text variant="caption" tone="muted" numberOfLines={1} style={styles.summary}>
        {open ? '' : summary}
      </Text>
    </Pressable>
  )
}

/**
 * Appears only inside the first model, whose choices are the ones that get copied.
 */
function CopyButton({ onPress }: { onPress: () => void }) {
  const { accentBright } = useFactionTheme().faction
  return (
    <AccentButton
      size="sm"
      variant="outline"
      left={<Icon name="copy" size={13} color={accentBright} />}
      title={tr('Copy loadout to all')}
      onPress={onPress}
      style={styles.copy}
    />
  )
}

const styles = themedSheet(() => ({
  one: { gap: Spacing.two },
  fold: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, minHeight: 44 },
  summary: { flex: 1, textAlign: 'right' },
  copy: { alignSelf: 'flex-start' },
}))
