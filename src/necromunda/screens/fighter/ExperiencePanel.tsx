/*
 * Shows a fighter's XP, compares the advances earned with those taken, and lets the player take,
 * remove or correct them. Each change goes through `edit` as a function of the current fighter, so
 * the panel keeps no copy of the data. Taking an advance has two paths: one that raises
 * characteristics is stored at once, while one that raises none is handed to the skill sheet and
 * stored together with the chosen skill. The panel is memoised with its own comparison, which must
 * cover everything that it displays.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { withChangedFields } from '@/basics/repaired'
import { tr, trn } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Labelled } from '@/ui/Labelled'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { StepControl } from '@/ui/StepControl'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { advancesEarned, advancesOwed, nextAdvanceAt, roleName } from '../../data/fighters'
import { skillName } from '../../data/skills'
import {
  changeStartXp,
  dropAdvance,
  promote,
  promotionOf,
  startXpOf,
  statsRaisedBy,
  takeAdvance,
  takeSkill,
} from '../../lists/fighter'
import type { NecroAdvance, NecroFighter } from '../../lists/records'
import { RemoveButton } from '../RemoveButton'
import { AdvanceSheet } from './AdvanceSheet'
import type { EditFighter } from './editFighter'
import { LearnSkillSheet } from './LearnSkillSheet'

/**
 * XP added or taken by a long press on a step button, where a tap changes 1.
 */
const LONG_STEP = 5

interface ExperiencePanelProps {
  fighter: NecroFighter
  edit: EditFighter
}

/**
 * The panel re-renders when one of these fields is a different value or reference. A field that
 * the panel or its helpers start to read must be added here, or the screen will show old data. The
 * promotion is compared separately, by its result.
 */
const USED_FIELDS = ['xp', 'startXp', 'advances', 'profile', 'skills', 'state'] as const

/** The fighter's experience, its advances, and those that it can still take. */
export const ExperiencePanel = memo(
  function ExperiencePanel({ fighter, edit }: ExperiencePanelProps) {
    // The memo comparison ignores the theme, so the panel has to follow theme changes through this
    // hook.
    useThemeRepaint()
    const { xp, advances } = fighter
    const advancing = useSheetController<'new'>()
    // Holds the advance that waits for its skill. It reaches the fighter only through `takeSkill`,
    // so closing the sheet without a choice records nothing.
    const learning = useSheetController<NecroAdvance>()
    const next = nextAdvanceAt(xp)
    // Advances already covered by the recruiting XP don't count as earned since. If the current XP
    // has earned 4 and the recruiting XP 1, the caption below says 3. It says 0, not a negative
    // number, when the recruiting XP is the higher one.
    const startXp = startXpOf(fighter)
    const owed = advancesOwed(fighter)
    // Adds to the XP of the fighter as it is when the edit runs, not as last rendered, so quick
    // taps add up. The floor matters for the long press: from 3 XP, a step of -5 gives 0, not -2.
    const gain = (by: number) => () => edit((now) => withChangedFields(now, { xp: Math.max(0, now.xp + by) }))
    // The same pattern as `gain`, but the limits of the new value are left to `changeStartXp`.
    const stepStart = (by: number) => () => edit((now) => changeStartXp(now, by))
    return (
      <Panel title={tr('Experience')}>
        <View style={rowStyles.roomy}>
          <View style={rowStyles.row}>
            <View style={rowStyles.name}>
              <Text variant="statLg">{tr('{xp} XP', { xp })}</Text>
              <Text variant="caption" tone="muted">
                {next === undefined
                  ? tr('Every advance earned')
                  : tr('Next advance at {xp} XP', { xp: next })}
              </Text>
            </View>
            <StepControl
              label={tr('XP')}
              value={xp}
              onMinus={xp > 0 ? gain(-1) : undefined}
              onLongMinus={xp > 0 ? gain(-LONG_STEP) : undefined}
              onPlus={gain(1)}
              onLongPlus={gain(LONG_STEP)}
            />
          </View>
          <View style={rowStyles.row}>
            <View style={rowStyles.name}>
              <Text>{tr('Recruited at {xp} XP', { xp: startXp })}</Text>
              <Text variant="caption" tone="muted">
                {tr('{taken} of {earned} advances since taken', {
                  taken: advances.length,
                  earned: Math.max(0, advancesEarned(xp) - advancesEarned(startXp)),
                })}
              </Text>
            </View>
            <StepControl
              compact
              label={tr('Recruited XP')}
              value={startXp}
              onMinus={startXp > 0 ? stepStart(-1) : undefined}
              onLongMinus={startXp > 0 ? stepStart(-LONG_STEP) : undefined}
              onPlus={stepStart(1)}
              onLongPlus={stepStart(LONG_STEP)}
            />
          </View>
          <Promotion fighter={fighter} edit={edit} />
          <AccentButton
            fullWidth
            variant={owed > 0 ? 'solid' : 'outline'}
            title={
              owed > 0
                ? trn(owed, 'Take an Advance ({n} owed)', 'Take an Advance ({n} owed)')
                : tr('Take an Advance')
            }
            {...advancing.way('new')}
          />
          {advances.length > 0 && (
            <Labelled tone="muted" label={tr('Advances Taken')}>
              {advances.map((advance) => (
                <Advance key={advance.id} advance={advance} edit={edit} />
              ))}
            </Labelled>
          )}
        </View>
        <SheetHost of={advancing}>
          {(_, isOpen) => (
            <AdvanceSheet
              profile={fighter.profile}
              visible={isOpen}
              onClose={advancing.close}
              onTake={(stats, advance) => {
                // Closes this sheet before the skill sheet can open, so the two aren't open
                // together.
                advancing.close()
                // The length of `stats` decides the path: with at least one characteristic the
                // advance is complete and can be stored now.
                if (stats.length) edit((now) => takeAdvance(now, stats, advance))
                // The advance gives a skill: record it once the player has chosen which one.
                else learning.way(advance).onPress()
              }}
            />
          )}
        </SheetHost>
        <LearnSkillSheet
          of={learning}
          skills={fighter.skills}
          onLearn={(skill, advance) => edit((now) => takeSkill(now, skill, advance))}
        />
      </Panel>
    )
  },
  ({ fighter: before, edit }, { fighter: now, edit: editNow }) =>
    edit === editNow &&
    USED_FIELDS.every((key) => before[key] === now[key]) &&
    promotionOf(before) === promotionOf(now),
)

