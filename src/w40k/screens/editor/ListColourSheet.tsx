/*
 * Lets the player choose the accent of one list: the faction's own, a Legion's, another faction's
 * or a custom one from the wheel. The choice stays in local state and recolours this dialog as a
 * preview through its accent scope. Only "Done" reports it to the parent, and only if it differs
 * from the current colour, so cancelling needs nothing undone.
 */
import { useState } from 'react'
import { ScrollView, View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { FactionList, listTheme } from '@/theme/factionThemes'
import { isCustomColour, LEGION_COLOURS } from '@/theme/listColour'
import { AccentScope, useFactionTheme } from '@/theme/ThemeProvider'
import { accentOnPage, Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceCheck, ChoiceRow } from '@/ui/ChoiceRow'
import { ColorWheel } from '@/ui/ColourWheel'
import { Dialog } from '@/ui/Dialog'
import { DialogButtons } from '@/ui/DialogButtons'
import { SectionLabel } from '@/ui/SectionLabel'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { useHasBeenShown } from '@/ui/useHasBeenShown'

const WHEEL_SIZE = 200

/**
 * One string holds several kinds of choice: the key of a Legion colour, the id of a faction or a
 * custom colour. `isCustomColour` tells the last kind from the others, and undefined means the
 * list's own faction.
 */
type ListColour = string | undefined

interface ListColourProps {
  listName: string
  /**
   * Supplies the first row and the wheel's fallback colour. Its pill is left out of the faction
   * pills, because the first row already offers it.
   */
  factionId: string
  factionName: string
  /** The list's current colour; undefined for the colour of its faction. */
  current: ListColour
  onPick: (colour: ListColour) => void
  onClose: () => void
}

/** Gives one list its own accent in place of its faction's. */
export function ListColourSheet({ visible, ...props }: ListColourProps & { visible: boolean }) {
  return (
    <Dialog visible={visible} onClose={props.onClose}>
      <ColourForm {...props} />
    </Dialog>
  )
}

/** Mounted each time the dialog opens, so that it starts from the list's current colour. */
function ColourForm({ listName, factionId, factionName, current, onPick, onClose }: ListColourProps) {
  // Any preference but 'auto' brings up the note that the list's colour won't be worn across the
  // app.
  const { themePref } = useFactionTheme()
  const [chosen, setChosen] = useState(current)
  // Kept apart from `chosen`, so that trying a pill doesn't lose the colour set on the wheel. It
  // starts from the current colour only if that is a custom one, because a Legion key or a faction
  // id isn't a colour the wheel can show.
  const [wheel, setWheel] = useState(
    current && isCustomColour(current) ? current : listTheme(factionId).accent,
  )
  // Scrolling is off during a drag on the wheel, or the page would move along with the finger.
  const [dragging, setDragging] = useState(false)
  // The wheel is below the visible part, so it can be rendered later.
  const complete = useHasBeenShown()
  const custom = chosen !== undefined && isCustomColour(chosen)
  // Resolves the draft choice to real colours for the preview. An undefined `chosen` gives the
  // faction's own accent.
  const { accent, accentBright } = listTheme(factionId, chosen)
  // Draws both groups of pills. `value` is what gets stored and `colour` only what is shown. It is
  // also the React key, so it must be unique within a group.
  const pills = (colours: readonly Pick<PillProps, 'value' | 'name' | 'colour'>[]) => (
    <View style={styles.pills}>
      {colours.map((colour) => (
        <ColourPill key={colour.value} {...colour} chosen={chosen === colour.value} onPress={setChosen} />
      ))}
    </View>
  )
  return (
    <AccentScope accent={accentOnPage(accent)} bright={accentOnPage(accentBright)}>
      <SheetHeader eyebrow={tr('LIST')} icon="palette" title={tr('List Colour')} caption={tg(listName)} />
      <ScrollView style={styles.body} contentContainerStyle={styles.content} scrollEnabled={!dragging}>
        <ChoiceRow selected={chosen === undefined} onPress={() => setChosen(undefined)}>
          <Dot colour={listTheme(factionId).accent} />
          <View style={styles.texts}>
            <Text variant="subheading">{tr('Faction Colour')}</Text>
            <Text variant="caption" tone="muted" numberOfLines={1}>
              {tg(factionName)}
            </Text>
          </View>
          <ChoiceCheck on={chosen === undefined} />
        </ChoiceRow>
        <SectionLabel>{tr('Legion Colours')}</SectionLabel>
        {pills(LEGION_COLOURS.map(({ key, name, pair }) => ({ value: key, name, colour: pair.accent })))}
        <SectionLabel>{tr('Faction Colours')}</SectionLabel>
        {pills(
          FactionList.filter(({ id }) => id !== factionId).map(({ id, name, accent: colour }) => ({
            value: id,
            name,
            colour,
          })),
        )}
        {complete && (
          <>
            <SectionLabel>{tr('Your Own Colour')}</SectionLabel>
            <ChoiceRow selected={custom} onPress={() => setChosen(wheel.toUpperCase())}>
              <Dot colour={wheel} />
              <Text variant="subheading" style={styles.texts}>
                {tr('Custom')}
              </Text>
              <ChoiceCheck on={custom} />
            </ChoiceRow>
            <ColorWheel
              size={WHEEL_SIZE}
              color={wheel}
              onChange={(colour) => {
                // Dragging moves the wheel and selects its colour in one go, so the "Custom" row
                // needn't be pressed first.
                setWheel(colour)
                setChosen(colour)
              }}
              onDragStart={() => setDragging(true)}
              onDragEnd={() => setDragging(false)}
            />
          </>
        )}
      </ScrollView>
      {themePref !== 'auto' && (
        <Text variant="caption" tone="muted">
          {tr(
            'Your accent in Settings is pinned, so the app keeps it and the list colour shows only on its card. Set the accent to Automatic to wear it everywhere.',
          )}
        </Text>
      )}
      <DialogButtons
        title={tr('Done')}
        onPress={() => {
          // Compares with the starting colour and not with the last press. Going from undefined to
          // a pill and back to "Faction Colour" ends at undefined again, so nothing is reported.
          if (chosen !== current) onPick(chosen)
          onClose()
        }}
        onCancel={onClose}
        quietCancel
      />
    </AccentScope>
  )
}

/**
 * Adjusts the colour for the page before drawing it, so callers pass the plain one.
 */
function Dot({ colour }: { colour: string }) {
  return <View style={[styles.dot, { backgroundColor: accentOnPage(colour) }]} />
}

interface PillProps {
  value: string
  name: string
  colour: string
  chosen: boolean
  onPress: (value: string) => void
}

function ColourPill({ value, name, colour, chosen, onPress }: PillProps) {
  // The border and the 16% tint of a chosen pill use the same adjusted colour as its dot, so the
  // three match.
  const shown = accentOnPage(colour)
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityState={{ selected: chosen }}
      hitSlop={{ top: 4, bottom: 4 }}
      onPress={() => onPress(value)}
      style={[styles.pill, chosen && { borderColor: shown, backgroundColor: hexToRgba(shown, 0.16) }]}
    >
      <Dot colour={colour} />
      <Text variant="bodySm" tone={chosen ? 'primary' : 'secondary'}>
        {tg(name)}
      </Text>
    </Pressable>
  )
}

/**
 * A pill is at least 36 high, and its hit slop adds 4 above and 4 below, which makes a touch
 * height of 44. Change the two together.
 */
const styles = themedSheet(() => ({
  body: { flexShrink: 1 },
  content: { gap: Spacing.three, paddingBottom: Spacing.two },
  texts: { flex: 1 },
  dot: { width: 12, height: 12, borderRadius: 6 },
  pills: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    minHeight: 36,
    paddingHorizontal: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.pill,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surface,
  },
}))
