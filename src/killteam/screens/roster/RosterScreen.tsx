import { useLocalSearchParams } from 'expo-router'
import { memo, useDeferredValue, useEffect } from 'react'
import { View } from 'react-native'
import { tallyOf, tallyText } from '@/battle/tally'
import { tr } from '@/i18n/tr'
import { ItemActions } from '@/lists/ItemActions'
import { LIST_NAME_MAX } from '@/lists/listNames'
import { StoreTrouble } from '@/lists/StoreTrouble'
import { useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { dayOfTime, prettyDate } from '@/ui/dates'
import { HQFigure } from '@/ui/home/HQFigure'
import { NotFound } from '@/ui/NotFound'
import { Panel } from '@/ui/Panel'
import { SavedField } from '@/ui/SavedField'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { SheetHost, type SheetOf, useSheetOf } from '@/ui/SheetOf'
import { Text } from '@/ui/Text'
import { useOpenTab } from '@/ui/useOpenTab'
import type { KTTeam } from '../../data/records'
import { ktTeam } from '../../data/teams'
import { composition } from '../../lists/composition'
import type { KTGameRecord, KTRoster } from '../../lists/records'
import { EQUIPMENT_MAX } from '../../lists/roster'
import { rosters, useKillTeam, useRoster } from '../../lists/rosters'
import { rosterText } from '../../lists/shareCode'
import { AddSheet } from './AddSheet'
import { CompositionPanel } from './CompositionPanel'
import { EquipmentPanel } from './EquipmentPanel'
import { OperativeSheet } from './OperativeSheet'
import { OperativesPanel } from './OperativesPanel'
import { TeamRulesPanel } from './TeamRulesPanel'

const GAMES_SHOWN = 10

/** One roster, to be built, checked, shared and taken to battle. */
export function RosterScreen() {
  const { id } = useLocalSearchParams<{ id: string }>()
  const roster = useRoster(id)
  const loaded = useKillTeam((state) => state.loaded)
  const team = ktTeam(roster?.teamId)
  useEffect(() => rosters.watch(id), [id])
  if (!roster || !team) {
    return (
      <NotFound
        title={tr('Roster')}
        text={loaded ? tr('This roster is not on this device.') : tr('Loading…')}
      />
    )
  }
  return <Roster key={id} roster={roster} team={team} />
}

function Roster({ roster, team }: { roster: KTRoster; team: KTTeam }) {
  const datacards = useSheetOf<'all'>()
  const operative = useSheetOf<string>()
  const trouble = useKillTeam((state) => state.trouble)
  // What lies behind a sheet follows it.
  const later = useDeferredValue(roster)
  const shown = datacards.get().isOpen || operative.get().isOpen ? later : roster
  return (
    <Screen
      overlays={
        <>
          <SheetHost of={datacards}>
            {(_, isOpen) => (
              <AddSheet visible={isOpen} team={team} roster={roster} onClose={datacards.close} />
            )}
          </SheetHost>
          <SheetHost of={operative}>
            {(uid, isOpen) => (
              <OperativeSheet
                visible={isOpen}
                uid={uid}
                team={team}
                roster={roster}
                onClose={operative.close}
              />
            )}
          </SheetHost>
        </>
      }
    >
      <ScreenHeader title={roster.name} overline={team.name} />
      <StoreTrouble trouble={trouble} />
      <Parts roster={shown} team={team} datacards={datacards} operative={operative} />
    </Screen>
  )
}

interface PartsProps {
  roster: KTRoster
  team: KTTeam
  datacards: SheetOf<'all'>
  operative: SheetOf<string>
}

const Parts = memo(function Parts({ roster, team, datacards, operative }: PartsProps) {
  useThemeRepaint()
  const { id, name, ops, equipment, choices, games, notes } = roster
  return (
    <>
      <Head roster={roster} team={team} datacards={datacards} />
      <CompositionPanel team={team} ops={ops} />
      <TeamRulesPanel rosterId={id} teamId={team.id} choices={choices} />
      <OperativesPanel team={team} ops={ops} choices={choices} operative={operative} datacards={datacards} />
      <EquipmentPanel rosterId={id} team={team} equipment={equipment} />
      {games && <Games games={games} />}
      <Panel title={tr('Roster Notes')}>
        <SavedField
          multiline
          label={tr('Roster Notes')}
          placeholder={tr('Tactics, ploys to remember, who does what')}
          stored={notes}
          onSave={(text) =>
            rosters.edit(id, ({ notes: _, ...now }) => (text ? { ...now, notes: text } : now))
          }
        />
      </Panel>
      <ItemActions
        name={name}
        eyebrow={tr('KILL TEAM')}
        shareLabel={tr('Share Roster')}
        text={() => rosterText(roster)}
        deleteLabel={tr('Delete Roster')}
        losses={{
          here: tr('The roster, its operatives and its games are deleted from this device.'),
          everywhere: tr(
            'The roster, its operatives and its games are deleted from this device and from your account.',
          ),
        }}
        onDelete={() => rosters.remove(id)}
      />
    </>
  )
})

function Head({ roster, team, datacards }: { roster: KTRoster; team: KTTeam; datacards: SheetOf<'all'> }) {
  const openTab = useOpenTab()
  const { id, name, ops, equipment, games } = roster
  const tally = tallyOf(games)
  return (
    <Panel accent>
      <View style={styles.column}>
        <SavedField
          label={tr('Roster Name')}
          placeholder={team.name}
          longest={LIST_NAME_MAX}
          stored={name}
          onSave={(text) => rosters.edit(id, (now) => ({ ...now, name: text || team.name }))}
        />
        <View style={styles.figures}>
          <HQFigure label={tr('Operatives')} value={String(composition(team, ops).total)} />
          <HQFigure label={tr('Equipment')} value={`${equipment.length}/${EQUIPMENT_MAX}`} />
          {tally.played > 0 && <HQFigure label={tr('Battles')} value={tallyText(tally)} />}
        </View>
        <View style={styles.buttons}>
          <AccentButton title={tr('Add Operative')} style={styles.button} {...datacards.way('all')} />
          <AccentButton
            variant="outline"
            title={tr('Start Battle')}
            style={styles.button}
            disabled={!ops.length}
            onPress={() => {
              rosters.setActive(id)
              openTab('/killteam/battle')
            }}
          />
        </View>
      </View>
    </Panel>
  )
}

const Games = memo(function Games({ games }: { games: readonly KTGameRecord[] }) {
  useFactionTheme()
  return (
    <Panel title={tr('Games')}>
      <View style={styles.rows}>
        {games.slice(0, GAMES_SHOWN).map(({ id, at, opponent, us, them, result }) => (
          <View key={id} style={styles.game}>
            <Text variant="caption" tone="muted" style={styles.date}>
              {prettyDate(dayOfTime(at), false)}
            </Text>
            <Text numberOfLines={1} style={styles.opponent}>
              {opponent}
            </Text>
            <Text
              variant="stat"
              color={{ win: Palette.success, loss: Palette.danger, draw: undefined }[result]}
            >
              {`${us}-${them}`}
            </Text>
          </View>
        ))}
      </View>
    </Panel>
  )
})

const styles = themedSheet(() => ({
  column: { gap: Spacing.three },
  rows: { gap: Spacing.two },
  figures: { flexDirection: 'row', gap: Spacing.three },
  buttons: { flexDirection: 'row', gap: Spacing.two },
  button: { flex: 1, paddingHorizontal: Spacing.two },
  game: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  date: { minWidth: 52 },
  opponent: { flex: 1 },
}))
