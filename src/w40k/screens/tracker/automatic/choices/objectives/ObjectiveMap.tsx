/*
 * Draws objectives as markers that can be pressed, either on a plain outline of a battlefield or
 * on the picture of a known board. Both maps look up the state of each objective by its id, place
 * a marker at a fraction of the map's size and report a press through `onPick`. Without that
 * callback the markers are disabled. Whether the map is flipped is decided by the parent, which
 * also handles the press on the flip button.
 */
import type { ReactNode } from 'react'
import { type DimensionValue, View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { SvgPicture } from '@/platform/SvgPicture'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import { useLargeText } from '@/ui/useLargeText'
import { type BattleBoard, isNoMansLandObjective } from '@/w40k/boards'
import { MARKER_TILE, markerStateFor, type ObjectiveMarkerState, objectiveMarkerSvg } from './marker'
import { BATTLEFIELD_OBJECTIVES, type ObjectiveScope, objectiveViable } from './objectives'

export interface ObjectivePicks {
  selected?: string
  /** Texts drawn in the markers, by objective. */
  marked?: ReadonlyMap<string, string>
  accent: string
  /** Absent if the map is read-only. */
  onPick?: (id: string) => void
}

/**
 * A text in `marked` wins over the selection: a selected objective that has one shows the text,
 * not the chosen marker.
 */
const stateOf = ({ selected, marked }: ObjectivePicks, id: string) =>
  markerStateFor(selected === id, marked?.get(id))

interface ObjectiveMapProps extends ObjectivePicks {
  scope?: ObjectiveScope
  flipped: boolean
}

/** A battlefield in outline, for battles whose board the app doesn't know. */
export function ObjectiveMap({ scope, flipped, ...picks }: ObjectiveMapProps) {
  useThemeRepaint()
  const { accent, onPick } = picks
  // `reverse` changes the array in place, which is harmless only because a new one is made on each
  // render.
  const edges = [tr('ENEMY'), tr('YOU')]
  const [top, bottom] = flipped ? edges.reverse() : edges
  return (
    <View style={styles.field}>
      <View style={[styles.zone, styles.top]}>
        <Text variant="label" tone="muted" style={styles.edge}>
          {top}
        </Text>
      </View>
      <View style={[styles.zone, styles.bottom]}>
        <Text variant="label" tone="muted" style={styles.edge}>
          {bottom}
        </Text>
      </View>
      {BATTLEFIELD_OBJECTIVES.map((objective) => {
        const { id, x, y } = objective
        // The scope matters only while picking. With "no-mans-land", both home objectives fade and
        // can't be pressed; a read-only map shows all five at full strength.
        const dim = onPick !== undefined && !objectiveViable(scope, objective)
        // Flipping is a half turn, so both coordinates are mirrored: the left objective moves from
        // x 0.24 to 0.76, and the enemy's home from y 0.13 to 0.87.
        return (
          <Place key={id} left={flipped ? 1 - x : x} top={flipped ? 1 - y : y}>
            <ObjectiveMarker
              state={stateOf(picks, id)}
              accent={accent}
              dim={dim}
              disabled={dim || !onPick}
              onPress={() => onPick?.(id)}
            />
          </Place>
        )
      })}
    </View>
  )
}

interface TerrainObjectivePickerProps extends ObjectivePicks {
  board: BattleBoard
  /** Include the home objectives. */
  all?: boolean
}

/** The objectives on the picture of the battle's board. */
export function TerrainObjectivePicker({ board, all, ...picks }: TerrainObjectivePickerProps) {
  const { accent, onPick } = picks
  // Positions are used as they come, without mirroring, because the flip is already passed to the
  // hook that supplies the board.
  const shown = all ? board.objectives : board.objectives.filter(({ kind }) => isNoMansLandObjective(kind))
  return (
    <View>
      <SvgPicture svg={board.svg()} aspect={board.aspect} label={tr('Battlefield')} />
      {shown.map(({ id, leftPct, topPct }) => (
        <Place key={id} left={leftPct / 100} top={topPct / 100}>
          <ObjectiveMarker
            state={stateOf(picks, id)}
            accent={accent}
            disabled={!onPick}
            onPress={() => onPick?.(id)}
          />
        </Place>
      ))}
    </View>
  )
}

/**
 * Turns a fraction into a style value: 0.5 becomes "50%".
 */
const percent = (part: number): DimensionValue => `${part * 100}%`

/**
 * Negative margins of half a tile, 22 of 44, put the marker's centre on the point instead of its
 * top left corner.
 */
const Place = ({ left, top, children }: { left: number; top: number; children: ReactNode }) => (
  <View style={[styles.place, { left: percent(left), top: percent(top) }]}>{children}</View>
)

interface ObjectiveMarkerProps {
  state: ObjectiveMarkerState
  accent: string
  disabled?: boolean
  dim?: boolean
  onPress: () => void
}

function spoken({ kind, badge = '' }: ObjectiveMarkerState): string {
  if (kind === 'badge') return badge
  return kind === 'chosen' ? tr('Chosen') : tr('Not chosen')
}

export function ObjectiveMarker({ state, accent, disabled, dim, onPress }: ObjectiveMarkerProps) {
  // The button and its picture share this label, but the picture is hidden from screen readers, so
  // it is read out once.
  const label = tr('Objective marker, {state}', { state: spoken(state) })
  // A marker with a badge is announced as selected too, since only `idle` counts as not selected.
  // A dimmed marker keeps its fixed opacity while pressed.
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled, selected: state.kind !== 'idle' }}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.marker, dim ? styles.dim : pressed && styles.pressed]}
    >
      <View aria-hidden>
        <SvgPicture svg={objectiveMarkerSvg(state, accent)} aspect={1} label={label} />
      </View>
    </Pressable>
  )
}