/** What else is undone when an advance is removed. */
function lostWith(advance: NecroAdvance): string | undefined {
  // A skill is checked first, so an advance that has one is described by that skill alone.
  if (advance.skill !== undefined) return tr('{skill} goes with it.', { skill: skillName(advance.skill) })
  // Without a skill or a raised characteristic there is nothing more to lose, and the remove
  // button gets no message.
  return statsRaisedBy(advance).length ? tr('Whatever it raised goes back down.') : undefined
}

/**
 * One advance taken, with its roll if it has one. It is removed by id, because two advances can
 * have the same line, such as the same characteristic raised twice.
 */
function Advance({ advance, edit }: { advance: NecroAdvance; edit: EditFighter }) {
  const { id, roll, line, skill } = advance
  return (
    <View style={rowStyles.row}>
      {roll !== undefined && (
        <View>
          <Tag small accent label={String(roll)} />
        </View>
      )}
      <Text variant="bodySm" style={rowStyles.name}>
        {skill === undefined ? line : `${line} · ${skillName(skill)}`}
      </Text>
      <RemoveButton
        name={line}
        message={lostWith(advance)}
        onRemove={() => edit((now) => dropAdvance(now, id))}
      />
    </View>
  )
}

/**
 * Appears only while `promotionOf` finds a role that is due. `promote` is passed to `edit` as it
 * is, so it works on the current fighter, and `singleTap` guards the button against a quick second
 * tap.
 */
function Promotion({ fighter, edit }: ExperiencePanelProps) {
  const { accent } = useFactionTheme().faction
  const { xp } = fighter
  const due = promotionOf(fighter)
  if (!due) return null
  return (
    <View style={[styles.due, { borderColor: accent, backgroundColor: hexToRgba(accent, 0.1) }]}>
      <Text style={rowStyles.name}>
        {tr('{xp} XP makes this fighter a {role}.', { xp, role: tr(roleName(due)) })}
      </Text>
      <AccentButton size="sm" title={tr('Promote')} onPress={singleTap(() => edit(promote))} />
    </View>
  )
}

const styles = themedSheet(() => ({
  due: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
  },
}))
