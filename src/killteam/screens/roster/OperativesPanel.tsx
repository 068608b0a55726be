/*
 * Lists a roster's operatives, each with its name, picked options and main stats, above a button
 * for adding more. The panel changes nothing itself: a row passes its uid to one sheet controller,
 * and the button opens the datacards through another. Options that belong to team rules and
 * haven't been picked are worked out once for the panel, then left out of each row's text.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { Panel } from '@/ui/Panel'
import type { SheetController } from '@/ui/sheetController'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { KTOperative, KTTeam } from '../../data/records'
import { ktTeamRules, pickRuleOptions } from '../../data/rules'
import { ktOperative } from '../../data/teams'
import { pickedNames } from '../../lists/loadout'
import type { KTRoster, KTRosterOp } from '../../lists/records'
import { operativesText } from '../words'

interface OperativesPanelProps extends Pick<KTRoster, 'ops' | 'choices'> {
  team: KTTeam
  /**
   * Keyed by the operative's uid in the roster, not its datacard id, because several operatives
   * can share a datacard.
   */
  operative: SheetController<string>
  datacards: SheetController<'all'>
}

export const OperativesPanel = memo(function OperativesPanel(props: OperativesPanelProps) {
  // A roster may have no choices. The empty default then makes all options of the team's rules
  // count as not picked.
  const { team, ops, choices = {}, operative, datacards } = props
  useFactionTheme()
  // Hide options of team rules from the operatives' rows unless the roster has picked them.
  const picked = new Set(Object.values(choices).flat())
  // If the rules offer A and B and the roster has picked B, only A is hidden. The choices are
  // flattened first because one may hold several names.
  const hidden = new Set([...pickRuleOptions(ktTeamRules(team.id))].filter((name) => !picked.has(name)))
  return (
    <Panel title={tr('Operatives')} headerRight={operativesText(ops.length)}>
      <View style={styles.rows}>
        {!ops.length && (
          <Text tone="muted">{tr('No operatives yet. Add them from the team’s datacards.')}</Text>
        )}
        {ops.map((entry) => {
          // An entry whose datacard can't be found in the team gets no row, but it still counts in
          // the header.
          const op = ktOperative(team, entry.opId)
          return (
            op && (
              <OpRow
                key={entry.uid}
                op={op}
                entry={entry}
                picked={pickedNames(op, entry.picks, hidden).join(' · ')}
                operative={operative}
              />
            )
          )
        })}
        <AccentButton fullWidth variant="outline" title={tr('Add Operative')} {...datacards.way('all')} />
      </View>
    </Panel>
  )
})

interface OpRowProps {
  op: KTOperative
  entry: KTRosterOp
  /**
   * Already joined into one text. `memo` compares strings by value, whereas a list of names would
   * be new at each render and make the row render again.
   */
  picked: string
  operative: SheetController<string>
}

/**
 * The edge on the left takes the faction's accent, so it is set inline from the theme, while the
 * rest of the row's look comes from the shared styles.
 */
const OpRow = memo(function OpRow({ op, entry, picked, operative }: OpRowProps) {
  const { accent } = useFactionTheme().faction
  // A name made of spaces becomes empty and counts as none. The datacard's name is then the
  // heading, and the second line that would repeat it is left out.
  const own = entry.name?.trim()
  return (
    <Pressable
      accessibilityRole="button"
      {...operative.way(entry.uid)}
      style={({ pressed }) => [styles.row, { borderLeftColor: accent }, pressed && styles.pressed]}
    >
      <View style={styles.texts}>
        <Text variant="subheading" numberOfLines={3}>
          {own || op.name}
        </Text>
        {own ? (
          <Text variant="caption" tone="secondary" numberOfLines={1}>
            {op.name}
          </Text>
        ) : null}
        {picked ? (
          <Text variant="caption" tone="muted" numberOfLines={2}>
            {picked}
          </Text>
        ) : null}
      </View>
      <View style={styles.tags}>
        <Tag small color={Palette.textMuted} label={tr('APL {n}', { n: op.apl })} />
        <Tag small color={Palette.textMuted} label={tr('{n}W', { n: op.wounds })} />
      </View>
      <Icon name="chevron-right" size={16} color={Palette.textMuted} />
    </Pressable>
  )
})

const styles = themedSheet(() => ({
  rows: { gap: Spacing.two },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderLeftWidth: 3,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surfaceElevated,
  },
  pressed: { backgroundColor: Palette.surfaceHigh },
  texts: { flex: 1, minWidth: 0 },
  tags: { flexDirection: 'row', gap: Spacing.one },
}))
