/*
 * Draws one datasheet of the catalog as a card and adds it to the roster, either from the plus
 * button or from the link inside the opened card. `AddRow` reads the row's content from the roster
 * store and decides whether the latest or the deferred copy is drawn. It passes that copy as
 * `head` to the memoised `Card`, which lays out the name, price, marks and facts. A tap on "add"
 * doesn't rely on `head`: it reads the roster again, checks the limit and builds the unit from
 * what it finds. Whether the card is open is up to the parent, which gets each toggle through
 * `onToggle`.
 */
import { memo, type ReactNode, useDeferredValue } from 'react'
import { View } from 'react-native'
import { photoKey } from '@/basics/photoKeys'
import { tg } from '@/i18n/content'
import { tr, trc } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { Pressable } from '@/platform/Pressable'
import { usePref } from '@/prefs/usePref'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { useOwnPicture } from '@/ui/factionArt'
import { Icon } from '@/ui/Icon'
import { LinkButton } from '@/ui/LinkButton'
import { overArtStyles, RowArt } from '@/ui/RowArt'
import { MatchHint } from '@/ui/SearchField'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { useLayout } from '@/ui/windowLayout'
import type { Datasheet } from '@/w40k/data/records'
import { editionAndFactionOf, unitAsAdded } from '@/w40k/lists/loadout/initialLoadout'
import { defaultLoadouts } from '@/w40k/lists/loadout/savedLoadouts'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { OwnedCount } from '../collection/ownership'
import { type CatalogRowContent, catalogRowContent } from './addHead'
import { CompactDatasheet } from './CompactDatasheet'
import { SynergyChips } from './SynergyChips'

interface AddRowProps {
  rosterId: string
  unit: Datasheet
  /**
   * Set if the unit is offered as an ally. It then takes part in the row's content, picture, tag
   * and test ID, and in how the unit is built.
   */
  alliedFactionId?: string
  /**
   * May be missing even for an ally; the tag then reads "Allied".
   */
  alliedLabel?: string
  /** Why the search found the unit, if its name doesn't show it. */
  hint?: string
  open: boolean
  onToggle: () => void
}

/**
 * A datasheet in the catalog. Its "+" button adds the unit to the list as shown: at this price, and with the player's
 * default loadout if there is one.
 */
export const AddRow = memo(function AddRow(props: AddRowProps) {
  const { rosterId, unit, alliedFactionId } = props
  // The result is dropped on purpose. The call makes the row render again when a default loadout
  // changes, which the roster selector below wouldn't notice by itself.
  usePref(defaultLoadouts)
  const latest = useRosters((state) => catalogRowContent(state.getRoster(rosterId), unit, alliedFactionId))
  // In an urgent render this is still the previous content; React then renders again at low
  // priority with the new one. If the count goes from 1 to 2, the counts differ and `latest` is
  // drawn at once. If just the price changes, row and count are equal, so the old price stays
  // until the deferred render.
  const settled = useDeferredValue(latest)
  // A new count or datasheet shows immediately. Other changes are deferred, because they can affect every row.
  const head = settled?.row === latest?.row && settled?.count === latest?.count ? settled : latest
  // Without content, nothing is drawn. A row that loses its content disappears at once, because
  // its `row` no longer equals the settled one.
  return head && <Card {...props} head={head} />
})

/**
 * While a change is deferred, `AddRow` runs again but passes on the same `head` object, so the
 * memo skips the costly drawing below. Building a new `head` object in between would defeat this.
 */
