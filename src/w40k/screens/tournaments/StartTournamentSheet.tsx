import { useRouter } from 'expo-router'
import { type ReactNode, useState } from 'react'
import { View } from 'react-native'
import { DEFAULT_POINTS_LIMIT } from '@/basics/pointsLimit'
import { DateStepper } from '@/battle/DateStepper'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { Factions, listAccentOf } from '@/theme/factionThemes'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { BottomSheet } from '@/ui/BottomSheet'
import { Chip } from '@/ui/Chip'
import { DialogButtons } from '@/ui/DialogButtons'
import { GameSizePicker } from '@/ui/GameSizePicker'
import { Overlay } from '@/ui/Overlay'
import { PickerRow } from '@/ui/PickerSheet'
import { SheetHeader } from '@/ui/SheetHeader'
import { SheetScrollView } from '@/ui/SwipeSheet'
import { type SheetController, SheetHost } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import type { NewTournamentRun } from '@/w40k/battle/log/runStore'
import type { GameType, SecondaryMode } from '@/w40k/battle/records'
import { todayISO } from '@/w40k/battle/store/battleRecord'
import { TOURNAMENT_NAME_MAX, TOURNAMENT_ROUNDS_MAX } from '@/w40k/battle/store/readers'
import { PRESENT_EDITION } from '@/w40k/data/editionIds'
import { rosterEdition } from '@/w40k/data/registry'
import { isKotc, KOTC_TYPE } from '@/w40k/lists/formats/kotc'
import { isPatrol, PATROL } from '@/w40k/lists/formats/patrolLists'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { pointsLimitsFor } from '@/w40k/lists/rules/sizes'
import { kotcFormat } from '../shared/gameFormats'

interface StartTournamentSheetProps {
  of: SheetController<'new'>
  /**
   * Starts the tournament and returns whether it worked. Until the account is known, it fails and the sheet stays open.
   */
  onStart: (run: NewTournamentRun) => boolean
}

/** The game size that the player has chosen instead of the list's. */
interface Size {
  pointsLimit: number
  gameType?: GameType
}

/** Keeps its choices, except for the name, as long as the page stays open. */
export function StartTournamentSheet({ of: sheet, onStart }: StartTournamentSheetProps) {
  const router = useRouter()
  const { accent } = useFactionTheme().faction
  const [name, setName] = useState('')
  const [date, setDate] = useState(todayISO)
  const [picked, setPicked] = useState<string>()
  const [chosenSize, setSize] = useState<Size>()
  const [rounds, setRounds] = useState(3)
  const [mode, setMode] = useState<SecondaryMode>('tactical')
  const rosters = useRosters((state) => state.rosters)
  const lists = rosters.filter((list) => rosterEdition(list) === PRESENT_EDITION && list.units.length > 0)
  const list = lists.find(({ id }) => id === picked) ?? lists[0]
  const size: Size = chosenSize ?? {
    pointsLimit: list?.pointsLimit ?? DEFAULT_POINTS_LIMIT,
    gameType: isKotc(list) ? KOTC_TYPE : undefined,
  }
  const close = () => {
    setName('')
    sheet.close()
  }
  const start = () => {
    if (!list) return
    const army = { armyId: list.id, armyName: list.name, factionId: list.factionId }
    if (onStart({ name: name.trim(), date, ...army, ...size, mode, rounds })) setName('')
  }
  return (
    <SheetHost of={sheet}>
      {(_, isOpen) => (
        <Overlay visible={isOpen} onRequestClose={close}>
          <BottomSheet onClose={close} testID="start-tournament">
            <SheetHeader
              eyebrow={tr('MY TOURNAMENTS')}
              title={tr('Start a Tournament')}
              caption={tr(
                'Your own record of a tournament you play in. To run one, create an event instead.',
              )}
            />
            <SheetScrollView contentContainerStyle={styles.body}>
              <Part label={tr('NAME')}>
                <TextField
                  accessibilityLabel={tr('Tournament name')}
                  placeholder={tr('Tournament name, e.g. Spring GT')}
                  maxLength={TOURNAMENT_NAME_MAX}
                  value={name}
                  onChangeText={setName}
                />
              </Part>
              <Part label={tr('DATE')}>
                <DateStepper date={date} onChange={setDate} />
              </Part>
              <Part label={tr('ARMY')}>
                {lists.map((each) => (
                  <ArmyRow
                    key={each.id}
                    list={each}
                    chosen={each === list}
                    onPress={() => {
                      setPicked(each.id)
                      setSize(undefined)
                    }}
                  />
                ))}
                {!lists.length && (
                  <>
                    <Text tone="muted">{tr('Make a list first.')}</Text>
                    <AccentButton
                      fullWidth
                      variant="outline"
                      title={tr('New List')}
                      onPress={() => {
                        close()
                        router.push('/roster/new')
                      }}
                    />
                  </>
                )}
              </Part>
              <Part label={tr('GAME SIZE')}>
                <GameSizePicker
                  dense
                  sizes={pointsLimitsFor(PRESENT_EDITION)}
                  formats={[kotcFormat()]}
                  accent={accent}
                  value={size.pointsLimit}
                  gameType={size.gameType}
                  onGameType={(gameType) => setSize((before) => ({ ...size, ...before, gameType }))}
                  onChange={(pointsLimit) => setSize((before) => ({ ...size, ...before, pointsLimit }))}
                />
              </Part>
              <Part label={tr('ROUNDS')}>
                <View accessibilityRole="radiogroup" style={styles.chips}>
                  {Array.from({ length: TOURNAMENT_ROUNDS_MAX }, (_, at) => at + 1).map((n) => (
                    <Chip
                      key={n}
                      small
                      role="radio"
                      label={String(n)}
                      accessibilityLabel={trn(n, '{n} round', '{n} rounds')}
                      on={n === rounds}
                      onPress={() => setRounds(n)}
                    />
                  ))}
                </View>
              </Part>
              <Part label={tr('SECONDARIES')}>
                <View accessibilityRole="radiogroup" style={styles.chips}>
                  <Chip
                    small
                    role="radio"
                    label={tr('TACTICAL')}
                    on={mode === 'tactical'}
                    onPress={() => setMode('tactical')}
                  />
                  <Chip
                    small
                    role="radio"
                    label={tr('FIXED')}
                    on={mode === 'fixed'}
                    onPress={() => setMode('fixed')}
                  />
                </View>
              </Part>
            </SheetScrollView>
            <DialogButtons
              title={tr('Start')}
              disabled={!name.trim() || !list}
              onPress={start}
              onCancel={close}
            />
          </BottomSheet>
        </Overlay>
      )}
    </SheetHost>
  )
}

const Part = ({ label, children }: { label: string; children: ReactNode }) => (
  <View style={styles.part}>
    <Text variant="label" tone="muted">
      {label}
    </Text>
    {children}
  </View>
)

interface ArmyRowProps {
  list: Roster
  chosen: boolean
  onPress: () => void
}

const ArmyRow = ({ list, chosen, onPress }: ArmyRowProps) => (
  <PickerRow
    label={tg(list.name)}
    sub={[
      tg(Factions[list.factionId]?.name ?? list.factionId),
      isPatrol(list) ? tr(PATROL.name) : tr('{points} pts', { points: rosterPoints(list) }),
    ].join(' · ')}
    colour={listAccentOf(list) ?? Palette.textMuted}
    chosen={chosen}
    onPress={onPress}
  />
)

const styles = themedSheet(() => ({
  body: { gap: Spacing.three },
  part: { gap: Spacing.two },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
