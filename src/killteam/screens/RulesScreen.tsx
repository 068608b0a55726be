import type { ReactNode } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { useCollapsedGroups } from '@/ui/Collapsible'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { SectionLabel } from '@/ui/SectionLabel'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import {
  KILL_GRADES,
  KT_ORDERS,
  OP_CAP,
  STARTING_CP,
  TURNING_POINTS,
  UNIVERSAL_ACTIONS,
  WEAPON_RULES,
} from '../data/game'
import { KT_SCORING, KT_SEQUENCE, KT_STATES } from '../data/reference'
import { FreeRulesLink } from './FreeRulesLink'

interface Section {
  key: string
  title: string
  body: () => ReactNode
}

const sections = (): Section[] => [
  {
    key: 'sequence',
    title: tr('The Turning Point'),
    body: () => (
      <>
        <Caption>
          {tr('A battle is {n} turning points. Each player starts with {cp}CP.', {
            n: TURNING_POINTS,
            cp: STARTING_CP,
          })}
        </Caption>
        <Lines lines={KT_SEQUENCE} />
      </>
    ),
  },
  {
    key: 'orders',
    title: tr('Orders'),
    body: () => KT_ORDERS.map(({ id, name, text }) => <Entry key={id} name={tr(name)} text={tr(text)} />),
  },
  {
    key: 'actions',
    title: tr('Actions'),
    body: () => (
      <>
        <Caption>
          {tr(
            'An operative spends up to its APL in action points, and takes each action once an activation.',
          )}
        </Caption>
        {UNIVERSAL_ACTIONS.map(({ name, ap, text }) => (
          <Entry key={name} name={tr(name)} text={tr(text)}>
            <Tag
              small
              accent={ap > 1}
              color={ap > 1 ? undefined : Palette.textMuted}
              label={tr('{n}AP', { n: ap })}
            />
          </Entry>
        ))}
      </>
    ),
  },
  { key: 'states', title: tr('Wounds and Counteract'), body: () => <Lines lines={KT_STATES} /> },
  {
    key: 'weapons',
    title: tr('Weapon Rules'),
    body: () => (
      <>
        {WEAPON_RULES.map(({ name, text }) => (
          <Entry key={name} name={name} text={tr(text)} />
        ))}
        <Caption>{tr('A team’s own weapon rules are in its rules.')}</Caption>
      </>
    ),
  },
  {
    key: 'scoring',
    title: tr('Scoring'),
    body: () => (
      <>
        <Caption>
          {tr('Three ops, {cap}VP each at most. The most VP after the fourth turning point wins.', {
            cap: OP_CAP,
          })}
        </Caption>
        <Lines lines={KT_SCORING} />
        <SectionLabel>{tr('Kill Grades')}</SectionLabel>
        <Caption>
          {tr('Enemy operatives incapacitated to reach each grade, by how many they started with.')}
        </Caption>
        <KillGrades />
      </>
    ),
  },
]

/** The core rules in short, for use at the table. */
export function RulesScreen() {
  const { isOpen, toggle } = useCollapsedGroups()
  return (
    <Screen>
      <ScreenHeader title={tr('Rules')} overline={tr('Kill Team')} />
      {sections().map(({ key, title, body }) => {
        const first = key === 'sequence'
        const open = isOpen(key, first)
        return (
          <Panel
            key={key}
            accent={first}
            title={title}
            collapsible
            collapsed={!open}
            onCollapsedChange={() => toggle(key, first)}
          >
            {open && <View style={styles.body}>{body()}</View>}
          </Panel>
        )
      })}
      <FreeRulesLink />
      <Text variant="caption" tone="muted" style={styles.foot}>
        {tr('A reminder at the table in our own words. GW’s rules decide.')}
      </Text>
      <Text variant="caption" tone="muted" style={styles.foot}>
        {tr('Ploys and equipment follow the community data set {name}.', { name: 'killteamjson' })}
      </Text>
    </Screen>
  )
}

const Caption = ({ children }: { children: string }) => (
  <Text variant="caption" tone="muted">
    {children}
  </Text>
)

const Lines = ({ lines }: { lines: readonly string[] }) =>
  lines.map((line) => (
    <Text key={line} variant="bodySm">
      {`• ${tr(line)}`}
    </Text>
  ))

const Entry = ({ name, text, children }: { name: string; text: string; children?: ReactNode }) => (
  <View>
    <View style={styles.head}>
      <Text variant="subheading" style={styles.name}>
        {name}
      </Text>
      {children}
    </View>
    <Text variant="bodySm" tone="secondary">
      {text}
    </Text>
  </View>
)

function KillGrades() {
  const { accent } = useFactionTheme().faction
  const line = { borderColor: hexToRgba(accent, 0.3) }
  return (
    <View style={[styles.grid, line]}>
      <View style={styles.row}>
        <Text variant="label" tone="muted" style={styles.start}>
          {tr('START')}
        </Text>
        {[1, 2, 3, 4, 5].map((grade) => (
          <Text key={grade} variant="subheading" color={accent} style={styles.cell}>
            {grade}
          </Text>
        ))}
      </View>
      {[...KILL_GRADES].map(([start, thresholds]) => (
        <View key={start} style={[styles.row, styles.line, line]}>
          <Text variant="subheading" style={styles.start}>
            {start}
          </Text>
          {thresholds.map((count, grade) => (
            <Text key={`${start} ${grade + 1}`} style={styles.cell}>
              {count}
            </Text>
          ))}
        </View>
      ))}
    </View>
  )
}

const styles = themedSheet(() => ({
  body: { gap: Spacing.two },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  name: { flexShrink: 1 },
  foot: { textAlign: 'center' },
  grid: { borderWidth: 1, borderRadius: Radius.sm },
  row: { flexDirection: 'row', alignItems: 'center', paddingVertical: Spacing.one },
  line: { borderTopWidth: 1 },
  start: { width: 64, textAlign: 'center' },
  cell: { flex: 1, textAlign: 'center' },
}))
