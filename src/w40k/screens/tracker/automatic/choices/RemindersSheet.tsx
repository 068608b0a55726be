/*
 * Gathers the reminders due in the current phase and lets the player deal with them one by one or
 * all together. The rows are derived anew on each render from the engine and the reminder
 * settings, so this component keeps no list of its own. Dismissing goes to the engine, muting to
 * the reminder store, and using an ability back to the engine.
 */
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tg, tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { wordWidthStyle } from '@/platform/wordWidthStyle'
import { Spacing } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { BottomSheet } from '@/ui/BottomSheet'
import { Icon } from '@/ui/Icon'
import { LinkButton } from '@/ui/LinkButton'
import { SheetHeader } from '@/ui/SheetHeader'
import { SheetScrollView } from '@/ui/SwipeSheet'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { muteReminder } from '@/w40k/battle/engine/reminderStore'
import type { PhaseTrigger } from '@/w40k/battle/force'
import { triggerUseLimit } from '@/w40k/battle/rules/rows/activations'
import { phaseTitle } from '@/w40k/battle/rules/rows/phaseTexts'
import { reactingSideOf } from '@/w40k/battle/rules/rows/reminders'
import type { TrackerView } from '../../view'
import type { TrackerSheetProps } from '../trackerSheets'
import { dueReminders, sideOfRow } from './remindersAutomation'
import { useReminderSettings } from './useReminderSettings'

/** Reminds the player of what is easily forgotten in the new phase. Closes by itself once no reminder is left. */
export function RemindersSheet({ view, onClose }: TrackerSheetProps<'reminders'>) {
  const engine = useBattleEngine()
  const settings = useReminderSettings()
  // Without settings it can't be told what is muted or chosen, so no reminder is listed until they
  // are there.
  const rows = settings ? dueReminders(engine, settings) : []
  // The defaults only serve a render without a session, so that the title and the accent still
  // have values.
  const { phase = 'command', activeTurn = 'me' } = engine.session ?? {}
  const { accent } = view.sides[activeTurn]
  const title = phase === 'end' ? tr('END OF TURN') : phaseTitle(phase).toUpperCase()
  // Names the opponent whoever's turn it is, since the heading only uses it when the active turn
  // isn't the user's.
  const turn = tr('{toUpperCase}’S TURN', { toUpperCase: view.sides.opponent.name.toUpperCase() })
  // Dismisses exactly the rows on show, then closes. Later calls `onClose` alone, which leaves the
  // triggers undismissed.
  const finish = () => {
    engine.dismissTriggers(rows.map(({ id }) => id))
    onClose()
  }
  return (
    <BottomSheet scrollsWhole onClose={onClose} testID="reminders">
      <SheetHeader
        eyebrow={activeTurn === 'me' ? title : `${title} · ${turn}`}
        title={tr('Don’t forget')}
        accent={accent}
      />
      <SheetScrollView style={LIST} contentContainerStyle={ROWS}>
        {rows.map((row) => (
          <ReminderRow key={row.id} row={row} view={view} accent={accent} />
        ))}
      </SheetScrollView>
      <Text variant="caption" tone="muted">
        {tr(
          'Later keeps them on the screen. Done clears them for this phase. Mute stops one popping up again this battle.',
        )}
      </Text>
      <View style={ACTIONS}>
        <LinkButton quiet roomy label={tr('LATER')} onPress={onClose} />
        <AccentButton accentColor={accent} title={tr('Done')} onPress={finish} style={WIDE} />
      </View>
    </BottomSheet>
  )
}

/**
 * Functions rather than finished strings, so that `tr` runs when a row is drawn and not once when
 * the module loads, which would fix the language of that moment. The keys must match the limits
 * that `triggerUseLimit` returns.
 */
const USE_LABELS = {
  round: () => tr('Use It (Once Per Round)'),
  turn: () => tr('Use It (Once Per Turn)'),
  battle: () => tr('Use It (Once Per Battle)'),
}

function ReminderRow({ row, view, accent }: { row: PhaseTrigger; view: TrackerView; accent: string }) {
  const engine = useBattleEngine()
  const name = tgRule(row.name)
  // The reacting side is read from the row's id. When there is one, its player's name is shown as
  // a tag, which tells the user whose reaction it is.
  const reacts = reactingSideOf(row.id)
  // Rows without a use limit get no button to use them, only Mute and Done.
  const limit = triggerUseLimit(row)
  // Mute and Done identify the row differently: the reminder store needs the row together with its
  // side, while the engine dismisses it by id alone.
  return (
    <View style={ROW}>
      <View style={[HEAD, WRAPS]}>
        <Icon name="spark" size={16} color={accent} />
        <View style={NAME}>
          <Text variant="subheading">{name}</Text>
        </View>
        <View style={[HEAD, AT_END]}>
          <LinkButton
            small
            quiet
            roomy
            label={tr('MUTE')}
            accessibilityLabel={tr('Stop {name} popping up again this battle', { name })}
            onPress={() => void muteReminder(row, sideOfRow(engine, row))}
          />
          <LinkButton
            small
            roomy
            label={tr('DONE')}
            accessibilityLabel={tr('Dismiss {name}', { name })}
            onPress={() => engine.dismissTrigger(row.id)}
          />
        </View>
      </View>
      {(reacts || row.timing || row.unit) && (
        <View style={HEAD}>
          {reacts && <Tag small label={view.sides[reacts].name.toUpperCase()} />}
          {row.timing && <Tag small label={row.timing === 'start' ? tr('START') : tr('END')} />}
          {row.unit && (
            <Text variant="label" tone="muted" style={WIDE}>
              {tg(row.unit).toUpperCase()}
            </Text>
          )}
        </View>
      )}
      <RulesText text={row.text} />
      {limit && (
        <AccentButton
          size="sm"
          variant="outline"
          accentColor={accent}
          title={USE_LABELS[limit]()}
          onPress={singleTap(() => engine.activateAbility(row))}
        />
      )}
    </View>
  )
}

/**
 * Caps the height of the list, so longer lists scroll inside it.
 */
const LIST = { maxHeight: 460 }
const ROWS = { gap: Spacing.four }
const ROW = { gap: Spacing.one }
const HEAD = { flexDirection: 'row', alignItems: 'center', gap: Spacing.two } as const
/** Lets the buttons wrap to a line of their own when large text leaves no room beside a long word. */
const WRAPS = { flexWrap: 'wrap' } as const
/**
 * Takes the width that the icon and the buttons leave over.
 */
const NAME = { flex: 1, ...wordWidthStyle }
/**
 * The automatic margin uses up the free space on the left, which keeps the buttons at the right
 * edge even after they have wrapped to a line of their own.
 */
const AT_END = { marginLeft: 'auto' } as const
const ACTIONS = { flexDirection: 'row', alignItems: 'center', gap: Spacing.three } as const
const WIDE = { flex: 1 }