interface FlipRowProps {
  flipped: boolean
  accent: string
  onPress: () => void
  /** Whether the Attacker's or the Defender's edge is at the top; absent if it is neither. */
  top?: 'A' | 'D'
}

/** Button that flips the tracker's maps. */
export function FlipRow({ flipped, accent, onPress, top }: FlipRowProps) {
  useThemeRepaint()
  // Large text gets a second line, so that the caption is less likely to be cut off.
  const isLarge = useLargeText()
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityState={{ selected: flipped }}
      accessibilityLabel={tr('Flip the map')}
      onPress={onPress}
      style={[styles.flip, { borderColor: hexToRgba(accent, flipped ? 0.8 : 0.4) }]}
    >
      <Text variant="label" color={accent}>
        {tr('⇅ FLIP THE MAP')}
      </Text>
      {top && (
        <Text variant="caption" tone="muted" numberOfLines={isLarge ? 2 : 1} style={styles.caption}>
          {top === 'D' ? tr('The Defender’s edge at the top') : tr('The Attacker’s edge at the top')}
        </Text>
      )}
    </Pressable>
  )
}

/**
 * The zones take 26% of the height each, which leaves 48% between them. Home objectives at 0.13
 * and 0.87 thus sit halfway into their zones; change the height and those positions together.
 */
const styles = themedSheet(() => ({
  field: {
    width: '100%',
    aspectRatio: 0.74,
    overflow: 'hidden',
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.well,
  },
  zone: {
    position: 'absolute',
    left: 0,
    right: 0,
    height: '26%',
    alignItems: 'center',
    borderColor: Palette.line,
    backgroundColor: Palette.surfaceHigh,
  },
  top: { top: 0, borderBottomWidth: 1 },
  bottom: { bottom: 0, borderTopWidth: 1, justifyContent: 'flex-end' },
  edge: { marginVertical: Spacing.one },
  place: {
    position: 'absolute',
    width: MARKER_TILE,
    height: MARKER_TILE,
    marginLeft: -MARKER_TILE / 2,
    marginTop: -MARKER_TILE / 2,
  },
  marker: { width: MARKER_TILE, height: MARKER_TILE },
  dim: { opacity: 0.35 },
  pressed: { opacity: 0.7 },
  flip: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: Spacing.two,
    minHeight: 40,
    paddingHorizontal: Spacing.three,
    borderWidth: 1,
    borderRadius: Radius.sm,
  },
  caption: { flexShrink: 1 },
}))
