import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import {
  ReferenceCaption,
  ReferenceEntry,
  ReferenceLines,
  type ReferenceSection,
  ReferenceSections,
} from '@/ui/Reference'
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

const sections = (): ReferenceSection[] => [
  {
    key: 'sequence',
    title: tr('The Turning Point'),
    body: () => (
      <>
        <ReferenceCaption>
          {tr('A battle is {n} turning points. Each player starts with {cp}CP.', {
            n: TURNING_POINTS,
            cp: STARTING_CP,
          })}
        </ReferenceCaption>
        <ReferenceLines lines={KT_SEQUENCE} />
      </>
    ),
  },
  {
    key: 'orders',
    title: tr('Orders'),
    body: () =>
      KT_ORDERS.map(({ id, name, text }) => <ReferenceEntry key={id} name={tr(name)} text={tr(text)} />),
  },
  {
    key: 'actions',
    title: tr('Actions'),
    body: () => (
      <>
        <ReferenceCaption>
          {tr(
            'An operative spends up to its APL in action points, and takes each action once an activation.',
          )}
        </ReferenceCaption>
        <ReferenceCaption>
          {tr('Control range: whatever an operative sees within 1" of it.')}
        </ReferenceCaption>
        {UNIVERSAL_ACTIONS.map(({ name, ap, text }) => (
          <ReferenceEntry key={name} name={tr(name)} text={tr(text)}>
            <Tag
              small
              accent={ap > 1}
              color={ap > 1 ? undefined : Palette.textMuted}
              label={tr('{n}AP', { n: ap })}
            />
          </ReferenceEntry>
        ))}
      </>
    ),
  },
  { key: 'states', title: tr('Wounds and Counteract'), body: () => <ReferenceLines lines={KT_STATES} /> },
  {
    key: 'weapons',
    title: tr('Weapon Rules'),
    body: () => (
      <>
        {WEAPON_RULES.map(({ name, text }) => (
          <ReferenceEntry key={name} name={name} text={tr(text)} />
        ))}
        <ReferenceCaption>{tr('A team’s own weapon rules are in its rules.')}</ReferenceCaption>
      </>
    ),
  },
  {
    key: 'scoring',
    title: tr('Scoring'),
    body: () => (
      <>
        <ReferenceCaption>
          {tr('Three ops, {cap}VP each at most. The most VP after the fourth turning point wins.', {
            cap: OP_CAP,
          })}
        </ReferenceCaption>
        <ReferenceLines lines={KT_SCORING} />
        <SectionLabel>{tr('Kill Grades')}</SectionLabel>
        <ReferenceCaption>
          {tr('Enemy operatives incapacitated to reach each grade, by how many they started with.')}
        </ReferenceCaption>
        <KillGrades />
      </>
    ),
  },
]

/** The core rules in short, for use at the table. */
export const RulesScreen = () => (
  <Screen>
    <ScreenHeader showBack={false} title={tr('Rules')} overline={tr('Kill Team')} />
    <ReferenceSections sections={sections()} />
    <FreeRulesLink />
    <Text variant="caption" tone="muted" style={styles.foot}>
      {tr('A reminder at the table in our own words. GW’s rules decide.')}
    </Text>
    <Text variant="caption" tone="muted" style={styles.foot}>
      {tr('Ploys and equipment follow the community data set {name}.', { name: 'killteamjson' })}
    </Text>
  </Screen>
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
  foot: { textAlign: 'center' },
  grid: { borderWidth: 1, borderRadius: Radius.sm },
  row: { flexDirection: 'row', alignItems: 'center', paddingVertical: Spacing.one },
  line: { borderTopWidth: 1 },
  start: { width: 64, textAlign: 'center' },
  cell: { flex: 1, textAlign: 'center' },
}))
