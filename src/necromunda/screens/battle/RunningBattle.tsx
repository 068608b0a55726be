/*
 * Puts together the page of a running battle and the sheets that lie over it. RunningBattle owns
 * what must outlast a single tap: the sheet controllers, the scroll reference and the handlers
 * that open the sheet for ending the battle. Parts and Overlays each read the battle and its gang
 * from the store through useBattle, and render nothing if either is missing. Edits go to the
 * store, and the changed battle comes back to both through that hook.
 */
import { memo, type RefObject, useRef, useState } from 'react'
import type { ScrollView } from 'react-native'
import { Abandon } from '@/battle/Abandon'
import { BattleStepAnnouncer } from '@/battle/BattleStepAnnouncer'
import { RememberPanel } from '@/battle/RememberPanel'
import { RemindersSheet } from '@/battle/ReminderList'
import { sheetStaysClosed } from '@/battle/sheetStaysClosed'
import { tr } from '@/i18n/tr'
import { isManualTracking } from '@/prefs/trackingMode'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { themedSheet } from '@/theme/tokens'
import { confirm } from '@/ui/confirm'
import { usePageEffect } from '@/ui/pageOpening'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { type SheetController, SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { fightersById, startingCrew } from '../../battle/crew'
import { MOMENT_TITLES } from '../../battle/moments'
import { type NecroReminder, remindersAt } from '../../battle/reminders'
import { voluntaryBottleAt } from '../../data/statuses'
import { gangs, useNecromunda } from '../../lists/gangs'
import type { NecroBattle } from '../../lists/records'
import { AfterSheet } from './AfterSheet'
import { battleStepAnnouncement } from './battleStepAnnouncement'
import { Crew } from './Crew'
import { Reinforcements } from './Reinforcements'
import { noRemindersText, reminderRows } from './reminderRows'
import { StepPanel } from './StepPanel'
import { SummaryPanel } from './SummaryPanel'
import { TacticsPanel } from './TacticsPanel'
import { type NecroPopup, type ReachMoment, useNecroReminderSheet } from './useNecroReminderSheet'

/** The page of a running battle. It tracks each fighter of our crew, but only the number of the opponent's. */
export function RunningBattle({ gangId }: { gangId: string }) {
  // reach makes press handlers out of a moment and a change to the battle; sheet is the controller
  // whose popup MomentSheet shows.
  const { sheet, reach } = useNecroReminderSheet()
  const after = useSheetController<'after'>()
  // Press handlers of the buttons that open the sheet for ending the battle. Created only once, so that they cause no
  // re-renders.
  const [wayToEnd] = useState(() => after.way('after'))
  const page = useRef<ScrollView>(null)

  // Fetch changes that other devices make to the gang before the battle's results are added to it.
  usePageEffect(() => gangs.watch(gangId), [gangId])

  // The change passed to reach returns the battle as it is, so opening the page in this way edits
  // nothing. The step is read from the store inside the effect and not through a hook: the page
  // doesn't subscribe to it, and later steps don't run the effect again.
  usePageEffect(() => {
    // Show the reminders for the setup when the page opens.
    if (gangs.view().battle?.step === 'setup') reach('setup', (now) => now).onPress()
  }, [reach])

  return (
    <Screen scrollViewRef={page} overlays={<Overlays sheet={sheet} after={after} />}>
      <Parts page={page} reach={reach} wayToEnd={wayToEnd} />
    </Screen>
  )
}

/**
 * The battle and its gang; `battle` is null once it is over. A tap re-renders only the components that call this, not
 * the page around them.
 */
const useBattle = () =>
  useNecromunda(({ battle, items }) => ({ battle, gang: items.find(({ id }) => id === battle?.gangId) }))

interface OverlaysProps {
  sheet: SheetController<NecroPopup>
  after: SheetController<'after'>
}

function Overlays({ sheet, after }: OverlaysProps) {
  const { battle, gang } = useBattle()
  // Either can be missing alone: the battle once it is over, the gang if no item in the store has
  // the battle's gangId. The announcer and both sheets then unmount.
  if (!battle || !gang) return null
  const fighters = fightersById(gang.fighters)
  return (
    <>
      <BattleStepAnnouncer parts={battleStepAnnouncement(battle, fighters)} />
      <SheetHost of={sheet}>
        {(popup, isOpen) => (
          <MomentSheet battle={battle} popup={popup} visible={isOpen} onClose={sheet.close} />
        )}
      </SheetHost>
      <SheetHost of={after}>
        {(_, isOpen) => (
          <AfterSheet visible={isOpen} battle={battle} fighters={fighters} onClose={after.close} />
        )}
      </SheetHost>
    </>
  )
}

interface MomentSheetProps {
  battle: NecroBattle
  popup: NecroPopup
  visible: boolean
  onClose: () => void
}

/**
 * The popup holds the reminders it was opened with, so they are filtered again on each render
 * against the present battle. A tactic marked as played from within the sheet thus drops out of
 * the rows while the sheet is still open.
 */
const MomentSheet = memo(function MomentSheet({ battle, popup, visible, onClose }: MomentSheetProps) {
  useThemeRepaint()
  return (
    <RemindersSheet
      visible={visible}
      title={tr(MOMENT_TITLES[popup.moment])}
      rows={reminderRows(stillDue(popup.reminders, battle))}
      empty={noRemindersText()}
      onClose={onClose}
    />
  )
}, sheetStaysClosed)

interface PartsProps {
  page: RefObject<ScrollView | null>
  reach: ReachMoment
  /**
   * Goes to three places: the question in the header, the buttons for manual tracking in the
   * summary and the End step.
   */
  wayToEnd: PressHandlers
}

function Parts({ page, reach, wayToEnd }: PartsProps) {
  const { battle, gang } = useBattle()
  // Both are undefined when there is no battle. They are read before the early return because the
  // effect below depends on them, and React needs the same hooks to run on each render.
  const { step, activeId } = battle ?? {}
  // biome-ignore lint/correctness/useExhaustiveDependencies: scroll for each new step or activation
  usePageEffect(() => page.current?.scrollTo({ y: 0, animated: true }), [step, activeId])
  if (!battle || !gang) return null

  // Manual tracking swaps one part for another: without it StepPanel leads through the round, with
  // it RememberPanel gets a function that looks up the reminders of a given moment.
  const isManual = isManualTracking(battle)
  // StepPanel compares this map by identity, so it renders again whenever fightersById hands back
  // a different object.
  const fighters = fightersById(gang.fighters)
  const { round, opponent, tactics } = battle
  return (
    <>
      <Head round={round} gangName={gang.name} opponent={opponent} isManual={isManual} wayToEnd={wayToEnd} />
      <SummaryPanel battle={battle} fighters={fighters} wayToEnd={wayToEnd} />
      {!isManual && <StepPanel battle={battle} fighters={fighters} reach={reach} wayToEnd={wayToEnd} />}
      <TacticsPanel tactics={tactics} />
      {isManual && (
        <RememberPanel
          titles={MOMENT_TITLES}
          first="activation"
          rowsAt={(moment) => reminderRows(remindersAt(moment, battle, fighters))}
          empty={noRemindersText()}
        />
      )}
      <Crew battle={battle} fighters={fighters} reach={reach} />
      <Reinforcements battle={battle} gang={gang} />
      <Foot size={startingCrew(battle).size} />
    </>
  )
}

interface HeadProps extends Pick<NecroBattle, 'round' | 'opponent'> {
  gangName: string
  isManual: boolean
  wayToEnd: PressHandlers
}

/**
 * Gets single values instead of the whole battle, so that memo can compare them. A tap that
 * changes only the crew leaves the round, the names and isManual equal, and the header isn't
 * rendered again. This works only as long as wayToEnd stays the same object.
 */
const Head = memo(function Head({ round, gangName, opponent, isManual, wayToEnd }: HeadProps) {
  useThemeRepaint()
  return (
    <ScreenHeader
      showBack={false}
      title={tr('Round {n}', { n: round })}
      overline={isManual ? tr('Manual Tracking') : tr('{gang} vs {opponent}', { gang: gangName, opponent })}
      right={<Abandon onPress={() => askToAbandon(wayToEnd)} />}
    />
  )
})

/** `size` is the number of fighters that began the battle. */
const Foot = memo(function Foot({ size }: { size: number }) {
  useThemeRepaint()
  return (
    <Text variant="caption" tone="muted" style={styles.foot}>
      {tr(
        'A model at 0 Wounds is Injured: its skills do nothing. A Bottle check is only taken in a round where one of the crew went Out of Action; a gang can choose to bottle out once {n} of its crew are.',
        { n: voluntaryBottleAt(size) },
      )}
    </Text>
  )
})

/** Leaves out tactics that have been played since the reminders were shown. */
function stillDue(reminders: readonly NecroReminder[], { tactics = [] }: NecroBattle) {
  // A tactic counts as played once it has a round number. If Trap was played in round 2 and Ambush
  // not at all, this gives just Trap. A skill that is also called Trap keeps its reminder, because
  // only reminders of the kind 'tactic' are checked against the names.
  const played = tactics.filter((tactic) => tactic.played !== undefined).map(({ name }) => name)
  return reminders.filter(({ kind, name }) => kind !== 'tactic' || !played.includes(name))
}

/**
 * End Battle uses the same handler as the other buttons for ending, so it leads to the sheet and
 * stores nothing by itself. Abandon sets the battle to null, which makes Parts and Overlays render
 * nothing.
 */
const askToAbandon = (wayToEnd: PressHandlers) =>
  confirm({
    eyebrow: tr('NECROMUNDA'),
    title: tr('Abandon this battle?'),
    message: tr('If you end it, it’s saved to the gang as it stands. If you abandon it, nothing is saved.'),
    buttons: [
      { text: tr('Keep Playing'), style: 'cancel' },
      { text: tr('End Battle'), onPress: wayToEnd.onPress },
      { text: tr('Abandon'), style: 'destructive', onPress: () => gangs.setBattle(null) },
    ],
  })

const styles = themedSheet(() => ({ foot: { textAlign: 'center' } }))
