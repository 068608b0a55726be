import { memo, type ReactNode } from 'react'
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tr } from '@/i18n/tr'
import { SvgPicture } from '@/platform/SvgPicture'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Icon, type IconName } from '@/ui/Icon'
import { type HoldHandlers, Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import type { BattleBoard } from '@/w40k/boards/battleBoard'

interface BattlefieldPanelProps {
  icon: IconName
  /** Shown instead of the content while the panel is collapsed. */
  summary: string
  defaultCollapsed?: boolean
  hold?: HoldHandlers
  /** Must be a component of its own, so that the pictures are drawn only once the panel is open. */
  children: ReactNode
}

/** The battlefield of a game format, with the format's rules. */
export function BattlefieldPanel(props: BattlefieldPanelProps) {
  const { icon, summary, defaultCollapsed = false, hold, children } = props
  const { accent } = useFactionTheme().faction
  return (
    <Panel
      title={tr('Battlefield')}
      collapsible
      defaultCollapsed={defaultCollapsed}
      headerRight={<Icon name={icon} size={15} color={accent} />}
      collapsedSummary={
        <Text variant="caption" tone="muted">
          {summary}
        </Text>
      }
      hold={hold}
    >
      {children}
    </Panel>
  )
}

// The parts of the panel are memoised, because the battle that it reads changes with every tap.

export const BoardPicture = memo(function BoardPicture({ board }: { board: BattleBoard }) {
  return (
    <View style={styles.board}>
      <SvgPicture svg={board.svg()} aspect={board.aspect} label={tr('Battlefield')} />
    </View>
  )
})

interface LayoutKeyProps {
  /** Draws the map's legend. */
  svg: (options: { mode: string }) => string
  /** Width over height. */
  aspect: number
}

export const LayoutLegend = memo(function LayoutKey(key: LayoutKeyProps) {
  return (
    <Panel title={tr('Layout Key')} collapsible defaultCollapsed>
      <KeyPicture {...key} />
    </Panel>
  )
})

function KeyPicture({ svg, aspect }: LayoutKeyProps) {
  const { mode } = useFactionTheme()
  return <SvgPicture svg={svg({ mode })} aspect={aspect} label={tr('Layout Key')} />
}

/** A rule of the format, or one side's mission. */
export const NamedRule = memo(function NamedRule({ name, text }: { name: string; text?: string }) {
  return (
    <View>
      <Text variant="label" tone="accent">
        {name.toUpperCase()}
      </Text>
      {text && <RulesText text={text} />}
    </View>
  )
})

const styles = themedSheet(() => ({
  board: { alignSelf: 'center', width: '100%', maxWidth: 420, marginVertical: Spacing.one },
}))
