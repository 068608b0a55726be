/*
 * Puts together the page of a running battle: scores, the present step or manual tracking, the
 * rule panels, the operatives and the sheets above them. RunningBattle creates the sheet
 * controllers and the scroll ref but doesn't read the battle through a hook. Parts and Overlays
 * each subscribe to it through useBattle, so an edit re-renders them and not the page. Parts opens
 * sheets through the handlers and controllers it is given, and Overlays draws whatever those
 * controllers hold.
 */
import { memo, type RefObject, useRef } from 'react'
import { type ScrollView, View } from 'react-native'
import { withFields } from '@/basics/fields'
import { Abandon } from '@/battle/Abandon'
import { BattleStepAnnouncer } from '@/battle/BattleStepAnnouncer'
import { RememberPanel } from '@/battle/RememberPanel'
import { tr } from '@/i18n/tr'
import { isManualTracking } from '@/prefs/trackingMode'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { confirm } from '@/ui/confirm'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { type SheetController, SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { MOMENT_TITLES, remindersNow } from '../../battle/moments'
import type { KTTeamRules } from '../../data/records'
import { ktTeamRules, selectionRules } from '../../data/rules'
import type { KTBattle } from '../../lists/records'
import { rosters, useKillTeam } from '../../lists/rosters'
import { ArchetypePills, MissionPanel } from '../GameParts'
import { battleStepAnnouncement } from './battleStepAnnouncement'
import { EndSheet } from './EndSheet'
import { EnemyPanel } from './EnemyPanel'
import { KTReminderSheet } from './KTReminderSheet'
import { ManualTrackingPanel } from './ManualTrackingPanel'
import { OperativeSheet } from './OperativeSheet'
import { Operatives } from './Operatives'
import { changeChoices, PreBattlePicks } from './PreBattlePicks'
import { CountersPanel, PicksPanel, PloysPanel } from './RulePanels'
import { noRemindersText, reminderRows } from './reminderRows'
import { ScorePanel, VictoryPointsPanel } from './ScorePanels'
import { StepPanel } from './StepPanel'
import { type KTReminderPopup, type ReachMoment, useKTReminderSheet } from './useKTReminderSheet'

/** A battle on this phone: four turning points, our operatives one by one, the opponent's as a number. */
export function RunningBattle({ rosterName }: { rosterName: string }) {
  // The controllers live here because two siblings share them: Parts opens the sheets and Overlays
  // shows them.
  const { sheet, reach } = useKTReminderSheet()
  const datacard = useSheetController<string>()
  const end = useSheetController<'end'>()
  const page = useRef<ScrollView>(null)

  // Reads the store directly rather than through useBattle, as a subscription here would re-render
  // the whole page with each edit. The reminders open without changing the battle, since the
  // function given to reach returns it as it is.
  usePageEffect(() => {
    // If the battle is still being set up, show the reminders for the setup as soon as the page opens.
    if (rosters.view().battle?.step === 'setup') reach('setup', (now) => now).onPress()
  }, [reach])

  return (
    <Screen scrollViewRef={page} overlays={<Overlays sheet={sheet} datacard={datacard} end={end} />}>
      <Parts
        page={page}
        rosterName={rosterName}
        reach={reach}
        datacard={datacard}
        wayToEnd={end.way('end')}
      />
    </Screen>
  )
}

/**
 * The battle, or null once it is over. A tap re-renders only the components that call this, not the page around them.
 */
const useBattle = () => useKillTeam(({ battle }) => battle)

/**
 * The type argument is what a sheet is opened with: a popup for the reminders, an operative's uid
 * for the datacard, and a fixed word for the end sheet, which needs no data.
 */
interface OverlaysProps {
  sheet: SheetController<KTReminderPopup>
  datacard: SheetController<string>
  end: SheetController<'end'>
}

function Overlays({ sheet, datacard, end }: OverlaysProps) {
  const battle = useBattle()
  // Once the battle is over the sheets and the announcer go with it, so they can count on a battle
  // being there.
  if (!battle) return null
  return (
    <>
      <BattleStepAnnouncer parts={battleStepAnnouncement(battle)} />
      <SheetHost of={sheet}>
        {(popup, isOpen) => (
          <KTReminderSheet battle={battle} popup={popup} visible={isOpen} onClose={sheet.close} />
        )}
      </SheetHost>
      <SheetHost of={datacard}>
        {(uid, isOpen) => (
          <OperativeSheet battle={battle} uid={uid} visible={isOpen} onClose={datacard.close} />
        )}
      </SheetHost>
      <SheetHost of={end}>
        {(_, isOpen) => <EndSheet visible={isOpen} battle={battle} onClose={end.close} />}
      </SheetHost>
    </>
  )
}

/**
 * The handlers and controllers come from RunningBattle, which an edit doesn't re-render. They stay
 * the same objects from tap to tap, which lets memoised parts such as Head skip the render.
 */
interface PartsProps {
  page: RefObject<ScrollView | null>
  rosterName: string
  reach: ReachMoment
  datacard: SheetController<string>
  wayToEnd: PressHandlers
}

function Parts({ page, rosterName, reach, datacard, wayToEnd }: PartsProps) {
  const battle = useBattle()
  // The effect below needs the step and the active operative, and hooks must run even without a
  // battle, so a missing one is read as an empty object.
  const { step, activeUid } = battle ?? {}
  const scores = useRef<View>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: scroll for each new step or activation
  usePageEffect(() => {
    // In the firefight phase, scroll past the scores to leave room for the operatives.
    const above = step === 'firefight' && scores.current
    // In the firefight phase this is the height of the scores block plus a gap: a block 200 high
    // gives 200 plus Spacing.three. In other steps, or while the block isn't mounted, it is 0, the
    // top of the page.
    const y = above ? above.getBoundingClientRect().height + Spacing.three : 0
    page.current?.scrollTo({ y, animated: true })
  }, [step, activeUid])
  // Must come after the hooks above, or their number would change when the battle ends.
  if (!battle) return null

  const { tracking, tp, us, ploys, choices, pools, opponent } = battle
  // Looked up on each render from the team's id; the result may be undefined, so the parts below
  // read it with a question mark or accept it missing.
  const rules = ktTeamRules(battle.teamId)
  const isManual = isManualTracking(battle)
  // Panels get single fields where they can, so their memo holds while other fields change.
  // PicksPanel is left out in the gambits step, where GambitPicks serves to show the same picks
  // inside the step. Manual tracking swaps the step panel for its own and adds the folded list of
  // reminders for all moments, as no step brings them up.
  return (
    <>
      <View ref={scores} style={styles.scores}>
        <Head tp={tp} rosterName={rosterName} opponent={opponent} isManual={isManual} wayToEnd={wayToEnd} />
        <ScorePanel battle={battle} />
      </View>
      {isManual ? (
        <ManualTrackingPanel battle={battle} wayToEnd={wayToEnd} />
      ) : (
        <StepPanel battle={battle} reach={reach} wayToEnd={wayToEnd} datacard={datacard} />
      )}
      {/* Show the picks for team rules during the battle, too: equipment such as Sorcerous Scrolls can change them. */}
      {battle.step !== 'setup' && selectionRules(rules).length > 0 && (
        <Panel collapsible defaultCollapsed title={tr('Team Rules')}>
          <PreBattlePicks rules={rules} choices={choices} onChange={changeChoices} />
        </Panel>
      )}
      {battle.step !== 'gambits' && <PicksPanel rules={rules} tp={tp} ploys={ploys} choices={choices} />}
      <CountersPanel counted={rules?.pools} pools={pools} />
      <PloysPanel rules={rules} tracking={tracking} cp={us.cp} />
      {isManual && (
        <RememberPanel
          folded
          titles={MOMENT_TITLES}
          first="gambits"
          rowsAt={(moment) => reminderRows(remindersNow(battle, moment), battle)}
          empty={noRemindersText()}
        />
      )}
      <EnemyPanel
        enemyDown={battle.enemyDown}
        enemyStart={battle.enemyStart}
        enemyOthers={battle.enemyOthers}
        opponentTeamId={battle.opponentTeamId}
      />
      <Operatives battle={battle} marks={rules?.marks} reach={reach} datacard={datacard} />
      <VictoryPointsPanel battle={battle} />
      <MissionNow
        rules={rules}
        critOp={battle.critOp}
        killzone={battle.killzone}
        tacArchetype={battle.tacArchetype}
      />
      <Foot />
    </>
  )
}

/**
 * Only the two fields of the battle that the header prints, so that wounds or points don't
 * re-render it.
 */
interface HeadProps extends Pick<KTBattle, 'tp' | 'opponent'> {
  rosterName: string
  isManual: boolean
  wayToEnd: PressHandlers
}

const Head = memo(function Head({ tp, rosterName, opponent, isManual, wayToEnd }: HeadProps) {
  useThemeRepaint()
  return (
    <ScreenHeader
      showBack={false}
      title={tr('Turning Point {n}', { n: tp })}
      overline={
        isManual ? tr('Manual Tracking') : tr('{roster} vs {opponent}', { roster: rosterName, opponent })
      }
      right={<Abandon onPress={() => askToAbandon(wayToEnd)} />}
    />
  )
})

/**
 * The archetype is taken out of the other fields in MissionNow, because MissionPanel gets only the
 * crit op and the killzone while ArchetypePills shows the tac op.
 */
interface MissionNowProps extends Pick<KTBattle, 'critOp' | 'killzone' | 'tacArchetype'> {
  rules: KTTeamRules | undefined
}

/** Lets the player correct the mission, if it was picked wrongly before the battle or not at all. */
const MissionNow = memo(function MissionNow({ rules, tacArchetype, ...mission }: MissionNowProps) {
  useThemeRepaint()
  // Merges only the fields that were changed into the battle at the time of the edit, so
  // correcting the killzone leaves the crit op and all scores alone.
  const change = (next: Partial<KTBattle>) => rosters.editBattle((now) => withFields(now, next))
  return (
    <MissionPanel collapsible defaultCollapsed mission={mission} onChange={change}>
      <ArchetypePills rules={rules} chosen={tacArchetype} onChoose={(id) => change({ tacArchetype: id })} />
    </MissionPanel>
  )
})

/**
 * Without props, memo keeps this text from being drawn again along with Parts; only its own hook
 * can cause that.
 */
const Foot = memo(function Foot() {
  useThemeRepaint()
  return (
    <Text variant="caption" tone="muted" style={styles.foot}>
      {tr(
        'Injured is below half its starting wounds: 2" less Move and 1 worse Hit. Each turning point the player with initiative gains 1CP and the other 2CP (1 each in the first).',
      )}
    </Text>
  )
})

/**
 * "End Battle" doesn't end anything by itself: it opens the end sheet through the same handler as
 * the other ways to it. "Abandon" sets the battle to null at once, after which useBattle gives
 * null and both Parts and Overlays draw nothing.
 */
const askToAbandon = (wayToEnd: PressHandlers) =>
  confirm({
    eyebrow: tr('KILL TEAM'),
    title: tr('Abandon this battle?'),
    message: tr(
      'If you end it, it’s saved to the roster with the score so far. If you abandon it, nothing is saved.',
    ),
    buttons: [
      { text: tr('Keep Playing'), style: 'cancel' },
      { text: tr('End Battle'), onPress: wayToEnd.onPress },
      { text: tr('Abandon'), style: 'destructive', onPress: () => rosters.setBattle(null) },
    ],
  })

const styles = themedSheet(() => ({ scores: { gap: Spacing.three }, foot: { textAlign: 'center' } }))
