import { Fragment, memo, type ReactNode } from 'react'
import { View } from 'react-native'
import { capital } from '@/basics/names'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { ChoiceRow } from '@/ui/ChoiceRow'
import { rowStyles } from '@/ui/rowStyles'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { useStableCallback } from '@/ui/useStableCallback'
import type { HH3Side } from '../../battle/records'
import type { HH3BattleUnitRow } from '../../battle/units'
import type { RoundView } from './view'

export const Caption = ({ children }: { children: string }) => (
  <Text variant="caption" tone="secondary">
    {children}
  </Text>
)

interface FrameProps {
  accent?: string
  dim?: boolean
  children: ReactNode
}

/** A frame in the colour of a side, around things that belong together. */
export function Frame({ accent, dim = false, children }: FrameProps) {
  useThemeRepaint()
  return (
    <View
      style={[
        styles.frame,
        accent !== undefined && { borderColor: hexToRgba(accent, 0.5) },
        dim && styles.dim,
      ]}
    >
      {children}
    </View>
  )
}

const SIDES = [0, 1] as const

interface SwitchForEachSideProps extends Pick<RoundView, 'forces' | 'themes'> {
  isOn: (side: HH3Side) => boolean
  /** The switch's accessibility label for a force. */
  tells: (force: string) => string
  isDisabled?: (side: HH3Side) => boolean
  onPress: (side: HH3Side) => void
}

/** One on/off switch per side, labelled with its force's name. */
export const SwitchForEachSide = ({
  forces,
  themes,
  isOn,
  tells,
  isDisabled,
  onPress,
}: SwitchForEachSideProps) => (
  <View style={rowStyles.row}>
    {SIDES.map((side) => {
      const name = tg(forces[side].name)
      return (
        <Chip
          key={side}
          small
          variant="bodySm"
          role="switch"
          lines={1}
          label={name}
          accessibilityLabel={tells(name)}
          on={isOn(side)}
          disabled={isDisabled?.(side)}
          accent={themes[side].accent}
          style={rowStyles.side}
          onPress={() => onPress(side)}
        />
      )
    })}
  </View>
)

interface UnitsByForceProps {
  rows: readonly HH3BattleUnitRow[]
  children: (row: HH3BattleUnitRow) => ReactNode
}

/** The units of a side. If two forces fight as one, each force's units are listed under its name. */
export const UnitsByForce = ({ rows, children }: UnitsByForceProps) =>
  rows.map((row, at) => (
    <Fragment key={row.key}>
      {row.partner !== undefined && row.partner !== rows[at - 1]?.partner && (
        <Text variant="label" tone="secondary" accessibilityRole="header">
          {tg(row.partner)}
        </Text>
      )}
      {children(row)}
    </Fragment>
  ))

interface SelectableRowProps {
  title: string
  effect?: string
  caption?: string
  /** Whether the row's status or choice is set. */
  held?: boolean
  /** Label shown while the status or choice is set. */
  tag?: string
  refused?: boolean
  accent: string
  children?: ReactNode
  onPress: () => void
}

/** A row that sets a status or choice when pressed. What a second press does is up to `onPress`. */
export const SelectableRow = ({ onPress, ...row }: SelectableRowProps) => (
  <SteadyRow {...row} onPress={useStableCallback(singleTap(onPress))} />
)

/** Memoised: most rows don't change when another one is tapped. */
const SteadyRow = memo(function SteadyRow(props: SelectableRowProps) {
  useThemeRepaint()
  const { title, effect, caption, held, tag, refused, accent, children, onPress } = props
  return (
    <ChoiceRow selected={held} dim={refused} accent={accent} onPress={onPress}>
      <View style={styles.texts}>
        <Text variant="subheading">{title}</Text>
        {effect ? <Caption>{effect}</Caption> : null}
        {caption ? <Caption>{capital(caption)}</Caption> : null}
        {children}
      </View>
      {held && <Tag small color={accent} label={tag ?? tr('Held')} />}
    </ChoiceRow>
  )
})

const styles = themedSheet(() => ({
  frame: {
    gap: Spacing.two,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surfaceElevated,
  },
  dim: { opacity: 0.5 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
}))
