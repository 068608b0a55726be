/*
 * Shows the state of the whole list at the top of the editor: points against the limit, issues and
 * the lock, with a row of actions. A Combat Patrol shows the name of its box in place of the
 * points. Undo, redo, lock and duplicate act on the rosters store by list id, while QR, share and
 * game size open through the sheet controllers that the parent passes in. The points are read
 * separately from the deferred store, so the rest of the header needn't wait for them.
 */
import { useRouter } from 'expo-router'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { isLocked } from '@/lists/locks'
import { Pressable } from '@/platform/Pressable'
import { splitGutter, splitLayout, TextScales } from '@/theme/appearance'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme, useTextScale, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { HeaderAction } from '@/ui/HeaderAction'
import { Icon } from '@/ui/Icon'
import { IssueMark } from '@/ui/IssueMark'
import { Panel } from '@/ui/Panel'
import type { SheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { useLayout } from '@/ui/windowLayout'
import { isKotc, KOTC } from '@/w40k/lists/formats/kotc'
import { rosterPatrol } from '@/w40k/lists/formats/patrolLists'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import { useDeferredRosters, useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { isOpenPlay } from '@/w40k/lists/rules/openPlay'
import type { ShareDialog } from '../share/ShareDialogs'
import type { EditorDialog } from './EditorDialogs'
import { PatrolBoxName } from './PatrolBoxName'
import { ValidationSummary } from './ValidationSummary'

/** Column width, at normal text size, below which the actions are shown without their icons. */
const ICONS_FROM = 324

interface HeaderPanelProps {
  roster: Roster
  /**
   * Used only for the game size, which opens from the points or from the box name, whichever is
   * shown.
   */
  dialogs: SheetController<EditorDialog>
  sharing: SheetController<ShareDialog>
  /** Shows the unit that an issue is about. */
  onUnit: (uid: string) => void
}

/** Points, size and issues of the list, with the actions for the list as a whole. */
export function HeaderPanel({ roster, dialogs, sharing, onUnit }: HeaderPanelProps) {
  const rebuildPatrol = useRosters((state) => state.rebuildPatrol)
  // Set only for a Combat Patrol. It decides between the box name and the points, and only with a
  // box does the summary get a rebuild action.
  const box = rosterPatrol(roster)
  return (
    <Panel accent headerRightWraps headerRight={<Actions roster={roster} sharing={sharing} />}>
      {box ? (
        <PatrolBoxName name={box.name} way={dialogs.way('size')} />
      ) : (
        <Points id={roster.id} way={dialogs.way('size')} />
      )}
      <ValidationSummary id={roster.id} onUnit={onUnit} onRebuild={box && (() => rebuildPatrol(roster.id))} />
      {isLocked(roster) && <LockBar id={roster.id} />}
    </Panel>
  )
}

function Actions({ roster, sharing }: Pick<HeaderPanelProps, 'roster' | 'sharing'>) {
  const { id } = roster
  const router = useRouter()
  useThemeRepaint()
  const textScale = useTextScale()
  // The actions have to fit the column that holds the list, which on a split layout is narrower
  // than the window.
  const { split, listWidth } = splitLayout(useLayout().width)
  // Without a split, the page gutter on both sides comes off the width. With a gutter of 16, a
  // width of 360 leaves 328.
  const column = split ? listWidth : listWidth - 2 * splitGutter()
  // Larger text needs more room, so the threshold grows with it. At a text scale of 1 the icons
  // need 324, at 1.25 they need 405. Only QR, copy and share lose their icons, because they have a
  // title to fall back on.
  const icons = column >= ICONS_FROM * TextScales[textScale]
  // `canUndoRoster` and `canRedoRoster` are functions and not flags. They are called with the id
  // during render, so the buttons show what was possible at the last render.
  const { undoRoster, redoRoster, canUndoRoster, canRedoRoster, setRosterLocked, duplicateRoster } =
    useRosters((state) => ({
      undoRoster: state.undoRoster,
      redoRoster: state.redoRoster,
      canUndoRoster: state.canUndoRoster,
      canRedoRoster: state.canRedoRoster,
      setRosterLocked: state.setRosterLocked,
      duplicateRoster: state.duplicateRoster,
    }))
  // A locked list can't be undone or redone from here, but QR, copy, share and the lock button
  // itself stay usable.
  const locked = isLocked(roster)
  return (
    <View style={styles.actions}>
      <HeaderAction
        icon="undo"
        accessibilityLabel={tr('Undo')}
        disabled={locked || !canUndoRoster(id)}
        onPress={() => undoRoster(id)}
      />
      {/* Redo keeps its space while hidden, so that it can't appear under a finger that taps Undo several times. */}
      <View style={styles.redo}>
        {!locked && canRedoRoster(id) && (
          <HeaderAction icon="redo" accessibilityLabel={tr('Redo')} onPress={() => redoRoster(id)} />
        )}
      </View>
      <HeaderAction
        icon={locked ? 'lock' : 'lock-open'}
        accessibilityLabel={locked ? tr('Unlock list') : tr('Lock list')}
        checked={locked}
        onPress={() => setRosterLocked(id, !locked)}
      />
      <HeaderAction
        icon={icons ? 'qr' : undefined}
        title="QR"
        accessibilityLabel="QR"
        {...sharing.way('qr')}
      />
      <HeaderAction
        icon={icons ? 'copy' : undefined}
        title={tr('COPY')}
        accessibilityLabel={tr('Duplicate list')}
        onPress={() => {
          // The store returns the id of the copy, or nothing if none was made, and then the player
          // stays here. `replace` puts the copy in the place of this page, so going back doesn't
          // lead to the original's editor.
          const copy = duplicateRoster(id)
          if (copy) router.replace(`/roster/${copy}`)
        }}
      />
      <HeaderAction
        icon={icons ? 'share' : undefined}
        title={tr('SHARE')}
        accessibilityLabel={tr('Share Army List')}
        {...sharing.way('share')}
      />
    </View>
  )
}

/**
 * Shows the used points, the limit and a bar. The limit is also the button for changing the size,
 * so it carries the press handlers from the controller.
 */
function Points({ id, way }: { id: string; way: PressHandlers }) {
  const { accent } = useFactionTheme().faction
  // Reads the list by id from the deferred store and not from a prop. The total and the limit both
  // come from this one roster, so they always belong together, even if they briefly trail the rest
  // of the header.
  const roster = useDeferredRosters((state) => state.getRoster(id))
  if (!roster) return null
  const { pointsLimit } = roster
  const used = rosterPoints(roster)
  // Exactly on the limit is not over. With a limit of 2000, a total of 2000 keeps the accent
  // colour, while 2010 turns the number and the bar to the danger colour and shows "+10 OVER".
  const over = used > pointsLimit
  // The bar's track is the same colour at 18% opacity. The fill is a share of the limit, capped at
  // full width: 1500 of 2000 gives 75%, and 2010 of 2000 gives 100%.
  const colour = over ? Palette.danger : accent
  // Changes the spoken label to the format's name and adds its laurel and short name after the
  // limit.
  const kotc = isKotc(roster)
  return (
    <View style={styles.points}>
      <View style={styles.row}>
        <Text variant="statLg" color={colour} style={styles.used} testID="points-used">
          {used}
        </Text>
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={
            kotc
              ? tr('Game size, {name}. Change it.', { name: tr(KOTC.name) })
              : tr('Game size, {pointsLimit} points. Change it.', { pointsLimit })
          }
          hitSlop={{ top: 12, bottom: 12, right: 12 }}
          {...way}
          style={({ pressed }) => [styles.size, pressed && styles.pressed]}
        >
          <Text variant="subheading" tone="secondary">
            {tr('/ {pointsLimit} pts', { pointsLimit })}
          </Text>
          {kotc && (
            <>
              <Icon name="laurel" size={15} color={accent} />
              <Text variant="label" color={accent}>
                {KOTC.short}
              </Text>
            </>
          )}
          {isOpenPlay(roster) && (
            <Text variant="label" color={accent}>
              {tr('OPEN PLAY')}
            </Text>
          )}
          <Icon name="edit" size={13} color={Palette.textMuted} />
        </Pressable>
        <View style={styles.space} />
        {over && (
          <>
            <IssueMark severity="error" />
            <Text variant="label" tone="danger">
              {tr('+{v} OVER', { v: used - pointsLimit })}
            </Text>
          </>
        )}
      </View>
      <View style={[styles.bar, { backgroundColor: hexToRgba(colour, 0.18) }]}>
        <View
          style={[
            styles.fill,
            { backgroundColor: colour, width: `${100 * Math.min(1, used / pointsLimit)}%` },
          ]}
        />
      </View>
    </View>
  )
}

/**
 * Says why the list can't be edited and offers the way out. It is shown only while the list is
 * locked, so its button passes a plain false where the header's lock button toggles.
 */
function LockBar({ id }: { id: string }) {
  const { accent } = useFactionTheme().faction
  const setRosterLocked = useRosters((state) => state.setRosterLocked)
  return (
    <View style={[styles.lockBar, { borderColor: hexToRgba(accent, 0.4) }]}>
      <Icon name="lock" size={16} color={accent} />
      <View style={styles.space}>
        <Text variant="subheading" color={accent}>
          {tr('List Locked')}
        </Text>
        <Text variant="caption" tone="muted">
          {tr('Unlock it to make changes.')}
        </Text>
      </View>
      <HeaderAction
        title={tr('UNLOCK')}
        accessibilityLabel={tr('Unlock list')}
        onPress={() => setRosterLocked(id, false)}
      />
    </View>
  )
}

/**
 * `bar` and `fill` share height and radius, so the fill covers the track exactly; keep them equal.
 * `space` has two uses: it pushes the over-limit mark to the right edge of the points row, and it
 * lets the lock bar's texts take the width its icon and button leave.
 */
const styles = themedSheet(() => ({
  actions: {
    flexDirection: 'row',
    flexShrink: 1,
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'flex-end',
    columnGap: Spacing.two + 2,
  },
  redo: { minWidth: 28 },
  points: { gap: Spacing.two, marginTop: -Spacing.two },
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  used: { fontSize: 32, lineHeight: 36 },
  size: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  pressed: { opacity: 0.6 },
  space: { flex: 1 },
  bar: { height: 6, borderRadius: 3, overflow: 'hidden' },
  fill: { height: 6, borderRadius: 3 },
  lockBar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two + 2,
    marginTop: Spacing.three,
    paddingTop: Spacing.two + 2,
    borderTopWidth: 1,
  },
}))