const Card = memo(function Card(props: AddRowProps & { head: CatalogRowContent }) {
  const { rosterId, unit, alliedFactionId, alliedLabel, hint, open, onToggle, head } = props
  const { accent } = useFactionTheme().faction
  // Takes the functions and not the roster itself, so that the card doesn't depend on each change
  // to the list.
  const { getRoster, addUnit } = useRosters((state) => ({
    getRoster: state.getRoster,
    addUnit: state.addUnit,
  }))

  const add = () => {
    const roster = getRoster(rosterId)
    // Read the limit again: a quick second tap can come before the row has re-rendered.
    if (!roster || catalogRowContent(roster, unit, alliedFactionId)?.atMax) return
    // Edition and faction come from the roster just read. `head` may be a deferred copy, so it
    // must not decide what is added.
    addUnit(rosterId, unitAsAdded(unit, alliedFactionId, editionAndFactionOf(roster, alliedFactionId)))
  }
  const name = tg(unit.name)
  // An ally's picture is looked up under its own faction, any other unit's under the faction of
  // the roster.
  const factionId = alliedFactionId ?? getRoster(rosterId)?.factionId
  // The hook has to run on each render, so a missing faction is passed on as an empty key instead
  // of skipping the call.
  const picture = useOwnPicture(factionId && photoKey(factionId, unit.id))
  // The name is a button inside a larger tappable area, and both toggle the card: assistive
  // technology gets a button with an expanded state, while a finger can hit anywhere on the text.
  // The test ID includes the allied faction, so unit `u` of ally `f` gives `add-f-u` and can't
  // clash with the roster's own `add-u`.
  return (
    <View
      style={[styles.row, picture && styles.pictured, open && { borderColor: hexToRgba(accent, 0.5) }]}
      testID={`add-${alliedFactionId ? `${alliedFactionId}-` : ''}${unit.id}`}
    >
      <View style={styles.head}>
        <RowArt picture={picture} />
        {/* Not a button to screen readers and the keyboard, so that they can reach the chips inside it one by one. */}
        <Pressable accessible={false} tabIndex={-1} onPress={singleTap(onToggle)} style={styles.main}>
          <View style={styles.line}>
            <Pressable
              accessibilityRole="button"
              accessibilityState={{ expanded: open }}
              onPress={onToggle}
              style={styles.name}
            >
              <Text variant="subheading" numberOfLines={2} style={styles.nameText}>
                {name}
              </Text>
              <Marks unit={unit} head={head} alliedLabel={alliedFactionId && (alliedLabel ?? '')} />
            </Pressable>
            <Text variant="stat" tone="secondary" style={picture && overArtStyles.ground}>
              {head.price}
            </Text>
          </View>
          <MatchHint hint={hint} />
          <Facts
            head={head}
            owned={<OwnedCount unit={unit} />}
            synergy={<SynergyChips unit={unit} alliedFactionId={alliedFactionId} />}
          />
        </Pressable>
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={tr('Add {name}', { name })}
          accessibilityState={{ disabled: head.atMax }}
          disabled={head.atMax}
          hitSlop={8}
          onPress={add}
          style={({ pressed }) => [
            styles.plus,
            head.atMax ? styles.full : { borderColor: hexToRgba(accent, 0.6) },
            pressed && { backgroundColor: hexToRgba(accent, 0.18) },
          ]}
        >
          <Icon name="plus" size={18} color={head.atMax ? Palette.textMuted : accent} />
        </Pressable>
      </View>
      {open && (
        <CompactDatasheet rosterId={rosterId} unit={unit} alliedFactionId={alliedFactionId}>
          {head.atMax ? (
            <Text variant="label" tone="muted">
              {(head.maxLabel ?? tr('max reached')).toUpperCase()}
            </Text>
          ) : (
            <LinkButton small align="flex-start" label={tr('+ ADD TO LIST')} onPress={add} />
          )}
        </CompactDatasheet>
      )}
    </View>
  )
})

interface MarksProps {
  unit: Datasheet
  head: CatalogRowContent
  /** Name of the faction, if the unit is an ally. */
  alliedLabel?: string
}

/**
 * An undefined `alliedLabel` means that the unit is no ally and gets no tag. An empty string means
 * an ally whose faction name isn't given, so the test must be against undefined and not for
 * truthiness.
 */
