/*
 * Resolves the route or pane parameters to a datasheet, picks the frame and theme for it, and
 * renders its sections in the order the player has arranged. `UnitDatasheet` handles waiting and
 * unknown units and supplies the contexts that the sections read, while `Sections` owns the
 * layout. A layout change, from dragging on the page or from the arranging sheet, passes through
 * the same `save` into the stored preferences. The first render holds only a few sections, and the
 * others follow in a deferred one.
 */
import { memo, useDeferredValue, useState } from 'react'
import { SheetAbilitiesContext } from '@/datasheets/KeywordChip'
import { RulesKeywordsProvider } from '@/datasheets/rulesKeywords'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { usePref } from '@/prefs/usePref'
import { useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { ArrangeList } from '@/ui/arrange/ArrangeList'
import { ArrangeSheet } from '@/ui/arrange/ArrangeSheet'
import { type Arrangement, keyAtSlot, moveBeforeKey, shownKeys } from '@/ui/arrange/arrangement'
import { useLayoutLock, useSheetLayout } from '@/ui/arrange/arrangementPrefs'
import {
  normalizeSheetLayout,
  SHEET_SECTIONS_40K,
  sheetLayoutToSave,
  withArrangement,
} from '@/ui/arrange/sheetLayout'
import { usePageOpened } from '@/ui/pageOpening'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { SplitPane } from '@/ui/SplitView'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { usePageFaction } from '@/ui/usePageFaction'
import { keywordsOf } from '@/w40k/datasheets/editionKeywords'
import { coreNames } from '../shared/sheetPrefs'
import { DatasheetBanner } from './DatasheetBanner'
import { DimmedContext, useDimmedMembers } from './destroyedMembers'
import { EmbeddedSheetContext } from './embedded'
import { SECTION_BODIES } from './sectionBodies'
import { type SectionKey, sectionsWithContent } from './sections'
import { type SectionProps, type ShownDatasheet, sheetThemeFaction } from './sheet'
import { type SheetParams, useShownDatasheet } from './useShownDatasheet'

/** All editions share one arrangement of the sections, stored under this key. */
const LAYOUT = '11e'
/** The sections that are rendered first. They fill most of a phone's screen, and the rest follows at once. */
const FIRST = { most: 4, upTo: 'weapons' } as const

interface UnitDatasheetProps extends SheetParams {
  /**
   * Whether the sheet is shown beside a list, in its detail pane. The page that embeds it must give it a key for each
   * unit.
   */
  embedded?: boolean
}

/** A unit's datasheet in full. */
export function UnitDatasheet({ embedded = false, ...params }: UnitDatasheetProps) {
  const { sheet, own, army, fromShare, waits } = useShownDatasheet(params)
  // Kept up here because the frame must stop scrolling while `Sections` reports a drag; otherwise
  // the page would move along with the section.
  const [dragging, setDragging] = useState(false)
  const { id, uid, roster, army: whose, view } = params
  // The five parameters become one string that tells sheets apart. Missing ones leave their place
  // empty, so an id `x` alone gives `x,,,,`.
  const dimmed = useDimmedMembers([id, uid, roster, whose, view].join())

  const theme = sheetThemeFaction({
    unitFaction: params.faction,
    fromShare,
    sharedArmyFaction: army?.faction,
    listFaction: own?.factionId,
  })
  // The list's own colour goes only with the list's faction. If the theme came out as another
  // faction, the colour is left out.
  const colour = own?.factionId === theme ? own?.colour : undefined
  usePageFaction(theme, colour)

  const Frame = embedded ? SplitPane : Screen
  // This check must come before the one for a missing sheet, or a sheet that is still awaited
  // would be announced as an unknown unit. Both stand below the hooks, which have to run in every
  // render.
  if (waits) return <Frame />
  if (!sheet) {
    return (
      <Frame>
        <ScreenHeader title={tr('Unknown unit')} showBack={!embedded} />
        <Text tone="muted">{tr('This datasheet could not be found.')}</Text>
      </Frame>
    )
  }
  return (
    <Frame scrollEnabled={!dragging} contentStyle={styles.content}>
      <RulesKeywordsProvider value={keywordsOf(sheet.edition)}>
        <SheetAbilitiesContext value={sheet.view.abilityRows}>
          <EmbeddedSheetContext value={embedded}>
            <DimmedContext value={dimmed}>
              <DatasheetBanner sheet={sheet} shared={fromShare} showBack={!embedded} />
              <Sections sheet={sheet} onDragging={setDragging} />
            </DimmedContext>
          </EmbeddedSheetContext>
        </SheetAbilitiesContext>
      </RulesKeywordsProvider>
    </Frame>
  )
}

/**
 * Goes through all sections instead of the shown ones, so that a section the player has switched
 * off still has a row to switch it on again. Sections without content for this unit get no row.
 */
const sectionRows = (sheet: ShownDatasheet) =>
  Object.fromEntries(
    sectionsWithContent(sheet, SHEET_SECTIONS_40K).map(({ key, label }) => [key, { key, title: tr(label) }]),
  )

interface SectionsProps {
  sheet: ShownDatasheet
  onDragging: (dragging: boolean) => void
}

/** The sections in the player's own order. */
function Sections({ sheet, onDragging }: SectionsProps) {
  const { accent } = useFactionTheme().faction
  const [layouts, setLayouts] = useSheetLayout()
  const [asNames, setAsNames] = usePref(coreNames)
  const [layoutLocked] = useLayoutLock()
  const arranging = useSheetController<'sections'>()
  // The second argument makes the very first render use `false`, even if the page has already
  // opened. React then renders the remaining sections at low priority, so they don't hold up the
  // first ones.
  const complete = useDeferredValue(usePageOpened(), false)

  // Stored layouts are normalised before use, and everything below works on the result, never on
  // the raw preference.
  const layout = normalizeSheetLayout(layouts[LAYOUT], LAYOUT)
  // Until `complete` is true, `FIRST` limits the list; `undefined` lifts the limit. The order
  // comes from the layout in both cases.
  const shown = sectionsWithContent(sheet, shownKeys(layout), complete ? undefined : FIRST)
  // A drag reports a slot among the sections on the page, which may be fewer than those in the
  // layout. These keys turn the slot into the key of a neighbour, and the move is then made in the
  // full layout by key, not by index.
  const keys = shown.map(({ key }) => key)
  const save = (next: Arrangement) => {
    const saved = sheetLayoutToSave(withArrangement(layout, next), LAYOUT)
    // The updater spreads the previous layouts, so entries stored under other keys survive.
    setLayouts((before) => ({ ...before, [LAYOUT]: saved }))
  }

  return (
    <>
      <ArrangeList
        gap={Spacing.two}
        locked={layoutLocked}
        onDragging={onDragging}
        onMove={(key, slot) => save(moveBeforeKey(layout, key, keyAtSlot(keys, key, slot)))}
        items={shown.map(({ key }) => ({
          key,
          node: (hold) => <Section name={key} sheet={sheet} hold={hold} />,
        }))}
      />
      {/* Wait until all sections are rendered, since the button belongs below the last one. */}
      {complete && (
        <>
          <Pressable accessibilityRole="button" {...arranging.way('sections')} style={styles.arrange}>
            <Text variant="label" tone="muted">
              {tr('Show or Hide Sections')}
            </Text>
          </Pressable>
          <SheetHost of={arranging}>
            {(_, isOpen) => (
              <ArrangeSheet
                open={isOpen}
                onClose={arranging.close}
                eyebrow={tr('DATASHEET')}
                title={tr('Show or Hide Sections')}
                caption={tr('Switch a section off to put it away. Hold one to move it, here or on the page.')}
                rows={sectionRows(sheet)}
                keys={SHEET_SECTIONS_40K}
                arrangement={layout}
                onChange={save}
                accent={accent}
                switches={[
                  {
                    key: 'coreNames',
                    icon: 'keywords',
                    title: tr('Core Abilities as Names'),
                    caption: tr('Deep Strike, Scouts and the like as names. Tap one to read it.'),
                    value: asNames,
                    onChange: setAsNames,
                  },
                ]}
              />
            )}
          </SheetHost>
        </>
      )}
    </>
  )
}

/** Memoised, so that it doesn't re-render while another section is being moved. */
const Section = memo(function Section({ name, ...props }: SectionProps & { name: SectionKey }) {
  // With unchanged props the memo skips this component, so a change of theme has to reach it
  // through this hook.
  useThemeRepaint()
  const Body = SECTION_BODIES[name]
  return <Body {...props} />
})

const styles = themedSheet(() => ({
  content: { gap: Spacing.two },
  arrange: { alignItems: 'center', justifyContent: 'center', minHeight: 44 },
}))
