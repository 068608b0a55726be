import { memo } from 'react'
import { View } from 'react-native'
import { newId } from '@/basics/ids'
import { ReminderList } from '@/battle/ReminderList'
import { sheetStaysClosed } from '@/battle/sheetStaysClosed'
import { joinWithColon, tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { confirm } from '@/ui/confirm'
import { Labelled } from '@/ui/Labelled'
import { rowStyles } from '@/ui/rowStyles'
import { StepControl } from '@/ui/StepControl'
import { Text } from '@/ui/Text'
import { type FightersById, isOutOfAction } from '../../battle/crew'
import { remindersAt } from '../../battle/reminders'
import { fighterName, settleBattle } from '../../lists/gang'
import { gangs } from '../../lists/gangs'
import type { NecroAftermath, NecroBattle, NecroFighter, NecroOutcome } from '../../lists/records'
import { D66Picker, d66Of } from '../D66Picker'
import { FundsRows, ResultPills } from '../GameParts'
import { reminderRows } from './reminderRows'

interface AfterSheetProps {
  visible: boolean
  battle: NecroBattle
  fighters: FightersById
  onClose: () => void
}

/** Asks for the results of a battle: income, experience and injuries. The entries are stored with the battle. */
export const AfterSheet = memo(function AfterSheet({ visible, battle, fighters, onClose }: AfterSheetProps) {
  useThemeRepaint()
  const { result, xp = {}, dice = {} } = battle.after ?? {}
  const funds = fundsOf(battle.after)
  const crew = battle.crew.flatMap((entry) => fighters.get(entry.fighterId) ?? [])
  const fallen = battle.crew.filter(isOutOfAction).flatMap((entry) => fighters.get(entry.fighterId) ?? [])
  const rolled = fallen.flatMap(({ id }) => {
    const d66 = d66Of(dice[id] ?? {})
    return d66 === undefined ? [] : [[id, d66] as const]
  })

  const save = () => {
    onClose()
    if (!result) return
    // Leave out fighters that are no longer in the crew: they have earned nothing.
    const earned = crew.map(({ id }) => [id, xp[id] ?? 0])
    settle({
      result,
      ...funds,
      xp: Object.fromEntries(earned),
      injuries: Object.fromEntries(rolled),
    })
  }
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      eyebrow={tr('NECROMUNDA')}
      icon="battle"
      title={tr('After the Battle')}
      primary={{
        title: tr('Save to Gang'),
        disabled: !result || rolled.length < fallen.length,
        onPress: save,
      }}
    >
      <View style={rowStyles.roomy}>
        <Labelled tone="muted" label={tr('Result')}>
          <ResultPills result={result} onChange={(next) => enter(() => ({ result: next }))} />
        </Labelled>
        <FundsRows funds={funds} onChange={(change) => enter((now) => change(fundsOf(now)))} />
        <Labelled tone="muted" label={tr('XP Earned')}>
          {crew.map((fighter) => (
            <XpRow
              key={fighter.id}
              fighter={fighter}
              xp={xp[fighter.id] ?? 0}
              onChange={(by) =>
                enter((now) => ({
                  xp: { ...now.xp, [fighter.id]: Math.max(0, (now.xp?.[fighter.id] ?? 0) + by) },
                }))
              }
            />
          ))}
        </Labelled>
        <AfterSkills battle={battle} fighters={fighters} />
        {fallen.length > 0 && (
          <Labelled tone="muted" label={tr('Lasting Injuries')}>
            <Text variant="caption" tone="muted">
              {tr(
                'Each fighter taken Out of Action rolls a D66: the first dice is the tens, the second the units.',
              )}
            </Text>
            {fallen.map((fighter) => (
              <View key={fighter.id} style={styles.injury}>
                <Text variant="subheading" numberOfLines={1}>
                  {fighterName(fighter)}
                </Text>
                <D66Picker
                  who={fighterName(fighter)}
                  value={dice[fighter.id] ?? {}}
                  onChange={(next) => enter((now) => ({ dice: { ...now.dice, [fighter.id]: next } }))}
                />
              </View>
            ))}
          </Labelled>
        )}
      </View>
    </CrusadeSheet>
  )
}, sheetStaysClosed)

const fundsOf = ({ credits = 0, reputation = 0 }: NecroAftermath = {}) => ({ credits, reputation })

const enter = (next: (now: NecroAftermath) => NecroAftermath) =>
  gangs.editBattle(({ after = {}, ...battle }) => ({ ...battle, after: { ...after, ...next(after) } }))

/** Adds the battle to its gang's log, and ends it. */
function settle(outcome: NecroOutcome) {
  const { battle } = gangs.view()
  // Ignore a second press: the battle has already ended.
  if (!battle) return
  const at = new Date().toISOString()
  gangs.edit(battle.gangId, (gang) => settleBattle(gang, battle, outcome, () => newId('ev'), at))
  gangs.setBattle(null)
  confirm({
    eyebrow: tr('NECROMUNDA'),
    title: tr('Saved.'),
    message: tr('You’ll find this battle on its gang’s page and in your statistics.'),
  })
}

function AfterSkills({ battle, fighters }: Pick<AfterSheetProps, 'battle' | 'fighters'>) {
  const skills = remindersAt('after', battle, fighters).filter(({ kind }) => kind === 'skill')
  return skills.length > 0 && <ReminderList rows={reminderRows(skills)} empty="" />
}

interface XpRowProps {
  fighter: NecroFighter
  xp: number
  onChange: (by: number) => void
}

const XpRow = ({ fighter, xp, onChange }: XpRowProps) => (
  <View style={rowStyles.row}>
    <Text numberOfLines={1} style={rowStyles.name}>
      {fighterName(fighter)}
    </Text>
    <StepControl
      compact
      label={joinWithColon(fighterName(fighter), tr('XP'))}
      value={xp}
      onMinus={xp > 0 ? () => onChange(-1) : undefined}
      onPlus={() => onChange(1)}
    />
  </View>
)

const styles = themedSheet(() => ({
  injury: {
    gap: Spacing.two,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
  },
}))
