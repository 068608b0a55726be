import { useEffect, useRef, useState } from 'react'
import type { ScrollView } from 'react-native'
import { Abandon } from '@/battle/Abandon'
import { RememberPanel } from '@/battle/RememberPanel'
import { RemindersSheet } from '@/battle/ReminderList'
import { SpokenPlace } from '@/battle/SpokenPlace'
import { tr } from '@/i18n/tr'
import { isManualTracking } from '@/prefs/trackingMode'
import { themedSheet } from '@/theme/tokens'
import { confirm } from '@/ui/confirm'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { SheetHost } from '@/ui/SheetOf'
import { Text } from '@/ui/Text'
import { fightersById } from '../../battle/crew'
import { MOMENT_TITLES } from '../../battle/moments'
import { type NecroReminder, remindersAt } from '../../battle/reminders'
import { voluntaryBottleAt } from '../../data/statuses'
import { gangs } from '../../lists/gangs'
import type { NecroBattle, NecroGang } from '../../lists/records'
import { AfterSheet } from './AfterSheet'
import { Crew } from './Crew'
import { nothingNow, reminderRows } from './reminderRows'
import { StepPanel } from './StepPanel'
import { SummaryPanel } from './SummaryPanel'
import { spokenPlace } from './spokenPlace'
import { TacticsPanel } from './TacticsPanel'
import { useMoments } from './useMoments'

interface RunningBattleProps {
  battle: NecroBattle
  gang: NecroGang
}

/** A battle on this phone: round by round, our crew one by one, the opponent's as a number. */
export function RunningBattle({ battle, gang }: RunningBattleProps) {
  const { sheet, reach } = useMoments()
  const [ending, setEnding] = useState(false)
  const isManual = isManualTracking(battle)
  const fighters = fightersById(gang.fighters)
  const { round, step, activeId, opponent, crew, tactics } = battle

  // What another device has done to the gang is there before the battle is settled.
  useEffect(() => gangs.watch(gang.id), [gang.id])

  const page = useRef<ScrollView>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is next to do stands at the top
  useEffect(() => page.current?.scrollTo({ y: 0, animated: true }), [step, activeId])

  useEffect(() => {
    // What is to be done before the battle comes up as it begins.
    if (gangs.view().battle?.step === 'setup') reach('setup', (now) => now).onPress()
  }, [reach])

  return (
    <Screen
      scrollViewRef={page}
      overlays={
        <>
          <SpokenPlace parts={spokenPlace(battle, fighters)} />
          <SheetHost of={sheet}>
            {({ moment, reminders }, isOpen) => (
              <RemindersSheet
                visible={isOpen}
                title={tr(MOMENT_TITLES[moment])}
                rows={reminderRows(stillDue(reminders, battle))}
                empty={nothingNow()}
                onClose={sheet.close}
              />
            )}
          </SheetHost>
          <AfterSheet visible={ending} battle={battle} fighters={fighters} onClose={() => setEnding(false)} />
        </>
      }
    >
      <ScreenHeader
        showBack={false}
        title={tr('Round {n}', { n: round })}
        overline={
          isManual ? tr('Manual Tracking') : tr('{gang} vs {opponent}', { gang: gang.name, opponent })
        }
        right={<Abandon onPress={askToAbandon} />}
      />
      <SummaryPanel battle={battle} fighters={fighters} onEnd={() => setEnding(true)} />
      {!isManual && (
        <StepPanel battle={battle} fighters={fighters} reach={reach} onEnd={() => setEnding(true)} />
      )}
      <TacticsPanel tactics={tactics} />
      {isManual && (
        <RememberPanel
          titles={MOMENT_TITLES}
          first="activation"
          rowsAt={(moment) => reminderRows(remindersAt(moment, battle, fighters))}
          empty={nothingNow()}
        />
      )}
      <Crew battle={battle} fighters={fighters} reach={reach} />
      <Text variant="caption" tone="muted" style={styles.foot}>
        {tr(
          'A model at 0 Wounds is Injured: its skills do nothing. A Bottle check is only taken in a round where one of the crew went Out of Action; a gang can choose to bottle out once {n} of its crew are.',
          { n: voluntaryBottleAt(crew.length) },
        )}
      </Text>
    </Screen>
  )
}

/** What has come up, without the tactics that were played since. */
function stillDue(reminders: readonly NecroReminder[], { tactics = [] }: NecroBattle) {
  const played = tactics.filter((tactic) => tactic.played !== undefined).map(({ name }) => name)
  return reminders.filter(({ kind, name }) => kind !== 'tactic' || !played.includes(name))
}

const askToAbandon = () =>
  confirm({
    eyebrow: tr('NECROMUNDA'),
    title: tr('Abandon this battle?'),
    message: tr('Nothing is written into the gang.'),
    buttons: [
      { text: tr('Keep Playing'), style: 'cancel' },
      { text: tr('Abandon'), style: 'destructive', onPress: () => gangs.setBattle(null) },
    ],
  })

const styles = themedSheet(() => ({ foot: { textAlign: 'center' } }))
