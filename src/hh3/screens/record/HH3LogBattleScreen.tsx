import { useRef } from 'react'
import { View } from 'react-native'
import { DraftNotice } from '@/account/DraftNotice'
import { type FormUpdater, useGameDraft } from '@/account/useDraft'
import { resultFromScores } from '@/basics/gameResult'
import { DatePlayed } from '@/battle/DatePlayed'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { CreateFirstItem, useCreateFirstItem } from '@/lists/CreateFirstItem'
import { hh3Theme } from '@/theme/factionThemes'
import { getHH3Banner } from '@/theme/hh3Banners'
import { ThemeScope, useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { todayIso } from '@/ui/dates'
import { FactionBanner } from '@/ui/FactionBanner'
import { FieldButton } from '@/ui/FieldButton'
import { GameSizePicker } from '@/ui/GameSizePicker'
import { Panel } from '@/ui/Panel'
import { PickerRow, PickerSheet } from '@/ui/PickerSheet'
import { rowStyles } from '@/ui/rowStyles'
import { Screen } from '@/ui/Screen'
import { useGoBack } from '@/ui/ScreenHeader'
import { Segments } from '@/ui/Segments'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { type HH3LogForm, loggedGameRecord } from '../../battle/log/records'
import { OUTCOME_WORDS } from '../../battle/log/summaryPicture'
import { battleLog } from '../../battle/log/useHH3Log'
import { useHH3Data } from '../../data/pack'
import type { HH3Allegiance, HH3Data } from '../../data/records'
import { HH3_POINTS_LIMITS, USUAL_POINTS_LIMIT } from '../../lists/force'
import { LEGIONS_SHARED_LIST } from '../../lists/pack'
import type { HH3Roster } from '../../lists/records'
import { useHH3Rosters } from '../../lists/useHH3Rosters'
import { PickRow } from '../PickRow'
import { useHH3Theme } from '../useHH3Theme'
import { sideOf } from '../words'
import { legionName, useIsReadingGameData } from './names'

/** What is typed and chosen so far. */
interface Form
  extends Pick<HH3LogForm, 'date' | 'pointsLimit' | 'opponentName' | 'theirLegion' | 'firstTurn'> {
  forceId?: string
  theirAllegiance: HH3Allegiance
  missionId?: string
  /** Kept as typed, since an empty field doesn't mean 0. */
  myVp: string
  theirVp: string
}

type Change = FormUpdater<Form>

/** Form values that follow from the player's force: its points limit, and the other allegiance for the opponent. */
const fieldsOfForce = (force: HH3Roster | undefined) =>
  ({
    forceId: force?.id,
    pointsLimit: force?.pointsLimit ?? USUAL_POINTS_LIMIT,
    theirAllegiance: force?.allegiance === 'traitor' ? 'loyalist' : 'traitor',
  }) as const

/** Records a game that was played without the app. */
export function HH3LogBattleScreen() {
  // The form opens with the active force, which isn't known at once after a reload.
  const ready = useHH3Rosters((state) => state.ready)
  const namesComing = useIsReadingGameData()
  return ready && !namesComing ? <LogForm /> : <Screen />
}

function LogForm() {
  const { rosters, active } = useHH3Rosters(({ rosters, active }) => ({ rosters, active }))
  const { data } = useHH3Data()
  const draft = useGameDraft<Form>('hh3 game', {
    date: todayIso(),
    opponentName: '',
    myVp: '',
    theirVp: '',
    ...fieldsOfForce(active),
  })
  const { form, change } = draft
  const force = rosters.find(({ id }) => id === form.forceId)
  const legion = force?.legion ?? LEGIONS_SHARED_LIST
  return (
    <ThemeScope theme={useHH3Theme(force?.legion)}>
      <Screen>
        <FactionBanner
          compact
          overline={tr('Horus Heresy')}
          title={tr('Log Battle')}
          image={getHH3Banner(legion)}
        />
        <DraftNotice of={draft} />
        <Panel title={tr('Date')}>
          <DatePlayed date={form.date} onChange={(date) => change({ date })} />
        </Panel>
        <ForcePanel data={data} force={force} rosters={rosters} change={change} />
        <OpponentPanel data={data} form={form} change={change} />
        <GamePanel data={data} form={form} change={change} />
        <PointsPanel form={form} change={change} />
        <FirstTurnPanel form={form} change={change} />
        <SaveButton data={data} form={form} force={force} onSaved={draft.forget} />
      </Screen>
    </ThemeScope>
  )
}

interface ForcePanelProps {
  data: HH3Data | undefined
  force: HH3Roster | undefined
  rosters: readonly HH3Roster[]
  change: Change
}

function ForcePanel({ data, force, rosters, change }: ForcePanelProps) {
  useThemeRepaint()
  const { accent } = useFactionTheme().faction
  const sheet = useSheetController<'forces'>()
  const legionOf = ({ legion = LEGIONS_SHARED_LIST }: HH3Roster) => legionName(data, legion)
  const none = rosters.length ? undefined : tr('No forces saved yet')
  const pick = (roster: HH3Roster) => change(fieldsOfForce(roster))
  const make = useCreateFirstItem(rosters, pick)
  return (
    <Panel title={tr('Your Force')}>
      <FieldButton
        label={force ? tg(force.name) : tr('Select a force')}
        sub={force ? `${legionOf(force)} · ${sideOf(force.allegiance)}` : none}
        placeholder={!force}
        accentColor={force && accent}
        {...sheet.way('forces')}
      />
      <SheetHost of={sheet}>
        {(_, isOpen) => (
          <PickerSheet
            visible={isOpen}
            onClose={sheet.close}
            eyebrow={tr('LOG BATTLE · YOU')}
            title={tr('Your Force')}
          >
            {!rosters.length && (
              <CreateFirstItem
                text={tr('No forces yet. Forge a force first.')}
                title={tr('New Force')}
                onMake={() => {
                  sheet.close()
                  make('/hh3/force/new')
                }}
              />
            )}
            {rosters.map((roster) => (
              <PickerRow
                key={roster.id}
                label={tg(roster.name)}
                sub={`${legionOf(roster)} · ${tr('{points} pts', { points: roster.pointsLimit })}`}
                colour={hh3Theme(roster.legion).accent}
                chosen={roster === force}
                onPress={() => {
                  pick(roster)
                  sheet.close()
                }}
              />
            ))}
          </PickerSheet>
        )}
      </SheetHost>
    </Panel>
  )
}

interface FormPartProps {
  form: Form
  change: Change
}

interface DataPartProps extends FormPartProps {
  data: HH3Data | undefined
}

const LONGEST_NAME = 40

function OpponentPanel({ data, form, change }: DataPartProps) {
  useThemeRepaint()
  const sheet = useSheetController<'lists'>()
  const { opponentName, theirLegion, theirAllegiance } = form
  const pick = (legion?: string) => {
    change({ theirLegion: legion })
    sheet.close()
  }
  const hint = tr('Opponent name (optional)')
  return (
    <Panel title={tr('Opponent')}>
      <View style={rowStyles.column}>
        <TextField
          accessibilityLabel={hint}
          placeholder={hint}
          maxLength={LONGEST_NAME}
          value={opponentName}
          onChangeText={(name) => change({ opponentName: name })}
        />
        <FieldButton
          label={theirLegion ? legionName(data, theirLegion) : tr('Their army list (optional)')}
          placeholder={!theirLegion}
          accentColor={theirLegion && hh3Theme(theirLegion).accent}
          {...sheet.way('lists')}
        />
        <Segments
          options={(['loyalist', 'traitor'] as const).map((value) => ({ value, label: sideOf(value) }))}
          value={theirAllegiance}
          onChange={(allegiance) => change({ theirAllegiance: allegiance })}
        />
      </View>
      <SheetHost of={sheet}>
        {(_, isOpen) => (
          <PickerSheet
            visible={isOpen}
            onClose={sheet.close}
            eyebrow={tr('LOG BATTLE · OPPONENT')}
            title={tr('Their Army List')}
          >
            <PickerRow label={tr('Unknown / None')} onPress={() => pick()} />
            {data?.factions.map(({ id }) => (
              <PickerRow
                key={id}
                label={legionName(data, id)}
                colour={hh3Theme(id).accent}
                chosen={id === theirLegion}
                onPress={() => pick(id)}
              />
            ))}
          </PickerSheet>
        )}
      </SheetHost>
    </Panel>
  )
}

function GamePanel({ data, form, change }: DataPartProps) {
  useThemeRepaint()
  const { accent } = useFactionTheme().faction
  const { pointsLimit, missionId } = form
  return (
    <Panel title={tr('Game')}>
      <View style={rowStyles.column}>
        <GameSizePicker
          value={pointsLimit}
          onChange={(points) => change({ pointsLimit: points })}
          accent={accent}
          sizes={HH3_POINTS_LIMITS}
        />
        <Text variant="label" tone="muted">
          {tr('Mission')}
        </Text>
        {!data && (
          <Text variant="bodySm" tone="muted">
            {tr('Open the Horus Heresy home first so the data can load.')}
          </Text>
        )}
        {data?.battle?.missions?.map(({ id, name }) => (
          <PickRow
            key={id}
            single
            label={tg(name)}
            chosen={id === missionId}
            onPress={() => change({ missionId: id === missionId ? undefined : id })}
          />
        ))}
      </View>
    </Panel>
  )
}

/** Three digits at most, whatever is pasted. */
const digitsOf = (text: string) => text.replace(/\D/g, '').slice(0, 3)

function PointsPanel({ form, change }: FormPartProps) {
  useThemeRepaint()
  const { myVp, theirVp } = form
  const [mine, theirs] = [Number(myVp), Number(theirVp)]
  const outcome = OUTCOME_WORDS[resultFromScores(mine, theirs)]
  const field = (label: string, value: string, onType: (digits: string) => void) => (
    <View style={styles.points}>
      <Text variant="caption" tone="muted">
        {label}
      </Text>
      <TextField
        accessibilityLabel={label}
        keyboardType="number-pad"
        placeholder="0"
        value={value}
        onChangeText={(text) => onType(digitsOf(text))}
        style={styles.digits}
      />
    </View>
  )
  return (
    <Panel title={tr('Victory Points')}>
      <View style={rowStyles.column}>
        <View style={styles.line}>
          {field(tr('Your VP'), myVp, (digits) => change({ myVp: digits }))}
          <Text tone="muted" style={styles.dash}>
            -
          </Text>
          {field(tr('Their VP'), theirVp, (digits) => change({ theirVp: digits }))}
        </View>
        {(myVp || theirVp) !== '' && (
          <Text variant="subheading" tone={outcome.tone} style={styles.result}>
            {outcome.word()}
          </Text>
        )}
      </View>
    </Panel>
  )
}

function FirstTurnPanel({ form: { firstTurn }, change }: FormPartProps) {
  useThemeRepaint()
  return (
    <Panel title={tr('First Turn')}>
      <View style={rowStyles.column}>
        <Segments
          options={[
            { value: 'me', label: tr('You') },
            { value: 'them', label: tr('Opponent') },
          ]}
          value={firstTurn ?? ''}
          onChange={(value) =>
            change({ firstTurn: value === firstTurn ? undefined : (value as 'me' | 'them') })
          }
        />
        <Text variant="caption" tone="muted">
          {tr('Optional. Statistics show how you do going first and going second.')}
        </Text>
      </View>
    </Panel>
  )
}

interface SaveButtonProps {
  data: HH3Data | undefined
  form: Form
  force: HH3Roster | undefined
  onSaved: () => void
}

function SaveButton({ data, form, force, onSaved }: SaveButtonProps) {
  const goBack = useGoBack()
  const busy = useRef(false)
  const { forceId: _, missionId, myVp, theirVp, ...kept } = form
  const save = async () => {
    if (!force || !missionId || busy.current) return
    busy.current = true
    const game: HH3LogForm = {
      ...kept,
      missionId,
      myVp: Number(myVp),
      theirVp: Number(theirVp),
      myForceName: force.name,
      myLegion: force.legion,
      myAllegiance: force.allegiance,
    }
    try {
      await battleLog.record(loggedGameRecord(game, (id) => legionName(data, id), tr('Opponent')))
      onSaved()
      goBack()
    } catch {
      busy.current = false
      confirm({
        title: tr('Battle Not Recorded'),
        message: tr('This device could not save the record. Free some space and try again.'),
      })
    }
  }
  const ready = force !== undefined && missionId !== undefined
  const title = ready ? tr('Log Battle') : force ? tr('Choose a mission') : tr('Select a force')
  return <AccentButton fullWidth disabled={!ready} title={title} onPress={() => void save()} />
}

const styles = themedSheet(() => ({
  line: { flexDirection: 'row', alignItems: 'flex-end', gap: Spacing.two },
  points: { flex: 1, gap: Spacing.one },
  digits: { textAlign: 'center' },
  dash: { paddingBottom: Spacing.two + 2 },
  result: { textAlign: 'center' },
}))