function Marks({ unit, head, alliedLabel }: MarksProps) {
  return (
    <>
      {alliedLabel !== undefined && (
        <Tag accent small label={alliedLabel ? tg(alliedLabel) : trc('unit', 'Allied')} />
      )}
      {unit.legends && <Tag small color={Palette.warning} label={tr('Legends')} />}
      {head.ownDefault && <Tag accent small label={tr('My default')} />}
      {unit.keywords.includes('Summoned') && <Tag small color={Palette.summoned} label={tr('Summoned')} />}
    </>
  )
}

/**
 * Details below the unit's name. Their height stays the same when the unit is added, so that the next row to be tapped
 * stays under the player's finger.
 */
function Facts({ head, owned, synergy }: { head: CatalogRowContent; owned: ReactNode; synergy: ReactNode }) {
  const { isWide } = useLayout()
  // Becomes `false` if there are no sizes, which both hides the text and selects the single-line
  // layout below.
  const sizes = head.sizes !== '' && (
    <Text variant="caption" tone="muted" numberOfLines={1} style={styles.sizes}>
      {head.sizes}
    </Text>
  )
  // With enough width, or with no sizes to fit in, everything shares one line.
  if (isWide || !sizes) {
    return (
      <View style={styles.facts}>
        <Caption head={head}>{owned}</Caption>
        {synergy}
        {sizes}
      </View>
    )
  }
  // On a narrow screen the caption gets a line of its own, so that it doesn't compete with the
  // chips and the sizes for width.
  return (
    <>
      <Caption head={head}>{owned}</Caption>
      <View style={styles.facts}>
        {synergy}
        {sizes}
      </View>
    </>
  )
}

/**
 * The parts are nested in one `Text` so that they run on as a single line and are cut off together
 * at its end. Adding the first unit makes this line longer, but not higher.
 */
function Caption({ head, children }: { head: CatalogRowContent; children: ReactNode }) {
  // `maxLabel` is shown here just when the limit is reached. If there is no label, this line stays
  // silent and the opened card says "max reached".
  const { role, count, atMax, maxLabel } = head
  return (
    <Text variant="caption" tone="secondary" numberOfLines={1} style={styles.caption}>
      {role}
      {count > 0 && (
        <Text variant="caption" tone="accent">
          {tr(' · {count} in list', { count })}
        </Text>
      )}
      {atMax && maxLabel && ` · ${tg(maxLabel)}`}
      {children}
    </Text>
  )
}

/**
 * Minimum height of the facts line, kept even while it holds no chips.
 */
const CHIP_HEIGHT = 22

/**
 * `pictured` clips the art to the rounded corners. `minWidth: 0` lets a long name shrink and wrap;
 * without it, on the web, the name could push the price and the plus button out of the row.
 */
const styles = themedSheet(() => ({
  row: {
    marginBottom: Spacing.two,
    borderWidth: 1,
    borderRadius: Radius.md,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surface,
  },
  pictured: { overflow: 'hidden' },
  head: { flexDirection: 'row', alignItems: 'center', paddingRight: Spacing.twoAndHalf },
  main: { flex: 1, minWidth: 0, gap: 1, padding: Spacing.twoAndHalf, paddingVertical: Spacing.two },
  line: { flexDirection: 'row', alignItems: 'baseline', gap: Spacing.two },
  facts: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, minHeight: CHIP_HEIGHT },
  name: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: Spacing.two,
    rowGap: 2,
  },
  nameText: { flexShrink: 1 },
  caption: { flexShrink: 1 },
  /** Never truncated, since half a price would be wrong. The chips shrink instead; a tap shows their full text. */
  sizes: { flexShrink: 0, marginLeft: 'auto' },
  plus: {
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: Radius.sm,
    backgroundColor: Palette.surfaceElevated,
  },
  full: { borderColor: Palette.lineStrong, opacity: 0.4 },
}))
